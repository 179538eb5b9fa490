#pragma once

#include "social/networks/SocApiNetwork.h"

namespace hollyfen {

// OK. Not built yet.
class OKMNetwork : public SocApiNetwork {
public:
    using SocApiNetwork::SocApiNetwork;
};

} // namespace hollyfen
