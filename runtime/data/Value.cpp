#include "runtime/data/Value.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <optional>

namespace rt {

struct Value::ListData {
    Items items;
};

// The members of a record. In a small record, find() compares the names one by one. If the record has more than
// `maxLinearSearchSize` members, find() uses a hash table.
struct Value::RecordData {
    static constexpr std::size_t maxLinearSearchSize = 12;
    static constexpr std::size_t notFound = std::numeric_limits<std::size_t>::max();

    std::vector<Member> members;
    // The hash table; empty: find() has to build the table first. A slot contains a member's position + 1, or 0 if the slot is
    // free.
    std::vector<std::uint32_t> hashTable;

    std::size_t find(std::string_view key) {
        if (members.size() <= maxLinearSearchSize) {
            for (std::size_t i = 0; i < members.size(); ++i)
                if (members[i].first == key) return i;
            return notFound;
        }
        if (hashTable.empty()) buildHashTable();
        for (std::size_t slot = firstSlotFor(key); hashTable[slot] != 0; slot = nextSlot(slot)) {
            const std::size_t index = hashTable[slot] - 1;
            if (members[index].first == key) return index;
        }
        return notFound;
    }
    void append(std::string_view key, Value value) {
        members.emplace_back(std::string(key), std::move(value));
        const bool isTableTooSmall = hashTable.size() < members.size() * 2; // also true if there is no table
        if (isTableTooSmall)
            hashTable.clear();
        else
            addToHashTable(members.size() - 1);
    }
    void erase(std::size_t index) {
        members.erase(members.begin() + std::ptrdiff_t(index));
        hashTable.clear();
    }

private:
    // If a slot is taken by another member, a member is stored in the next free slot.
    std::size_t firstSlotFor(std::string_view key) const { return std::hash<std::string_view>()(key) % hashTable.size(); }
    std::size_t nextSlot(std::size_t slot) const { return (slot + 1) % hashTable.size(); }
    void addToHashTable(std::size_t index) {
        std::size_t slot = firstSlotFor(members[index].first);
        while (hashTable[slot] != 0) slot = nextSlot(slot);
        hashTable[slot] = std::uint32_t(index + 1);
    }
    void buildHashTable() {
        hashTable.assign(members.size() * 4, 0);
        for (std::size_t i = 0; i < members.size(); ++i) addToHashTable(i);
    }
};

namespace {

// Converts a text such as " 12.5 " to a number. Returns nothing if the text contains anything else than one number.
std::optional<double> parseNumber(std::string_view text) {
    // Remove the blanks before and after the number.
    constexpr std::string_view blanks = " \t\r\n";
    const std::size_t start = text.find_first_not_of(blanks);
    if (start == std::string_view::npos) return {};
    text = text.substr(start, text.find_last_not_of(blanks) + 1 - start);

    // Remove a plus sign, because std::from_chars does not accept it. But "+-5" is not a number.
    const bool hasPlusSign = text.size() > 1 && text[0] == '+' && text[1] != '-';
    if (hasPlusSign) text.remove_prefix(1);

    // Convert the number. It must reach to the end of the text.
    double number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size() || !std::isfinite(number)) return {};
    return number;
}

// Converts a number to text, for example to "12.5". The text has only as many digits as necessary to get the same number back.
std::string numberText(double number) {
    if (std::isnan(number)) return "NaN";
    if (std::isinf(number)) return number < 0 ? "-Infinity" : "Infinity";
    if (number == 0) return "0"; // -0 is also written as 0

    // Write very small and very large numbers with an exponent, for example "1e+21".
    const double size = std::abs(number);
    const bool needsExponent = size < 1e-6 || size >= 1e21;
    const auto format = needsExponent ? std::chars_format::scientific : std::chars_format::fixed;
    char buffer[64];
    const auto result = std::to_chars(buffer, buffer + sizeof buffer, number, format);
    return std::string(buffer, result.ptr);
}

// Converts a number to an integer type and clamps it to the range of that type. Returns `fallback` for NaN.
template <class Integer>
Integer clampedInteger(double number, Integer fallback) {
    using Limits = std::numeric_limits<Integer>;
    if (std::isnan(number)) return fallback;
    // Compare with -min() instead of max(), because a double cannot store the largest 64-bit integer exactly.
    if (number >= -static_cast<double>(Limits::min())) return Limits::max();
    if (number <= static_cast<double>(Limits::min())) return Limits::min();
    return static_cast<Integer>(number);
}

} // namespace

Value Value::list(std::initializer_list<Value> items) { return list(Items(items)); }

Value Value::list(Items items) {
    Value value;
    value.data_ = std::make_shared<ListData>(ListData{std::move(items)});
    return value;
}

Value Value::record(std::initializer_list<Member> members) {
    Value value;
    value.data_ = std::make_shared<RecordData>();
    for (const auto& [key, member] : members) value.set(key, member);
    return value;
}

Value::Type Value::type() const { return static_cast<Type>(data_.index()); }

bool Value::boolean(bool fallback) const {
    if (const auto* flag = std::get_if<bool>(&data_)) return *flag;
    if (const auto* number = std::get_if<double>(&data_)) return *number != 0 && !std::isnan(*number);
    if (const auto* text = std::get_if<std::string>(&data_)) return !text->empty() && *text != "0" && *text != "false";
    return fallback;
}

