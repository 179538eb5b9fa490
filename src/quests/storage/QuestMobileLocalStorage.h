#pragma once

#include "quests/storage/QuestLists.h"
#include "runtime/data/Event.h"

#include <string>

namespace hollyfen {

// The truth about the player's quests, which lies in the save of his network. It takes the manager's messages as a server would;
// each one that it accepts is saved, announced and uploaded. Once another save has taken the place of its own, it accepts none
// until `sync` is called.
class QuestMobileLocalStorage : public rt::Dispatcher {
public:
    static constexpr const char* CHANGE = "change";
    static constexpr const char* ANOTHER_SAVE = "anotherSave"; // true in its data: nothing that was read before holds any longer
    // The "a" of a message. All carry "id" and "st", but for the updates of progress: "et" the key, "c" the value, and where they
    // apply "ii" the item, "id" the one quest that is meant, "l" its list of levels.
    static constexpr const char *START = "s", *UPDATE = "u", *COMPLETE = "rc", *BOUGHT = "b";
    static inline std::string LOCAL_CONFIG; // JSON, by quest id; empty: the quests that ship with the game
    // Stands in the save as long as the game server has not heard of a change.
    static constexpr const char* UNHEARD = "unheard_quests";

    bool lockSaveToSever = false; // no upload meanwhile

    const rt::Value& questConfig() const { return config_; }
    rt::Value configOf(int id) const; // or absent
    rt::Value passedQuests() const { return lists_.passed(); }
    rt::Value activeQuests() const { return lists_.active(); }

    void sync(); // with the save that is in force
    void saveProgress(const rt::Value& message = {});
    void syncFromSave(const rt::Value& save, const rt::Value& serverData); // merges what the server knows into the live save
    void migrateFromBinary(); // merges the file of earlier versions; announces nothing

private:
    static std::string checkUserName();
    bool holdsSaveInForce() const;
    bool followSave(); // true: it is another one
    void announce(bool anotherSave);
    void save();
    void upload() const;

    bool apply(const rt::Value& message);
    bool start(int id);
    bool count(const rt::Value& message);

    rt::Value config_;
    std::string currentUserNameSave_;
    QuestLists lists_;
    bool isInSave_ = false; // a save gets the lists with the first quest
};

} // namespace hollyfen
