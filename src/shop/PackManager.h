#pragma once

#include <optional>
#include <string_view>

namespace hollyfen {

// Collects statistics about the discount packs, with which the player can continue a lost level. Sends them only if
// `Connection::IS_PACKS_ENABLE` is true.
class PackManager {
public:
    static PackManager& instance();
    static inline bool isBuyPack40 = false, isBuyPack50 = false;

    // Sets a counter of the level to `value`. `counter` is the counter's name. Without a `value`, adds 1 to the counter.
    void update_pack_status(std::string_view counter, int level, std::optional<int> value = {});
    // Reports one of the player's actions to the server: "pack_40", "pack_50" or "add_moves". Each action is reported at most
    // once per run of the game.
    static void saveUserActions(std::string_view action);

private:
    static inline bool areMovesReported_ = false;
};

} // namespace hollyfen
