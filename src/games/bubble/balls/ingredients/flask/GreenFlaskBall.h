#pragma once

#include "games/bubble/balls/ingredients/flask/FlaskBall.h"

namespace hollyfen {

// Not built yet.
class GreenFlaskBall : public FlaskBall {};

} // namespace hollyfen
