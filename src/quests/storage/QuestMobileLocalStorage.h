#pragma once

#include "quests/storage/QuestLists.h"
#include "runtime/data/Event.h"

#include <string>

namespace hollyfen {

// Keeps the player's quests in the save for the current social network. QuestManager reports changes as messages. For each
// accepted message, this class saves and uploads the quests and dispatches CHANGE. If a different save has come into use, all
// messages are rejected until sync() is called.
class QuestMobileLocalStorage : public rt::Dispatcher {
public:
    static constexpr const char* CHANGE = "change";
    // Member in the data of CHANGE: true if the quests now come from a different save.
    static constexpr const char* ANOTHER_SAVE = "anotherSave";
    // Values of a message's member "a", which says what has happened. Most messages also contain "id" (quest) and "st" (state).
    // If UPDATE reports progress, it contains "et" (event key) and "c" (value) instead, and if needed "ii" (item id), "id" (the
    // only quest to change) and "l" (the condition's list of levels).
    static constexpr const char *START = "s", *UPDATE = "u", *COMPLETE = "rc", *BOUGHT = "b";
    static inline std::string LOCAL_CONFIG; // quest configuration as JSON, by quest id; empty: use data/quests.json
    // Key in the save. It exists while the game server has not received the latest changes of the quests.
    static constexpr const char* UNHEARD = "unheard_quests";

    bool lockSaveToSever = false; // true: changes are saved, but not uploaded

    const rt::Value& questConfig() const { return config_; }
    rt::Value configOf(int id) const; // the quest's configuration; absent: unknown id
    rt::Value passedQuests() const { return lists_.passed(); }
    rt::Value activeQuests() const { return lists_.active(); }

    void sync(); // reads the quests again if a different save has come into use; always dispatches CHANGE
    void saveProgress(const rt::Value& message = {});
    // Merges the server's quest data with the quests in the current save.
    void syncFromSave(const rt::Value& save, const rt::Value& serverData);
    void migrateFromBinary(); // merges the quests from a file of earlier versions; does not dispatch CHANGE

private:
    static std::string checkUserName();
    bool holdsSaveInForce() const;
    bool followSave(); // returns true if a different save has come into use
    void announce(bool anotherSave);
    void save();
    void upload() const;

    bool apply(const rt::Value& message);
    bool start(int id);
    bool count(const rt::Value& message);

    rt::Value config_;
    std::string currentUserNameSave_;
    QuestLists lists_;
    bool isInSave_ = false; // false until the save contains quest data, which is first written when a quest starts
};

} // namespace hollyfen
