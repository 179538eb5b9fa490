#pragma once

#include <functional>

// How work of other threads comes back into the game: finished requests and file writes are posted here, and the frame loop
// delivers them at the start of the next frame, in the order of posting.
namespace rt::mailbox {

void expect();                             // something is on its way, so that a driven game waits for it; one post() answers it
void post(std::function<void()> letter);   // from any thread; never runs inside this call
void report(std::function<void()> letter); // the same for news on the way, such as progress: answers nothing
bool waiting();                            // expected or not yet delivered
void awaitAll();                           // blocks until all that was expected has been posted
void awaitNext(double realSeconds);        // blocks until something that was expected lies here, or the time is over
void deliver();                            // for the frame loop: runs what has been posted so far, each in a guard
void clear();                              // at the end of the run: nothing is delivered any more

} // namespace rt::mailbox
