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

template <class T>
const T& earlierEntry(const std::vector<T>& table, std::uint32_t index) {
    if (index >= table.size()) throw DamagedData("an invalid reference");
    return table[index];
}

} // namespace

void Amf3Reader::addSize(std::size_t size, int depth) {
    totalSize_ += size;
    if (totalSize_ > maxSize || depth > maxDepth) throw DamagedData("a value that is too large or too deep");
}

void Amf3Reader::addSizeOf(const rt::Value& known, int depth) {
    addSize(1 + known.text().size(), depth);
    for (const rt::Value& item : known.items()) addSizeOf(item, depth + 1);
    for (const auto& [name, member] : known.members()) {
        addSize(name.size(), depth);
        addSizeOf(member, depth + 1);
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

std::string Amf3Reader::readText() {
    const std::uint32_t header = readU29();
    const std::string read =
        header & inlineValue ? std::string(bytes_.takeBytes(header >> 1)) : earlierEntry(texts_, header >> 1);
    if (header & inlineValue && !read.empty()) texts_.push_back(read);
    addSize(read.size(), 0);
    return read;
}

rt::Value Amf3Reader::readValue(int depth) {
    addSize(1, depth);
    switch (const int marker = bytes_.read<std::uint8_t>()) {
    case UNDEFINED:
    case NOTHING: return nullptr;
    case NO: return false;
    case YES: return true;
    case INTEGER: return std::int32_t(readU29() << 3) >> 3;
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

rt::Value Amf3Reader::readReferableValue(int marker, int depth) {
    const std::uint32_t header = readU29();
    if (!(header & inlineValue)) {
        const rt::Value& known = earlierEntry(objects_, header >> 1);
        if (known.isAbsent()) throw DamagedData("a value that contains itself");
        addSizeOf(known, depth);
        return known.copy();
    }
    const std::size_t index = objects_.size();
    objects_.emplace_back();
    const rt::Value read = marker == DATE    ? rt::Value(rt::Value::Date{bytes_.readDouble()})
                           : marker == ARRAY ? readArray(header >> 1, depth)
                                             : readObject(header, depth);
    return objects_[index] = read;
}

rt::Value Amf3Reader::readArray(std::uint32_t length, int depth) {
    rt::Value named = rt::Value::record(), list = rt::Value::list();
    readNamedMembers(named, depth); // skips the array's named members, because an rt::Value list cannot have any
    for (std::size_t left = bytes_.checkedCount(length); left > 0; --left) list.push(readValue(depth + 1));
    return list;
}

rt::Value Amf3Reader::readObject(std::uint32_t header, int depth) {
    Traits traits;
    if (header & newTraits) {
        if (header & customFormat) throw DamagedData("an object in a custom format of its class");
        readText(); // skips the name of the class
        traits.dynamic = header & dynamicMembers;
        for (std::size_t left = bytes_.checkedCount(header >> 4); left > 0; --left) traits.members.push_back(readText());
        traits_.push_back(traits);
    } else {
        traits = earlierEntry(traits_, header >> 2);
    }
    rt::Value record = rt::Value::record();
    for (const std::string& name : traits.members) {
        addSize(name.size(), depth);
        record.set(name, readValue(depth + 1));
    }
    if (traits.dynamic) readNamedMembers(record, depth);
    return record;
}

void Amf3Reader::readNamedMembers(rt::Value& record, int depth) {
    for (std::string name = readText(); !name.empty(); name = readText()) record.set(name, readValue(depth + 1));
}

} // namespace hollyfen
