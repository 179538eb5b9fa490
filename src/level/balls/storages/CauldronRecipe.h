#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace hollyfen {

// The potions that a cauldron can brew. The key of a potion contains the types of its two vegetables, the lower type first, for
// example "2+4".
struct CauldronRecipe {
    static constexpr const char* POTION_OF_L_BOMB = "2+4";
    static constexpr const char* POTION_OF_SUPERBOMB = "1+5";
    static constexpr const char* POTION_OF_T_BOMB = "3+6";

    static std::string getRecipeUID(const std::vector<int>& types);
    static std::size_t colorIndexOf(std::string_view potion); // 1: pink; 2: blue; 3: yellow; 0: unknown potion
    // Returns the subtype of the bomb into which the potion turns a piece; INHERIT: unknown potion.
    static int bombSubtypeOf(std::string_view potion);
};

} // namespace hollyfen
