#pragma once

#include "runtime/data/Value.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Encodes and decodes requests and responses. This uses none of the game's own code, because the same bug on both sides would
// stay unnoticed.
namespace world {

using rt::Value;

std::string md5(std::string_view bytes);
std::string toBase64(std::string_view bytes);
std::string fromBase64(std::string_view text);
std::string escaped(std::string_view text); // URL-encoded
Value parsed(std::string_view json);        // absent if the text is not valid JSON
std::vector<std::string> split(std::string_view list, char separator = ',');

// The fields of a query string or a form, in their original order.
struct Fields {
    std::vector<std::pair<std::string, std::string>> all;

    static Fields of(std::string_view encoded);
    bool has(std::string_view name) const;
    std::string operator[](std::string_view name) const; // empty if the field is missing
    std::string names() const;                           // separated by spaces
    // Returns all fields that are not in `except` as "name=value", sorted and joined. Signatures are computed over this text.
    std::string signedText(std::initializer_list<std::string_view> except) const;
};

struct Request {
    std::string method, path, body;
    Fields query, form;
    std::string peer; // the server that was asked: "game", "save", "vk" ...
    std::string name; // the field `command`, else the query's `method`, else the last part of the path
    Value record;     // the decoded data of a command to the game server

    static Request of(const std::string& bytes);
};

struct Response {
    std::string body;
    int status = 200;
    std::string type = "text/plain; charset=utf-8";
    std::string location;
    std::optional<std::string> raw; // bytes to send instead of the other members; empty: the client never gets a response

    static Response json(const Value& value);
    static Response toCommand(const std::string& json) { return {toBase64(json)}; } // encoded like the game server's answers
    static Response page(const std::string& html) { return {html, 200, "text/html; charset=utf-8"}; }
    static Response redirect(const std::string& to) { return {.status = 302, .location = to}; }
    std::string bytes() const;
};

} // namespace world
