#pragma once
#include "engine/render/Parameters.h"
#include "engine/render/Shader.h"

namespace engine {

/// How something is drawn: a shader and its values. Copies are independent.
struct Material {
    Shader* shader = nullptr;
    ParameterBlock values;
    bool instanced = true;  // all renderers in one draw call, not one by one
};

}  // namespace engine
