#include "engine/render/Shader.h"

#include <epoxy/gl.h>
#include <map>
#include <memory>

#include "engine/base/Log.h"
#include "engine/render/Renderer.h"
#include "engine/storage/Resources.h"

namespace engine {
namespace {

// Needs no vertex data: the two low bits of the vertex number choose between -1 and -0.9 in x and
// y, so vertex 3 lies at -0.9, -0.9.
constexpr const char* kPatchInTheCorner = R"(#version 330 core
void main() { gl_Position = vec4(vec2(gl_VertexID & 1, gl_VertexID >> 1 & 1) * 0.1 - 1, 0, 1); })";

constexpr const char* kPink = R"(#version 330 core
out vec4 color;
void main() { color = vec4(1, 0, 1, 1); })";

ParameterBlock& Globals() {
    static ParameterBlock globals;
    return globals;
}

GLuint Compile(GLenum kind, const std::string& file, const char* source) {
    const GLuint shader = glCreateShader(kind);
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    GLint compiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
    if (compiled) return shader;

    char message[1000] = "";
    glGetShaderInfoLog(shader, sizeof message, nullptr, message);
    Log::Error(file + ": " + message);
    glDeleteShader(shader);
    return 0;
}

/// 0 when the source is missing or broken, which the log then tells.
GLuint Compile(GLenum kind, const std::string& file) {
    const auto source = Resources::Text(file);
    if (!source) {
        Log::Error(file + ": there is no such shader");
        return 0;
    }
    return Compile(kind, file, source->c_str());
}

/// 0 when one of the shaders is 0 or they do not fit together.
GLuint Link(GLuint vertex, GLuint fragment, const std::string& files) {
    // Silent, because Compile has already logged the reason.
    if (!vertex || !fragment) return 0;
    const GLuint program = glCreateProgram();
    glAttachShader(program, vertex);
    glAttachShader(program, fragment);
    glLinkProgram(program);
    GLint linked = 0;
    glGetProgramiv(program, GL_LINK_STATUS, &linked);
    if (linked) return program;

    char message[1000] = "";
    glGetProgramInfoLog(program, sizeof message, nullptr, message);
    Log::Error(files + ": " + message);
    glDeleteProgram(program);
    return 0;
}

}  // namespace

Shader& Shader::Get(std::string_view vertexName, std::string_view fragmentName) {
    static std::map<std::pair<std::string, std::string>, std::unique_ptr<Shader>> shaders;
    // The lookup adds an empty entry for a new pair, which is how the first request is told from
    // later ones.
    auto& shader = shaders[{std::string(vertexName), std::string(fragmentName)}];
    if (!shader)
        shader.reset(new Shader("shaders/" + std::string(vertexName) + ".vert",
                                "shaders/" + std::string(fragmentName) + ".frag"));
    return *shader;
}

Shader::Shader(const std::string& vertexFile, const std::string& fragmentFile) {
    const GLuint vertex = Compile(GL_VERTEX_SHADER, vertexFile);
    const GLuint fragment = Compile(GL_FRAGMENT_SHADER, fragmentFile);
    program_ = Link(vertex, fragment, vertexFile + " with " + fragmentFile);
    if (!program_) {
        const GLuint patch = Compile(GL_VERTEX_SHADER, "patch", kPatchInTheCorner);
        const GLuint pink = Compile(GL_FRAGMENT_SHADER, "pink", kPink);
        // With a working vertex shader the thing keeps its shape and turns pink. If that one is
        // broken too, this gives 0 and the patch in the corner takes over.
        program_ = Link(vertex, pink, vertexFile);
        if (!program_) program_ = Link(patch, pink, "stand-in");
        glDeleteShader(patch);
        glDeleteShader(pink);
    }
    // OpenGL keeps a shader that is attached to a program until the program goes, and ignores a 0
    // here.
    glDeleteShader(vertex);
    glDeleteShader(fragment);

    GLint count = 0;
    glGetProgramiv(program_, GL_ACTIVE_UNIFORMS, &count);
    for (GLint i = 0; i < count; ++i) {
        char name[100];
        GLint size = 0;
        GLenum type = 0;
        // Arrays are reported with "[0]" at the end of their name, so their ParameterId must be
        // made with it.
        glGetActiveUniform(program_, static_cast<GLuint>(i), sizeof name, nullptr, &size, &type, name);
        uniforms_.push_back({ParameterId(name), glGetUniformLocation(program_, name), type});
    }
}

void Shader::SetGlobal(ParameterId id, Vector4 value) {
    // A calm touch, so a global that changes in every frame does not by itself make DrawChanges
    // draw every frame. An unset global compares as zero.
    if (value != Globals().Get(id)) Renderer::Touch(Renderer::Pace::Calm);
    Globals().Set(id, value);
}

void Shader::Use(const ParameterBlock& values) {
    glUseProgram(program_);
    // The globals go first, so a value of the same name in the block wins. A uniform named in
    // neither keeps what an earlier call gave it.
    for (const auto& [id, value] : Globals().Entries()) Set(id, value);
    for (const auto& [id, value] : values.Entries()) Set(id, value);
}

void Shader::Set(ParameterId id, const Vector4& value) {
    const Uniform* uniform = Find(id);
    if (!uniform) return;
    switch (uniform->type) {
        case GL_FLOAT:
            return glUniform1f(uniform->location, value.x);
        case GL_FLOAT_VEC2:
            return glUniform2f(uniform->location, value.x, value.y);
        case GL_FLOAT_VEC3:
            return glUniform3f(uniform->location, value.x, value.y, value.z);
        case GL_FLOAT_VEC4:
            return glUniform4f(uniform->location, value.x, value.y, value.z, value.w);
        default:
            // Samplers, integers and booleans take the first part as a whole number: 2.0 selects
            // texture unit 2.
            return glUniform1i(uniform->location, static_cast<GLint>(value.x));
    }
}

void Shader::SetMatrix(ParameterId id, const Matrix4& matrix) {
    if (const Uniform* uniform = Find(id)) glUniformMatrix4fv(uniform->location, 1, GL_FALSE, matrix.m.data());
}

const Shader::Uniform* Shader::Find(ParameterId id) const {
    for (const Uniform& uniform : uniforms_)
        if (uniform.id == id) return &uniform;
    // Also the answer for a uniform that the linker dropped as unused, so callers pass over it
    // quietly.
    return nullptr;
}

}  // namespace engine
