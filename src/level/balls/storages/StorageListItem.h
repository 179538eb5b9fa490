#pragma once

namespace hollyfen {

// One kind of piece that a basket, cauldron or pizza must collect, and the number of pieces.
struct StorageListItem {
    StorageListItem(int type, int count) : ballType(type), requiredTotal(count), requiredLeft(count) {}
    void reset() { requiredLeft = requiredTotal; }

    const int ballType;
    const int requiredTotal;
    int requiredLeft;
};

} // namespace hollyfen
