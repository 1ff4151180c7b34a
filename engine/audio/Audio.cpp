#include "engine/audio/Audio.h"

#include <SDL2/SDL.h>
#include <atomic>
#include <map>
#include <string>
#include <vector>

#include "engine/audio/Mixer.h"
#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "engine/storage/Preferences.h"
#include "engine/storage/Resources.h"
#include "engine/time/Clock.h"

namespace engine::Audio {
namespace {

struct Effect {
    std::vector<float> samples;
    int64_t lastFrame = -1;
};

Mixer mixer;  // the device's thread mixes; others lock the device first
std::map<std::string, Effect, std::less<>> effects;

/// Closed before what its thread reads goes.
struct Device {
    std::atomic<SDL_AudioDeviceID> id = 0;
    ~Device() {
        if (id) SDL_CloseAudioDevice(id);
    }
} device;

constexpr std::string_view kMutedKeys[] = {"Audio.EffectsMuted", "Audio.MusicMuted"};

std::vector<float> Load(std::string_view name) {
    const std::string path = "sounds/" + std::string(name) + ".wav";
    const auto file = Resources::Text(path);
    SDL_AudioSpec spec{};
    uint8_t* bytes = nullptr;
    uint32_t length = 0;
    SDL_AudioCVT conversion{};
    std::vector<float> samples;
    if (!file ||
        !SDL_LoadWAV_RW(SDL_RWFromConstMem(file->data(), static_cast<int>(file->size())), 1, &spec, &bytes, &length) ||
        SDL_BuildAudioCVT(&conversion, spec.format, spec.channels, spec.freq, AUDIO_F32SYS, 1, Mixer::kRate) < 0) {
        Log::Error("No sound in " + path);
    } else {
        std::vector<uint8_t> buffer(static_cast<size_t>(length) * static_cast<size_t>(conversion.len_mult));
        std::copy_n(bytes, length, buffer.begin());
        conversion.buf = buffer.data();
        conversion.len = static_cast<int>(length);
        SDL_ConvertAudio(&conversion);
        samples.resize(static_cast<size_t>(conversion.len_cvt) / sizeof(float));
        std::memcpy(samples.data(), buffer.data(), samples.size() * sizeof(float));
    }
    SDL_FreeWAV(bytes);
    return samples;
}

void FillBuffer(void*, uint8_t* stream, int length) {
    mixer.Mix({reinterpret_cast<float*>(stream), static_cast<size_t>(length) / sizeof(float)});
}

}  // namespace

void Open() {
    if (device.id || SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return;
    SDL_AudioSpec wanted{};
    wanted.freq = Mixer::kRate;
    wanted.format = AUDIO_F32SYS;
    wanted.channels = 1;
    wanted.samples = 512;
    wanted.callback = FillBuffer;
    const SDL_AudioDeviceID opened = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
    if (!opened) Log::Information(std::string("No sound: ") + SDL_GetError());
    SDL_PauseAudioDevice(opened, 0);
    device.id = opened;
    SDL_TLSCleanup();  // of the thread that opens it
}

void Close() {
    const SDL_AudioDeviceID open = device.id.exchange(0);
    if (!open) return;
    try {
        Workers::Start("end of sound", [open](const std::stop_token&) { SDL_CloseAudioDevice(open); });
    } catch (const std::system_error&) {
        device.id = open;  // no thread is to be had: the program's end closes it
    }
}

void Play(std::string_view name, float volume) {
    if (!device.id || IsMuted(Kind::Effects)) return;
    auto found = effects.find(name);
    if (found == effects.end()) found = effects.emplace(name, Effect{Load(name)}).first;
    Effect& effect = found->second;
    if (effect.samples.empty() || effect.lastFrame == Clock::Main().Frame()) return;

    effect.lastFrame = Clock::Main().Frame();
    SDL_LockAudioDevice(device.id);
    mixer.Start(effect.samples, volume);
    SDL_UnlockAudioDevice(device.id);
}

bool IsMuted(Kind kind) { return Preferences::Main().GetInt(kMutedKeys[static_cast<int>(kind)]) != 0; }

void SetMuted(Kind kind, bool muted) {
    Preferences::Main().SetInt(kMutedKeys[static_cast<int>(kind)], muted);
    Preferences::Main().Save();
}

}  // namespace engine::Audio
