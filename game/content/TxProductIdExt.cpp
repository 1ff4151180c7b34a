/*
 * Reads the kind, class, tier, luck and map of a product from its id, and builds ids in the same
 * layout. GetIdType looks at the first letters, and the other readers depend on it to know at
 * which place their letter or digit stands. Only the governor's map is found by splitting at the
 * dots.
 */
#include "game/content/TxProductIdExt.h"

#include <charconv>
#include <stdexcept>

#include "game/lib/StringExt.h"
#include "game/lib/Text.h"

namespace game {

namespace {

constexpr std::string_view kClassLetters = "FMSA";  // in the order of GovernorClass

// A place past the end gives a null character, which matches no letter, so short ids need no
// length checks.
char At(std::string_view id, size_t place) { return place < id.size() ? id[place] : '\0'; }
std::string LetterOf(GovernorClass governorClass) { return {kClassLetters[static_cast<size_t>(governorClass)]}; }

}  // namespace

ProductIdType TxProductIdExt::GetIdType(std::string_view id) {
    switch (At(id, 0)) {
        case 'D':
            return ProductIdType::DropTable;
        case 'P':
            return ProductIdType::PermaUpgrade;
        case 'T':
            return At(id, 1) == 'b' ? ProductIdType::TimedBooster : ProductIdType::Unknown;
        case 'C':
            return ProductIdType::Coffer;
        case 'L':
            return ProductIdType::LootChest;
        case 'G':
            return ProductIdType::Governor;
        case 'U':
            return ProductIdType::TraitUproll;
        case 'M':
            return ProductIdType::Misc;
        case 'R':
            // Reroll and Remove share their first two letters, so the third decides.
            if (At(id, 2) == 'r') return ProductIdType::TraitReroll;
            return At(id, 2) == 'm' ? ProductIdType::TraitRemove : ProductIdType::Unknown;
        default:
            return ProductIdType::Unknown;
    }
}

int TxProductIdExt::GetTier(std::string_view id) {
    const char last = id.empty() ? '\0' : id.back();
    // Only one digit is read: an id ending in 12 has tier 2.
    return last >= '0' && last <= '9' ? last - '0' : -1;
}

GovernorClass TxProductIdExt::GetGovernorClass(std::string_view id) {
    const ProductIdType type = GetIdType(id);
    // In "Gov.M.Rnd.4" the class is at place 4; in "Reroll.v1.2.F" it is at 12, after the luck
    // digit. Remove ids may lack that digit, as in "Remove.v1.S.2", and then the class moves up to
    // 10.
    size_t place = type == ProductIdType::Governor ? 4 : 12;
    const bool isShortForm =
        type == ProductIdType::TraitRemove && kClassLetters.find(At(id, 10)) != std::string_view::npos;
    if (isShortForm) place = 10;
    const size_t found = kClassLetters.find(At(id, place));
    if (found == std::string_view::npos) {
        throw std::out_of_range(
            Format("This is not a goverclass {0} in prod id {1}", id.substr(std::min(place, id.size()), 1), id));
    }
    return static_cast<GovernorClass>(found);
}

int TxProductIdExt::GetGovernorMaxMap(std::string_view id) {
    const std::vector<std::string_view> parts = StringExt::Split(id, ".");
    if (parts.size() < 4 || parts[0] != "Gov" || parts[2] != "Rnd") return -1;
    const char* const end = parts[3].data() + parts[3].size();
    int map = -1;
    const auto [stop, error] = std::from_chars(parts[3].data(), end, map);
    // The number must fill the whole part: "4" gives 4, while "4x", an empty part or a number too
    // large for an int gives -1.
    return error == std::errc() && stop == end ? map : -1;
}

std::string TxProductIdExt::CreateGovernorId(GovernorClass governorClass, int highestPlayedMap) {
    return Format("Gov.{0}.Rnd.{1}", LetterOf(governorClass), highestPlayedMap);
}

// Meaningful only for reroll and uproll ids, where place 10 holds the luck digit. Other ids give
// an arbitrary number, so check the kind first.
int TxProductIdExt::GetRerollLuck(std::string_view id) { return At(id, 10) - '0'; }

TxProductIdExt::RerollParms TxProductIdExt::GetRerollParmsFromProductId(std::string_view id) {
    // This check comes first because the class and luck are read from places that fit only these
    // ids.
    if (!IsTraitRerollItem(id)) throw std::invalid_argument("Unknown reroll product");
    return {GetGovernorClass(id), GetIdType(id) == ProductIdType::TraitUproll,
            id.find(ALL_TRAIT_REROLL) != std::string_view::npos, GetRerollLuck(id)};
}

std::string TxProductIdExt::GetProductIdForReroll(const RerollParms& parms) {
    // The tier is left out, so items that differ only in tier share one count. Luck 2, food and
    // all traits give "Reroll.v1.2.F.AllT".
    return Format(parms.IsUproll ? "Uproll.v1.{0}.{1}{2}" : "Reroll.v1.{0}.{1}{2}", parms.Luck, LetterOf(parms.Class),
                  parms.AllTraits ? ALL_TRAIT_REROLL : "");
}

std::string TxProductIdExt::GetProductIdForRemove(GovernorClass governorClass, bool gentle) {
    // The second really begins so; saves have counted removals under it from the beginning.
    return Format(gentle ? "Remove.v1.{0}.3" : "Uproll.v1.{0}.2", LetterOf(governorClass));
}

}  // namespace game