double Value::number(double fallback) const {
    if (const auto* number = std::get_if<double>(&data_)) return *number;
    if (const auto* text = std::get_if<std::string>(&data_)) return parseNumber(*text).value_or(fallback);
    return fallback;
}

int Value::integer(int fallback) const { return clampedInteger<int>(number(fallback), fallback); }

std::int64_t Value::longInteger(std::int64_t fallback) const {
    // Do not pass `fallback` to number(), because a double cannot store every 64-bit integer exactly. clampedInteger() returns
    // `fallback` if it gets NaN.
    return clampedInteger<std::int64_t>(number(std::numeric_limits<double>::quiet_NaN()), fallback);
}

std::string Value::text(std::string_view fallback) const {
    if (const auto* text = std::get_if<std::string>(&data_)) return *text;
    if (const auto* number = std::get_if<double>(&data_)) return numberText(*number);
    return std::string(fallback);
}

Value::Date Value::date() const {
    if (const auto* date = std::get_if<Date>(&data_)) return *date;
    return {number()};
}

std::size_t Value::size() const { return isList() ? items().size() : members().size(); }

Value Value::operator[](std::size_t index) const { return index < items().size() ? items()[index] : Value(); }

// Returns the items of this list. Returns an empty list if this value is not a list.
const Value::Items& Value::items() const {
    static const Items none; // static, because the function returns a reference
    const auto* list = std::get_if<std::shared_ptr<ListData>>(&data_);
    return list ? (*list)->items : none;
}

Value::Items& Value::items() {
    if (!isList()) data_ = std::make_shared<ListData>();
    return std::get<std::shared_ptr<ListData>>(data_)->items;
}

void Value::push(Value item) { items().push_back(std::move(item)); }

void Value::insert(std::size_t index, Value item) {
    Items& list = items();
    list.insert(list.begin() + std::ptrdiff_t(std::min(index, list.size())), std::move(item));
}

int Value::indexOf(const Value& item) const {
    const auto found = std::find(items().begin(), items().end(), item);
    return found == items().end() ? -1 : int(found - items().begin());
}

Value Value::operator[](std::string_view key) const {
    const auto* record = std::get_if<std::shared_ptr<RecordData>>(&data_);
    if (!record) return {};
    const std::size_t index = (*record)->find(key);
    return index == RecordData::notFound ? Value() : (*record)->members[index].second;
}

bool Value::has(std::string_view key) const {
    const auto* record = std::get_if<std::shared_ptr<RecordData>>(&data_);
    return record && (*record)->find(key) != RecordData::notFound;
}

// Sets a member of this record. A record stores values under names, like a JSON object. If this value is not a record, it first
// becomes an empty record.
void Value::set(std::string_view key, Value value) {
    if (!isRecord()) data_ = std::make_shared<RecordData>();
    RecordData& record = *std::get<std::shared_ptr<RecordData>>(data_);

    // If the member already exists, replace its value. Otherwise, add the member at the end.
    const std::size_t index = record.find(key);
    if (index == RecordData::notFound)
        record.append(key, std::move(value));
    else
        record.members[index].second = std::move(value);
}

bool Value::remove(std::string_view key) {
    if (!has(key)) return false;
    RecordData& record = *std::get<std::shared_ptr<RecordData>>(data_);
    record.erase(record.find(key));
    return true;
}

const std::vector<Value::Member>& Value::members() const {
    static const std::vector<Member> none;
    const auto* record = std::get_if<std::shared_ptr<RecordData>>(&data_);
    return record ? (*record)->members : none;
}

void Value::clear() {
    // First move the contents out, and then destroy them. A list or record can contain itself, so destroying the contents in
    // place could destroy the list or record too.
    if (isList())
        const Items oldItems = std::exchange(items(), {});
    else if (isRecord())
        const RecordData oldRecord = std::exchange(*std::get<std::shared_ptr<RecordData>>(data_), {});
}

// Returns a deep copy of this value. A normal C++ copy shares its list or record with the original. A deep copy shares nothing,
// so it can be changed without changing the original.
Value Value::copy() const {
    if (isList()) {
        Items copies;
        copies.reserve(items().size());
        for (const Value& item : items()) copies.push_back(item.copy());
        return list(std::move(copies));
    }
    if (isRecord()) {
        Value recordCopy = record(); // a new, empty record
        for (const auto& [key, member] : members()) recordCopy.set(key, member.copy());
        return recordCopy;
    }
    return *this; // a number, a text or another simple value, which is never shared
}

bool Value::isSameObject(const Value& other) const { return (isList() || isRecord()) && data_ == other.data_; }

// Returns true if both values have the same type and the same contents. Lists and records are compared with everything inside
// them.
bool Value::operator==(const Value& other) const {
    // Simple values, such as numbers and texts, are compared here. For a list or record, `data_` is a pointer, so this line only
    // finds out whether both values share the same list or record.
    if (data_ == other.data_) return true;
    if (type() != other.type()) return false;

    // Compare the items of lists one by one.
    if (isList()) return items() == other.items();

    // Compare the members of records by their names. Their order does not matter.
    if (!isRecord() || size() != other.size()) return false; // not a record: two different simple values
    for (const auto& [key, member] : members()) {
        const std::string_view name = key;
        if (!other.has(name) || other[name] != member) return false;
    }
    return true;
}

} // namespace rt
