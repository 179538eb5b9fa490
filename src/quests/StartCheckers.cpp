#include "quests/StartCheckers.h"

#include "app/Main.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"

namespace hollyfen {

void StartCheckers::checkPlayerLvl() {
    for (const char* const key : {QuestEvent::LEVEL, QuestEvent::LEVEL_IS})
        QuestManager::instance().trackStart(key, Main::player.level());
}

void StartCheckers::checkCompletedQuests() {
    QuestManager& quests = QuestManager::instance();
    for (const rt::Value passed = quests.passed_quests().copy(); const rt::Value& id : passed.items())
        quests.trackStart(QuestEvent::QUEST_COMPLETE, 1, id.integer());
}

} // namespace hollyfen
