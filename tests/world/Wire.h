#pragma once

#include "runtime/data/Value.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Encodes and decodes requests and responses. Uses other libraries than the game for hashes, Base64 and URL encoding, so that
// tests notice bugs in the game's code.
namespace world {

using rt::Value;

std::string md5(std::string_view bytes);
std::string toBase64(std::string_view bytes);
std::string fromBase64(std::string_view text);
std::string urlEncoded(std::string_view text);
Value parseJson(std::string_view json); // returns an absent value if the text is not valid JSON
std::vector<std::string> split(std::string_view list, char separator = ',');

// The fields of a URL's query or of a form, in their original order.
struct Fields {
    std::vector<std::pair<std::string, std::string>> all;

    static Fields parse(std::string_view encoded);
    bool has(std::string_view name) const;
    std::string operator[](std::string_view name) const; // empty if the field is missing
    std::string names() const;                           // returns the names of all fields, separated by spaces
    // Returns the text from which the signature is computed. It contains all fields except those in `except`, in the form
    // "name=value", in alphabetical order and without separators.
    std::string textToSign(std::initializer_list<std::string_view> except) const;
};

struct Request {
    std::string method, path, body;
    Fields query, form;
    std::string peer; // the name of the server that received the request, for example "game", "save" or "vk"
    // The name of the request: the form's field `command`, or else the query's field `method`, or else the last part of the path.
    std::string name;
    Value commandParameters; // the decoded parameters of a command to the game server; absent for other requests

    static Request parse(const std::string& bytes);
};

struct Response {
    std::string body;
    int status = 200;
    std::string contentType = "text/plain; charset=utf-8";
    std::string redirectUrl;
    // If `raw` is set, the server sends these bytes instead of the other members. If `raw` is an empty text, the client never
    // gets a response.
    std::optional<std::string> raw;

    static Response withJson(const Value& value);
    // Returns a response to a command. The game server encodes these responses in Base64.
    static Response commandAnswer(const std::string& json) { return {toBase64(json)}; }
    static Response page(const std::string& html) { return {html, 200, "text/html; charset=utf-8"}; }
    static Response redirect(const std::string& to) { return {.status = 302, .redirectUrl = to}; }
    std::string bytes() const;
};

} // namespace world
