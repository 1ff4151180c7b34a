#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Rows.h"
#include "game/lib/Localisation.h"
#include "game/lib/Text.h"

namespace game {

/// Questions that players ask, with their answers: the terms FAQ/1, FAQ/2 and so on, up to the first that is missing.
class FaqGeneratorView final : public engine::View {
public:
    void OnCreated() override {
        std::vector<std::string> terms;
        const auto next = [&] { return "FAQ/" + std::to_string(terms.size() + 1); };
        while (Localisation::Main().Has(next())) terms.push_back(next());
        rows_.Show(terms, [](Answer& row, const std::string& term) { row.text->SetCaption({T(term), term}); });
    }

private:
    struct Answer : View {
        engine::Ref<engine::Label> text{this, "text"};
    };
    engine::Rows<Answer> rows_{this, "answer"};
};
const engine::Registered<FaqGeneratorView> kFaqGeneratorView{"FaqGeneratorView"};

}  // namespace game
