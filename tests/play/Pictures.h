#pragma once

#include <string>

namespace hollyfen {

// A field without matches. Its only possible move is in the lower right corner, so nothing happens at first except for what
// the test adds.
inline const std::string quietField = "1 2 3 5 6 1 2 3\n"
                                      "2 3 5 6 1 2 3 5\n"
                                      "3 5 6 1 2 3 5 6\n"
                                      "5 6 1 2 3 5 6 1\n"
                                      "6 1 2 3 5 6 1 2\n"
                                      "1 2 3 5 6 1 2 3\n"
                                      "2 3 5 6 1 2 6 5\n"
                                      "3 5 6 1 2 6 5 6\n";

// Moving the tomato at (2, 5) down completes a line of three. Only the pieces that fall in afterwards can cause more matches.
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

// Replaces codes, starting at (column, row): `with` to the right, `withColumn` downwards.
std::string with(std::string picture, int column, int row, const std::string& codes);
std::string withColumn(std::string picture, int column, int row, const std::string& codes);

} // namespace hollyfen
