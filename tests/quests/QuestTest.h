#pragma once

#include "level/dialogs/LevelDialogTest.h"
#include "quests/QuestItem.h"
#include "quests/QuestManager.h"
#include "quests/storage/QuestMobileLocalStorage.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"

#include <fmt/ranges.h>

namespace hollyfen {

// Base class for tests of quests. By default, the player gets the game's normal quests. To use other quests instead, call
// `addQuest` before you start the game.
struct QuestTest : LevelDialogTest {
    static QuestManager& quests() { return QuestManager::instance(); }
    static rt::Value parseJson(const std::string& text) { return rt::json::parse(text).value(); }

    static std::string taskJson(const std::string& key, int need, int trackType = 0, const std::string& more = {}) {
        return fmt::format(R"({{"type": "{}", "need": {}, "have": 0, "track_type": {}{}{}}})", key, need, trackType,
                           more.empty() ? "" : ", ", more);
    }
    static std::string questCompletionTaskJson(int id) {
        return taskJson("quest_complete", 1, 1, fmt::format(R"("item_id": "{}")", id));
    }
    // Adds a quest to the configuration. `tasks` is a comma-separated list of conditions, as returned by `taskJson`.
    rt::Value addQuest(int id, const std::string& tasks, const std::string& start = taskJson("level", 16, 1)) {
        const rt::Value quest = parseJson(fmt::format(R"({{"quest_id": {}, "skipPrice": 3, "giver": "quest_dialog_cat",
            "reward": {{"type": "seeds", "count": 7}}, "start_conditions": [{}], "complete_conditions": [{}]}})",
                                                      id, start, tasks));
        for (int i = 0; i < int(quest["complete_conditions"].size()); ++i)
            quest["complete_conditions"][std::size_t(i)].set("id", i);
        if (addedQuests_.empty())
            driver.preparations.push_back([this] { QuestMobileLocalStorage::LOCAL_CONFIG = rt::json::write(addedQuests_); });
        addedQuests_.set(std::to_string(id), quest);
        return quest;
    }

    // Creates all quest objects again from the save, without opening the map.
    static void reloadQuests() {
        QuestManager::releaseInstance();
        quests().setLocalStorage(std::make_shared<QuestMobileLocalStorage>());
    }
    static void beginAllQuests() {
        reloadQuests();
        for (const auto& quest : quests().active_quests()) quest->setState(QuestItem::STATE_ACTIVE);
    }
    void goToMapWithQuests() {
        goToMap();
        driver.run(2.5);
    }

    // Describes all quests in the save. "3:active 12,4 passed 1 2" means: the two conditions of quest 3 have the progress 12 and
    // 4, and quests 1 and 2 are passed.
    static std::string questsText() {
        constexpr const char* states[] = {"inactive", "new", "pending", "active", "done", "reward", "complete"};
        const rt::Value saved = Connection::load()["questsData"], records = saved["activeQuests"], passed = saved["passedQuests"];
        std::string text;
        EXPECT_EQ(quests().active_quests().size(), records.size());
        for (const rt::Value& record : records.items()) {
            const auto quest = quests().activeQuest(record["quest_id"].integer());
            if (!quest) return "the save contains a quest that QuestManager lacks: " + record["quest_id"].text();
            std::vector<int> stored, held;
            for (const rt::Value tasks = record["complete_conditions"]; const rt::Value& each : tasks.items())
                stored.push_back(each["have"].integer());
            for (const auto& each : quest->complete_conditions) held.push_back(each->progress());
            EXPECT_EQ(held, stored) << "QuestManager and the save should have the same progress for quest " << quest->quest_id;
            EXPECT_EQ(quest->state(), record["state"].integer())
                << "QuestManager and the save should have the same state for quest " << quest->quest_id;
            text += fmt::format("{}:{} {} ", quest->quest_id, states[quest->state()], fmt::join(stored, ","));
        }
        text += "passed";
        for (const rt::Value& id : passed.items()) text += " " + id.text();
        return text;
    }

private:
    rt::Value addedQuests_ = rt::Value::record();
};

} // namespace hollyfen
