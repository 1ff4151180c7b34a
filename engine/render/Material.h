#pragma once
#include "engine/render/Parameters.h"
#include "engine/render/Shader.h"

namespace engine {

/// How something is drawn: a shader and its values. Copies are independent.
struct Material {
    Shader* shader = nullptr;
    ParameterBlock values;
    bool instanced = true;  // many renderers in one draw call
};

}  // namespace engine
