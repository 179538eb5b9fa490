#pragma once

#include <string>

namespace hollyfen {

// A field without matches. The only possible move is in the lower right corner, so a test can change the rest of the field
// without unexpected matches.
inline const std::string quietField = "1 2 3 5 6 1 2 3\n"
                                      "2 3 5 6 1 2 3 5\n"
                                      "3 5 6 1 2 3 5 6\n"
                                      "5 6 1 2 3 5 6 1\n"
                                      "6 1 2 3 5 6 1 2\n"
                                      "1 2 3 5 6 1 2 3\n"
                                      "2 3 5 6 1 2 6 5\n"
                                      "3 5 6 1 2 6 5 6\n";

// A field on which the player can match three tomatoes, by swapping the tomato at column 2, row 5 with the piece below it. Only
// new pieces that fall into the field can then form further matches.
inline const std::string threeTomatoes = "1 2 3 5 6 1 2 3\n"
                                         "2 3 5 6 1 2 3 5\n"
                                         "3 5 6 1 2 3 5 6\n"
                                         "5 6 1 2 3 5 6 1\n"
                                         "6 1 2 3 5 6 1 2\n"
                                         "1 2 4 5 6 1 2 3\n"
                                         "4 4 5 6 1 2 6 5\n"
                                         "3 5 6 1 2 6 5 6\n";

inline const std::string emptyMap = "0 0 0 0 0 0 0 0\n0 0 0 0 0 0 0 0\n0 0 0 0 0 0 0 0\n0 0 0 0 0 0 0 0\n"
                                    "0 0 0 0 0 0 0 0\n0 0 0 0 0 0 0 0\n0 0 0 0 0 0 0 0\n0 0 0 0 0 0 0 0\n";

// These functions replace some codes in a text such as `quietField`, and return the new text. with() replaces the code at
// (column, row) and the codes to the right. withColumn() replaces the code at (column, row) and the codes below.
std::string with(std::string picture, int column, int row, const std::string& codes);
std::string withColumn(std::string picture, int column, int row, const std::string& codes);

} // namespace hollyfen
