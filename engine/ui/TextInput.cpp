#include "engine/ui/TextInput.h"

#include <algorithm>

#include "engine/device/Clipboard.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Registered.h"

namespace engine {
namespace {

bool IsInsideCharacter(char byte) { return (static_cast<unsigned char>(byte) & 0xC0) == 0x80; }

ptrdiff_t CharacterCount(std::string_view text) {
    return std::ranges::count_if(text, [](char byte) { return !IsInsideCharacter(byte); });
}

std::string_view FirstCharacters(std::string_view text, ptrdiff_t count) {
    size_t end = 0;
    for (; end < text.size(); ++end)
        if (!IsInsideCharacter(text[end]) && count-- <= 0) break;
    return text.substr(0, end);
}

}  // namespace

void TextInput::OnEnabled() {
    Selectable::OnEnabled();
    TextStyle style = label_->Style();
    style.literal = true;
    style.wrap = false;
    label_->SetStyle(style);
    Show();
}

void TextInput::SetText(std::string text) {
    if (text == text_) return;
    text_ = std::move(text);
    caretAt_ = text_.size();
    Show();
    changed_.Raise(text_);
}

void TextInput::Replace(size_t from, size_t to, std::string_view with) {
    std::string text = text_;
    text.erase(from, to - from);
    if (limit_ > 0) with = FirstCharacters(with, limit_ - CharacterCount(text));
    text.insert(from, with);
    if (text == text_) return;
    text_ = std::move(text);
    caretAt_ = from + with.size();
    Show();
    changed_.Raise(text_);
}

size_t TextInput::Before(size_t place) const {
    if (place > 0) --place;
    while (place > 0 && IsInsideCharacter(text_[place])) --place;
    return place;
}
size_t TextInput::After(size_t place) const {
    if (place < text_.size()) ++place;
    while (place < text_.size() && IsInsideCharacter(text_[place])) ++place;
    return place;
}

void TextInput::Show() {
    if (!label_) return;
    label_->SetText(text_);
    if (hint_) hint_->SetActive(text_.empty());
    if (!caret_) return;
    caret_->Object().SetActive(hasKeyboard_);
    const float caret = hasKeyboard_ ? label_->LeftOf(caretAt_) : 0;
    if (hasKeyboard_) caret_->SetInset(Edge::Left, caret, caret_->Width());
    // A long text begins so far to the left of its window that the caret is seen, and no further than its end needs.
    RectTransform& place = label_->Transform();
    const float room = std::max(0.0f, place.Width() - scrolled_ - caret_->Width());
    const float least = std::max(0.0f, caret - room);
    scrolled_ = std::clamp(scrolled_, least, std::clamp(label_->LeftOf(text_.size()) - room, least, caret));
    place.SetOffsets({-scrolled_, 0}, {0, 0});
}

void TextInput::OnPointerDown(const PointerEvent& event) {
    Selectable::OnPointerDown(event);
    caretAt_ = std::min(label_->ByteAt(event.position), text_.size());
    Show();
}

void TextInput::OnSelected(bool selected) {
    hasKeyboard_ = selected && IsInteractable();
    caretAt_ = 0;  // or a long text would move before the tap that selects it is read
    SetSelected(hasKeyboard_);
    Show();
}

void TextInput::OnText(std::string_view utf8) {
    if (hasKeyboard_) Replace(caretAt_, caretAt_, utf8);
}

void TextInput::OnKey(Key key, bool withControl, bool) {
    if (!hasKeyboard_) return;
    if (withControl && key == static_cast<Key>('v')) return Paste();
    switch (key) {
        case Key::Backspace:
            Replace(Before(caretAt_), caretAt_, {});
            return;
        case Key::Delete:
            Replace(caretAt_, After(caretAt_), {});
            return;
        case Key::Left:
            caretAt_ = Before(caretAt_);
            break;
        case Key::Right:
            caretAt_ = After(caretAt_);
            break;
        case Key::Home:
            caretAt_ = 0;
            break;
        case Key::End:
            caretAt_ = text_.size();
            break;
        case Key::Enter:
            EventSystem::Main().Select(nullptr);
            submitted_.Raise(text_);
            return;
        default:
            return;
    }
    Show();
}

/// One line of it, at most.
void TextInput::Paste() {
    const std::string text = Clipboard::Get();
    const size_t begin = std::min(text.find_first_not_of("\r\n"), text.size());
    Replace(caretAt_, caretAt_, std::string_view(text).substr(begin, text.find_first_of("\r\n", begin) - begin));
}

const Registered<TextInput, Selectable> kTextInput{"TextInput",
                                                   {{"text", &TextInput::SetText}, {"limit", &TextInput::SetLimit}}};

}  // namespace engine
