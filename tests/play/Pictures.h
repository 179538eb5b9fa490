#pragma once

#include <string>

namespace hollyfen {

// Nothing meets by itself, and the one possible move lies in the lower right corner: what a test adds is all that happens at
// first.
inline const std::string quietField = "1 2 3 5 6 1 2 3\n"
                                      "2 3 5 6 1 2 3 5\n"
                                      "3 5 6 1 2 3 5 6\n"
                                      "5 6 1 2 3 5 6 1\n"
                                      "6 1 2 3 5 6 1 2\n"
                                      "1 2 3 5 6 1 2 3\n"
                                      "2 3 5 6 1 2 6 5\n"
                                      "3 5 6 1 2 6 5 6\n";

// The tomato at (2, 5) goes down and completes three. Nothing follows from it but what falls in.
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

// Replaces codes from (column, row) to the right, or down.
std::string with(std::string picture, int column, int row, const std::string& codes);
std::string withColumn(std::string picture, int column, int row, const std::string& codes);

} // namespace hollyfen
