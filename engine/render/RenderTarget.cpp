/*
 * Draws into a framebuffer with several samples and depth, and joins the result into a second one
 * with a single sample. The order is Prepare, Begin, drawing, Resolve; CopyToWindow, Read and Take
 * read the joined picture, so they come after it. A target that takes another's picture needs only
 * Prepare, as Take writes straight into the joined buffer. All of this needs a current GL context.
 */
#include "engine/render/RenderTarget.h"

#include <algorithm>
#include <epoxy/gl.h>

namespace engine {
namespace {

unsigned MakeStorage(GLenum format, int samples, int width, int height) {
    GLuint storage = 0;
    glGenRenderbuffers(1, &storage);
    glBindRenderbuffer(GL_RENDERBUFFER, storage);
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, width, height);
    return storage;
}

// Leaves the new framebuffer bound. A depth of 0 attaches none.
unsigned MakeFramebuffer(GLuint color, GLuint depth) {
    GLuint framebuffer = 0;
    glGenFramebuffers(1, &framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, color);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, depth);
    return framebuffer;
}

}  // namespace

void RenderTarget::Prepare(int width, int height, int samples) {
    static const int most = [] {
        GLint value = 0;
        glGetIntegerv(GL_MAX_SAMPLES, &value);
        return value;
    }();
    // Limited before the comparison: a request for 8 where 4 is the most would otherwise differ
    // from the stored 4 and rebuild everything in every frame.
    samples = std::min(samples, most);
    if (width == width_ && height == height_ && samples == samples_) return;
    Free();
    width_ = width;
    height_ = height;
    samples_ = samples;
    color_ = MakeStorage(GL_RGBA8, 0, width, height);
    buffer_ = MakeFramebuffer(color_, 0);
    sampledColor_ = MakeStorage(GL_RGBA8, samples, width, height);
    depth_ = MakeStorage(GL_DEPTH_COMPONENT24, samples, width, height);
    sampledBuffer_ = MakeFramebuffer(sampledColor_, depth_);
}

void RenderTarget::Begin(Color background) {
    glBindFramebuffer(GL_FRAMEBUFFER, sampledBuffer_);
    glViewport(0, 0, width_, height_);
    // glClear obeys the depth mask, so with writing still off from an earlier pass the old depths
    // would stay.
    glDepthMask(GL_TRUE);
    // Premultiplied, as the blending expects: red 1 at alpha 0.5 is stored as 0.5.
    glClearColor(background.r * background.a, background.g * background.a, background.b * background.a, background.a);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
}

void RenderTarget::Resolve() {
    glBindFramebuffer(GL_READ_FRAMEBUFFER, sampledBuffer_);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, buffer_);
    glBlitFramebuffer(0, 0, width_, height_, 0, 0, width_, height_, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    glBindFramebuffer(GL_FRAMEBUFFER, buffer_);
}

void RenderTarget::CopyToWindow() const {
    glBindFramebuffer(GL_READ_FRAMEBUFFER, buffer_);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    glBlitFramebuffer(0, 0, width_, height_, 0, 0, width_, height_, GL_COLOR_BUFFER_BIT, GL_NEAREST);
}

void RenderTarget::Take(const RenderTarget& other) {
    glBindFramebuffer(GL_READ_FRAMEBUFFER, other.buffer_);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, buffer_);
    // Both buffers have one sample, which a blit between different sizes requires.
    glBlitFramebuffer(0, 0, other.width_, other.height_, 0, 0, width_, height_, GL_COLOR_BUFFER_BIT, GL_LINEAR);
    glBindFramebuffer(GL_FRAMEBUFFER, buffer_);
    glViewport(0, 0, width_, height_);
}

Image RenderTarget::Read() const {
    const size_t width = static_cast<size_t>(width_), height = static_cast<size_t>(height_);
    Image image{width_, height_, std::vector<uint32_t>(width * height)};
    glBindFramebuffer(GL_READ_FRAMEBUFFER, buffer_);
    glReadPixels(0, 0, width_, height_, GL_RGBA, GL_UNSIGNED_BYTE, image.pixels.data());
    // OpenGL gives the lowest row first, so rows are swapped from the outside in. Of 5 rows, 0 and
    // 4 then 1 and 3 change places, and 2 stays.
    for (size_t y = 0; y < height / 2; ++y) {
        const auto row = image.pixels.begin() + static_cast<ptrdiff_t>(y * width);
        std::swap_ranges(row, row + static_cast<ptrdiff_t>(width),
                         image.pixels.begin() + static_cast<ptrdiff_t>((height - 1 - y) * width));
    }
    return image;
}

void RenderTarget::Free() {
    // -1 marks that nothing was made, so a target that was never prepared makes no GL calls when
    // it goes.
    if (samples_ < 0) return;
    const std::array framebuffers{sampledBuffer_, buffer_};
    const std::array storages{sampledColor_, depth_, color_};
    glDeleteFramebuffers(framebuffers.size(), framebuffers.data());
    glDeleteRenderbuffers(storages.size(), storages.data());
    samples_ = -1;
}

}  // namespace engine
