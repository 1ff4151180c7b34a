#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Math.h"
#include "engine/render/Parameters.h"

namespace engine {

/// A program made of `assets/shaders/NAME.vert` and `NAME.frag`. Where one of them is missing or broken, the log names
/// file and line, and pink shows on the screen: the things themselves, or a patch in the corner when their places are
/// unknown.
class Shader {
public:
    /// Made when it is first asked for.
    static Shader& Get(std::string_view name) { return Get(name, name); }
    static Shader& Get(std::string_view vertexName, std::string_view fragmentName);

    /// A value that every shader sees under this name.
    static void SetGlobal(ParameterId id, Vector4 value);
    static void SetGlobal(ParameterId id, float value) { SetGlobal(id, Vector4{value, 0, 0, 0}); }

    /// Makes it the current program, with the global values and these.
    void Use(const ParameterBlock& values = {});
    // For the program in use. Numbers and texture units take x. A name that the shader does not read is no error.
    void Set(ParameterId id, const Vector4& value);
    void Set(ParameterId id, float value) { Set(id, Vector4{value, 0, 0, 0}); }
    void SetMatrix(ParameterId id, const Matrix4& matrix);

private:
    struct Uniform {
        ParameterId id;
        int location;
        unsigned type;
    };

    Shader(const std::string& vertexFile, const std::string& fragmentFile);
    const Uniform* Find(ParameterId id) const;

    unsigned program_ = 0;
    std::vector<Uniform> uniforms_;
};

}  // namespace engine
