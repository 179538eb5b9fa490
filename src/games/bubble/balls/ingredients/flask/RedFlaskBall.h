#pragma once

#include "games/bubble/balls/ingredients/IngredientBall.h"

namespace hollyfen {

// Not built yet.
class RedFlaskBall : public IngredientBall {};

} // namespace hollyfen
