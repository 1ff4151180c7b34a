#pragma once
#include <string>
#include <utility>

namespace engine {

enum class Orientation { Portrait, Landscape };

/// The game's window with its OpenGL 3.3 context. Both live until the process ends, so whoever makes graphics objects
/// may keep them. Without a display the window is unseen; without a graphics driver it has a size and nothing more.
class Window {
public:
    struct Options {
        std::string title;
        int width = 0, height = 0;  // 0 for the usual size, or as much of it as the display has room for
        bool headless = false;      // unseen also where there is a display
    };

    static Window& Main();
    /// The usual size, made smaller where there is too little room.
    static std::pair<int, int> SizeWithin(int width, int height);

    /// Called once more it only takes the new size.
    void Open(const Options& options);
    /// Whether there is a graphics context.
    bool CanDraw() const { return context_ != nullptr; }

    /// Whether somebody can look at it.
    bool IsSeen() const { return isSeen_; }

    // In pixels, as of now: the player resizes the window freely.
    int Width() const;
    int Height() const;
    void Resize(int width, int height);
    Orientation CurrentOrientation() const {
        return Width() > Height() ? Orientation::Landscape : Orientation::Portrait;
    }
    float Dpi() const;
    /// For good: the program has yet to finish what the player need not see.
    void Hide();

    /// Shows every n-th refresh of the display: 1 for 60 frames a second, 2 for 30, 0 for as many as there are.
    void SetVerticalSync(int refreshes);
    /// Shows what has been drawn.
    void Present();

private:
    bool OpenWithContext(const Options& options);

    void* window_ = nullptr;
    void* context_ = nullptr;
    bool isSeen_ = false;
    int width_ = 0, height_ = 0;  // without a real window
};

}  // namespace engine
