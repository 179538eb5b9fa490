#include "data/Owner.h"

namespace rt {

Owner* forever() {
    static Owner owner;
    return &owner;
}

} // namespace rt
