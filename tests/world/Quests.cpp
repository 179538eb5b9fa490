#include "world/GameServer.h"

// Simulates how the game server stores quests. The server keeps the quest data that the game has sent last, and returns this data
// together with the player's data.
namespace world {
namespace {

void tellQuests(Call& call) {
    if (call.account.has("quest_data")) call.tell({"quest_data"});
}

void saveQuests(Call& call) {
    call.account.set("quest_data", call["quest_data"]);
    tellQuests(call);
}

const Commands commands{{"mobile_quest_save", saveQuests}, {"auth", tellQuests}, {"up", tellQuests}};

} // namespace
} // namespace world
