#include "world/GameServer.h"

// Simulates how the game server stores quests. The server returns the game's last quest data together with the player's data.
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
