#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

// One rule in the window `MinerRules`: a picture and a sentence.
class MinesweeperRule : public Container {
public:
    enum class Kind { Icon, Bomb, TwoCells, FourCells };
    struct Data {
        const char* textKey;
        Kind kind;
        const char* icon = nullptr;
    };
    explicit MinesweeperRule(const Data& rule) : rule_(rule) {}

protected:
    std::string parseUIClass() const override { return byOrientation("RuleRow", "RuleRowLand"); }
    void created() override;

private:
    rt::DisplayPtr makePicture() const;

    const Data rule_;
};

} // namespace hollyfen
