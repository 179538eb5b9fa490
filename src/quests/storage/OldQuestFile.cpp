#include "quests/storage/OldQuestFile.h"

#include "base/log/Log.h"
#include "quests/storage/Amf3Reader.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {
namespace {

// The old game wrote random numbers between the data in its files. Skips these numbers. Before them, the file contains three
// counts: how many numbers of 2, 4 and 8 bytes follow.
void readTheTrashFromByteArray(ByteReader& bytes) {
    const int shortCount = bytes.read<std::int16_t>();
    const int intCount = bytes.read<std::int32_t>();
    const double doubleCount = std::trunc(bytes.readDouble()); // the old game stored this count as a floating-point number
    const auto skipNumbers = [&bytes](double count, std::size_t bytesEach) {
        if (count < 0) return;
        bytes.takeBytes(bytes.checkedCount(count, bytesEach) * bytesEach);
    };
    skipNumbers(shortCount, 2);
    skipNumbers(intCount, 4);
    skipNumbers(doubleCount, 8);
}

// Skips the version of the file format (a string of digits) and the flag after the version. The oldest files contain neither the
// version nor the flag.
void skipVersion(ByteReader& bytes) {
    ByteReader ahead = bytes;
    const std::size_t length = ahead.read<std::uint16_t>();
    // In the oldest files, the number of passed quests (4 bytes) is in this place instead of the version. Its first two bytes are
    // 0, so `length` is 0.
    if (length == 0 || length > ahead.bytesLeft()) return;
    const std::string_view version = ahead.takeBytes(length);
    const bool isNumber = std::ranges::all_of(version, [](char letter) { return letter >= '0' && letter <= '9'; });
    if (!isNumber) return;
    ahead.takeBytes(1); // skips the byte after the version; it contains a flag that is not needed
    bytes = ahead;
}

} // namespace

rt::Value OldQuestFile::read(std::string_view file) {
    rt::Value passed = rt::Value::list(), active = rt::Value::list();
    try {
        ByteReader bytes(file);
        // The old game wrote random filler bytes ("trash") before each of the two lists.
        readTheTrashFromByteArray(bytes);
        skipVersion(bytes);
        const std::size_t passedCount = bytes.checkedCount(bytes.read<std::int32_t>(), /*bytesEach=*/2);
        for (std::size_t i = 0; i < passedCount; ++i) passed.push(bytes.read<std::int16_t>());
        readTheTrashFromByteArray(bytes);
        const std::size_t activeCount = bytes.checkedCount(bytes.read<std::int16_t>());
        for (std::size_t i = 0; i < activeCount; ++i) active.push(Amf3Reader::read(bytes));
    } catch (const ByteReader::DamagedData& damage) {
        Log::e("Error read byttes data of current state of quests. Error state:", damage);
    }
    return rt::Value::record({{"activeQuests", active}, {"passedQuests", passed}});
}

} // namespace hollyfen
