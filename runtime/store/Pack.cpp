#include "runtime/store/Pack.h"

#include <bit>
#include <unordered_map>

namespace rt {

namespace {

// The first byte of a packed value. The value's content follows.
enum class Kind : char {
    Absent = '-',
    Null = 'n',
    False = 'f',
    True = 't',
    Number = '#',
    Text = '"',
    Date = 'd',
    List = '[',
    Record = '{',
    Repeated = '@', // followed by the number of a list or record that was already written
};

class Packer {
public:
    void write(const Value& value) {
        switch (value.type()) {
        case Value::Type::Absent: return write(Kind::Absent);
        case Value::Type::Null: return write(Kind::Null);
        case Value::Type::Boolean: return write(value.boolean() ? Kind::True : Kind::False);
        case Value::Type::Number: return write(Kind::Number), write(value.number());
        case Value::Type::Date: return write(Kind::Date), write(value.date().milliseconds);
        case Value::Type::Text: return write(Kind::Text), write(value.text());
        case Value::Type::List:
            if (writeRepeated(&value.items())) return;
            write(Kind::List);
            write(value.items().size());
            for (const Value& item : value.items()) write(item);
            return;
        case Value::Type::Record:
            if (writeRepeated(&value.members())) return;
            write(Kind::Record);
            write(value.members().size());
            for (const auto& [key, member] : value.members()) {
                write(key);
                write(member);
            }
            return;
        }
    }

    std::string bytes;

private:
    bool writeRepeated(const void* shared) {
        const auto [known, isNew] = referenceNumbers_.emplace(shared, referenceNumbers_.size());
        if (isNew) return false;
        write(Kind::Repeated);
        write(known->second);
        return true;
    }
    void write(Kind kind) { bytes += static_cast<char>(kind); }
    void write(std::size_t size) { // writes seven bits per byte, starting with the lowest bits
        for (; size > 127; size >>= 7) bytes += static_cast<char>(size | 128);
        bytes += static_cast<char>(size);
    }
    void write(double number) {
        const auto bits = std::bit_cast<std::uint64_t>(number);
        for (int shift = 0; shift < 64; shift += 8) bytes += static_cast<char>(bits >> shift);
    }
    void write(const std::string& text) {
        write(text.size());
        bytes += text;
    }

    std::unordered_map<const void*, std::size_t> referenceNumbers_;
};

class Unpacker {
public:
    explicit Unpacker(std::string_view bytes) : unreadBytes_(bytes) {}

    std::optional<Value> readAll() {
        Value value = read();
        if (damaged_ || !unreadBytes_.empty()) return {};
        return value;
    }

private:
    Value read() {
        constexpr int deepest = 2000; // limits the recursion, so that damaged data cannot overflow the stack
        damaged_ = damaged_ || depth_ > deepest;
        if (damaged_) return {};
        switch (static_cast<Kind>(readByte())) {
        case Kind::Absent: return {};
        case Kind::Null: return nullptr;
        case Kind::False: return false;
        case Kind::True: return true;
        case Kind::Number: return readNumber();
        case Kind::Date: return Value::Date{readNumber()};
        case Kind::Text: return readText();
        case Kind::List: return readList();
        case Kind::Record: return readRecord();
        case Kind::Repeated:
            if (const std::size_t known = readSize(); known < sharedValues_.size()) return sharedValues_[known];
        }
        damaged_ = true;
        return {};
    }
    Value readList() {
        Value list = sharedValues_.emplace_back(Value::list());
        ++depth_;
        for (std::size_t left = readSize(); left > 0 && !damaged_; --left) list.push(read());
        --depth_;
        return list;
    }
    Value readRecord() {
        Value record = sharedValues_.emplace_back(Value::record());
        ++depth_;
        for (std::size_t left = readSize(); left > 0 && !damaged_; --left) {
            const std::string key = readText();
            record.set(key, read());
        }
        --depth_;
        return record;
    }
    unsigned char readByte() {
        if (unreadBytes_.empty()) {
            damaged_ = true;
            return 0;
        }
        const char first = unreadBytes_.front();
        unreadBytes_.remove_prefix(1);
        return static_cast<unsigned char>(first);
    }
    std::size_t readSize() {
        std::size_t size = 0;
        for (int shift = 0; shift < 64; shift += 7) {
            const std::size_t part = readByte();
            size |= (part & 127) << shift;
            if (part < 128) return size;
        }
        damaged_ = true;
        return 0;
    }
    double readNumber() {
        std::uint64_t bits = 0;
        for (int shift = 0; shift < 64; shift += 8) bits |= std::uint64_t(readByte()) << shift;
        return std::bit_cast<double>(bits);
    }
    std::string readText() {
        const std::size_t length = readSize();
        if (length > unreadBytes_.size()) {
            damaged_ = true;
            return {};
        }
        std::string text(unreadBytes_.substr(0, length));
        unreadBytes_.remove_prefix(length);
        return text;
    }

    std::string_view unreadBytes_;
    std::vector<Value> sharedValues_;
    int depth_ = 0;
    bool damaged_ = false;
};

} // namespace

std::string pack(const Value& value) {
    Packer packer;
    packer.write(value);
    return std::move(packer.bytes);
}

std::optional<Value> unpack(std::string_view bytes) { return Unpacker(bytes).readAll(); }

} // namespace rt
