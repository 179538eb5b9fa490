#pragma once

#include "runtime/display/Touch.h"
#include "social/FriendData.h"
#include "toolkit/containers/Container.h"

#include <optional>

namespace hollyfen {

// One card of the friends' top list: picture, name and score, a heart that sends a life, and a web on a friend who is stuck.
class TopListItem : public Container {
public:
    static constexpr const char* TRIGGERED = "triggered"; // the heart was tapped while it is enabled
    static constexpr const char* DISABLED = "1";          // frames of the heart
    static constexpr const char* UNSELECTED = "2";
    static constexpr const char* SELECTED = "3";

    static std::shared_ptr<TopListItem> factory(const FriendData& data);
    const FriendData& friendData() const { return data_; }
    void checkSentAndUpdate();
    bool enabled() const { return enabled_; }
    void setEnabled(bool on);

protected:
    std::string parseUIClass() const override { return "TopListItemMobile"; }

private:
    void setData(const FriendData& data);
    void showVipSticker();
    void onHeartTouch(rt::TouchEvent& event);
    void onWebTouch(rt::TouchEvent& event);
    bool isTap(const rt::TouchEvent& event);

    FriendData data_;
    Container* heart_ = nullptr;
    bool enabled_ = false;
    // Screen position where the touch began. None after the finger has moved too far for a tap.
    std::optional<rt::Point> pressedAt_;
};

} // namespace hollyfen
