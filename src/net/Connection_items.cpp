#include "net/Connection.h"

namespace hollyfen {

void Connection::updateBooster(int, OwnedCall<bool> callback) { callback(true); } // Not built yet.
void Connection::updateAmulet() {}                                                // Not built yet.
void Connection::updateNewYearAmulet() {}                                         // Not built yet.
void Connection::openLocation() {}                                                // Not built yet.
void Connection::up() {}                                                          // Not built yet.
void Connection::trackEvent(const std::string&) {}                                // Not built yet.
void Connection::questsAll(const rt::Value&) {}                                   // Not built yet.
void Connection::sendPermissionData(const rt::Value&) {}                          // Not built yet.
void Connection::packs(const rt::Value&) {}                                       // Not built yet.
void Connection::enableEasement() {}                                              // Not built yet.

} // namespace hollyfen
