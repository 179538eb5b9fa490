#pragma once

#include "social/networks/SocApiNetwork.h"

namespace hollyfen {

// Mail.ru. Not built yet.
class MMMNetwork : public SocApiNetwork {
public:
    using SocApiNetwork::SocApiNetwork;
};

} // namespace hollyfen
