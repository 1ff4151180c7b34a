#pragma once
#include <cstdint>

namespace engine {

enum class FontFace : uint8_t { Bold, Black, BoldItalic, BlackItalic };

}  // namespace engine
