#pragma once

#include "social/networks/SocApiNetwork.h"

namespace hollyfen {

// The adapter for guests, who use no social network. A guest has no friends. Functions that load users call back immediately.
// Requests and posts do nothing.
class NoNetwork : public SocApiNetwork {
public:
    using SocApiNetwork::SocApiNetwork;
    std::string getUserNetworkId() const override { return "1"; }
    void getAppUserInfo(UsersCallback callback) override;
    void getProfiles(const UserIds& ids, UsersCallback callback) override;
    void getUserSettings(OwnedCallback<> callback) override { callback(); }
    std::string getLanguage() const override;
    std::string loginData() const override { return "NO"; }

protected:
    bool allowsOnlyOneOrder() const override { return false; }
};

} // namespace hollyfen
