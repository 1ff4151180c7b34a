/*
 * Holds the one shared light, built on first use.
 */
#include "engine/render/Light.h"

namespace engine {

Light& Light::Main() {
    static Light light;
    return light;
}

}  // namespace engine
