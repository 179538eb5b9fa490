#include "server/Connection.h"

namespace hollyfen {

void Connection::getTopMinerGame(OwnedCall<>, bool) {}                              // Not built yet.
void Connection::onErrorGetTop() {}                                                 // Not built yet.
void Connection::discardStartingMinesweeper() {}                                    // Not built yet.
void Connection::startMinerGame(int, OwnedCall<>, OwnedCall<> failed) { failed(); } // Not built yet.
void Connection::endMinerGame(int, const rt::Value&) {}                             // Not built yet.
void Connection::getTipMiner(OwnedCall<>) {}                                        // Not built yet.
void Connection::upMinerData(OwnedCall<>) {}                                        // Not built yet.
void Connection::upMinerFreeGame(OwnedCall<>) {}                                    // Not built yet.
std::string Connection::getSODump() { return {}; }                                  // Not built yet.

} // namespace hollyfen
