#include "runtime/data/Json.h"

#include "runtime/data/Utf8.h"

#include <charconv>
#include <cmath>
#include <nlohmann/json.hpp>

namespace rt::json {

namespace {

using NlohmannJson = nlohmann::ordered_json;

// Builds a Value while the library parses the text. This avoids the library's own tree of objects.
class ValueBuilder : public nlohmann::json_sax<NlohmannJson> {
public:
    bool null() override { return add(nullptr); }
    bool boolean(bool value) override { return add(value); }
    bool number_integer(number_integer_t value) override { return addInteger(value); }
    bool number_unsigned(number_unsigned_t value) override { return addInteger(value); }
    bool number_float(number_float_t value, const string_t& text) override {
        // The parser also calls this function for integers that do not fit into 64 bits. They are stored as text, so that no
        // digit is lost.
        const bool isWhole = text.find_first_of(".eE") == text.npos;
        return isWhole ? add(text) : add(value);
    }
    bool string(string_t& value) override { return add(std::move(value)); }
    bool binary(binary_t&) override { return false; }
    bool start_object(std::size_t) override { return openContainer(Value::record()); }
    bool start_array(std::size_t) override { return openContainer(Value::list()); }
    bool key(string_t& name) override {
        keys_.back() = std::move(name);
        return true;
    }
    bool end_object() override { return closeContainer(); }
    bool end_array() override { return closeContainer(); }
    bool parse_error(std::size_t, const std::string&, const nlohmann::detail::exception& exception) override {
        error = exception.what(); // for example "[json.exception.parse_error.101] parse error at line 1, column 2: ..."
        const std::size_t prefixEnd = error.find("] ");
        if (prefixEnd != std::string::npos) error.erase(0, prefixEnd + 2);
        return false;
    }

    Value root;
    std::string error;

private:
    // Limits the nesting, because destroying a deeply nested Value would overflow the stack. Real data is far below this limit.
    static constexpr std::size_t maxDepth = 500;

    // Integers that a double cannot store exactly are kept as text, because they are usually ids of players.
    template <class Whole>
    bool addInteger(Whole value) {
        const double number = double(value);
        return std::abs(number) < 0x1p53 ? add(number) : add(std::to_string(value));
    }
    bool add(Value value) {
        if (openContainers_.empty())
            root = std::move(value);
        else if (openContainers_.back().isList())
            openContainers_.back().push(std::move(value));
        else
            openContainers_.back().set(keys_.back(), std::move(value));
        return true;
    }
    bool openContainer(Value value) {
        if (openContainers_.size() == maxDepth) {
            error = "nested too deeply";
            return false;
        }
        add(value);
        openContainers_.push_back(std::move(value));
        keys_.emplace_back();
        return true;
    }
    bool closeContainer() {
        openContainers_.pop_back();
        keys_.pop_back();
        return true;
    }

