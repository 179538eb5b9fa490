#pragma once

#include <optional>
#include <string_view>

namespace hollyfen {

// Keeps what the server wants to know about the packs that are offered after a lost level. It hears of it only where a deployment
// has switched the packs on.
class PackManager {
public:
    static PackManager& instance();
    static inline bool isBuyPack40 = false, isBuyPack50 = false;

    // Sets a counter of that level, or without a value adds one to it.
    void update_pack_status(std::string_view counter, int level, std::optional<int> value = {});
    static void saveUserActions(std::string_view action); // "pack_40", "pack_50", "add_moves": each once in a run

private:
    static inline bool isAddMoves_ = false;
};

} // namespace hollyfen
