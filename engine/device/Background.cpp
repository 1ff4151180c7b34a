#include "engine/device/Background.h"

#include <SDL.h>

#include "engine/device/Window.h"

namespace engine {

void MoveToBackground() {
    if (Window::Main().IsSeen()) SDL_MinimizeWindow(SDL_GL_GetCurrentWindow());
}

}  // namespace engine
