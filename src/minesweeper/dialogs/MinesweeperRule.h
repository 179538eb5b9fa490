#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

// Shows one rule in the window `MinerRules`, with a picture and a text.
class MinesweeperRule : public Container {
public:
    enum class PictureKind { Icon, Bomb, NumberedCell, BombAndNumbers };
    struct Data {
        const char* textKey;
        PictureKind pictureKind;
        const char* icon = nullptr;
    };
    explicit MinesweeperRule(const Data& rule) : rule_(rule) {}

protected:
    std::string parseUIClass() const override { return byOrientation("RuleRow", "RuleRowLand"); }
    void onCreated() override;

private:
    rt::DisplayObjectPtr makePicture() const;

    const Data rule_;
};

} // namespace hollyfen
