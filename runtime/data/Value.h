#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

namespace rt {

// A dynamically typed value for received or saved data. Copies share the same list or record, so a function that gets a copy can
// change the caller's list.
class Value {
public:
    enum class Type { Absent, Null, Boolean, Number, Text, Date, List, Record };
    using Items = std::vector<Value>;
    using Member = std::pair<std::string, Value>;
    struct Date {
        double milliseconds = 0; // since 1970, UTC
        bool operator==(const Date&) const = default;
    };

    Value() = default;
    Value(std::nullptr_t) : data_(NullValue{}) {}
    template <class B>
    requires std::is_same_v<B, bool> // pointers and enumerators must not be converted to bool
    Value(B value) : data_(value) {}
    template <class N>
    requires((std::is_arithmetic_v<N> || (std::is_enum_v<N> && std::is_convertible_v<N, int>)) && !std::is_same_v<N, bool>)
        Value(N value)
        : data_(static_cast<double>(value)) {}
    Value(const char* text) : data_(std::string(text)) {}
    Value(std::string_view text) : data_(std::string(text)) {}
    Value(std::string text) : data_(std::move(text)) {}
    Value(Date date) : data_(date) {}

    static Value list(std::initializer_list<Value> items = {});
    static Value list(Items items);
    static Value record(std::initializer_list<Member> members = {});

    Type type() const;
    bool isAbsent() const { return type() == Type::Absent; }
    bool isNull() const { return type() == Type::Null; }
    bool exists() const { return type() > Type::Null; } // true if the value is neither absent nor null
    bool isBoolean() const { return type() == Type::Boolean; }
    bool isNumber() const { return type() == Type::Number; }
    bool isText() const { return type() == Type::Text; }
    bool isDate() const { return type() == Type::Date; }
    bool isList() const { return type() == Type::List; }
    bool isRecord() const { return type() == Type::Record; }

    // The following functions return the value as the requested type, or `fallback` if the value cannot be converted. Numbers and
    // texts are converted to each other.
    bool boolean(bool fallback = false) const; // also converts numbers and texts: 0, "", "0" and "false" are false
    double number(double fallback = 0) const;
    int integer(int fallback = 0) const; // rounded towards zero and clamped to the range of int
    std::int64_t longInteger(std::int64_t fallback = 0) const;
    std::string text(std::string_view fallback = {}) const;
    Date date() const; // also reads a number as milliseconds, because JSON has no dates

    // Functions for lists and records. Reading a missing element or member returns an absent value. push() and insert() replace a
    // value that is not a list with a new list. set() replaces a value that is not a record with a new record.
    std::size_t size() const;
    bool empty() const { return size() == 0; }

    Value operator[](std::size_t index) const;
    const Items& items() const; // empty if this value is not a list
    Items& items();             // if this value is not a list, replaces it with an empty list
    void push(Value item);
    void insert(std::size_t index, Value item);
    int indexOf(const Value& item) const; // compares by value; -1: not found

    Value operator[](std::string_view key) const;
    template <std::size_t N>
    Value operator[](const char (&key)[N]) const {
        return (*this)[std::string_view(key)];
    }
    bool has(std::string_view key) const;
    void set(std::string_view key, Value value); // if the member already exists, it keeps its position
    bool remove(std::string_view key);
    const std::vector<Member>& members() const; // empty if this value is not a record

    void clear();                                // empties the list or record for all values that share it
    Value copy() const;                          // a deep copy, which shares no list or record with this value
    bool isSameObject(const Value& other) const; // true if both values refer to the same list or record
    bool operator==(const Value& other) const;

private:
    struct NullValue {
        bool operator==(const NullValue&) const = default;
    };
    struct ListData;
    struct RecordData;
    std::variant<std::monostate, NullValue, bool, double, std::string, Date, std::shared_ptr<ListData>,
                 std::shared_ptr<RecordData>>
        data_;
};

} // namespace rt
