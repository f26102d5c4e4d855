/*
 * Checks what lies above or beside the windows: the boards of the top bar, touch effects, sounds
 * and the notices to guides. There is no server, so the tests put the player's data straight into
 * RoleManager and replace script functions to feign a song or a guide, or to record sounds.
 * Results are read from nodes, from a script global or from a subscribed event, after enough
 * frames have passed for animations to end.
 */
#include "client/core/guide_trigger.hpp"
#include "client/core/helper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/overlay/touch_effects.hpp"
#include "tests/client/ui/stage.hpp"

using Qm::UIManager;

namespace {

struct Overlay : Stage {
  static std::string VisibleBoards() {  // returns the names of the visible boards
    std::string all;
    // The board inside each container decides, not the container. Each name is followed by a
    // space, so a lone visible board gives "Riches ".
    for (auto* part : World::Find("/TopUI")->AllInChildren<TopUIContainer>())
      if (part->uiBoard->IsActive()) all += NameOf(part->uiName) + " ";
    return all;
  }
  static int CountTouchEffects() {
    int shown = 0;
    // Looks at the target and its siblings, and adds one for each active node whose name begins
    // with the target's.
    for (Node* node : TopTouchEffect::Instance()->target->Parent()->Children())
      shown += node->IsActive() && node->name.starts_with(TopTouchEffect::Instance()->target->name);
    return shown;
  }
};

TEST_F(Overlay, ShowsTheChosenPartsOnly) {
  auto& overlay = TopUI::Instance();
  EXPECT_EQ(VisibleBoards(), "");
  overlay.Show({TopName::Riches, TopName::MusicBox});
  overlay.Hide({TopName::MusicBox});
  EXPECT_EQ(VisibleBoards(), "Riches ");
  auto self = std::make_shared<RoleData>();
  self->ID = 1, self->Gold = 12500, self->Diamond = 3;
  RoleManager::Instance().SetSelf(1, "mika");
  RoleManager::Instance().SetSelfData(self);
  overlay.RefreshRiches();
  EXPECT_EQ(World::FindComponent<RichesLabels>()->goldLabel->Text(), "12500");
  // Show replaces the earlier choice instead of adding to it, so Riches is gone from the list
  // afterwards.
  overlay.Show({TopName::MusicBox});
  EXPECT_EQ(overlay.Shown(), std::vector{TopName::MusicBox});
}

TEST_F(Overlay, ShowsAnEffectForEachTouchExceptDuringASong) {
  const Vector2 finger{300, 300};
  Touch(TouchPhase::Began, finger);
  EXPECT_EQ(CountTouchEffects(), 1);
  EXPECT_FALSE(TopTouchEffect::Instance()->tail->IsActive());
  // The first effect is still visible after 0.37 seconds, so the resting finger's second one makes
  // two. The tail needs a movement, and 0.6 seconds after the finger lifts no effect is left.
  Seconds(0.37);
  EXPECT_EQ(CountTouchEffects(), 2) << "again while it rests";
  Touch(TouchPhase::Moved, finger + Vector2(40, 0));
  EXPECT_TRUE(TopTouchEffect::Instance()->tail->IsActive());
  Touch(TouchPhase::Ended, finger + Vector2(40, 0));
  EXPECT_FALSE(TopTouchEffect::Instance()->tail->IsActive());
  Seconds(0.6);
  EXPECT_EQ(CountTouchEffects(), 0);

  Script::Run("function Room.IsGaming() return true end", "test");
  Tap(finger);
  EXPECT_EQ(CountTouchEffects(), 0) << "none on the notes of a song";
  // Setting the function to nil removes the replacement, so the song ends with this check.
  Script::Run("Room.IsGaming = nil", "test");
}

TEST_F(Overlay, WindowsAndTipsPlaySounds) {
  // Replaces the script's sound player with one that only appends each id and a space to a global,
  // so the order of the sounds can be compared as one string.
  Script::Run("heard = '' function SoundController:PlaySoundEffect(id) heard = heard .. id .. ' ' end",
              "test");
  UIManager::OpenWindow("MessageBoxWindow", {"Hello"});
  Seconds(0.4);
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  Seconds(0.4);
  TopUI::Instance().ShowTip("Hello again");
  Frames(2);
  EXPECT_EQ(Script::Global("heard").To<std::string>(), "2002 2001 2005 ") << "opened, closed, told";
}

// Guides are notified of an opened window when its animation has ended.
TEST_F(Overlay, GuidesAreNotifiedOfFullyOpenedWindows) {
  std::string heard;
  Script::Run("function GuideTrigger.IsGuiding() return true end", "guide");
  // Declared after the string it writes to, the subscription is destroyed first and cannot write
  // to a dead one.
  EventSubscription guide(MH_Guide, MA_GuideTrigger, [&](Args pars) {
    heard += NameOf(pars.Get<GuideTriggerType>(0)) + " " + pars.Get<std::string>(1) + ", ";
  });
  UIManager::OpenWindow("MessagePersonalTip", {"Hello"});
  // Opening alone must not notify, because the animation has only begun.
  EXPECT_EQ(heard, "");
  Seconds(0.6);
  EXPECT_EQ(heard, "GTT_OpenWindow MessagePersonalTip, ");
  heard.clear();
  UIManager::CloseWindow("MessagePersonalTip");
  // Two frames are too few for the closing to end. Its remainder must neither hide the reopened
  // tip nor cause a second notice.
  Frames(2);
  UIManager::OpenWindow("MessagePersonalTip", {"Again"});  // reopens the tip while it still closes
  Seconds(0.6);
  EXPECT_TRUE(UIManager::GetWindow("MessagePersonalTip")->IsOpen());
  EXPECT_TRUE(Sees("MessagePersonalTip"));
  EXPECT_EQ(Text("MessagePersonalTip/LabelContent"), "Again");
  EXPECT_EQ(heard, "GTT_OpenWindow MessagePersonalTip, ");
}

}  // namespace
