#include "level/balls/storages/CauldronRecipe.h"

#include "data/BallType.h"

#include <algorithm>

namespace hollyfen {

namespace {

struct Potion {
    std::string_view key;
    int bombSubtype;
};
constexpr Potion POTION_TYPES[] = {
    // The index in this table is the colour of the potion, see colorIndexOf().
    {"", BallType::INHERIT},
    {CauldronRecipe::POTION_OF_L_BOMB, BallSubtype::L_BOMB},
    {CauldronRecipe::POTION_OF_SUPERBOMB, BallSubtype::SUPERBOMB},
    {CauldronRecipe::POTION_OF_T_BOMB, BallSubtype::T_BOMB},
};

} // namespace

// Returns the key of the potion that is brewed from these types of vegetables, for example "2+4".
std::string CauldronRecipe::getRecipeUID(const std::vector<int>& types) {
    std::vector<std::string> codes;
    for (const int type : types) codes.push_back(std::to_string(type));
    std::ranges::sort(codes);
    std::string key;
    for (const std::string& code : codes) key += (key.empty() ? "" : "+") + code;
    return key;
}

std::size_t CauldronRecipe::colorIndexOf(std::string_view potion) {
    const auto found = std::ranges::find(POTION_TYPES, potion, &Potion::key);
    return found == std::end(POTION_TYPES) ? 0 : std::size_t(found - POTION_TYPES);
}

int CauldronRecipe::bombSubtypeOf(std::string_view potion) { return POTION_TYPES[colorIndexOf(potion)].bombSubtype; }

} // namespace hollyfen
