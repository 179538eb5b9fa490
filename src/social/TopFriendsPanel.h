#pragma once

#include "runtime/data/Value.h"
#include "social/FriendData.h"
#include "toolkit/containers/Container.h"

#include <functional>
#include <optional>

namespace hollyfen {

class Dialog;

// The friends by their best score on a level, with the player among them: at the right edge of a wide screen, at the lower edge
// of an upright one. It lives within one showing of a window, which makes a new one when the screen is turned. A guest is invited
// to connect instead; the panel passes that button's CONNECTED_EVENT on.
class TopFriendsPanel : public Container {
public:
    static constexpr double TWEEN_DURATION = 0.666;
    static constexpr std::size_t MOST_ROWS = 20;

    static bool hasAnythingToShow(); // if not, a window keeps no room for it
    // `level`: a record with its `id`. `afterLevel`: its `score` has just been made, and the player is listed in any case.
    static std::shared_ptr<TopFriendsPanel> factory(const rt::Value& level, bool afterLevel = false);
    TopFriendsPanel(const rt::Value& level, bool afterLevel);

    // Both once it lies in the window.
    void show(Dialog& window); // it slides in
    void init(Dialog& window);
    void smartHide(std::function<void()> afterwards = {}); // it fades out
    void hide();
    void destroy() { destruct(); }
    const std::vector<FriendData>& friendsData() const { return friendsData_; } // best first

protected:
    std::string parseUIClass() const override { return upright_ ? "TopFriendsListMobilePort" : "TopFriendsListMobile"; }

private:
    void rank();
    void chooseBestFriends() const;
    void showRows();
    void onSendLife(rt::Event& event);

    rt::Point placeOnScreen(bool inSight) const;
    void showSocialArea();
    void offerLogin();
    void onAllow();
    void onPermission();
    void onFriendsLoaded();

    int level_;
    std::optional<int> scoreJustMade_;
    bool upright_;
    Dialog* window_ = nullptr; // its owner
    std::vector<FriendData> friendsData_;
    std::function<void()> call_;
};

} // namespace hollyfen
