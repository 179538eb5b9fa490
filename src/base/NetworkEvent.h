#pragma once

#include "runtime/data/Event.h"

namespace hollyfen {

// Events of the game server and the social networks. Listeners must take an rt::Event&, not a NetworkEvent&, because some events
// are dispatched as a plain rt::Event.
class NetworkEvent : public rt::Event {
public:
    // The next four events are dispatched on PellSocApi::GLOBAL_DISPATCHER().
    static constexpr const char* API_READY = "api_ready";
    static constexpr const char* INIT_OK = "init_ok";
    static constexpr const char* FRIENDS_APP_LIST_LOADED = "friends_app_list_loaded";
    static constexpr const char* FRIENDS_LIST_LOADED = "friends_list_loaded";
    // The next events, from AUTH_OK to PRELOADER_END, are dispatched on Connection::GLOBAL_DISPATCHER().
    static constexpr const char* AUTH_OK = "auth_ok";
    static constexpr const char* UPDATE_USER = "update_user";                   // data: the player's record; may be absent
    static constexpr const char* UPDATE_USER_BOOSTERS = "update_user_boosters"; // data: list of boosters; may be absent
    static constexpr const char* UPDATE_SALES = "update_stock"; // a sale in the shop may have begun, changed or ended
    static constexpr const char* LANG_READY = "lang_ready";
    static constexpr const char* FRIEND_COLLECTED = "friend_collected";
    // A friend who was stuck on a level is no longer stuck. Data: a record with the friend's `id`.
    static constexpr const char* UNJAMMED_FRIEND = "unjammed_friend";
    static constexpr const char* JAMMED_FRIENDS_UPDATED = "jammed_friends_updated";
    static constexpr const char* APP_PRODUCTS_LOADED = "app_products_loaded";
    static constexpr const char* PRELOADER_END = "preloader_end";
    // The next four events are not dispatched on a global dispatcher. QuestManager itself dispatches QUEST, and
    // NetworkChecker itself dispatches STARTED_NET_CKECKING. The other two events are never dispatched.
    static constexpr const char* V_ACTION_CHANGE = "v_action_change";
    static constexpr const char* QUEST = "quest";
    static constexpr const char* NET_CHECKED = "net_checked";
    static constexpr const char* STARTED_NET_CKECKING = "started_net_checking";

    using rt::Event::Event;
};

} // namespace hollyfen
