#pragma once

#include "quests/storage/ByteReader.h"
#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace hollyfen {

// Reads plain data in Action Message Format 3 (AMF3): numbers, strings, dates, arrays and objects.
class Amf3Reader {
public:
    // Reads one value. In AMF3, data can refer to an earlier value instead of repeating it. References to values that an earlier
    // call has read are not supported. Throws ByteReader::DamagedData if the data is damaged or not supported.
    static rt::Value read(ByteReader& bytes) { return Amf3Reader(bytes).readValue(0); }

private:
    struct ObjectTraits {
        bool hasExtraMembers = false; // true: the object can have further members, whose names are stored with their values
        std::vector<std::string> memberNames;
    };

    explicit Amf3Reader(ByteReader& bytes) : bytes_(bytes) {}
    rt::Value readValue(int depth);
    rt::Value readDateArrayOrObject(int marker, int depth);
    rt::Value copyEarlierValue(std::uint32_t index, int depth);
    rt::Value readArray(std::uint32_t length, int depth);
    rt::Value readObject(std::uint32_t header, int depth);
    void readNamedMembers(rt::Value& record, int depth);
    std::string readText();
    std::uint32_t readInteger();
    void addToTotalSize(std::size_t size);
    void addValueToTotalSize(const rt::Value& value, int depth);

    ByteReader& bytes_;
    std::vector<std::string> alreadyReadTexts_;
    // Dates, arrays and objects to which later values can refer by index. The entry `rt::Value()` is a placeholder for an object
    // that is still being read.
    std::vector<rt::Value> alreadyReadValues_;
    std::vector<ObjectTraits> alreadyReadTraits_;
    std::size_t totalSize_ = 0;
};

} // namespace hollyfen
