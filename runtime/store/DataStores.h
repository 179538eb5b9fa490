#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <string_view>
#include <vector>

namespace rt {

// Saves records, each under a name. Changes to a record are not saved before flush() is called.
class DataStores {
public:
    virtual ~DataStores() = default;
    virtual Value open(std::string_view name) = 0; // returns the record itself, not a copy: all callers change the same record
    virtual bool flush() = 0;                      // false if the records could not be written; the saved data is then unchanged
    virtual bool syncToDisk() = 0;                 // like flush(), but also waits until the data is safe from a power cut
    enum class FlushError { FullDisk, Locked, ReadOnly };
    virtual FlushError lastFlushError() const = 0; // the reason why the last call of flush() has failed
    // Tells why an opened record does not contain its saved data.
    // - Damaged: the damaged data is kept as a backup.
    // - Locked: the data could not be read, usually because another program has locked it. The next successful flush() first
    //   reads the saved values into the record, and then saves the record.
    enum class LoadError { None, Damaged, Locked };
    virtual LoadError loadErrorOf(std::string_view name) const = 0;
    virtual void clear(std::string_view name) = 0;             // empties the record and immediately deletes its saved data
    virtual std::vector<std::string> names() const = 0;        // names of all opened or saved records, sorted
    virtual std::size_t size(std::string_view name) const = 0; // bytes that the record needs when it is saved
};
DataStores& dataStores();
void closeDataStores(); // does not flush; if a record is opened later, it is read from the disk again

// Saves login tokens and other secrets: in the system's credential store if there is one, otherwise in a file that other users
// cannot read.
class Secrets {
public:
    virtual ~Secrets() = default;
    virtual std::string get(std::string_view name) const = 0;             // empty: there is no secret with this name
    virtual void set(std::string_view name, std::string_view secret) = 0; // an empty `secret` deletes the saved secret
};
Secrets& secrets();

} // namespace rt
