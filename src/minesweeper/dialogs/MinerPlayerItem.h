#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

class SocApiUser;

// A row of the top list, with the prize for this place. If the server has not sent the player's name, the row loads it from the
// social network and stores it in `entry`.
class MinerPlayerItem : public Container {
public:
    explicit MinerPlayerItem(rt::Value entry) : entry_(std::move(entry)) {}
    static std::string ownName();

protected:
    std::string parseUIClass() const override { return byOrientation("TopElement", "TopElementLand"); }
    void created() override;

private:
    void showName(const std::string& name);
    void showAvatar();
    void showPrize();
    void loadProfile();
    void onProfile(const SocApiUser& user);

    rt::Value entry_;
};

} // namespace hollyfen
