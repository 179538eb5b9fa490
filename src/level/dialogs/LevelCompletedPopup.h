#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// The banner over a won level. It closes by itself. It also gives back the life that the start of the level has cost.
class LevelCompletedPopup : public SingleDialog<LevelCompletedPopup> {
public:
    void showNormal();
    void showBoss();

protected:
    std::string parseUIClass() const override { return "LevelCompletedPopupMobile"; }
    void fill() override;
    void onShowCompleteHandler() override;

private:
    void greet(const std::string& first, const std::string& second);

    std::string first_, second_; // the two lines of text
};

} // namespace hollyfen
