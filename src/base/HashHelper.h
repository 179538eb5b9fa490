#pragma once

#include "base/Hash.h"

namespace hollyfen {

class HashHelper {
public:
    // Splits `hash` into chunks of `size` entries. The last chunk contains the remaining entries and may be empty.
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
