#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <string_view>
#include <vector>

namespace rt {

// Named records that outlive the game. `open` hands out the live record: a list in it is the same list everywhere. `flush` writes
// all opened stores in one transaction, so a kill at any moment leaves the state of the last flush. Names are data, never paths.
class Stores {
public:
    virtual ~Stores() = default;
    virtual Value open(std::string_view name) = 0;
    virtual bool flush() = 0; // false and a log line when nothing could be written; the old state stays
    virtual bool sync() = 0;  // flushes, and what is saved outlasts a power cut too
    enum class Obstacle { FullDisk, Locked, ReadOnly };
    virtual Obstacle obstacle() const = 0; // why the last flush failed
    // Why an open record begins anew although something was saved under its name. What is damaged is kept aside; what another
    // program has locked counts again as soon as it can be read.
    enum class Loss { None, Damaged, Locked };
    virtual Loss lossOf(std::string_view name) const = 0;
    virtual void clear(std::string_view name) = 0;             // empties the live record and removes the saved copy, both at once
    virtual std::vector<std::string> names() const = 0;        // opened or saved, in alphabetical order
    virtual std::size_t size(std::string_view name) const = 0; // bytes that it takes when it is written
};
Stores& stores();
void closeStores(); // without a flush; what is opened later is read again

// Login tokens and the like: in the system's credential store where there is one, else in a file that only the owner can read.
class Secrets {
public:
    virtual ~Secrets() = default;
    virtual std::string get(std::string_view name) const = 0;             // empty: none
    virtual void set(std::string_view name, std::string_view secret) = 0; // empty: forget
};
Secrets& secrets();

} // namespace rt
