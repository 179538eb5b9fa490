#include "games/bubble/cells/CellGround.h"

// Not built yet.
namespace hollyfen {

void CellGround::created() {}
void CellGround::changeType(int ground) { ground_ = ground; }

} // namespace hollyfen
