/*
 * Builds trees of scene objects from template files. Library reads all the files on first use,
 * keeps their text and makes a Blueprint of a template when it is first asked for; Builder turns a
 * blueprint into objects. Each object remembers its blueprint as its origin, which Copy and Repair
 * go back to, so blueprints have to live as long as the program may use those objects. When files
 * change, the texts, the skins and the animations are replaced, while objects that stand already
 * are left alone.
 */
#include "engine/ui/Template.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <memory>

#include "engine/base/Log.h"
#include "engine/storage/Resources.h"
#include "engine/ui/Animation.h"
#include "engine/ui/Blueprint.h"
#include "engine/ui/FieldBinder.h"
#include "engine/ui/Layout.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/Skin.h"

namespace engine {
namespace {

constexpr std::string_view kFolder = "templates", kExtension = ".ui";

/// All template files, read when the first template is asked for.
class Library {
public:
    static Library& Get() {
        static Library library;
        return library;
    }

    /// Takes the place of what the file said before.
    void Read(const std::string& file, std::string_view content) {
        // Without this, each name in the file would clash with its own earlier definition and be
        // refused as a second one.
        text_.Forget(file);
        text_.Read(file, content);
        // Objects point to their blueprints as origins. Moving the unique_ptr keeps the blueprint
        // at its address, so those pointers stay good while new objects get new blueprints.
        for (auto& [name, blueprint] : blueprints_) outdated_.push_back(std::move(blueprint));
        blueprints_.clear();
        DefineLooks();
    }

    /// Answers whether there were any.
    bool ReadChangedFiles() {
        const Files now = FindFiles();
        bool changed = false;
        for (const auto& [file, time] : now) {
            const auto known = files_.find(file);
            // A file is left out only if it is known and its time is the same; a new file is
            // therefore read like a changed one.
            if (known != files_.end() && known->second == time) continue;
            Read(file, Resources::Text(file).value_or(""));
            changed = true;
        }
        files_ = now;
        return changed;
    }

    const Blueprint& Find(std::string_view name) {
        const auto found = blueprints_.find(name);
        if (found != blueprints_.end()) return *found->second;
        return *blueprints_.emplace(name, MakeBlueprint(text_, name)).first->second;
    }

    const TemplateText& Text() const { return text_; }

private:
    using Files = std::map<std::string, std::filesystem::file_time_type>;

    Library() : files_(FindFiles()) {
        if (files_.empty()) Log::Error("There are no templates in " + (Resources::Folder() / kFolder).string());
        for (const auto& [file, time] : files_) text_.Read(file, Resources::Text(file).value_or(""));
        // Waits until all files are read, since a skin may be made from one that stands in a later
        // file.
        DefineLooks();
    }

    static Files FindFiles() {
        Files files;
        std::error_code error;
        // With an error code, a folder that is not there gives an empty range instead of an
        // exception, and the constructor logs that there are no templates.
        for (const auto& entry : std::filesystem::recursive_directory_iterator(Resources::Folder() / kFolder, error))
            if (entry.path().extension() == kExtension)
                files[std::filesystem::relative(entry.path(), Resources::Folder()).generic_string()] =
                    entry.last_write_time(error);
        return files;
    }

    void DefineLooks() const {
        Skin::Define(text_);
        Animation::Define(text_);
    }

    Files files_;  // with the times of their last changes
    TemplateText text_;
    std::map<std::string, std::unique_ptr<Blueprint>, std::less<>> blueprints_;
    std::vector<std::unique_ptr<Blueprint>> outdated_;  // objects may still be copied by them
};

class Builder {
public:
    /// The object stays inactive until it is complete; then its components are created.
    SceneObject* Build(const Blueprint& plan, SceneObject* parent, bool active) {
        SceneObject* root = BuildObject(plan, parent);
        // Fields are bound only now that the whole tree stands, and before the root becomes
        // active, so views find them filled when they are created.
        for (View* view : views_) BindFields(*view);
        if (active) root->SetActive(true);
        return root;
    }

private:
    SceneObject* BuildObject(const Blueprint& plan, SceneObject* parent) {
        SceneObject* object = SceneObject::Create(plan.name, parent);
        object->SetActive(false);
        object->SetOrigin(&plan);
        if (!plan.layer.empty()) object->SetLayer(plan.layer);
        if (plan.hasRectangle) AddRectangle(plan, *object);
        Place(plan, *object);
        for (const Blueprint::Part& part : plan.parts) AddPart(part, *object);
        for (const auto& child : plan.children) {
            SceneObject* built = BuildObject(*child, object);
            // This sets only the child's own switch. The root above it is still inactive, so
            // nothing comes to life yet.
            if (child->active) built->SetActive(true);
        }
        return object;
    }

