#pragma once
#include "engine/ui/View.h"

namespace engine {

/// Fills the view's fields. One that finds nothing is logged with the template's place and gets a stand-in.
void BindFields(View& view);
/// The same for all views on the object.
void BindFields(const SceneObject& object);

}  // namespace engine
