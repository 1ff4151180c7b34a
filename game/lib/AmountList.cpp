#include "game/lib/AmountList.h"

#include "game/lib/Description.h"
#include "game/lib/Enums.h"

namespace game {

template <NamedEnum Kind>
void AmountList<Kind>::Entry::Describe(Description& d) {
    d("T", T);
    d("V", V);
}

template <NamedEnum Kind>
void AmountList<Kind>::Describe(Description& d) {
    d.Version("1");
    d("R", R);
}

template class AmountList<ResourceType>;
template class AmountList<BuildingType>;

}  // namespace game
