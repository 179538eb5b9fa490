#pragma once

#include "runtime/display/Touch.h"
#include "social/FriendData.h"
#include "toolkit/containers/Container.h"

#include <optional>

namespace hollyfen {

// The card of one person in the top list of a level. A tap on the heart sends a life to this friend.
// A tap on the spider's web helps a friend who is stuck on a level.
class TopListItem : public Container {
public:
    static constexpr const char* TRIGGERED = "triggered"; // event: the player has tapped the heart to send a life
    // The names of the heart's three pictures.
    static constexpr const char* DISABLED = "1";
    static constexpr const char* UNSELECTED = "2";
    static constexpr const char* SELECTED = "3";

    static std::shared_ptr<TopListItem> create(const FriendData& data);
    const FriendData& friendData() const { return friendData_; }
    void checkSentAndUpdate();
    bool isEnabled() const { return enabled_; }
    void setEnabled(bool on);

protected:
    std::string parseUIClass() const override { return "TopListItemMobile"; }

private:
    void setData(const FriendData& data);
    void showVipSticker();
    void onHeartTouch(rt::TouchEvent& event);
    void onSpiderWebTouch(rt::TouchEvent& event);
    bool completesTap(const rt::TouchEvent& event);

    FriendData friendData_;
    Container* heart_ = nullptr;
    bool enabled_ = false;
    // The screen position where the current touch began. Has no value if there is no touch, or if the finger has moved too far
    // for a tap.
    std::optional<rt::Point> pressPoint_;
};

} // namespace hollyfen
