#pragma once

namespace hollyfen {

// Names of the commands to the game server, methods of the save server, and codes of requests to friends.
struct ServerCommands {
    // Commands for the account.
    static constexpr const char* COMMAND_AUTH = "auth";
    static constexpr const char* COMMAND_UP = "up";
    static constexpr const char* COMMAND_TRACK_EVENT = "track_event";
    static constexpr const char* COMMAND_CHECK_REWARD_LINK = "check_reward_link";
    static constexpr const char* COMMAND_SET_COMPLETED_FB_PERM = "atc=set_completed_fb_perm";
    static constexpr const char* COMMAND_QUEST_SAVE = "mobile_quest_save";
    static constexpr const char* COMMAND_ENABLE_USER_RELIEF = "enable_user_relief";
    // Commands for levels.
    static constexpr const char* COMMAND_LEVEL_TOP = "level_top";
    static constexpr const char* COMMAND_NEW_GAME = "new_game";
    static constexpr const char* COMMAND_END_GAME = "end_game";
    static constexpr const char* COMMAND_JAMMED_LEVEL = "jammedlevel";
    static constexpr const char* COMMAND_LOAD_JAMMED_FRIENDS = "load_jammed_friends";
    static constexpr const char* COMMAND_V_HELP = "v_help";
    // Commands for items and gold.
    static constexpr const char* COMMAND_UPDATE_BOOSTER = "update_booster";
    static constexpr const char* COMMAND_SEND_USER_BOOSTER = "send_user_booster";
    static constexpr const char* COMMAND_UPDATE_NEW_YEAR_AMULET = "update_new_year_amulet";
    static constexpr const char* COMMAND_BUY_BOOSTER = "buy_booster";
    static constexpr const char* COMMAND_BUY_LEVEL_BOOSTER = "buy_level_booster";
    static constexpr const char* COMMAND_ADD_COINS = "addCoins";
    static constexpr const char* COMMAND_OPEN_LOCATION = "open_location";
    static constexpr const char* COMMAND_WHEEL = "wheel";
    static constexpr const char* COMMAND_WHEEL_DATA = "wheelData";
    static constexpr const char* COMMAND_PACKS = "packs";
    // Commands for friends, mail and gifts.
    static constexpr const char* COMMAND_REQUEST_FRIEND = "request_friend";
    static constexpr const char* COMMAND_REQUEST_FRIENDS = "request_friends";
    static constexpr const char* COMMAND_ACCEPT = "accept";
    static constexpr const char* COMMAND_ADD_LOCK = "addLock";
    static constexpr const char* COMMAND_CHECK_MAIL_IN = "check_mail_in";
    static constexpr const char* COMMAND_BUY_GIFT = "buy_gift";
    static constexpr const char* COMMAND_OPEN_GIFT = "open_gift";
    static constexpr const char* COMMAND_ACCEPT_FREE_COIN_GIFT = "accept_free_coin_gift";
    static constexpr const char* COMMAND_ACCEPT_NY_GIFT = "accept_ny_gift";
    static constexpr const char* COMMAND_V_ACTION = "v_action";
    static constexpr const char* COMMAND_V_ACTION_PAY_OUT = "v_action_pay_out";
    static constexpr const char* COMMAND_POSTING_TO_WALL = "posting_to_wall";
    // Commands for the mini-game.
    static constexpr const char* COMMAND_TOP_MINER_GAME = "top_miner_game";
    static constexpr const char* COMMAND_START_MINER_GAME = "start_miner_game";
    static constexpr const char* COMMAND_END_MINER_GAME = "end_miner_game";
    static constexpr const char* COMMAND_BUY_MINER_HELP = "buy_miner_help";
    static constexpr const char* COMMAND_MINER_UP = "miner_up";

    // Methods of the save server, which stores complete saves.
    static constexpr const char* MOBILE_METHOD_SAVE = "save";
    static constexpr const char* MOBILE_METHOD_CHECK_UPGRADE = "check_upgrade";
    static constexpr const char* MOBILE_METHOD_RESET = "reset";
    static constexpr const char* MOBILE_METHOD_MONEY_BACK = "money_back";
    static constexpr const char* GET_STOCK = "get_stock";
    static constexpr const char* GET_LOC_PACKS = "get_loc_packs";

    // Codes of the requests between friends.
    static constexpr int FRIEND_REQUEST_UNLOCK = 1; // the player asks for help to open a location
    static constexpr int FRIEND_REQUEST_ASK = 2;    // the player asks for a life or a booster
    static constexpr int FRIEND_REQUEST_SEND = 3;   // the player sends gold or a booster
    static constexpr int FRIEND_BONUS_FOR_LIFE = 4;
    static constexpr int FRIEND_REQUEST_LIFE = 5;
    static constexpr int FRIEND_REQUEST_SEND_LIFE = 6;
    static constexpr int FRIEND_HELP_JAMMED = 7; // the player helps a friend who is stuck on a level
    static constexpr int FRIEND_SEND_LIFE_THANKS = 8;
    static constexpr int FRIEND_ASK_3_MOVES = 9;
    static constexpr int FRIEND_REQUEST_DAILY = 1001;
    static constexpr int FRIEND_REQUEST_INVITE = 1003;
    static constexpr int FRIEND_REQUEST_SEND_GIFT = 1010;
    static constexpr int MINER_REQUEST_HELP = 1012;
    static constexpr const char* ACCEPT_LIFE_REQUEST_ID = "6"; // the code FRIEND_REQUEST_SEND_LIFE as a string
};

} // namespace hollyfen
