#include "games/bubble/balls/ExtraValueCounter.h"

// Not built yet.
namespace hollyfen {

void ExtraValueCounter::destructor() {}
void ExtraValueCounter::created() {}
void ExtraValueCounter::setValue(int value) { value_ = value; }

} // namespace hollyfen
