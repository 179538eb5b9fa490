#include "runtime/store/Pack.h"

#include <bit>
#include <unordered_map>

namespace rt {

namespace {

// The first byte of a packed value. The value's content follows.
enum class ValueKind : char {
    Absent = '-',
    Null = 'n',
    False = 'f',
    True = 't',
    Number = '#',
    Text = '"',
    Date = 'd',
    List = '[',
    Record = '{',
    Reference = '@', // followed by the number of a list or record that was already written
};

class ValuePacker {
public:
    void write(const Value& value) {
        switch (value.type()) {
        case Value::Type::Absent: write(ValueKind::Absent); return;
        case Value::Type::Null: write(ValueKind::Null); return;
        case Value::Type::Boolean: write(value.boolean() ? ValueKind::True : ValueKind::False); return;
        case Value::Type::Number:
            write(ValueKind::Number);
            write(value.number());
            return;
        case Value::Type::Date:
            write(ValueKind::Date);
            write(value.date().milliseconds);
            return;
        case Value::Type::Text:
            write(ValueKind::Text);
            write(value.text());
            return;
        case Value::Type::List:
            if (writeReferenceIfRepeated(&value.items())) return;
            write(ValueKind::List);
            write(value.items().size());
            for (const Value& item : value.items()) write(item);
            return;
        case Value::Type::Record:
            if (writeReferenceIfRepeated(&value.members())) return;
            write(ValueKind::Record);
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
    // If a list or record was already written, writes its number instead of its contents and returns true. `contents` identifies
    // the list or record, because all values that share it return the same address.
    bool writeReferenceIfRepeated(const void* contents) {
        const auto [reference, isNew] = referenceNumbers_.emplace(contents, referenceNumbers_.size());
        if (isNew) return false;
        write(ValueKind::Reference);
        write(reference->second);
        return true;
    }
    void write(ValueKind kind) { bytes += static_cast<char>(kind); }
    // Writes seven bits per byte, starting with the lowest bits. The highest bit of a byte is 1 if another byte follows.
    void write(std::size_t size) {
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

class ValueUnpacker {
public:
    explicit ValueUnpacker(std::string_view bytes) : unreadBytes_(bytes) {}

    std::optional<Value> readAll() {
        Value value = read();
        if (damaged_ || !unreadBytes_.empty()) return {};
        return value;
    }

private:
    Value read() {
        constexpr int maxDepth = 2000; // limits the recursion, so that damaged data cannot overflow the stack
        damaged_ = damaged_ || recursionDepth_ > maxDepth;
        if (damaged_) return {};
        switch (static_cast<ValueKind>(readByte())) {
        case ValueKind::Absent: return {};
        case ValueKind::Null: return nullptr;
        case ValueKind::False: return false;
        case ValueKind::True: return true;
        case ValueKind::Number: return readNumber();
        case ValueKind::Date: return Value::Date{readNumber()};
        case ValueKind::Text: return readText();
        case ValueKind::List: return readList();
        case ValueKind::Record: return readRecord();
        case ValueKind::Reference:
            if (const std::size_t number = readSize(); number < listsAndRecords_.size()) return listsAndRecords_[number];
        }
        damaged_ = true;
        return {};
    }
    Value readList() {
        Value list = listsAndRecords_.emplace_back(Value::list());
        ++recursionDepth_;
        for (std::size_t remaining = readSize(); remaining > 0 && !damaged_; --remaining) list.push(read());
        --recursionDepth_;
        return list;
    }
    Value readRecord() {
        Value record = listsAndRecords_.emplace_back(Value::record());
        ++recursionDepth_;
        for (std::size_t remaining = readSize(); remaining > 0 && !damaged_; --remaining) {
            const std::string key = readText();
            record.set(key, read());
        }
        --recursionDepth_;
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
            const std::size_t byte = readByte();
            size |= (byte & 127) << shift;
            const bool isLastByte = byte < 128;
            if (isLastByte) return size;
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
    // All lists and records that were read so far. ValueKind::Reference refers to them by index.
    std::vector<Value> listsAndRecords_;
    int recursionDepth_ = 0;
    bool damaged_ = false;
};

} // namespace

std::string pack(const Value& value) {
    ValuePacker packer;
    packer.write(value);
    return std::move(packer.bytes);
}

std::optional<Value> unpack(std::string_view bytes) { return ValueUnpacker(bytes).readAll(); }

} // namespace rt
