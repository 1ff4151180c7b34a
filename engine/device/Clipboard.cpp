#include "engine/device/Clipboard.h"

#include <SDL.h>

std::string engine::Clipboard::Get() {
    char* const text = SDL_GetClipboardText();
    std::string copy = text ? text : "";
    SDL_free(text);
    return copy;
}

void engine::Clipboard::Set(const std::string& text) { SDL_SetClipboardText(text.c_str()); }
