#include "game/lib/ResourceTools.h"

#include <charconv>
#include <stdexcept>

#include "game/lib/Localisation.h"
#include "game/lib/Published.h"
#include "game/lib/StringExt.h"

namespace game {

namespace {

constexpr size_t Index(ResourceType type) { return static_cast<size_t>(type); }

/// The last place stands for Count and everything above.
struct Categories {
    std::array<ResourceType, ResourceTools::NUMRES + 1> category, next;
    std::array<double, ResourceTools::NUMRES + 1> value{};
    std::array<int, ResourceTools::NUMCATEGORIES> count{};

    Categories() {
        category.fill(ResourceType::Count);
        next.fill(ResourceType::Count);
    }
    friend bool operator==(const Categories&, const Categories&) = default;

    void Add(ResourceType of, const ResourceList& table) {
        category[Index(of)] = of;
        ResourceType last = of;
        for (const auto& [type, worth] : table) {
            next[Index(last)] = type;
            last = type;
            category[Index(type)] = of;
            value[Index(type)] = worth;
        }
        next[Index(last)] = ResourceType::Count;
    }
};

Published<Categories>& Tables() {
    static Published<Categories> tables{Categories()};
    return tables;
}

size_t Place(ResourceType type) { return std::min(Index(type), Index(ResourceType::Count)); }

}  // namespace

void ResourceTools::SetupLookupTables(const ResourceList& food, const ResourceList& wood, const ResourceList& science) {
    Categories tables;
    tables.Add(ResourceType::Food, food);
    tables.Add(ResourceType::Wood, wood);
    tables.Add(ResourceType::Science, science);

    // Oil is not in the game any more.
    tables.next[Index(ResourceType::Pigment)] = tables.next[Index(ResourceType::Oil)];
    tables.category[Index(ResourceType::Oil)] = ResourceType::Count;

    for (const ResourceType category : tables.category) {
        if (category != ResourceType::Count) ++tables.count[Index(category)];
    }
    for (int& count : tables.count) --count;
    Tables().Set(tables);
}

ResourceType ResourceTools::GetCategory(ResourceType type) { return Tables().Get().category[Place(type)]; }
ResourceType ResourceTools::NextInCategory(ResourceType type) { return Tables().Get().next[Place(type)]; }
int ResourceTools::CountInCategory(ResourceType category) { return Tables().Get().count.at(Index(category)); }

void ResourceTools::SummarizeVirtualInPlace(ResourceList& resources) {
    const Categories& tables = Tables().Get();
    for (int i = resources.Count() - 1; i >= 0; --i) {
        const auto [type, amount] = (*resources.R)[static_cast<size_t>(i)];
        if (IsCategory(type) || amount == 0) continue;
        const ResourceType category = tables.category[Place(type)];
        if (category == ResourceType::Count) throw std::out_of_range(ToString(type) + " belongs to no category");

        // A new entry for the category moves this one on by a place.
        const int before = resources.Count();
        resources.AddResource(category, tables.value[Place(type)] * amount);
        i += resources.Count() - before;
        resources.SetResource(type, 0);
    }
}

void ResourceTools::SummarizeVirtual(const ResourceList& resources, ResourceList& out) {
    out.CopyFrom(resources);
    SummarizeVirtualInPlace(out);
}

ResourceType ResourceTools::TryParseString(std::string_view text) {
    text = StringExt::Trim(text);
    int number = NUMRES;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    const bool isNumber = error == std::errc{} && end == text.data() + text.size() && number >= 0 && number < NUMRES;
    return isNumber ? static_cast<ResourceType>(number) : ParseEnum<ResourceType>(text).value_or(ResourceType::Count);
}

std::string ResourceTypeTools::GetName(ResourceType type, bool plural) {
    const std::string name = ToString(type);
    const Localisation& texts = Localisation::Main();
    const std::string* translation = texts.Translation("Resource/" + name);
    return translation ? std::string(texts.PluralForm(*translation, plural ? 2 : 1)) : name;
}

}  // namespace game
