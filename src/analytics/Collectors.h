#pragma once

#include "runtime/data/Value.h"
#include "runtime/net/Http.h"

#include <string>

// Functions for all clients of the statistics services. The game never waits for the requests to these services.
namespace hollyfen::collectors {

// Returns `analytics` from the deployment's settings. If a service has no address in these settings, nothing is sent to it.
rt::Value settings();

std::string onWire(const rt::Value& value); // the value as text; a boolean becomes "true" or "false"

// Returns a GET request with the existing members of `fields` as its query. A failed request is not logged, because its address
// may contain a key.
rt::HttpRequest query(const std::string& address, const rt::Value& fields);

} // namespace hollyfen::collectors
