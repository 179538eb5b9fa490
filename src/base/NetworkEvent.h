#pragma once

#include "runtime/data/Event.h"

namespace hollyfen {

// What the game server's connection and the social networks tell, each on its own `GLOBAL_DISPATCHER()`. What it carries is the
// event's `data`. Listeners take an rt::Event&: who has nothing to add sends the type alone.
class NetworkEvent : public rt::Event {
public:
    // On PellSocApi::GLOBAL_DISPATCHER().
    static constexpr const char* API_READY = "api_ready";
    static constexpr const char* INIT_OK = "init_ok";
    static constexpr const char* FRIENDS_APP_LIST_LOADED = "friends_app_list_loaded";
    static constexpr const char* FRIENDS_LIST_LOADED = "friends_list_loaded";
    // On Connection::GLOBAL_DISPATCHER().
    static constexpr const char* AUTH_OK = "auth_ok";
    static constexpr const char* UPDATE_USER = "update_user";                   // the user record of a server answer, or nothing
    static constexpr const char* UPDATE_USER_BOOSTERS = "update_user_boosters"; // the list of booster records, or nothing
    static constexpr const char* UPDATE_STOCK = "update_stock"; // the sale in the shop may be another one, or over
    static constexpr const char* LANG_READY = "lang_ready";
    static constexpr const char* FRIEND_COLLECTED = "friend_collected";
    static constexpr const char* UNJAMMED_FRIEND = "unjammed_friend"; // record with `id`
    static constexpr const char* JAMMED_FRIENDS_UPDATED = "jammed_friends_updated";
    static constexpr const char* APP_PRODUCTS_LOADED = "app_products_loaded";
    static constexpr const char* PRELOADER_END = "preloader_end";
    // On the object that it is about.
    static constexpr const char* V_ACTION_CHANGE = "v_action_change";
    static constexpr const char* QUEST = "quest";
    static constexpr const char* NET_CHECKED = "net_checked";
    static constexpr const char* STARTED_NET_CKECKING = "started_net_checking";

    using rt::Event::Event;
};

} // namespace hollyfen
