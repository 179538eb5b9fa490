#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// The banner over a won level. It gives the life back that the level's start took, and leaves by itself.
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

    std::string first_, second_; // its two lines
};

} // namespace hollyfen
