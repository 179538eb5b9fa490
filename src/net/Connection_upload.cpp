#include "net/Connection.h"

namespace hollyfen {

void Connection::sendSaveToMobServer(bool, const std::string&, const std::string&, OwnedCall<>, const std::string&) {} // Not built yet.
void Connection::getStock() {}                                                                                         // Not built yet.
void Connection::onUseBtnCallback() {}                                                                                 // Not built yet.
void Connection::sendAdLinkData() {}                                                                                   // Not built yet.

int Connection::countBoosters(const rt::Value& list) {
    int count = 0;
    for (const rt::Value& entry : list.items()) count += entry["count"].integer();
    return count;
}

} // namespace hollyfen
