#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <string_view>
#include <vector>

namespace rt {

// Saved records, each under a name. `open` returns the record itself, not a copy, so all callers see the same data and may change
// it. `flush` writes all opened records in one transaction. If the game is killed, the state of the last flush remains. Names may
// contain any characters, because they are not used as file names.
class Stores {
public:
    virtual ~Stores() = default;
    virtual Value open(std::string_view name) = 0;
    virtual bool flush() = 0; // false if nothing could be written; the saved state is then unchanged
    virtual bool sync() = 0;  // flushes and waits until the data is safe from a power cut
    enum class Obstacle { FullDisk, Locked, ReadOnly };
    virtual Obstacle obstacle() const = 0; // why the last flush failed
    // The reason why an opened record is empty although data was saved under its name. Damaged data is kept as a backup. Data
    // that another program has locked is loaded as soon as it can be read.
    enum class Loss { None, Damaged, Locked };
    virtual Loss lossOf(std::string_view name) const = 0;
    virtual void clear(std::string_view name) = 0;             // empties the record and immediately deletes its saved data
    virtual std::vector<std::string> names() const = 0;        // names of all opened or saved records, sorted
    virtual std::size_t size(std::string_view name) const = 0; // bytes that the record needs when it is saved
};
Stores& stores();
void closeStores(); // does not flush; records that are opened later are read again

// Saves login tokens and other secrets: in the system's credential store if there is one, otherwise in a file that other users
// cannot read.
class Secrets {
public:
    virtual ~Secrets() = default;
    virtual std::string get(std::string_view name) const = 0;             // empty: none
    virtual void set(std::string_view name, std::string_view secret) = 0; // an empty `secret` deletes the saved one
};
Secrets& secrets();

} // namespace rt