    static void AddRectangle(const Blueprint& plan, SceneObject& object) {
        auto* rect = object.Add<RectTransform>();
        rect->Attach();
        plan.rect.ApplyTo(*rect);

        if (plan.rect.FitsWidth() || plan.rect.FitsHeight()) {
            auto* fitter = object.Add<ContentFitter>();
            fitter->Set(plan.rect.FitsWidth(), plan.rect.FitsHeight());
        }
        if (plan.rect.width || plan.rect.height || plan.grow || plan.minSize || plan.rect.IsFree()) {
            auto* element = object.Add<LayoutElement>();
            // A value of -1 stands for one that the template does not give: a width of 200 without
            // a height becomes {200, -1}.
            element->SetPreferred({plan.rect.width.value_or(-1), plan.rect.height.value_or(-1)});
            element->SetMin(plan.minSize.value_or(Vector2{-1, -1}));
            element->SetGrow(plan.grow.value_or(0));
            element->SetIgnored(plan.rect.IsFree());
        }
    }

    static void Place(const Blueprint& plan, SceneObject& object) {
        if (plan.position) object.SetLocalPosition(*plan.position);
        if (plan.scale) object.SetLocalScale(*plan.scale);
        if (!plan.turn) return;
        // Turns about different axes cannot be swapped, so changing the order of these factors
        // would turn objects that use more than one angle differently.
        object.SetLocalRotation(Quaternion::AroundAxis({0, 1, 0}, plan.turn->y) *
                                Quaternion::AroundAxis({1, 0, 0}, plan.turn->x) *
                                Quaternion::AroundAxis({0, 0, 1}, plan.turn->z));
    }

    void AddPart(const Blueprint::Part& part, SceneObject& object) {
        Component* component = part.type->AddTo(object);
        for (const Blueprint::Setting& setting : part.settings) {
            std::string reason;
            try {
                // A setter refuses a value by answering false or by throwing, which adds a reason.
                // Either way only this setting is logged, and the loop goes on with the rest.
                if (setting.attribute->set(*component, setting.value)) continue;
            } catch (const std::invalid_argument& error) {
                reason = std::string(": ") + error.what();
            }
            // The value may come from far above, as a parameter; the path leads to the template that gives it.
            Log::Error(TemplateError(setting.place, "\"" + setting.value + "\" is no value of \"" +
                                                        std::string(setting.attribute->name) + "\" in " +
                                                        object.Path() + reason)
                           .what());
        }
        if (auto* view = dynamic_cast<View*>(component); view && !view->Fields().empty()) views_.push_back(view);
    }

    std::vector<View*> views_;
};

}  // namespace

SceneObject* Template::Instantiate(std::string_view name, SceneObject* parent) {
    const Blueprint& plan = Library::Get().Find(name);
    return Builder().Build(plan, parent, plan.active);
}

SceneObject* Template::Copy(SceneObject& object, SceneObject* parent) {
    if (!parent) parent = object.Parent();
    // The copy follows the blueprint, not the present state of the object; only the active switch
    // is taken from it. Objects inside a template have an origin as well, so they can be copied on
    // their own. Without an origin the caller still gets an object, but an empty one.
    if (const Blueprint* plan = object.Origin()) return Builder().Build(*plan, parent, object.IsActiveSelf());
    Log::Error(object.Path() + " does not come from a template and cannot be copied");
    return SceneObject::Create(object.Name(), parent);
}

void Template::Repair(SceneObject& object, const std::type_info& missing, const std::function<void()>& add) {
    const Blueprint* plan = object.Origin();
    const SourcePlace place = plan ? plan->place : SourcePlace{object.Path()};
    Log::Error(TemplateError(place, "\"" + object.Name() + "\" has no " + ClassName(missing)).what());
    const bool active = object.IsActiveSelf();
    // The object is switched off so that the added component is not created before its fields are
    // bound. The old state comes back at the end, so an inactive object stays inactive.
    object.SetActive(false);
    add();
    BindFields(object);
    object.SetActive(active);
}

std::vector<std::string> Template::Names() {
    std::vector<std::string> names;
    for (const auto& [name, definition] : Library::Get().Text().definitions) names.push_back(name);
    return names;
}

void Template::Read(const std::string& file, std::string_view text) { Library::Get().Read(file, text); }

void Template::ReadChangedFiles() {
    // Raised once for all changed files together, and not at all if there were none.
    // Template::Read does not raise it.
    if (Library::Get().ReadChangedFiles()) Changed().Raise();
}

Event<>& Template::Changed() {
    static Event<> changed;
    return changed;
}

}  // namespace engine
