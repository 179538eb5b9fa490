#include "quests/storage/OldQuestFile.h"

#include "base/log/Log.h"
#include "quests/storage/Amf3Reader.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {
namespace {

// The old game wrote random numbers ("trash") between the data in its files. Skips these numbers.
void readTheTrashFromByteArray(ByteReader& bytes) {
    // First, the file says how many numbers of 2, 4 and 8 bytes follow.
    const int shortCount = bytes.read<std::int16_t>();
    const int intCount = bytes.read<std::int32_t>();
    const double doubleCount = std::trunc(bytes.readDouble()); // the old game stored this count as a floating-point number

    // Skip the numbers. checkedCount() throws an exception if the file is too short.
    const auto skipNumbers = [&bytes](double count, std::size_t bytesEach) {
        if (count < 0) return;
        bytes.takeBytes(bytes.checkedCount(count, bytesEach) * bytesEach);
    };
    skipNumbers(shortCount, 2);
    skipNumbers(intCount, 4);
    skipNumbers(doubleCount, 8);
}

// Skips the version of the file format, for example "12", and the flag after it. The oldest files contain neither of them. In
// this case, skips nothing.
void skipVersion(ByteReader& bytes) {
    // Look ahead with a second reader. `bytes` stays at its place until it is certain that the file contains a version.
    ByteReader ahead = bytes;

    // The version is stored as a text, which begins with its length. In the oldest files, the next data is the number of passed
    // quests. The first two bytes of this number are 0, so `length` is then 0.
    const std::size_t length = ahead.read<std::uint16_t>();
    if (length == 0 || length > ahead.bytesLeft()) return;

    // A version consists only of digits.
    const std::string_view version = ahead.takeBytes(length);
    const bool isNumber = std::ranges::all_of(version, [](char letter) { return letter >= '0' && letter <= '9'; });
    if (!isNumber) return;

    // Skip the flag, which is not needed, and let `bytes` continue behind it.
    ahead.takeBytes(1);
    bytes = ahead;
}

} // namespace

// Reads the file in which earlier versions of the game stored the player's quests. Returns the ids of the passed quests, and the
// active quests with the player's progress.
rt::Value OldQuestFile::read(std::string_view file) {
    rt::Value passed = rt::Value::list(), active = rt::Value::list();
    try {
        ByteReader bytes(file);

        // Read the ids of the passed quests. Each id has two bytes. Random numbers, which have no meaning, come first.
        readTheTrashFromByteArray(bytes); // skips the random numbers
        skipVersion(bytes);
        const std::size_t passedCount = bytes.checkedCount(bytes.read<std::int32_t>(), /*bytesEach=*/2);
        for (std::size_t i = 0; i < passedCount; ++i) passed.push(bytes.read<std::int16_t>());

        // Read the active quests. Random numbers come first here, too.
        readTheTrashFromByteArray(bytes);
        const std::size_t activeCount = bytes.checkedCount(bytes.read<std::int16_t>());
        for (std::size_t i = 0; i < activeCount; ++i) active.push(Amf3Reader::read(bytes));
    } catch (const ByteReader::DamagedData& damage) {
        // The file is damaged. Keep the quests that were read before the damaged part.
        Log::e("Error read byttes data of current state of quests. Error state:", damage);
    }
    return rt::Value::record({{"activeQuests", active}, {"passedQuests", passed}});
}

} // namespace hollyfen
