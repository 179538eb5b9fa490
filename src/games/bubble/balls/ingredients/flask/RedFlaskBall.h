#pragma once

#include "games/bubble/balls/ingredients/flask/FlaskBall.h"

namespace hollyfen {

// Not built yet.
class RedFlaskBall : public FlaskBall {};

} // namespace hollyfen
