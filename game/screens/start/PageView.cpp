#include "game/screens/start/PageView.h"

#include <algorithm>

#include "engine/device/OpenLink.h"
#include "engine/storage/Resources.h"
#include "engine/ui/Registered.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Selectable.h"
#include "engine/ui/Template.h"
#include "game/lib/Localisation.h"
#include "game/lib/StringExt.h"

namespace game {
namespace {

std::string PathOf(std::string_view file) { return "pages/" + std::string(file); }

/// What stands for a tag; nothing for those that only group.
struct Tag {
    std::string_view name, text;
    bool beginsLine = true;  // blanks behind it mean nothing
};
constexpr Tag kTags[] = {
    {"h1", "<size=36><b>"},
    {"/h1", "</b></size>\n\n"},
    {"h2", "<size=28><b>"},
    {"/h2", "</b></size>\n"},
    {"/p", "\n\n"},
    {"li", "• "},
    {"/li", "\n"},
    {"/ul", "\n"},
    {"/a", "</u></link>", false},
};

/// Writes a page as a text with tags. Any row of blanks and line breaks in it is one blank.
class PageWriter {
public:
    std::string Write(std::string_view html) {
        html.remove_prefix(std::min(html.find("<body>"), html.size()));
        while (!html.empty()) {
            const size_t tag = std::min(html.find('<'), html.size());
            WriteWords(html.substr(0, tag));
            const size_t end = std::min(html.find('>', tag), html.size());
            if (end < html.size()) WriteTag(html.substr(tag + 1, end - tag - 1));
            html.remove_prefix(std::min(end + 1, html.size()));
        }
        text_.erase(text_.find_last_not_of('\n') + 1);
        return StringExt::ReplaceAll(std::move(text_), "&amp;", "&");
    }

private:
    void WriteWords(std::string_view words) {
        for (const char c : words) {
            if (c == ' ' || c == '\n') {
                hasBlank_ = true;
                continue;
            }
            WriteBlank();
            text_ += c;
        }
    }
    void WriteBlank() {
        if (std::exchange(hasBlank_, false) && !isLineNew_) text_ += ' ';
        isLineNew_ = false;
    }
    void WriteTag(std::string_view tag) {
        constexpr std::string_view kLink = "a href=";
        if (tag.starts_with(kLink)) {
            WriteBlank();
            text_.append("<link=").append(tag.substr(kLink.size())).append("><u>");
            return;
        }
        const auto known = std::ranges::find(kTags, tag, &Tag::name);
        if (known == std::end(kTags)) return;
        text_ += known->text;
        if (!known->beginsLine) return;
        isLineNew_ = true;
        hasBlank_ = false;
    }

    std::string text_;
    bool hasBlank_ = false, isLineNew_ = true;
};

}  // namespace

std::string PageView::ToRichText(std::string_view html) { return PageWriter().Write(html); }

std::string PageView::FileOf(std::string_view page) {
    const auto in = [page](const std::string& language) { return std::string(page) + "_" + language + ".html"; };
    const std::string own = in(Localisation::Main().Current().code);
    return engine::Resources::Text(PathOf(own)) ? own : in("en");
}

void PageView::OpenInBrowser(std::string_view file) { engine::OpenFile(engine::Resources::Folder() / PathOf(file)); }

void PageView::Load(std::string_view file) {
    if (reading_) StopRoutine(reading_);
    text_->SetText("");
    reading_ = StartRoutine(Read(std::string(file)));
}

engine::Routine PageView::Read(std::string file) {
    co_await engine::NextFrame();
    const std::optional<std::string> page = engine::Resources::Text(PathOf(file));
    if (page) text_->SetText(ToRichText(*page));
    if (auto* const list = Object().GetInParents<engine::ScrollView>()) list->SetVerticalPosition(1);
    loaded_.Raise(page.has_value());
}

const engine::Registered<PageView> kPageView{"PageView"};

/// A page over everything else, until it is closed.
class PagePopup final : public engine::View {
public:
    void OnCreated() override {
        Listen(close_->Clicked(), [this] { Object().Destroy(); });
        Listen(browser_->Clicked(), [this] { PageView::OpenInBrowser(file_); });
    }
    void Show(std::string_view page, std::string_view title) {
        file_ = PageView::FileOf(page);
        title_->SetText(title);
        page_->Load(file_);
    }

private:
    engine::Ref<engine::Button> close_{this, "close"}, browser_{this, "browser"};
    engine::Ref<engine::Label> title_{this, "title"};
    engine::Ref<PageView> page_{this, "page"};
    std::string file_;
};
const engine::Registered<PagePopup> kPagePopup{"PagePopup"};

void PageView::Open(std::string_view page, std::string_view title) {
    engine::Template::Instantiate<PagePopup>("PagePopup")->Show(page, title);
}

}  // namespace game
