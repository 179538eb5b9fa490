#pragma once

#include <optional>
#include <string_view>

namespace hollyfen {

// Collects statistics about the discount packs with which players continue a lost level.
class PackManager {
public:
    static PackManager& instance();
    static inline bool isBuyPack40 = false, isBuyPack50 = false;

    // Sets a counter of the level to `value`. Without a `value`, adds 1.
    void update_pack_status(std::string_view counter, int level, std::optional<int> value = {});
    // Reports the action "pack_40", "pack_50" or "add_moves", at most once per run.
    static void saveUserActions(std::string_view action);

private:
    static inline bool isAddMoves_ = false;
};

} // namespace hollyfen
