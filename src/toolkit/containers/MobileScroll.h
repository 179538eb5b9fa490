#pragma once

#include "toolkit/containers/PagedList.h"

namespace hollyfen {

// A list without a bar. A row of dots, its children "shape_1", "shape_2" ..., tells where it stands; a tap on one jumps there.
class MobileScroll : public PagedList {
public:
    static constexpr const char* VERTICAL = "VERTICAL";
    static constexpr const char* HORIZONTAL = "HORIZONTAL";
    static constexpr double MIN_SCALE = 0.7; // of a dot at the far end

    using PagedList::PagedList;
    std::string orientation = HORIZONTAL; // set it before setContent
    bool isVertical() const override { return orientation == VERTICAL; }

    // Once for each list: dots that are too many go for good. All items lie at the origin. Follow it with scrollTo(0).
    void setContent(rt::Sprite& aContainer, rt::Sprite& aContent, double step = 0, int customW = 0, int customH = 0);

protected:
    void parse(ParseRecordPtr record = {}) override;
    void showPosition() override;
    double snapSeconds() const override { return 0.5; }

private:
    void keepDots(int items);
    void jump(int dot);

    std::vector<rt::Weak<Container>> dots_;
    rt::Weak<Container> largeDot_;
    int length_ = 0; // in items, as the dots count them: fewer where more than three are in sight
};

} // namespace hollyfen
