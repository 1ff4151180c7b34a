#pragma once
#include "engine/ui/Label.h"
#include "engine/ui/PointerEvents.h"

namespace game {

/// Moves a line that is wider than its parent to and fro, so that all of it can be read.
class RichTextScroller final : public engine::View {
public:
    void OnFrame() override;

private:
    engine::Ref<engine::Label> text_{this};
};

/// Gives its label the colour of the one called "source".
class RichTextSyncFontColor final : public engine::View {
public:
    void OnFrame() override { text_->SetColor(source_->Tint()); }

private:
    engine::Ref<engine::Label> source_{this, "source"}, text_{this};
};

/// Opens the links of its label when they are tapped.
class RichTextOpenHyperlink final : public engine::View, public engine::PointerListener {
public:
    void OnCreated() override { text_->SetTakesTouches(true); }
    void OnClick(const engine::PointerEvent& event) override;

private:
    engine::Ref<engine::Label> text_{this};
};

}  // namespace game
