#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

class BubbleField;
class Game;

// The cook tells a new player beside the field what to do, while the pieces of the explained move shake. Nothing waits for her:
// no touch ends on her and every move is allowed. She goes after her last word, at the latest with the level.
class LevelAdvice : public rt::Sprite {
public:
    static bool show(BubbleField& field, const Game& game); // false: this level explains nothing

    LevelAdvice(BubbleField& field, const Game& game) : field_(field), game_(game) {}
    void tellNext();

protected:
    void created() override;

private:
    bool stillStands(int step) const;
    void say(const std::string& text);
    void fallSilent();
    void layOut();
    void showHand();

    BubbleField& field_;
    const Game& game_;
    int step_ = 0; // the one that she explains, or will next
    std::shared_ptr<rt::Sprite> talk_;
    std::string text_;
};

} // namespace hollyfen
