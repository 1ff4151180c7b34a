#include "engine/paint/OutlineFill.h"

#include "engine/paint/PixelColor.h"
#include "engine/text/Fonts.h"

namespace engine {
namespace {

struct Target {
    Image* image;
    uint32_t color;
};

void PaintSpans(int y, int count, const FT_Span* spans, void* user) {
    const Target& target = *static_cast<const Target*>(user);
    Image& image = *target.image;
    if (y < 0 || y >= image.height) return;
    uint32_t* row = &image.pixels[static_cast<size_t>(image.height - 1 - y) * image.width];
    for (const FT_Span& span : std::span(spans, count)) {
        const uint32_t paint = Faded(target.color, span.coverage);
        const int end = std::min(span.x + span.len, image.width);
        for (int x = std::max<int>(span.x, 0); x < end; ++x) row[x] = paint + Faded(row[x], 255 - (paint >> 24));
    }
}

}  // namespace

void FillOutline(FT_Outline& outline, const Color& color, Image& image) {
    Target target{&image, ToPixel(color)};
    FT_Raster_Params parameters{};
    parameters.flags = FT_RASTER_FLAG_AA | FT_RASTER_FLAG_DIRECT | FT_RASTER_FLAG_CLIP;
    parameters.gray_spans = PaintSpans;
    parameters.user = &target;
    parameters.clip_box = {0, 0, image.width, image.height};
    FT_Outline_Render(Fonts::Library(), &outline, &parameters);
}

}  // namespace engine
