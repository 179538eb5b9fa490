#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// The banner "level completed", which closes by itself after a second. When it opens, the player gets back the life that the
// level has cost.
class LevelCompletedPopup : public SingletonDialog<LevelCompletedPopup> {
public:
    void showNormal();
    void showBoss();

protected:
    std::string parseUIClass() const override { return "LevelCompletedPopupMobile"; }
    void fillLayout() override;
    void onShowCompleteHandler() override;

private:
    void showWithText(const std::string& first, const std::string& second);

    std::string firstLine_, secondLine_;
};

} // namespace hollyfen
