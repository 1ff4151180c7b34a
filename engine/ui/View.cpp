#include "engine/ui/View.h"

#include <cstdlib>
#include <cxxabi.h>
#include <memory>

#include "engine/ui/Bars.h"
#include "engine/ui/Box.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Selectable.h"
#include "engine/ui/Toggle.h"

namespace engine {

template class Ref<SceneObject>;
template class Ref<Box>;
template class Ref<Button>;
template class Ref<CanvasGroup>;
template class Ref<Label>;
template class Ref<Picture>;
template class Ref<RectTransform>;
template class Ref<ScrollBar>;
template class Ref<ScrollView>;
template class Ref<Toggle>;

Field::Field(View* owner, std::string_view name, bool required) : name_(name), required_(required) {
    owner->fields_.push_back(this);
}

View::View() = default;
View::~View() = default;

std::string ClassName(const std::type_info& type) {
    const std::unique_ptr<char, decltype(&std::free)> full(abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr),
                                                           &std::free);
    const std::string name = full ? full.get() : type.name();
    return name.substr(name.rfind(':') + 1);
}

RectTransform& View::Transform() const {
    if (!rect_) rect_ = Object().Get<RectTransform>();
    if (!rect_) rect_ = Object().Add<RectTransform>();
    return *rect_;
}

}  // namespace engine
