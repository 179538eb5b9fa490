#pragma once

#include "net/socialapi/Networks/SocApiNetwork.h"

namespace hollyfen {

// OK. Not built yet.
class OKMNetwork : public SocApiNetwork {
public:
    using SocApiNetwork::SocApiNetwork;
};

} // namespace hollyfen
