#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

class SocApiUser;

// A row of the tournament's top list. If `entry` contains no name, the row loads the player's name and photo into `entry`.
class MinerPlayerItem : public Container {
public:
    explicit MinerPlayerItem(rt::Value entry) : topListEntry_(std::move(entry)) {}
    static std::string currentPlayerName();

protected:
    std::string parseUIClass() const override { return byOrientation("TopElement", "TopElementLand"); }
    void onCreated() override;

private:
    void showName(const std::string& name);
    void showAvatar();
    void showPrize();
    void loadName();
    void loadProfile();
    void onProfileLoaded(const SocApiUser& user);

    rt::Value topListEntry_;
};

} // namespace hollyfen
