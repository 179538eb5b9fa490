#pragma once

#include <functional>

// Brings results from other threads to the game's thread. For example, a finished request or file write posts a function here.
// The frame loop calls the posted functions at the start of the next frame, in the order of posting.
namespace rt::mailbox {

// Announces one call of post(). So the app can wait for the result while game time stands still.
void expect();
void post(std::function<void()> letter);   // thread-safe; the function never runs inside this call
void report(std::function<void()> letter); // like post(), but without an earlier expect(), for example to report progress
bool waiting();                            // true if a result is still expected, or is posted but not yet delivered
void awaitAll();                           // blocks until all announced results are posted
void awaitNext(double realSeconds);        // blocks until an announced result is posted, or until the timeout
void deliver();                            // for the frame loop: calls the functions posted so far and catches their exceptions
void clear();                              // at the end of the program: drops everything that is not yet delivered

} // namespace rt::mailbox
