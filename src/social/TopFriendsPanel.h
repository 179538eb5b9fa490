#pragma once

#include "runtime/data/Value.h"
#include "social/FriendData.h"
#include "toolkit/containers/Container.h"

#include <functional>
#include <optional>

namespace hollyfen {

class Dialog;

// A panel with the top list of a level: the player and the player's friends, sorted by their best scores.
// A guest sees a connect button instead. After the login, the panel dispatches SocNetworkButtonMobile::CONNECTED_EVENT.
class TopFriendsPanel : public Container {
public:
    static constexpr double TWEEN_DURATION = 0.666;
    static constexpr std::size_t MAX_ROWS = 20;

    static bool hasAnythingToShow(); // if this returns false, the window needs no space for the panel
    // `level`: a record with the level's `id`, and with the player's new `score` if `afterLevel` is true
    // `afterLevel`: true if the player has just finished this level
    static std::shared_ptr<TopFriendsPanel> create(const rt::Value& level, bool afterLevel = false);
    TopFriendsPanel(const rt::Value& level, bool afterLevel);

    // The panel must be added to the window before show() or init() is called.
    void show(Dialog& window); // calls init(), then moves the panel onto the screen
    void init(Dialog& window);
    void smartHide(std::function<void()> afterwards = {}); // fades the panel out, then calls `afterwards`
    void hide();
    void destroy() { destruct(); }
    const std::vector<FriendData>& friendsData() const { return friendsData_; } // sorted by score, the highest score first

protected:
    std::string parseUIClass() const override { return isPortrait_ ? "TopFriendsListMobilePort" : "TopFriendsListMobile"; }

private:
    void rankFriends();
    void storeTopScoringFriends() const;
    void showRows();
    void onSendLife(rt::Event& event);
    static void sendLife(const std::string& friendId);

    rt::Rect panelBounds() const;
    rt::Point shownPosition() const;
    rt::Point hiddenPosition() const;
    void showLoginOrPermissionRequest();
    void showLoginButton();
    void requestFriendsPermission();
    void onPermissionGranted();
    void onFriendsLoaded();

    int levelId_;
    std::optional<int> newScore_;
    bool isPortrait_;
    Dialog* window_ = nullptr; // the window that owns this panel
    std::vector<FriendData> friendsData_;
    std::function<void()> onHidden_;
};

} // namespace hollyfen
