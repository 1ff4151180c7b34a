#include "game/lib/AmountList.h"

#include "game/lib/Enums.h"
#include "game/lib/Schema.h"

namespace game {

template <NamedEnum Kind>
void AmountList<Kind>::Entry::Describe(Schema& d) {
    d("T", T);
    d("V", V);
}

template <NamedEnum Kind>
void AmountList<Kind>::Describe(Schema& d) {
    d.Version("1");
    d("R", R);
}

template class AmountList<ResourceType>;
template class AmountList<BuildingType>;

}  // namespace game
