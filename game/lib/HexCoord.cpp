#include "game/lib/HexCoord.h"
