#pragma once

#include <functional>

// Passes results from other threads to the game's thread. The main loop calls the posted functions on the game's thread, in the
// order of the post() calls.
namespace rt::mailbox {

// Must be called before another thread starts work that ends with one call of post(). The main loop can then wait for this call
// without advancing the game time.
void expect();
void post(std::function<void()> letter);   // thread-safe; `letter` is called later, never inside post()
void report(std::function<void()> letter); // like post(), but needs no earlier call of expect(); for progress and log messages
// Returns true while a call of post() is still expected, or while a posted function waits for deliver().
bool waiting();
void awaitAll();                    // blocks until post() was called for every expect()
void awaitNext(double realSeconds); // blocks until post() has added a function for deliver() to call, or until the timeout
void deliver();                     // for the main loop: calls all posted functions and catches their exceptions
void clear();                       // for shutDown(): drops all posted functions without calling them

} // namespace rt::mailbox
