#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

class SocApiUser;

// A row of the tournament's top list. It shows a player's place, name, stars and prize. If the name is missing in `entry`, the
// row loads the player's name and photo from the social network and stores them in `entry`.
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
