#pragma once

#include <utility>
#include <vector>

namespace hollyfen {

// A dictionary that keeps its entries in insertion order. Each lookup compares all keys one by one, so use this class only for a
// few entries.
template <class Key, class T>
class Hash {
public:
    T& operator[](const Key& key) {
        if (T* value = find(key)) return *value;
        return entries_.emplace_back(key, T()).second;
    }
    T* find(const Key& key) {
        for (auto& [entryKey, value] : entries_)
            if (entryKey == key) return &value;
        return nullptr;
    }
    const T* find(const Key& key) const { return const_cast<Hash*>(this)->find(key); }
    void remove(const Key& key) {
        std::erase_if(entries_, [&key](const auto& entry) { return entry.first == key; });
    }

    int length() const { return int(entries_.size()); }
    std::vector<Key> getKeys() const {
        std::vector<Key> keys;
        for (const auto& entry : entries_) keys.push_back(entry.first);
        return keys;
    }
    std::vector<T> getValues() const {
        std::vector<T> values;
        for (const auto& entry : entries_) values.push_back(entry.second);
        return values;
    }
    auto begin() const { return entries_.begin(); }
    auto end() const { return entries_.end(); }

private:
    std::vector<std::pair<Key, T>> entries_;
};

} // namespace hollyfen
