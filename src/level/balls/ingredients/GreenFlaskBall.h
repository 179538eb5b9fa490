#pragma once

#include "level/balls/ingredients/FlaskBall.h"

namespace hollyfen {

// Not built yet.
class GreenFlaskBall : public FlaskBall {};

} // namespace hollyfen
