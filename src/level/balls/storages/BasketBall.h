#pragma once

#include "level/balls/storages/StorageBall.h"

namespace hollyfen {

// Not built yet.
class BasketBall : public StorageBall {};

} // namespace hollyfen
