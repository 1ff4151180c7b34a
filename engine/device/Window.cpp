#include "engine/device/Window.h"

#include <SDL.h>
#include <algorithm>
#include <cstdlib>
#include <epoxy/gl.h>
#include <tuple>

#include "engine/base/Log.h"

namespace engine {
namespace {

constexpr float kUsualDpi = 96;
constexpr int kUsualWidth = 720, kUsualHeight = 1280;
constexpr int kTitleBar = 40;  // about; it is drawn around the window

SDL_Window* AsWindow(void* window) { return static_cast<SDL_Window*>(window); }

bool HasDisplay() { return std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY"); }

bool Failed(const char* what) {
    Log::Warning(std::string(what) + ": " + SDL_GetError());
    return false;
}

/// What the shader compiler says is told with the file.
void ReportProblem(GLenum source, GLenum type, GLuint, GLenum, GLsizei, const GLchar* text, const void*) {
    if (type == GL_DEBUG_TYPE_ERROR && source != GL_DEBUG_SOURCE_SHADER_COMPILER)
        Log::Error(std::string("OpenGL: ") + text);
}

}  // namespace

Window& Window::Main() {
    static Window window;
    return window;
}

std::pair<int, int> Window::SizeWithin(int width, int height) {
    const double share = std::min({1.0, width / double{kUsualWidth}, height / double{kUsualHeight}});
    return {static_cast<int>(kUsualWidth * share), static_cast<int>(kUsualHeight * share)};
}

void Window::Open(const Options& options) {
    width_ = options.width > 0 ? options.width : kUsualWidth;
    height_ = options.height > 0 ? options.height : kUsualHeight;
    if (window_) return Resize(width_, height_);
    if (!OpenWithContext(options))
        Log::Warning("The game runs without pictures; with LIBGL_ALWAYS_SOFTWARE=1 it may have some");
}

bool Window::OpenWithContext(const Options& options) {
    if (!SDL_WasInit(SDL_INIT_VIDEO)) {
        const bool unseen = options.headless || !HasDisplay();
        if (SDL_VideoInit(unseen ? "offscreen" : nullptr) != 0 && SDL_VideoInit("offscreen") != 0)
            return Failed("No window");
    }
    isSeen_ = std::string_view(SDL_GetCurrentVideoDriver()) != "offscreen";
    if (!isSeen_ && !options.headless) Log::Warning("There is no display; the game runs without a window until Ctrl+C");
    SDL_Rect room;
    if (isSeen_ && options.width == 0 && SDL_GetDisplayUsableBounds(0, &room) == 0)
        std::tie(width_, height_) = SizeWithin(room.w, room.h - kTitleBar);
    // One more user than there are windows: the driver stays loaded, so that a leak checker can name what it finds.
    if (SDL_GL_LoadLibrary(nullptr) != 0) return Failed("No OpenGL");

    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
    window_ = SDL_CreateWindow(options.title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width_, height_,
                               SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
    if (!window_) return Failed("No window");
    context_ = SDL_GL_CreateContext(AsWindow(window_));
    if (!context_) return Failed("No OpenGL 3.3");

    if (epoxy_has_gl_extension("GL_KHR_debug")) {
        glEnable(GL_DEBUG_OUTPUT);
        glDebugMessageCallback(ReportProblem, nullptr);
    }
    return true;
}

int Window::Width() const {
    int width = width_;
    if (window_) SDL_GL_GetDrawableSize(AsWindow(window_), &width, nullptr);
    return width;
}

int Window::Height() const {
    int height = height_;
    if (window_) SDL_GL_GetDrawableSize(AsWindow(window_), nullptr, &height);
    return height;
}

void Window::Resize(int width, int height) {
    width_ = width;
    height_ = height;
    if (window_) SDL_SetWindowSize(AsWindow(window_), width, height);
}

float Window::Dpi() const {
    float dpi = 0;
    if (window_) SDL_GetDisplayDPI(SDL_GetWindowDisplayIndex(AsWindow(window_)), &dpi, nullptr, nullptr);
    return std::max(dpi, kUsualDpi);  // a television has few, and the mouse moves there as it does elsewhere
}

void Window::Hide() {
    if (window_) SDL_HideWindow(AsWindow(window_));
}

void Window::SetVerticalSync(int refreshes) {
    if (context_) SDL_GL_SetSwapInterval(refreshes);
}

void Window::Present() {
    if (context_) SDL_GL_SwapWindow(AsWindow(window_));
}

}  // namespace engine
