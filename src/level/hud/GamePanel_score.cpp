#include "app/Main.h"
#include "base/PivotPoint.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "level/Game.h"
#include "level/LevelTargets.h"
#include "level/field/BubbleFieldMask.h"
#include "level/hud/BoilerLiquid.h"
#include "level/hud/GamePanel.h"
#include "level/mechanics/MegaHarvest.h"
#include "notices/RateDialogManager.h"
#include "runtime/anim/Clock.h"
#include "runtime/display/Text.h"
#include "social/FriendsManager.h"
#include "social/MobileAvaLoader.h"
#include "toolkit/ImageLoaderA.h"
#include "toolkit/containers/VipSticker.h"

#include <algorithm>
#include <cmath>

// Shows the remaining moves or seconds, and the score as juice in a jar. Pictures beside the jar mark the scores of the player
// and the friends.
namespace hollyfen {

namespace {

constexpr int lowMovesThreshold = 6, lowTimeThreshold = 16;
constexpr double glideSeconds = 1, starGrowSeconds = 1, starStartScale = 0.1;
constexpr double bonusRoundBorderSeconds = 1, pictureFadeSeconds = 0.2;

// The player's picture moves up while the score jar fills. The picture starts at y = `avatarStartY`. A full jar would lift the
// picture by `avatarClimbHeight` pixels, but the picture stops at y = `avatarMinY`.
constexpr double avatarStartY = 95, avatarClimbHeight = 130, avatarMinY = -20;
constexpr int maxFriends = 3;
constexpr double maxFriendProgress = 0.9, friendScale = 0.5, friendIndent = 3;
constexpr double stickerX = 30, stickerScale = 0.25;

// The picture of a friend beside the jar that shows the score. The higher the friend's score, the higher the picture.
class ProgressAva : public Container {
protected:
    std::string parseUIClass() const override { return "ProgressAva"; }
};

// Returns how far `score` has come on the way from `from` to `to`, as a number from 0 to 1.
double progressBetween(int score, double from, double to) { return to > from ? (score - from) / (to - from) : 1; }

// Container::setY() cuts off the decimals of `y`. This function keeps them.
void setUnroundedY(Container& object, double y) { object.DisplayObject::setY(y); }

std::string percentTextOf(int score) { return std::to_string(score) + " %"; }

// Creates a texture from the photo of a person. A texture can be shown on the screen.
rt::TexturePtr textureOfPhoto(const rt::Bitmap& photo) {
    const rt::TexturePtr texture = rt::Texture::fromBitmap(photo);
    // The graphics card can lose the texture's pixels. Then this function writes them again.
    texture->onRestore([photo](const rt::Texture& lost) { lost.upload(photo); });
    return texture;
}

// Returns the texture of the player's photo, or the default picture if there is no photo.
rt::TexturePtr textureOfPlayer(const MobileAvaLoader::Picture& picture) {
    const auto* const photo = std::get_if<rt::Bitmap>(&picture); // null: `picture` is the default picture
    return photo ? textureOfPhoto(*photo) : std::get<rt::TexturePtr>(picture);
}

} // namespace

// At the scores for the first, second and third star, the jar is filled to 25 %, 52 % and 85 %. Without a star, it is filled to
// at most 19 %, so the juice jumps up when the player gets the first star.
double GamePanel::scoreProgress(int score, const std::vector<int>& targets) {
    if (targets.size() < 3) return 0;
    const int first = targets[0], second = targets[1], third = targets[2];
    if (score < first) return 0.01 + 0.18 * progressBetween(score, 0, first);
    if (score < second) return 0.25 + 0.27 * progressBetween(score, first, second);
    if (score < third) return 0.52 + 0.33 * progressBetween(score, second, third);
    return std::min(1.0, 0.85 + 0.15 * progressBetween(score, third, 1.2 * third));
}

// Called when a level opens. Prepares the part of the panel that shows the score and the remaining moves or seconds.
void GamePanel::createScore() {
    // Hide the three stars. Each star appears when the player has reached its score.
    for (const char* name : {"star1", "star2", "star3"}) {
        rt::DisplayObject& star = getChild<Container>("panelPoints").getChild(name);
        PivotPoint::center(star);
        star.setAlpha(0);
    }

    // Hide the placeholders of the layout, which the player must not see.
    Container& score = getChild<Container>("panelPoints");
    Container& moves = getChild<Container>("panelMoves");
    for (const Container* panel : {&score, &moves}) panel->getChild("placeholder").setVisible(false);

    // Show the score in percent. Also show the remaining seconds in a timed level, or the remaining moves in any other level.
    const bool isTimed = game().type == Game::ON_TIME;
    moves.getChild<rt::Text>("tfTitle").setText(LangManager::get(isTimed ? "label_time_left" : "label_moves_left"));
    movesOrTimeText_ = &moves.getChild<rt::Text>("tfMoves");
    percentText_ = &score.getChild<rt::Text>("tfPointsPercent");
    percentText_->setText(percentTextOf(game().score));
    if (isTimed)
        showTime();
    else
        showMoves();

    // Show the pictures of the player and the friends beside the jar. Adding the player's picture again moves it to the front.
    createPlayerAvatar();
    addFriendAvatars();
    score.add(playerAvatar_->sharedPointer<Container>());

    // Pour juice into the jar ("boiler"). The higher the score, the fuller the jar.
    Container& boiler = score.getChild<Container>("boiler");
    liquid_ = boiler.getChild<rt::Sprite>("boiler_bg").add(rt::make<BoilerLiquid>()).get();
    score.setIndexOf(boiler, 0); // moves the jar behind the pictures and the text
}

// -- Pictures of the player and friends

// Called when a level opens. The score is shown as juice in a jar. Creates the player's picture beside this jar. The higher the
// score, the higher the picture.
void GamePanel::createPlayerAvatar() {
    playerAvatar_ = &getChild<Container>("panelPoints").getChild<Container>("ava");

    // Place the picture at the surface of the juice. There is a little juice in the jar even if the score is 0.
    const double juiceHeight = scoreProgress(0, scoreTargets_) * avatarClimbHeight;
    setUnroundedY(*playerAvatar_, avatarStartY - juiceHeight);

    // Load the player's photo, and show it in the frame when it has arrived.
    MobileAvaLoader::loadAva(this, [panel = rt::Weak<GamePanel>(this)](const MobileAvaLoader::Picture& picture) {
        if (panel) showPicture(textureOfPlayer(picture), *panel->playerAvatar_); // null: the level has been closed
    });

    // Add a VIP badge, which is only visible if the player has a subscription.
    const auto sticker = playerAvatar_->add(rt::make<VipSticker>());
    sticker->setPosition(stickerX, 0);
    sticker->setScale(stickerScale); // the VIP badge is designed for the larger pictures in the dialogs
    sticker->setVisible(UserBoosters::hasAmulet(std::to_string(ShopListItems::VIP_SUBSCRIPTION_NEW)));
}

// Adds the pictures of up to three friends who have played this level. Each picture lies at the height of the friend's score.
void GamePanel::addFriendAvatars() {
    int added = 0;
    for (const rt::Value& result : friendScores.items()) {
        // Skip the player, who already has a picture.
        const std::string id = result["user_id"].text();
        if (id.empty() || id == Main::player.user_id) continue;

        // Find the friend's profile, which contains the photo. If the profile is missing, the friends' profiles have not been
        // loaded completely, so show no more friends. The text in the log means "error while creating the friends' pictures in
        // the game panel".
        const auto& friends = FriendsManager::instance().allFriendsHash();
        const auto found = friends.find(id);
        if (found == friends.end()) return Log::e("ошибка создания авок друзей в гейм панели");

        // Add the picture.
        addFriend(*found->second, result["score"].integer());
        if (++added == maxFriends) return;
    }
}

// Adds a friend's picture beside the jar that shows the score. The higher the friend's score, the higher the picture.
void GamePanel::addFriend(const SocApiUser& user, int score) {
    // Add the frame of the picture.
    const auto avatar = panelPoints->add(rt::make<ProgressAva>());
    avatar->setScale(friendScale);
    const double progress = std::min(scoreProgress(score, scoreTargets_), maxFriendProgress);
    avatar->setPosition(playerAvatar_->x() + friendIndent, avatarStartY - progress * avatarClimbHeight);
    avatar->getChild("vip_sticker").setVisible(user.vip);

    // Load the friend's photo and show it in the frame. If the level is closed before the photo arrives, the frame no longer
    // exists. Then `showPhoto` is not called.
    const rt::Weak<Container> weakAvatar(avatar.get());
    const auto showPhoto = [weakAvatar](const rt::Bitmap& photo) { showPicture(textureOfPhoto(photo), *weakAvatar.get()); };
    const auto isStillNeeded = [weakAvatar] { return bool(weakAvatar); };
    ImageLoaderA::addLoading(user.photo, showPhoto, isStillNeeded);
}

// Shows the photo of the player or a friend. Called when the photo has been loaded. `avatar`: the frame in which the photo
// appears.
void GamePanel::showPicture(rt::TexturePtr texture, Container& avatar) {
    if (!texture) return;

    // Add the photo to the child "icon", and scale it so that it covers the whole icon.
    rt::Sprite& icon = avatar.getChild<rt::Sprite>("icon");
    icon.setClip(icon.localBounds()); // hides the edges of photos that are not square
    const auto picture = rt::make<rt::Picture>(std::move(texture));
    UIParser::fitIn(picture, icon); // adds and scales the photo

    // Fade the photo in.
    picture->setAlpha(0);
    rt::clock().tween(picture.get(), pictureFadeSeconds).alphaTo(1);

    avatar.setIndexOf(icon, 0); // moves the photo behind its frame
}

// Moves the player's picture to the height of the juice. `progress`: how full the jar is, from 0 to 1.
void GamePanel::movePlayerAvatar(double progress) {
    rt::clock().remove(avatarGlideTween_);
    const double y = std::max(avatarMinY, std::trunc(avatarStartY - progress * avatarClimbHeight));
    avatarGlideTween_ = rt::clock().tween(playerAvatar_, glideSeconds, rt::Ease::OutQuad).moveYTo(y).shared_from_this();
}

// -- Updates

// If few moves are left, a win will please the player. Then the game can ask for a rating (isNeedCheckMoveOrTime).
void GamePanel::onMovesChanged() {
    const bool isTimed = game().type == Game::ON_TIME;
    if (game().movesLeft() < lowMovesThreshold && !MegaHarvest::isActive() && !isTimed)
        RateDialogManager::isNeedCheckMoveOrTime = true;
    showScore();
    if (!isTimed) showMoves();
}

// If little time is left, a win will please the player. Then the game can ask for a rating (isNeedCheckMoveOrTime).
void GamePanel::onTimeChanged() {
    const bool isTimed = game().type == Game::ON_TIME;
    if (game().timeLeft() < lowTimeThreshold && isTimed && !levelTargets().checkTargets())
        RateDialogManager::isNeedCheckMoveOrTime = true;
    if (game().timeLeft() >= 0) showTime();
}

// Displays the score if it has been updated since the last frame. The text pulses even if the rounded score is the same as
// before.
void GamePanel::onFrame() {
    if (!scoreIsStale_) return;
    scoreIsStale_ = false;
    UIParser::scaleTextField(*percentText_); // lets the text pulse
    showScore();
}

void GamePanel::showMoves() { movesOrTimeText_->setText(std::to_string(game().movesLeft())); }
void GamePanel::showTime() { movesOrTimeText_->setText(std::to_string(game().timeLeft()) + " " + LangManager::get("seconds")); }

// Shows the current score in three ways: as a number, as juice in a jar, and as up to three stars. Called when the score or the
// number of moves has changed.
void GamePanel::showScore() {
    showBonusRoundBorder(); // only has an effect when the bonus round has started

    // Write the score in percent. If it has changed, let the text pulse.
    const std::string newText = percentTextOf(game().score);
    if (percentText_->text() != newText) {
        percentText_->setText(newText);
        UIParser::scaleTextField(*percentText_); // lets the text pulse
    }

    // Fill the jar. `progress` is a number from 0 (empty) to 1 (full).
    const double progress = scoreProgress(game().score, scoreTargets_);
    liquid_->fillTo(progress);

    // Show the stars that the player has reached. Stars that are already visible do not change.
    for (std::size_t i = 0; i < scoreTargets_.size(); ++i)
        if (game().score >= scoreTargets_[i]) revealStar(int(i) + 1);

    // Move the player's picture to the height of the juice.
    movePlayerAvatar(progress);
}

// Shows the first, second or third star beside the score. Called when the player's score is high enough for this star.
void GamePanel::revealStar(int number) {
    rt::DisplayObject* const star = getChild<Container>("panelPoints").findChild("star" + std::to_string(number));
    if (!star || star->alpha() > 0) return; // the star is already visible

    // Let the star grow from a tenth of its size to its full size.
    const double finalScale = star->scaleX();
    star->setAlpha(1);
    star->setScale(starStartScale);
    rt::clock().tween(star, starGrowSeconds, rt::Ease::OutElastic).scaleTo(finalScale);
    SoundManager::playSound(MSound::GET_STAR);
}

// When the player has won, the bonus round (MegaHarvest) turns the remaining moves into points. During this round, a special
// border lies along the edges of the screen. Called whenever the score is shown. Fades the border in when the round has begun.
void GamePanel::showBonusRoundBorder() {
    // Show the border only once. It belongs to the picture behind the field (BubbleFieldMask), so this picture must exist.
    if (!MegaHarvest::isActive() || !BubbleFieldMask::instance() || isBonusRoundBorderShown_) return;
    isBonusRoundBorderShown_ = true;

    // Draw the border into the sprite `fieldMH_img`.
    BubbleFieldMask& backdrop = *BubbleFieldMask::instance();
    backdrop.createMegaHarvestField();

    // Fade it in.
    const rt::SpritePtr frame = backdrop.fieldMH_img;
    frame->setVisible(true);
    frame->setAlpha(0);
    rt::clock().tween(frame.get(), bonusRoundBorderSeconds, rt::Ease::InOutElastic).alphaTo(1);
}

} // namespace hollyfen
