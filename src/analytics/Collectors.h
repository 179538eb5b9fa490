#pragma once

#include "runtime/data/Value.h"
#include "runtime/net/Http.h"

#include <string>

// Functions for all classes that send data to statistics services. The game never waits for the responses of these services.
namespace hollyfen::collectors {

// Returns the addresses and keys of the statistics services. They are part of the server settings (see ServerConfig).
rt::Value analyticsSettings();

std::string toQueryText(const rt::Value& value); // returns the value as text; a boolean becomes "true" or "false"

// Returns a GET request with the members of `fields` as its query. Members without a value are left out.
rt::HttpRequest createRequest(const std::string& address, const rt::Value& fields);

} // namespace hollyfen::collectors
