#include "game/lib/ResourceTools.h"

#include <charconv>
#include <stdexcept>

#include "game/lib/Localisation.h"
#include "game/lib/StringExt.h"

namespace game {

ResourceCategories::ResourceCategories() {
    category_.fill(ResourceType::Count);
    next_.fill(ResourceType::Count);
}

ResourceCategories::ResourceCategories(const ResourceList& food, const ResourceList& wood, const ResourceList& science)
    : ResourceCategories() {
    Add(ResourceType::Food, food);
    Add(ResourceType::Wood, wood);
    Add(ResourceType::Science, science);

    // Oil is not in the game any more.
    next_[Place(ResourceType::Pigment)] = next_[Place(ResourceType::Oil)];
    category_[Place(ResourceType::Oil)] = ResourceType::Count;

    for (const ResourceType category : category_) {
        if (category != ResourceType::Count) ++count_[Place(category)];
    }
    for (int& count : count_) --count;
}

void ResourceCategories::Add(ResourceType category, const ResourceList& table) {
    category_[Place(category)] = category;
    ResourceType last = category;
    for (const auto& [type, value] : table) {
        value_[Place(type)] = value;
        if (type == category) continue;
        category_[Place(type)] = category;
        next_[Place(last)] = type;
        last = type;
    }
    next_[Place(last)] = ResourceType::Count;
}

namespace {
thread_local const ResourceCategories* inUse = nullptr;
}

void ResourceTools::UseCategories(const ResourceCategories& categories) { inUse = &categories; }
const ResourceCategories& ResourceTools::Categories() {
    static const ResourceCategories none;
    return inUse ? *inUse : none;
}

void ResourceTools::SummarizeVirtualInPlace(ResourceList& resources) {
    const ResourceCategories& categories = Categories();
    for (int i = resources.Count() - 1; i >= 0; --i) {
        const auto [type, amount] = (*resources.R)[static_cast<size_t>(i)];
        if (IsCategory(type) || amount == 0) continue;
        const ResourceType category = categories.CategoryOf(type);
        if (category == ResourceType::Count) throw std::out_of_range(ToString(type) + " belongs to no category");

        // A new entry for the category moves this one on by a place.
        const int before = resources.Count();
        resources.AddResource(category, categories.ValueOf(type) * amount);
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
