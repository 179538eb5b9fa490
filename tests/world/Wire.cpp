#include "world/Wire.h"

#include "runtime/data/Json.h"
#include "world/LoopbackServer.h"

#include <algorithm>
#include <curl/curl.h>
#include <fmt/ranges.h>
#include <glib.h>
#include <ranges>

namespace world {
namespace {

std::string copyAndRelease(char* text, std::size_t size, void (*release)(void*)) {
    std::string copy = text ? std::string(text, size) : std::string();
    release(text);
    return copy;
}
std::string copyAndRelease(gchar* text) { return copyAndRelease(text, text ? std::strlen(text) : 0, g_free); }

std::string urlDecoded(std::string text) {
    std::ranges::replace(text, '+', ' ');
    int size = 0;
    char* const plain = curl_easy_unescape(nullptr, text.c_str(), int(text.size()), &size);
    return copyAndRelease(plain, std::size_t(size), curl_free);
}

const guchar* bytesOf(std::string_view text) { return reinterpret_cast<const guchar*>(text.data()); }

} // namespace

std::string md5(std::string_view bytes) {
    return copyAndRelease(g_compute_checksum_for_data(G_CHECKSUM_MD5, bytesOf(bytes), bytes.size()));
}
std::string toBase64(std::string_view bytes) { return copyAndRelease(g_base64_encode(bytesOf(bytes), bytes.size())); }
std::string urlEncoded(std::string_view text) {
    return copyAndRelease(g_uri_escape_string(std::string(text).c_str(), nullptr, false));
}
Value parseJson(std::string_view json) { return rt::json::parse(json).value_or(Value()); }

std::string fromBase64(std::string_view text) {
    gsize size = 0;
    guchar* const bytes = g_base64_decode(std::string(text).c_str(), &size);
    return copyAndRelease(reinterpret_cast<char*>(bytes), size, g_free);
}

std::vector<std::string> split(std::string_view list, char separator) {
    std::vector<std::string> parts;
    for (const auto part : std::views::split(list, separator))
        if (!part.empty()) parts.emplace_back(part.begin(), part.end());
    return parts;
}

Fields Fields::parse(std::string_view encoded) {
    Fields fields;
    for (const std::string& pair : split(encoded, '&')) {
        const std::size_t equals = pair.find('=');
        const std::string value = equals == pair.npos ? "" : pair.substr(equals + 1);
        fields.all.emplace_back(urlDecoded(pair.substr(0, equals)), urlDecoded(value));
    }
    return fields;
}

bool Fields::has(std::string_view name) const {
    return std::ranges::any_of(all, [&](const auto& field) { return field.first == name; });
}

std::string Fields::operator[](std::string_view name) const {
    const auto found = std::ranges::find_if(all, [&](const auto& field) { return field.first == name; });
    return found == all.end() ? std::string() : found->second;
}

std::string Fields::names() const { return fmt::format("{}", fmt::join(std::views::keys(all), " ")); }

std::string Fields::textToSign(std::initializer_list<std::string_view> except) const {
    std::vector<std::string> pairs;
    for (const auto& [name, value] : all)
        if (std::ranges::find(except, name) == except.end()) pairs.push_back(name + "=" + value);
    std::ranges::sort(pairs);
    return fmt::format("{}", fmt::join(pairs, ""));
}

Request Request::parse(const std::string& bytes) {
    Request request;
    constexpr std::string_view emptyLine = "\r\n\r\n"; // separates the headers from the body
    const std::size_t endOfHeaders = bytes.find(emptyLine);
    // For example, the first line is "GET /page?id=1 HTTP/1.1".
    const std::vector<std::string> firstLine = split(std::string_view(bytes).substr(0, bytes.find('\r')), ' ');
    if (firstLine.size() < 2 || endOfHeaders == bytes.npos) return request;
    request.method = firstLine[0];
    const std::string& pathAndQuery = firstLine[1];
    const std::size_t questionMark = pathAndQuery.find('?');
    request.path = pathAndQuery.substr(0, questionMark);
    if (questionMark != std::string::npos) request.query = Fields::parse(pathAndQuery.substr(questionMark + 1));
    request.body = bytes.substr(endOfHeaders + emptyLine.size());
    const bool hasForm = bytes.find("application/x-www-form-urlencoded") < endOfHeaders;
    if (hasForm) request.form = Fields::parse(request.body);

    request.name = request.path.substr(request.path.rfind('/') + 1);
    if (request.query.has("method")) request.name = request.query["method"];
    if (request.form.has("command")) request.name = request.form["command"];
    if (request.form.has("command") && request.form.has("data"))
        request.commandParameters = parseJson(fromBase64(request.form["data"]));
    return request;
}

Response Response::withJson(const Value& value) { return {rt::json::write(value), 200, "application/json"}; }

std::string Response::bytes() const {
    if (raw) return *raw;
    const std::string headers =
        "Content-Type: " + contentType + "\r\n" + (redirectUrl.empty() ? "" : "Location: " + redirectUrl + "\r\n");
    return LoopbackServer::createResponse(std::to_string(status) + " -", body, headers);
}

} // namespace world
