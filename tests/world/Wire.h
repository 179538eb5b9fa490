#pragma once

#include "runtime/data/Value.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Encodes and decodes requests without the game's code, to find bugs in the game.
namespace world {

using rt::Value;

std::string md5(std::string_view bytes);
std::string toBase64(std::string_view bytes);
std::string fromBase64(std::string_view text);
std::string escaped(std::string_view text); // returns the text in URL encoding
Value parsed(std::string_view json);        // returns an absent value if the text is not valid JSON
std::vector<std::string> split(std::string_view list, char separator = ',');

// The fields of a URL's query or of a form, in their original order.
struct Fields {
    std::vector<std::pair<std::string, std::string>> all;

    static Fields of(std::string_view encoded);
    bool has(std::string_view name) const;
    std::string operator[](std::string_view name) const; // empty if the field is missing
    std::string names() const;                           // returns the names of all fields, separated by spaces
    // Returns the text for the signature: sorted "name=value" pairs without separators and without the fields in `except`.
    std::string signedText(std::initializer_list<std::string_view> except) const;
};

struct Request {
    std::string method, path, body;
    Fields query, form;
    std::string peer; // the name of the server that received the request, for example "game", "save" or "vk"
    // The form's `command`, the query's `method`, or the last part of the path.
    std::string name;
    Value record; // the decoded parameters of a command to the game server; absent for other requests

    static Request of(const std::string& bytes);
};

struct Response {
    std::string body;
    int status = 200;
    std::string type = "text/plain; charset=utf-8";
    std::string location;
    // If set, the server sends these bytes. If empty, the client never gets a response.
    std::optional<std::string> raw;

    static Response json(const Value& value);
    // Returns a response to a command. The game server encodes these responses in Base64.
    static Response toCommand(const std::string& json) { return {toBase64(json)}; }
    static Response page(const std::string& html) { return {html, 200, "text/html; charset=utf-8"}; }
    static Response redirect(const std::string& to) { return {.status = 302, .location = to}; }
    std::string bytes() const;
};

} // namespace world
