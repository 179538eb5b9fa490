#pragma once

#include "runtime/data/Value.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// How the world reads and writes what travels. None of it is the game's own code: a fault on one side must not be made good by
// the same fault on the other.
namespace world {

using rt::Value;

std::string md5(std::string_view bytes);
std::string toBase64(std::string_view bytes);
std::string fromBase64(std::string_view text);
std::string escaped(std::string_view text); // for a query
Value parsed(std::string_view json);        // absent when it is none
std::vector<std::string> split(std::string_view list, char separator = ',');

// Of a query or a form, in the order in which they came.
struct Fields {
    std::vector<std::pair<std::string, std::string>> all;

    static Fields of(std::string_view encoded);
    bool has(std::string_view name) const;
    std::string operator[](std::string_view name) const; // empty when it is missing
    std::string names() const;                           // joined by blanks
    // "name=value" of all but these, sorted and joined: what the signatures are taken over.
    std::string signedText(std::initializer_list<std::string_view> except) const;
};

struct Request {
    std::string method, path, body;
    Fields query, form;
    std::string peer; // who was asked: "game", "save", "vk" ...
    std::string name; // what for: the field `command`, else the query's `method`, else the last part of the path
    Value record;     // of a command to the game server, decoded

    static Request of(const std::string& bytes);
};

struct Response {
    std::string body;
    int status = 200;
    std::string type = "text/plain; charset=utf-8";
    std::string location;
    std::optional<std::string> raw; // bytes that go in place of all this; empty: the caller waits for ever

    static Response json(const Value& value);
    static Response toCommand(const std::string& json) { return {toBase64(json)}; } // as the game server answers
    static Response page(const std::string& html) { return {html, 200, "text/html; charset=utf-8"}; }
    static Response redirect(const std::string& to) { return {.status = 302, .location = to}; }
    std::string bytes() const;
};

} // namespace world
