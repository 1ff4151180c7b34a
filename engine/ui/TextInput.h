#pragma once
#include <string>

#include "engine/ui/Label.h"
#include "engine/ui/Selectable.h"

namespace engine {

/// One line that the player writes. The child called "text" shows it as it stands, without tags; the one called "hint"
/// is there while nothing is written. The box shows the variant "focus" while the keyboard writes here.
class TextInput final : public Selectable, public KeyListener {
public:
    const std::string& Text() const { return text_; }
    /// Tells only a real change.
    void SetText(std::string text);
    /// In characters; 0 for any length.
    void SetLimit(int characters) { limit_ = characters; }
    Event<const std::string&>& Changed() { return changed_; }
    /// With the Enter key.
    Event<const std::string&>& Submitted() { return submitted_; }

    void OnEnabled() override;
    void OnPointerDown(const PointerEvent& event) override;
    void OnSelected(bool selected) override;
    void OnText(std::string_view utf8) override;
    void OnKey(Key key, bool withControl, bool withShift) override;

protected:
    std::string_view Variant() const override { return hasKeyboard_ ? "focus" : ""; }

private:
    void Replace(size_t from, size_t to, std::string_view with);
    size_t Before(size_t place) const;
    size_t After(size_t place) const;
    void Paste();
    void Show();

    Ref<Label> label_{this, "text"};
    Ref<SceneObject> hint_{this, "hint", kOptional};
    Ref<RectTransform> caret_{this, "caret", kOptional};
    Event<const std::string&> changed_, submitted_;
    std::string text_;
    size_t caretAt_ = 0;  // in bytes
    int limit_ = 0;
    float scrolled_ = 0;  // how far a long text has moved to the left
    bool hasKeyboard_ = false;
};

}  // namespace engine
