#pragma once

#include <optional>
#include <string_view>

namespace hollyfen {

// Counts what the player does with the discount packs that are offered after a lost level. The server only receives these numbers
// if `Connection::IS_PACKS_ENABLE` is set.
class PackManager {
public:
    static PackManager& instance();
    static inline bool isBuyPack40 = false, isBuyPack50 = false;

    // Sets one of the level's counters to `value`, or adds 1 to the counter if there is no value.
    void update_pack_status(std::string_view counter, int level, std::optional<int> value = {});
    // Reports "pack_40", "pack_50" or "add_moves", each at most once until the application exits.
    static void saveUserActions(std::string_view action);

private:
    static inline bool isAddMoves_ = false;
};

} // namespace hollyfen
