/*
 * Compares saving preferences that hold five megabytes with writing as many bytes straight to a
 * file. Both work in the data folder, under different names.
 */
#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <unistd.h>

#include "engine/storage/Files.h"
#include "engine/storage/Preferences.h"

namespace engine {
namespace {

const std::string kSave(5'000'000, 'x');

/// The baseline: the same bytes into a fresh file, synced.
void PlainWrite(benchmark::State& state) {
    const std::string file = Files::DataFolder() / "plain";
    for (auto _ : state) {
        // Removes the file of the pass before, so that each pass creates one and never overwrites.
        // In the first pass there may be none, and the result is ignored.
        unlink(file.c_str());
        const int target = open(file.c_str(), O_WRONLY | O_CREAT, 0600);
        // A short write counts as a failure too, since it would measure fewer bytes.
        if (write(target, kSave.data(), kSave.size()) != static_cast<ssize_t>(kSave.size()) || fsync(target) != 0)
            state.SkipWithError("cannot write");
        close(target);
    }
}
BENCHMARK(PlainWrite)->UseRealTime();

void SavePreferences(benchmark::State& state) {
    Preferences preferences;
    preferences.Open(Files::DataFolder() / "preferences");
    int count = 0;
    preferences.SetString("save2", kSave);
    for (auto _ : state) {
        // A new value each time, so there is always a change to save, while the large string stays
        // as it is.
        preferences.SetInt("count", ++count);
        if (!preferences.Save()) state.SkipWithError("cannot save");
    }
}
// Waiting for the disk takes hardly any processor time, so only the real time shows it.
BENCHMARK(SavePreferences)->UseRealTime();

}  // namespace
}  // namespace engine
