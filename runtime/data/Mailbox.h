#pragma once

#include <functional>

// Passes results from other threads to the game's thread. The main loop calls the posted functions on the game's thread, in the
// order of the postResultCallback() calls.
namespace rt::mailbox {

// Must be called before another thread starts work that ends with one call of postResultCallback(). The main loop can then wait
// for this call without advancing the game time.
void expectResult();
// Thread-safe. `message` is called later, never inside postResultCallback().
void postResultCallback(std::function<void()> message);
// Like postResultCallback(), but needs no earlier call of expectResult(). Used for progress and log messages.
void post(std::function<void()> message);
// Returns true while a call of postResultCallback() is still expected, or while a posted function waits for deliverMessages().
bool hasPendingMessages();
void awaitAllResults(); // blocks until postResultCallback() was called for every expectResult()
// Blocks until postResultCallback() has added a function for deliverMessages() to call, or until the timeout.
void awaitNextResult(double realSeconds);
void deliverMessages(); // for the main loop: calls all posted functions and catches their exceptions
void clear();           // for shutDown(): drops all posted functions without calling them

} // namespace rt::mailbox
