#include <algorithm>

#include "engine/storage/Preferences.h"
#include "engine/storage/Resources.h"
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Rows.h"
#include "engine/ui/Selectable.h"
#include "game/entities/Contexts.h"
#include "game/lib/Localisation.h"
#include "game/lib/Text.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/screens/settings/ChangeNotes.h"
#include "game/widgets/ScrollViewExt.h"
#include "game/widgets/UiController.h"

namespace game {
namespace {

/// The notes of the great update are told as the update itself tells them.
std::string Translated(const std::string& note) {
    const bool isGreatUpdate = note.find("10.01.2020") != note.npos && note.find("0.10.0") != note.npos;
    return isGreatUpdate ? T("UpdateNotes/010/Summary") : note;
}

std::vector<std::string> LoadFor(const std::string& language) {
    for (const std::string& file : {"locale/changenotes_" + language + ".txt", std::string("locale/changenotes.txt")}) {
        const std::optional<std::string> text = engine::Resources::Text(file);
        if (text && !text->empty()) return ChangeNotes::Read(*text);
    }
    return {};
}

}  // namespace

std::vector<std::string> ChangeNotes::Read(std::string_view text) {
    std::vector<std::string> notes;
    std::string note;
    while (!text.empty()) {
        const size_t end = std::min(text.find_first_of("\r\n"), text.size());
        const std::string_view line = text.substr(0, end);
        text.remove_prefix(std::min(end + (text.substr(end, 2) == "\r\n" ? 2 : 1), text.size()));
        if (line.find("----") == line.npos) {
            note.append(line) += '\n';
            continue;
        }
        notes.push_back(Translated(std::exchange(note, {})));
    }
    if (note.find_first_not_of(" \t\n") != note.npos) notes.push_back(Translated(note));
    return notes;
}

ChangeNotes::Page ChangeNotes::PageAt(size_t page, size_t noteCount) {
    const size_t later = kNotesPerPage * (PageCount(noteCount) - page - 1);
    const size_t end = noteCount - later;
    return {end - std::min(end, kNotesPerPage), end};
}

/// What is new in the game, ten notes a page. It opens at the newest.
class ChangeNoteGeneratorView final : public engine::View {
public:
    void OnCreated() override {
        rows_.OnMade = [](Note& row) { row.Keep(row.again->Clicked().Subscribe(ShowGreatUpdateAgain)); };
        Listen(Localisation::Main().onLanguageChanged, [this] { Load(); });
        Listen(previous_->Clicked(), [this] { Show(page_ > 0 ? page_ - 1 : 0); });
        Listen(next_->Clicked(), [this] { Show(std::min(page_ + 1, ChangeNotes::PageCount(notes_.size()) - 1)); });
        Load();
    }
    void OnEnabled() override { Show(page_, !IsFirstVisit()); }

private:
    struct Note : View {
        engine::Ref<engine::Label> text{this, "text"};
        engine::Ref<engine::Button> again{this, "again"};
    };

    /// A new player needs the top of the settings more than the news, above all the languages.
    static bool IsFirstVisit() { return engine::Preferences::Main().GetString("LastChangeLogVersion").empty(); }

    void Load() {
        notes_ = LoadFor(Localisation::Main().Current().code);
        page_ = notes_.empty() ? 0 : ChangeNotes::PageCount(notes_.size()) - 1;
        Show(page_, false);
    }

    void Show(size_t page, bool scrolls = true) {
        pages_->SetActive(notes_.size() > ChangeNotes::kNotesPerPage);
        if (notes_.empty()) return rows_.Show(notes_, [](auto&&...) {});
        page_ = page;
        const size_t pageCount = ChangeNotes::PageCount(notes_.size());
        pageText_->SetText(Format("{0}/{1}", page + 1, pageCount));
        const auto [first, end] = ChangeNotes::PageAt(page, notes_.size());
        rows_.Show(std::span(notes_).subspan(first, end - first),
                   [](Note& row, const std::string& note) {
                       row.text->SetText(note);
                       row.again->Object().SetActive(note.find("<b>0.10!</b>") != note.npos);
                   });
        if (scrolls && page + 1 == pageCount && end - first > 1 && Object().IsActive())
            StartRoutine(ShowNewest(end - first - 1));
    }

    /// Its news were messages over the map.
    static void ShowGreatUpdateAgain() {
        UiController* ui = UiController::Instance();
        if (CreateNewQuestsSystem::RestartVersionUpgradeInfoQuest(Contexts::sharedInstance()) && ui) ui->HideCurrent();
    }

    engine::Routine ShowNewest(size_t row) {
        co_await engine::Frames(2);
        auto* list = Object().GetInParents<engine::ScrollView>();
        if (list) ScrollViewExt::CenterOnItem(*list, rows_.At(row).Transform(), 0);
    }

    engine::Ref<engine::SceneObject> pages_{this, "pages"};
    engine::Ref<engine::Button> previous_{this, "previous"}, next_{this, "next"};
    engine::Ref<engine::Label> pageText_{this, "pageText"};
    engine::Rows<Note> rows_{this, "note"};
    std::vector<std::string> notes_;
    size_t page_ = 0;
};
const engine::Registered<ChangeNoteGeneratorView> kChangeNoteGeneratorView{"ChangeNoteGeneratorView"};

}  // namespace game
