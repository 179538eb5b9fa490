#include "world/GameServer.h"

// The server stores a player's quests as the text that the game sent last, and returns it with the player's data.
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
