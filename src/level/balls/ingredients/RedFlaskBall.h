#pragma once

#include "level/balls/ingredients/FlaskBall.h"

namespace hollyfen {

// Not built yet.
class RedFlaskBall : public FlaskBall {};

} // namespace hollyfen
