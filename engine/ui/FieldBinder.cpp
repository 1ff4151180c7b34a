#include "engine/ui/FieldBinder.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/ui/Blueprint.h"

namespace engine {
namespace {

/// Whether the object carries a view with fields of its own, which keeps what lies below it to itself.
bool IsView(const SceneObject& object) {
    return std::ranges::any_of(object.Components(), [](const auto& component) {
        const auto* view = dynamic_cast<const View*>(component.get());
        return view && !view->Fields().empty();
    });
}

struct Found {
    SceneObject* object;
    int depth;
};

enum class Reach { OutsideOfViews, Everywhere };

/// Adds all objects below that the path names.
void Search(const SceneObject& above, std::string_view path, Reach reach, int depth, std::vector<Found>& found) {
    const size_t slash = path.find('/');
    for (int i = 0; i < above.ChildCount(); ++i) {
        SceneObject* child = above.Child(i);
        if (child->Name() == path.substr(0, slash)) {
            if (slash == path.npos) {
                found.push_back({child, depth});
            } else {
                // The rest was named on purpose, so it may lead into other views.
                Search(*child, path.substr(slash + 1), Reach::Everywhere, depth + 1, found);
            }
        }
        if (reach == Reach::Everywhere || !IsView(*child)) Search(*child, path, reach, depth + 1, found);
    }
}

std::string Describe(const View& view, const Field& field) {
    const std::string name = field.Name().empty() ? "on its own object" : "\"" + std::string(field.Name()) + "\"";
    return ClassName(typeid(view)) + " needs a " + field.Wanted() + " " + name;
}

void Fill(Field& field, View& view, const SourcePlace& place) {
    SceneObject& object = view.Object();
    if (field.Name().empty()) {
        if (field.Take(object) || !field.IsRequired()) return;
        Log::Error(TemplateError(place, Describe(view, field)).what());
        field.TakeStandIn(object);
        return;
    }

    bool hasName = false;
    for (const Reach reach : {Reach::OutsideOfViews, Reach::Everywhere}) {
        std::vector<Found> found;
        Search(object, field.Name(), reach, 0, found);
        hasName = hasName || !found.empty();
        std::erase_if(found, [&](const Found& one) { return !field.Take(*one.object); });
        if (found.empty() && !field.IsRequired()) return;  // an optional part inside another view is that view's
        if (found.empty()) continue;

        const Found nearest = *std::ranges::min_element(found, {}, &Found::depth);
        const auto rivals = std::ranges::count(found, nearest.depth, &Found::depth);
        if (rivals > 1) {
            Log::Error(TemplateError(place, Describe(view, field) + ", but there are " + std::to_string(rivals) +
                                                " side by side; a path would tell which")
                           .what());
        }
        field.Take(*nearest.object);
        return;
    }
    Log::Error(TemplateError(place, Describe(view, field) +
                                        (hasName ? "; the object of that name has none" : "; no object has that name"))
                   .what());
    SceneObject* standIn = SceneObject::Create(std::string(field.Name()), &object);
    field.TakeStandIn(*standIn);
    if (field.Wanted() != ClassName(typeid(view))) BindFields(*standIn);  // or stand-ins would need stand-ins for ever
}

}  // namespace

void BindFields(View& view) {
    const Blueprint* origin = view.Object().Origin();
    const SourcePlace place = origin ? origin->place : SourcePlace{view.Object().Path()};
    for (Field* field : view.Fields()) Fill(*field, view, place);
}

void BindFields(const SceneObject& object) {
    for (size_t i = 0; i < object.Components().size(); ++i)
        if (auto* view = dynamic_cast<View*>(object.Components()[i].get())) BindFields(*view);
}

}  // namespace engine
