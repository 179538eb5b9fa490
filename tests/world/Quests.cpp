#include "world/GameServer.h"

// Simulates how the game server stores quests. The server keeps the quest data that the game has sent last, and returns this data
// together with the player's data.
namespace world {
namespace {

void addQuestsToAnswer(CommandCall& call) {
    if (call.account.has("quest_data")) call.addToAnswer({"quest_data"});
}

void saveQuests(CommandCall& call) {
    call.account.set("quest_data", call["quest_data"]);
    addQuestsToAnswer(call);
}

const Commands commands{{"mobile_quest_save", saveQuests}, {"auth", addQuestsToAnswer}, {"up", addQuestsToAnswer}};

} // namespace
} // namespace world
