#include "engine/device/LostDisplay.h"

#include <X11/Xlib.h>
#include <cstdlib>
#include <utility>

namespace engine {
namespace {

void (*onLost)() = nullptr;

/// Where this returned, the library would end the process with half of the program still at work.
int OnLost(Display*) {
    if (const auto end = std::exchange(onLost, nullptr)) end();
    std::_Exit(1);
}

}  // namespace

void LostDisplay::Heed(void (*end)()) {
    onLost = end;
    XSetIOErrorHandler(OnLost);
}

}  // namespace engine
