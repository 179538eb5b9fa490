#pragma once

#include "games/bubble/balls/storage/StorageBall.h"

namespace hollyfen {

// Not built yet.
class BasketBall : public StorageBall {};

} // namespace hollyfen
