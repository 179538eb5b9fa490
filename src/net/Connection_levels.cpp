#include "net/Connection.h"

namespace hollyfen {

void Connection::loadLevelTopResults(const std::string&) {}
void Connection::startLevel(const rt::Value&, OwnedCall<> callback) { callback(); }
void Connection::endGame(int, int, int, OwnedCall<> onDone) { onDone(); }
void Connection::accept_help_jammed_level(const rt::Value&, OwnedCall<const rt::Value&>) {}
void Connection::loadJammedFriends(OwnedCall<const std::string&>) {}

} // namespace hollyfen
