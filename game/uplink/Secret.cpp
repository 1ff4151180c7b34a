#include "game/uplink/Secret.h"

#include <openssl/rand.h>
#include <stdexcept>

#include "engine/base/Random.h"
#include "engine/storage/Encoding.h"
#include "engine/storage/Files.h"
#include "engine/time/Clock.h"
#include "game/uplink/BackendChoice.h"

std::string game::NewSecret(int digits) {
    std::string bytes(static_cast<size_t>(digits + 1) / 2, '\0');
    if (engine::Clock::Main().IsDrivenByHand() && !engine::Files::IsDataKept() && BackendChoice::IsBuiltIn()) {
        for (char& byte : bytes) byte = static_cast<char>(engine::Random::Main().Below(256));
    } else if (RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()), static_cast<int>(bytes.size())) != 1) {
        throw std::runtime_error("The system gives no random numbers");
    }
    return engine::ToHexadecimal(bytes).substr(0, static_cast<size_t>(digits));
}
