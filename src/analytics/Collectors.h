#pragma once

#include "runtime/data/Value.h"
#include "runtime/net/Http.h"

#include <string>

// What all clients of the statistics services share. Nothing in play waits for one of their requests.
namespace hollyfen::collectors {

// `analytics` of the deployment's settings. A service without an address there is sent nothing.
rt::Value settings();

std::string onWire(const rt::Value& value); // also "true" and "false"

// A GET with the present members of `fields` as its query. Its failure leaves no line in the log: the address may hold a key.
rt::HttpRequest query(const std::string& address, const rt::Value& fields);

} // namespace hollyfen::collectors
