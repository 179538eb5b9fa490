#pragma once

#include "runtime/data/Event.h"

namespace hollyfen {

// Events of the module for the device's game services. `data` is always a text.
class OrvoGPGExtensionEvent : public rt::Event {
public:
    static constexpr const char* DEBUG_LOG = "logging";
    static constexpr const char* LOGIN_SUCCESS = "login_success";
    static constexpr const char* LOGIN_FAILED = "login_failed";
    // data: the device's advertising id, or the word "limited" if the device does not provide this id
    static constexpr const char* ADVERTISING_ID_LOADED = "advertising_id_loaded";
    static constexpr const char* REQUEST_RECEIVED = "request_received";
    static constexpr const char* REQUEST_REMOVED = "request_removed";
    static constexpr const char* REQUESTS_LOADED = "requests_loaded";
    static constexpr const char* REQUESTS_APPLIED = "requests_applied"; // data: JSON list of requests with `type` and `requestID`
    static constexpr const char* REQUESTS_DISMISSED = "requests_dismissed";
    static constexpr const char* REQUESTS_INBOX_OK = "requests_inbox_ok";
    static constexpr const char* REQUESTS_INBOX_CANCEL = "requests_inbox_cancel";
    static constexpr const char* EVENTS_LOADED = "events_loaded"; // data: JSON list
    static constexpr const char* QUESTS_LOADED = "quests_loaded"; // data: JSON list
    static constexpr const char* QUEST_COMPLETED = "quest_completed";
    static constexpr const char* QUEST_REWARDED = "quest_rewarded"; // data: JSON record with `gold`
    static constexpr const char* QUEST_REWARD_FAILED = "quest_reward_failed";
    static constexpr const char* QUEST_ACCEPTED = "quest_accepted";
    static constexpr const char* QUEST_ACCEPT_FAILED = "quest_accept_failed";

    static constexpr const char* all[] = {
        DEBUG_LOG,       LOGIN_SUCCESS,    LOGIN_FAILED,       ADVERTISING_ID_LOADED, REQUEST_RECEIVED,      REQUEST_REMOVED,
        REQUESTS_LOADED, REQUESTS_APPLIED, REQUESTS_DISMISSED, REQUESTS_INBOX_OK,     REQUESTS_INBOX_CANCEL, EVENTS_LOADED,
        QUESTS_LOADED,   QUEST_COMPLETED,  QUEST_REWARDED,     QUEST_REWARD_FAILED,   QUEST_ACCEPTED,        QUEST_ACCEPT_FAILED};

    using rt::Event::Event;
};

} // namespace hollyfen
