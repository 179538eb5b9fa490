#pragma once

#include "runtime/data/Value.h"

#include <functional>
#include <vector>

namespace hollyfen {

// The player's gold, lives, boosters and won levels on the server, as far as the game knows them. An account's data is on the
// game server, and a guest's data is on the save server. If the object is empty, the server's data is unknown.
//
// If an answer is lost, the game does not know whether the server has carried out the request. The object then contains several
// possible versions of the server's data. The next answer shows which version is right.
//
// Two members of an account's save show how the save may differ from the server's data:
//
//   state          lostNetOnSoc   known_to_server    meaning
//   synchronized   false          missing            The server has the same data as the save.
//   changed        true           one version        The server has this version. The game has then changed the save.
//   uncertain      true           several versions   The server has one of these versions. For example, an answer was lost.
//   unknown        true           missing            An old version of the game has changed the save.
//
// Another device may also have changed the account. So if the save is not synchronized, the next command starts with a request
// for the server's data, see `AccountCommand`.
//
// A guest's save has only the member `known_to_server`:
//
//   state          known_to_server    meaning
//   certain        missing            The save contains everything that the server has changed. So the next upload may replace
//                                     the server's data.
//   uncertain      one or more        The server has one of these versions, because an answer is missing. So the next upload
//                  versions           must start with a request for the server's data.
class PlayerDataOnServer {
public:
    PlayerDataOnServer() = default; // empty: it is unknown which data the server has
    // For a server that has the same data as `save`. `unreportedUses`: ids of used boosters that the save no longer contains, but
    // that the server still has.
    explicit PlayerDataOnServer(const rt::Value& save, const std::vector<int>& unreportedUses = {});
    // For a server that has either the data in `one` or the data in `other`.
    static PlayerDataOnServer combineGuesses(const PlayerDataOnServer& one, const PlayerDataOnServer& other);

    // Returns false if an account's save may contain changes that the server does not know (`lostNetOnSoc` is true).
    static bool isSynchronized(const rt::Value& save) { return !save["lostNetOnSoc"].boolean(); }
    static void markAsSynchronized(rt::Value save);
    static void markAsChanged(rt::Value save) { save.set("lostNetOnSoc", true); } // the opposite of `markAsSynchronized`

    // The next three functions read, remove and store the save's member `known_to_server`. If this member is missing, `readFrom`
    // returns an empty object.
    static PlayerDataOnServer readFrom(const rt::Value& save);
    static void removeServerDataFrom(rt::Value& save);
    void writeTo(rt::Value& save) const;

    explicit operator bool() const { return !serverDataGuesses_.empty(); }
    // Returns the server's data. Must be called only if it is certain which data the server has.
    rt::Value asRecord() const { return serverDataGuesses_.empty() ? rt::Value() : serverDataGuesses_.front(); }

    // The next functions return the server's data after a change.
    PlayerDataOnServer updatedWith(const rt::Value& answer) const; // after the server has sent `answer`
    // After the server has taken this amount of gold and one booster. `boosterId` 0: no booster.
    PlayerDataOnServer afterPaying(int gold, int boosterId) const;
    PlayerDataOnServer afterUsing(int boosterId) const { return afterPaying(0, boosterId); }
    // After the same changes as between the saves `before` and `now`.
    PlayerDataOnServer withChangesBetween(const rt::Value& before, const rt::Value& now) const;
    // Returns the lowest amounts of gold, lives and boosters that the server may have.
    PlayerDataOnServer withLowestAmounts() const;

    // True if the server's data certainly equals `save`, except for lives that have refilled in the meantime. False if the
    // server's data is unknown.
    bool matches(const rt::Value& save) const;
    bool matches(const PlayerDataOnServer& save) const { return matches(save.asRecord()); }
    // Returns how much this data differs from `answer`. 0: they agree. The highest possible number: this object is empty.
    int differenceScore(const rt::Value& answer) const;
    // `answer` is the server's answer to a command that costs `price` gold. Returns true if the server has applied the command to
    // older data than the data in this object. The answer then contains a lower level, or less gold than should be left after the
    // payment.
    bool hasMoreProgressThan(const rt::Value& answer, int price) const;
    // Adds to `answer` what has changed in `save` since the server had the data in this object. If this object is empty, these
    // changes are unknown. The function then calls `removePlayerData`.
    void addLocalChangesTo(rt::Value answer, const rt::Value& save) const;
    // Removes the player's data from the server's answer, so that the answer cannot overwrite the data in the save.
    static void removePlayerData(rt::Value answer);

private:
    // Returns a copy of this object after `change` has changed each version.
    PlayerDataOnServer copyWithChanges(const std::function<void(rt::Value version)>& change) const;

    // The server's data. After a lost answer, the game can only guess this data, so the list contains all possible
    // versions, oldest first.
    rt::Value::Items serverDataGuesses_;
};

} // namespace hollyfen
