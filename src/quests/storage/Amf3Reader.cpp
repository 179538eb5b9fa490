#include "quests/storage/Amf3Reader.h"

#include <cmath>

namespace hollyfen {
namespace {

using DamagedData = ByteReader::DamagedData;

enum ValueType { UNDEFINED, NOTHING, NO, YES, INTEGER, DOUBLE, STRING, DATE = 8, ARRAY, OBJECT };
// Strings, dates, arrays and objects start with a header. Its lowest bits contain these flags.
constexpr std::uint32_t newValueFlag = 1, memberNamesFlag = 2, customFormatFlag = 4, extraMembersFlag = 8;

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

// Called before the reader copies an earlier value. Even a small file can describe a huge value, because it can repeat earlier
// values many times. So adds the size of the copy to the total size, and throws an exception if the total becomes too large.
void Amf3Reader::addValueToTotalSize(const rt::Value& value, int depth) {
    checkDepth(depth); // throws an exception if too many lists and records are nested

    // Count the value itself and the length of its text.
    addToTotalSize(1 + value.text().size());

    // If the value is a list or a record, also count everything in it.
    for (const rt::Value& item : value.items()) addValueToTotalSize(item, depth + 1);
    for (const auto& [name, member] : value.members()) {
        addToTotalSize(name.size());
        addValueToTotalSize(member, depth + 1);
    }
}

// Reads an integer of up to 29 bits. The file stores small numbers in one byte, and larger numbers in up to four bytes.
std::uint32_t Amf3Reader::readInteger() {
    // Each of the first three bytes contains 7 bits of the number. Its highest bit is set if another byte follows.
    std::uint32_t number = 0;
    for (int i = 0; i < 3; ++i) {
        const std::uint32_t byte = bytes_.read<std::uint8_t>();
        number = number << 7 | (byte & 0x7f);
        if (byte < 0x80) return number; // the highest bit is not set, so this was the last byte
    }

    // The fourth byte is always the last one, so all its 8 bits belong to the number.
    return number << 8 | bytes_.read<std::uint8_t>();
}

// Reads a text. The file contains either the text itself or, if the same text was already read, the index of the earlier text.
std::string Amf3Reader::readText() {
    // The lowest bit of the header says which of the two follows. The other bits are the text's length or the index.
    const std::uint32_t header = readInteger();
    const std::uint32_t lengthOrIndex = header >> 1;
    const bool isEarlierText = !(header & newValueFlag);

    std::string text;
    if (isEarlierText) {
        text = earlierEntry(alreadyReadTexts_, lengthOrIndex);
    } else {
        text = bytes_.takeBytes(lengthOrIndex);
        if (!text.empty()) alreadyReadTexts_.push_back(text); // later texts can refer to this text by its index
    }
    addToTotalSize(text.size()); // throws an exception if all texts together, with their repetitions, need too much memory
    return text;
}

// Reads the next value, which can have any type. `depth` is the number of lists and records that contain this value.
rt::Value Amf3Reader::readValue(int depth) {
    // Throw an exception if the file describes too much data.
    checkDepth(depth);
    addToTotalSize(1);

    // The first byte, the marker, is the type of the value. The value itself follows.
    switch (const int marker = bytes_.read<std::uint8_t>()) {
    case UNDEFINED:
    case NOTHING: return nullptr;
    case NO: return false;
    case YES: return true;
    case INTEGER: return std::int32_t(readInteger() << 3) >> 3; // extends the sign from 29 to 32 bits
    case DOUBLE: {
        const double number = bytes_.readDouble();
        return std::isfinite(number) ? rt::Value(number) : rt::Value(nullptr); // infinity and NaN become null
    }
    case STRING: return readText();
    case DATE:
    case ARRAY:
    case OBJECT: return readDateArrayOrObject(marker, depth);
    default: throw DamagedData("a value of an unknown type");
    }
}

// Reads a date, an array or an object. The file contains either the value itself or, if an equal value was already read, the
// index of the earlier value. `marker` is the type of the value.
rt::Value Amf3Reader::readDateArrayOrObject(int marker, int depth) {
    // The lowest bit of the header says which of the two follows. The other bits are the index or the length of the array.
    const std::uint32_t header = readInteger();
    const std::uint32_t indexOrLength = header >> 1;
    const bool isEarlierValue = !(header & newValueFlag);
    if (isEarlierValue) return copyEarlierValue(indexOrLength, depth);

    // Give the value its index before the values inside it get theirs. The entry in `alreadyReadValues_` stays empty until the
    // value is complete. If the value contains itself, copyEarlierValue() finds the empty entry and throws an exception.
    const std::size_t index = alreadyReadValues_.size();
    alreadyReadValues_.emplace_back();

    // Read the value itself.
    rt::Value value;
    if (marker == DATE)
        value = rt::Value::Date{bytes_.readDouble()};
    else if (marker == ARRAY)
        value = readArray(indexOrLength, depth);
    else
        value = readObject(header, depth); // needs the whole header, because an object's header contains more flags

    // Fill the entry, so that later values can refer to this value.
    alreadyReadValues_[index] = value;
    return value;
}

rt::Value Amf3Reader::copyEarlierValue(std::uint32_t index, int depth) {
    const rt::Value& value = earlierEntry(alreadyReadValues_, index);
    const bool isStillBeingRead = value.isAbsent();
    if (isStillBeingRead) throw DamagedData("a value that contains itself");
    addValueToTotalSize(value, depth); // throws an exception if the decoded data becomes too large
    return value.copy();
}

rt::Value Amf3Reader::readArray(std::uint32_t length, int depth) {
    rt::Value skippedMembers = rt::Value::record(), list = rt::Value::list();
    readNamedMembers(skippedMembers, depth); // an array can have named members, but an rt::Value list cannot
    const std::size_t itemCount = bytes_.checkedCount(length);
    for (std::size_t i = 0; i < itemCount; ++i) list.push(readValue(depth + 1));
    return list;
}

// Reads an object, which consists of members with a name and a value. If several objects have the same members, the file contains
// the names only once. The names of an object are called its traits.
rt::Value Amf3Reader::readObject(std::uint32_t header, int depth) {
    ObjectTraits traits;
    if (header & memberNamesFlag) {
        // The names follow. In this case, the header consists of four flags and the number of names.
        if (header & customFormatFlag) throw DamagedData("an object in a custom format of its class");
        readText(); // skips the name of the class
        traits.hasExtraMembers = header & extraMembersFlag;
        const std::size_t nameCount = bytes_.checkedCount(header >> 4);
        for (std::size_t i = 0; i < nameCount; ++i) traits.memberNames.push_back(readText());
        alreadyReadTraits_.push_back(traits); // later objects can refer to these names by their index
    } else {
        // An earlier object has the same names. In this case, the header consists of two flags and the index of these names.
        const std::uint32_t index = header >> 2;
        traits = earlierEntry(alreadyReadTraits_, index);
    }

    // Read the values of these members, which follow in the same order.
    rt::Value record = rt::Value::record();
    for (const std::string& name : traits.memberNames) {
        addToTotalSize(name.size());
        record.set(name, readValue(depth + 1));
    }

    // A dynamic object can have further members. Each of them is stored with its own name.
    if (traits.hasExtraMembers) readNamedMembers(record, depth);
    return record;
}

// Reads pairs of a name and a value. An empty name marks the end.
void Amf3Reader::readNamedMembers(rt::Value& record, int depth) {
    for (std::string name = readText(); !name.empty(); name = readText()) record.set(name, readValue(depth + 1));
}

} // namespace hollyfen
