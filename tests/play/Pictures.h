#pragma once

#include <string>

namespace hollyfen {

// A field without matches. The only possible move is in the lower right corner, so a test can change the rest of the field
// without unexpected matches.
inline const std::string fieldWithoutMatches = "1 2 3 5 6 1 2 3\n"
                                               "2 3 5 6 1 2 3 5\n"
                                               "3 5 6 1 2 3 5 6\n"
                                               "5 6 1 2 3 5 6 1\n"
                                               "6 1 2 3 5 6 1 2\n"
                                               "1 2 3 5 6 1 2 3\n"
                                               "2 3 5 6 1 2 6 5\n"
                                               "3 5 6 1 2 6 5 6\n";

// The player can match three tomatoes by swapping column 2, row 5 with the piece below. After this match, the pieces above fall
// down and new pieces appear at the top. Only the new pieces can cause another match.
inline const std::string fieldBeforeTomatoMatch = "1 2 3 5 6 1 2 3\n"
                                                  "2 3 5 6 1 2 3 5\n"
                                                  "3 5 6 1 2 3 5 6\n"
                                                  "5 6 1 2 3 5 6 1\n"
                                                  "6 1 2 3 5 6 1 2\n"
                                                  "1 2 4 5 6 1 2 3\n"
                                                  "4 4 5 6 1 2 6 5\n"
                                                  "3 5 6 1 2 6 5 6\n";

inline const std::string emptyMap = "0 0 0 0 0 0 0 0\n0 0 0 0 0 0 0 0\n0 0 0 0 0 0 0 0\n0 0 0 0 0 0 0 0\n"
                                    "0 0 0 0 0 0 0 0\n0 0 0 0 0 0 0 0\n0 0 0 0 0 0 0 0\n0 0 0 0 0 0 0 0\n";

// Writes `codes` into `picture`, a text that describes the field, such as `fieldWithoutMatches`. The first code replaces the code
// at (column, row), and the next codes replace those to the right.
std::string replaceInRow(std::string picture, int column, int row, const std::string& codes);
// Like replaceInRow(), but writes `codes` from (column, row) downwards.
std::string replaceInColumn(std::string picture, int column, int row, const std::string& codes);

} // namespace hollyfen
