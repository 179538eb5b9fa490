#pragma once

#include "base/Hash.h"

namespace hollyfen {

class HashHelper {
public:
    // Chunks of `size` entries, and the rest as the last one, which may be empty.
    template <class Key, class T>
    static std::vector<Hash<Key, T>> cutIntoChunks(const Hash<Key, T>& hash, int size) {
        std::vector<Hash<Key, T>> chunks(1);
        for (const auto& [key, value] : hash) {
            chunks.back()[key] = value;
            if (chunks.back().length() == size) chunks.emplace_back();
        }
        return chunks;
    }
};

} // namespace hollyfen
