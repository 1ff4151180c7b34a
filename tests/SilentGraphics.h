#pragma once
#include <epoxy/gl.h>
#include <functional>
#include <type_traits>
#include <vector>

/// While this lives the graphics calls of a frame do nothing, so that only our own work counts. The calls that make
/// lasting things go on working: draw one frame before.
class SilentGraphics {
public:
    SilentGraphics() {
        Silence(glActiveTexture, glBindBuffer, glBindFramebuffer, glBindTexture, glBindVertexArray, glBlendFunc,
                glBlitFramebuffer, glBufferData, glBufferSubData, glClear, glClearColor, glDepthMask, glDisable,
                glEnable, glPolygonOffset, glTexBuffer, glTexSubImage2D, glUniform1f, glUniform1i, glUniform2f,
                glUniform3f, glUniform4f, glUniformMatrix4fv, glUseProgram, glVertexAttribIPointer,
                glVertexAttribPointer, glViewport);
        drawCalls_ = 0;
        Replace(glDrawArrays, [](GLenum, GLint, GLsizei) { ++drawCalls_; });
        Replace(glDrawElements, [](GLenum, GLsizei, GLenum, const void*) { ++drawCalls_; });
        Replace(glDrawArraysInstanced, [](GLenum, GLint, GLsizei, GLsizei) { ++drawCalls_; });
        Replace(glDrawElementsInstanced, [](GLenum, GLsizei, GLenum, const void*, GLsizei) { ++drawCalls_; });
    }
    SilentGraphics(const SilentGraphics&) = delete;
    SilentGraphics& operator=(const SilentGraphics&) = delete;
    ~SilentGraphics() {
        for (const auto& restore : restores_) restore();
    }

    int DrawCalls() const { return drawCalls_; }

private:
    template <class Function>
    void Replace(Function& function, std::type_identity_t<Function> replacement) {
        restores_.push_back([&function, original = function] { function = original; });
        function = replacement;
    }
    template <class... Arguments>
    void SilenceOne(void (*&function)(Arguments...)) {
        Replace(function, [](Arguments...) {});
    }
    template <class... Functions>
    void Silence(Functions&... functions) {
        (SilenceOne(functions), ...);
    }

    static inline int drawCalls_ = 0;
    std::vector<std::function<void()>> restores_;
};