    std::vector<Value> openContainers_;
    std::vector<std::string> keys_; // for each record in `openContainers_`: the key of its next member; for lists: unused
};

constexpr std::size_t escapeLength = 6; // of an escape sequence such as \ud83d

// JSON writes characters such as emoji as two escape sequences: first a high surrogate, then a low surrogate.
enum class Surrogate { None, High, Low };

Surrogate escapedSurrogateAt(std::string_view json, std::size_t position) {
    if (position + escapeLength > json.size() || json.substr(position, 2) != "\\u") return Surrogate::None;
    unsigned number = 0;
    std::from_chars(json.data() + position + 2, json.data() + position + escapeLength, number, 16);
    if (number >= 0xD800 && number < 0xDC00) return Surrogate::High;
    return number >= 0xDC00 && number < 0xE000 ? Surrogate::Low : Surrogate::None;
}

// Called when a JSON text cannot be read. Some servers cut a player's name in the middle of a character, or use an old encoding.
// This function replaces each invalid character with U+FFFD, which is shown as a question mark. Then the text can be read.
std::string withValidCharacters(std::string_view damagedJson) {
    // decode() replaces the invalid bytes.
    std::string json = utf8::encode(utf8::decode(damagedJson));

    // JSON can also write a character as an escape sequence, such as \u00e9. Characters such as emoji need a pair of two
    // sequences, a high and a low surrogate. Replace surrogates that are not part of a pair.
    std::size_t position = json.find('\\');
    while (position != std::string::npos) {
        const Surrogate surrogate = escapedSurrogateAt(json, position);
        const bool isPair = surrogate == Surrogate::High && escapedSurrogateAt(json, position + escapeLength) == Surrogate::Low;
        if (isPair) {
            position += 2 * escapeLength; // a valid pair: skip both sequences
        } else if (surrogate != Surrogate::None) {
            json.replace(position, escapeLength, "\\ufffd");
            position += escapeLength;
        } else {
            position += 2; // another escape sequence, such as \n or \\ for a backslash: skip its first two characters
        }
        position = json.find('\\', position);
    }
    return json;
}

bool needsNoEscaping(std::string_view text) {
    for (const char c : text)
        if (c < ' ' || c > '~' || c == '"' || c == '\\') return false;
    return true;
}

class JsonWriter {
public:
    explicit JsonWriter(Style style) : style_(style) {}

    void write(const Value& value, int depth = 0) {
        switch (value.type()) {
        case Value::Type::Absent:
        case Value::Type::Null: out += "null"; return;
        case Value::Type::Boolean: out += value.boolean() ? "true" : "false"; return;
        case Value::Type::Number: writeNumber(value.number()); return;
        case Value::Type::Date: writeNumber(value.date().milliseconds); return;
        case Value::Type::Text: writeText(value.text()); return;
        case Value::Type::List: writeList(value, depth); return;
        case Value::Type::Record: writeRecord(value, depth); return;
        }
    }

    std::string out;

private:
    void writeNumber(double number) { out += std::isfinite(number) ? Value(number).text() : "null"; }
    void writeText(const std::string& text) {
        if (needsNoEscaping(text))
            out.append("\"").append(text).append("\"");
        else
            out += NlohmannJson(text).dump(-1, ' ', style_.asciiOnly, NlohmannJson::error_handler_t::replace);
    }
    void writeList(const Value& list, int depth) {
        out += '[';
        bool isEmpty = true;
        for (const Value& item : list.items()) {
            if (!isEmpty) out += ',';
            isEmpty = false;
            writeNewLine(depth + 1);
            write(item, depth + 1);
        }
        if (!isEmpty) writeNewLine(depth);
        out += ']';
    }
    void writeRecord(const Value& record, int depth) {
        out += '{';
        bool isEmpty = true;
        for (const auto& [key, member] : record.members()) {
            if (member.isAbsent()) continue;
            if (!isEmpty) out += ',';
            isEmpty = false;
            writeNewLine(depth + 1);
            writeText(key);
            out += isOnOneLine() ? ":" : ": ";
            write(member, depth + 1);
        }
        if (!isEmpty) writeNewLine(depth);
        out += '}';
    }
    bool isOnOneLine() const { return style_.indent < 0; }
    void writeNewLine(int depth) { // does nothing if everything is written on one line
        if (!isOnOneLine()) out.append("\n").append(std::size_t(style_.indent * depth), ' ');
    }

    Style style_;
};

} // namespace

std::optional<Value> parse(std::string_view text, std::string* error) {
    ValueBuilder builder;
    if (NlohmannJson::sax_parse(text.begin(), text.end(), &builder)) return std::move(builder.root);
    const std::string repaired = withValidCharacters(text);
    if (repaired != text) return parse(repaired, error);
    if (error) *error = builder.error;
    return {};
}

std::string write(const Value& value, Style style) {
    JsonWriter writer(style);
    writer.write(value);
    return std::move(writer.out);
}

} // namespace rt::json
