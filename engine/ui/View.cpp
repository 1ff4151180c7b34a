#include "engine/ui/View.h"

#include <cstdlib>
#include <cxxabi.h>
#include <memory>

#include "engine/ui/RectTransform.h"

namespace engine {

Field::Field(View* owner, std::string_view name, bool required) : name_(name), required_(required) {
    owner->fields_.push_back(this);
}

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
