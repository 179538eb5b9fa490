#include "quests/storage/Amf3Reader.h"

#include <cmath>

namespace hollyfen {
namespace {

using DamagedData = ByteReader::DamagedData;

enum Marker { UNDEFINED, NOTHING, NO, YES, INTEGER, DOUBLE, STRING, DATE = 8, ARRAY, OBJECT };
// Strings, dates, arrays and objects start with a header. Its lowest bits contain these flags.
constexpr std::uint32_t inlineValue = 1, newTraits = 2, customFormat = 4, dynamicMembers = 8;

// Maximum depth and size of the decoded value. Even a small file can describe a huge value, because it can repeat values by
// reference.
constexpr int maxDepth = 16;
constexpr std::size_t maxSize = 1 << 16;

void checkDepth(int depth) {
    if (depth > maxDepth) throw DamagedData("a value that is too large or too deep");
}

template <class T>
const T& earlierEntry(const std::vector<T>& table, std::uint32_t index) {
    if (index >= table.size()) throw DamagedData("an invalid reference");
    return table[index];
}

} // namespace

// Throws an exception if the decoded value becomes too large.
void Amf3Reader::addToTotalSize(std::size_t size) {
    totalSize_ += size;
    if (totalSize_ > maxSize) throw DamagedData("a value that is too large or too deep");
}

// Must be called before an earlier value is copied. Throws an exception if the copy would make the decoded value too large.
void Amf3Reader::addSizeOfCopy(const rt::Value& value, int depth) {
    checkDepth(depth);
    addToTotalSize(1 + value.text().size());
    for (const rt::Value& item : value.items()) addSizeOfCopy(item, depth + 1);
    for (const auto& [name, member] : value.members()) {
        addToTotalSize(name.size());
        addSizeOfCopy(member, depth + 1);
    }
}

// Reads an integer of up to 29 bits. In each of the first three bytes, the highest bit is set if another byte follows.
std::uint32_t Amf3Reader::readU29() {
    std::uint32_t number = 0;
    for (int i = 0; i < 3; ++i) {
        const std::uint32_t byte = bytes_.read<std::uint8_t>();
        number = number << 7 | (byte & 0x7f);
        if (byte < 0x80) return number;
    }
    return number << 8 | bytes_.read<std::uint8_t>();
}

// Reads a text. The data contains either the text itself or, if the same text was already read, the index of the earlier text.
std::string Amf3Reader::readText() {
    const std::uint32_t header = readU29();
    const std::uint32_t lengthOrIndex = header >> 1;
    const bool isEarlierText = !(header & inlineValue);
    std::string text;
    if (isEarlierText) {
        text = earlierEntry(texts_, lengthOrIndex);
    } else {
        text = bytes_.takeBytes(lengthOrIndex);
        if (!text.empty()) texts_.push_back(text); // later texts can refer to this text by its index
    }
    addToTotalSize(text.size()); // throws an exception if all texts together, with their repetitions, need too much memory
    return text;
}

rt::Value Amf3Reader::readValue(int depth) {
    checkDepth(depth);
    addToTotalSize(1);
    switch (const int marker = bytes_.read<std::uint8_t>()) {
    case UNDEFINED:
    case NOTHING: return nullptr;
    case NO: return false;
    case YES: return true;
    case INTEGER: return std::int32_t(readU29() << 3) >> 3; // extends the sign from 29 to 32 bits
    case DOUBLE: {
        const double number = bytes_.readDouble();
        return std::isfinite(number) ? rt::Value(number) : rt::Value(nullptr);
    }
    case STRING: return readText();
    case DATE:
    case ARRAY:
    case OBJECT: return readReferableValue(marker, depth);
    default: throw DamagedData("a value of an unknown type");
    }
}

// Reads a date, an array or an object. The data contains either the value itself or the index of an equal value that was already
// read.
rt::Value Amf3Reader::readReferableValue(int marker, int depth) {
    const std::uint32_t header = readU29();
    const std::uint32_t indexOrLength = header >> 1; // index of the earlier value, or length of the array
    const bool isEarlierValue = !(header & inlineValue);
    if (isEarlierValue) return copyEarlierValue(indexOrLength, depth);

    const std::size_t index = objects_.size();
    objects_.emplace_back(); // reserves the value's index, because the values inside it get higher indexes
    rt::Value value;
    if (marker == DATE)
        value = rt::Value::Date{bytes_.readDouble()};
    else if (marker == ARRAY)
        value = readArray(indexOrLength, depth);
    else
        value = readObject(header, depth); // the header of an object contains further flags
    objects_[index] = value;
    return value;
}

rt::Value Amf3Reader::copyEarlierValue(std::uint32_t index, int depth) {
    const rt::Value& value = earlierEntry(objects_, index);
    const bool isStillBeingRead = value.isAbsent();
    if (isStillBeingRead) throw DamagedData("a value that contains itself");
    addSizeOfCopy(value, depth); // throws an exception if the decoded data becomes too large
    return value.copy();
}

rt::Value Amf3Reader::readArray(std::uint32_t length, int depth) {
    rt::Value skippedMembers = rt::Value::record(), list = rt::Value::list();
    readNamedMembers(skippedMembers, depth); // an array can have named members, but an rt::Value list cannot
    const std::size_t itemCount = bytes_.checkedCount(length);
    for (std::size_t i = 0; i < itemCount; ++i) list.push(readValue(depth + 1));
    return list;
}

// The traits of an object are the names of its members. Several objects can share the same traits.
rt::Value Amf3Reader::readObject(std::uint32_t header, int depth) {
    Traits traits;
    if (header & newTraits) {
        if (header & customFormat) throw DamagedData("an object in a custom format of its class");
        readText(); // skips the name of the class
        traits.dynamic = header & dynamicMembers;
        const std::size_t memberCount = bytes_.checkedCount(header >> 4); // the lowest four bits are flags
        for (std::size_t i = 0; i < memberCount; ++i) traits.members.push_back(readText());
        traits_.push_back(traits);
    } else {
        traits = earlierEntry(traits_, /*index=*/header >> 2); // here, only the lowest two bits are flags
    }
    rt::Value record = rt::Value::record();
    for (const std::string& name : traits.members) {
        addToTotalSize(name.size());
        record.set(name, readValue(depth + 1));
    }
    if (traits.dynamic) readNamedMembers(record, depth);
    return record;
}

// Reads pairs of a name and a value. An empty name marks the end.
void Amf3Reader::readNamedMembers(rt::Value& record, int depth) {
    for (std::string name = readText(); !name.empty(); name = readText()) record.set(name, readValue(depth + 1));
}

} // namespace hollyfen
