#include "game/rules/governors/GovernorClassExt.h"

#include <stdexcept>

#include "game/lib/Text.h"

namespace game {
namespace {

constexpr std::string_view kLetters = "FMSA";  // in the order of GovernorClass
constexpr const char* kNames[] = {"Governor/Class/Cultivator", "Governor/Class/Crafter", "Governor/Class/Scholar",
                                  "Governor/Class/AllClasses"};

char LetterOf(std::string_view traitId) { return traitId.size() > 4 ? traitId[4] : '\0'; }

}  // namespace

ResourceType GovernorClassExt::ClassToResource(GovernorClass governorClass) {
    switch (governorClass) {
        case GovernorClass::Food:
            return ResourceType::Food;
        case GovernorClass::Material:
            return ResourceType::Wood;
        case GovernorClass::Science:
            return ResourceType::Science;
        default:
            throw std::out_of_range("No resource for this class: _class");
    }
}

char GovernorClassExt::ClassToCharacter(GovernorClass governorClass) {
    return kLetters.at(static_cast<size_t>(governorClass));
}

GovernorClass GovernorClassExt::CharToGovernorClass(char letter) {
    const size_t place = kLetters.find(letter);
    if (place == std::string_view::npos) throw std::out_of_range(Format("No governor class has the letter {0}", std::string(1, letter)));
    return static_cast<GovernorClass>(place);
}

bool GovernorClassExt::IsClassMatch(GovernorClass governorClass, GovernorClass other) {
    if (governorClass == GovernorClass::All) throw std::invalid_argument("Invalid input");
    return other == GovernorClass::All || other == governorClass;
}

GovernorClass GovernorClassExt::GetTraitClass(std::string_view traitId) {
    return CharToGovernorClass(LetterOf(traitId));
}

std::string GovernorClassExt::GetClassName(GovernorClass governorClass) {
    return T(kNames[static_cast<size_t>(governorClass)]);
}

std::string GovernorClassExt::GetTraitClassName(std::string_view traitId) {
    const bool isKnown = kLetters.find(LetterOf(traitId)) != std::string_view::npos;
    return isKnown ? GetClassName(GetTraitClass(traitId)) : "";
}

}  // namespace game
