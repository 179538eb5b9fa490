#pragma once

#include "quests/storage/QuestLists.h"
#include "runtime/data/Event.h"

#include <string>

namespace hollyfen {

// Stores the player's quests in the save and uploads them. QuestManager calls saveProgress() to report each change of a quest.
class QuestMobileLocalStorage : public rt::EventDispatcher {
public:
    // The event CHANGE reports that the quests may have changed. Its data has the member HAS_SWITCHED_SAVE, which is true if the
    // quests now come from another save.
    static constexpr const char* CHANGE = "change";
    static constexpr const char* HAS_SWITCHED_SAVE = "anotherSave";
    // Each message from QuestManager is a record with these members.
    struct MessageKey {
        static constexpr char ACTION[] = "a";    // what has happened: START, UPDATE, COMPLETE or BOUGHT
        static constexpr char QUEST_ID[] = "id"; // if a message about progress has no id, it counts for all active quests
        // A message with UPDATE contains either the quest's new state or the members for progress.
        static constexpr char STATE[] = "st";
        static constexpr char COUNTED_EVENT[] = "et"; // the event or value that the quest counts; a constant in QuestEvent
        static constexpr char VALUE[] = "c";          // the reported progress, see QuestConditionItem::newProgress()
        static constexpr char ITEM_ID[] = "ii";       // optional; the item to which the progress belongs
        static constexpr char LEVELS[] = "l"; // optional; new value of QuestConditionItem::levels_required after a won level
    };
    static constexpr const char *START = "s", *UPDATE = "u", *COMPLETE = "rc";
    static constexpr const char* BOUGHT = "b"; // the player has skipped the quest for gold
    static inline std::string LOCAL_CONFIG;    // JSON with the configuration of all quests; empty: use data/quests.json
    // The save contains this key while the game server has not received the latest changes of the quests.
    static constexpr const char* UNSENT_CHANGES_KEY = "unheard_quests";

    bool lockSaveToSever = false; // true: save changes on this device, but do not upload them

    const rt::Value& questConfig() const { return config_; }
    rt::Value configOf(int id) const; // returns the quest's configuration, or an absent value if the id is unknown
    rt::Value passedQuests() const { return questLists_.passedQuests(); }
    rt::Value activeQuests() const { return questLists_.activeQuests(); }

    // If another save has become the current save, reads the quests from the new current save. Always dispatches CHANGE.
    void syncWithCurrentSave();
    // Changes the stored quests as described in a message from QuestManager. If another save has become the current save,
    // messages are ignored until syncWithCurrentSave() or syncFromSave() is called.
    void saveProgress(const rt::Value& message = {});
    // Merges the server's quest data with the quests in the current save. `saveForLog`: the current save, which is only written
    // to the log.
    void syncFromSave(const rt::Value& saveForLog, const rt::Value& serverData);
    // Adds the quests from the separate file in which earlier versions of the game stored them. Does not dispatch CHANGE.
    void migrateFromBinary();

private:
    // A save has the name of the player's social network, or "no" for a guest. So two accounts of a network have the same name.
    static std::string currentSaveName() { return checkUserName(); }
    // These two functions have misleading names: they return the names of saves, not of players.
    static std::string checkUserName();
    const std::string& currentUserNameSave() const { return loadedSaveName_; }
    bool isCurrentSaveLoaded() const; // returns true if `questLists_` was read from the current save
    void loadCurrentSave();
    void dispatchChange(bool anotherSave);
    void save();
    void upload() const;
    bool hasAnyProgress() const;

    bool applyMessage(const rt::Value& message);
    bool startQuest(int id);
    bool addProgressToQuests(const rt::Value& message);

    rt::Value config_;
    std::string loadedSaveName_; // name of the save from which `questLists_` was read
    QuestLists questLists_;
    bool hasQuestsInSave_ = false; // true if the save contains quest data; false for example before the player's first quest
};

} // namespace hollyfen
