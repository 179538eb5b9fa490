#pragma once

#include "quests/storage/QuestLists.h"
#include "runtime/data/Event.h"

#include <string>

namespace hollyfen {

// Stores the player's quests in the save. There is one save for each social network and one for guests. QuestManager reports
// every change as a message. For each valid message, this class saves the quests, dispatches CHANGE and uploads the quests. When
// another save has become the current save, for example after a login, all messages are ignored until sync() or syncFromSave() is
// called.
class QuestMobileLocalStorage : public rt::Dispatcher {
public:
    static constexpr const char* CHANGE = "change";
    // Name of a member in the data of CHANGE. The member is true if the quests now come from another save.
    static constexpr const char* ANOTHER_SAVE = "anotherSave";
    // The member "a" of each message contains one of these values. They mean that a quest was started, changed, completed or
    // skipped for gold. The members "id" and "st" contain the quest's id and its new state.
    //
    // An UPDATE message can also report progress instead of a new state. Such a progress message has the members "et" (key of the
    // event) and "c" (value). The message changes all active quests that count this event. With the member "id", it changes only
    // the quest with this id. It can also have the members "ii" (item id) and "l" (new value of the condition's
    // "levels_required").
    static constexpr const char *START = "s", *UPDATE = "u", *COMPLETE = "rc", *BOUGHT = "b";
    static inline std::string LOCAL_CONFIG; // JSON with the configuration of all quests; empty: use data/quests.json
    // The save contains this key while the game server has not received the latest changes of the quests.
    static constexpr const char* UNHEARD = "unheard_quests";

    bool lockSaveToSever = false; // true: save changes on this device, but do not upload them

    const rt::Value& questConfig() const { return config_; }
    rt::Value configOf(int id) const; // returns the quest's configuration, or an absent value if the id is unknown
    rt::Value passedQuests() const { return lists_.passed(); }
    rt::Value activeQuests() const { return lists_.active(); }

    // If another save has become the current save, reads the quests from this save. Always dispatches CHANGE.
    void sync();
    void saveProgress(const rt::Value& message = {}); // applies a message from QuestManager
    // Merges the server's quest data with the quests in the current save. The parameter `save` is only logged.
    void syncFromSave(const rt::Value& save, const rt::Value& serverData);
    // Earlier versions of the game stored the quests in a separate file. If this file exists, merges its quests with the quests
    // in the current save. Does not dispatch CHANGE.
    void migrateFromBinary();

private:
    static std::string checkUserName();
    bool holdsSaveInForce() const; // returns true if `lists_` belongs to the current save
    bool followSave();
    void announce(bool anotherSave);
    void save();
    void upload() const;

    bool apply(const rt::Value& message);
    bool start(int id);
    bool count(const rt::Value& message);

    rt::Value config_;
    std::string currentUserNameSave_;
    QuestLists lists_;
    bool isInSave_ = false; // true if the save contains quest data; false for example before the player's first quest
};

} // namespace hollyfen
