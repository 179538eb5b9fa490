#pragma once

#include "social/networks/SocApiNetwork.h"

namespace hollyfen {

// VK. Not built yet.
class VKMNetwork : public SocApiNetwork {
public:
    using SocApiNetwork::SocApiNetwork;
};

} // namespace hollyfen
