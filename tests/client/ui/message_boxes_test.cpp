/*
 * Opens message boxes with different arguments and checks their texts, their buttons and the
 * answers they give. Each box gets a callback that appends to one list, so the list shows how many
 * answers came and in which order. The tests also cover taps during the closing fade, a countdown
 * that answers by itself, the quit question behind the back key and the warning for unsupported
 * devices. Much depends on timing: a box needs a moment to open before it is tapped.
 */
#include "client/ui/boxes/message_boxes.hpp"

#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/device/device.hpp"
#include "tests/client/ui/stage.hpp"

using Qm::UIManager;

namespace {

// `answers` is not emptied between the steps of a test, so each expectation lists all the answers
// so far.
struct MessageBoxes : Stage {
  std::vector<bool> answers;
  OnBoolChange answer{[this](bool yes) { answers.push_back(yes); }};
};

const std::string kBox = "MessageBoxWindow/Mask/Background/";

TEST_F(MessageBoxes, AnswerOnceWhenTappedTwice) {
  UIManager::OpenWindow("MessageBoxWindow", {"Leave the game?\nYour friends are still dancing.", answer});
  TopUI::Instance().ShowTip("Not everyone is ready yet");
  Seconds(0.4);
  Shot("message_box");
  EXPECT_EQ(Text(kBox + "Others/LabelTitle"), "A question");
  EXPECT_FALSE(Sees(kBox + "OKOne"));
  Seconds(0.1);
  Tap(kBox + "OK");
  // The click is sent straight to the node, so it arrives even if the closing box no longer takes
  // touches.
  Find(kBox + "OK")->Tell("OnClick");  // taps "OK" again while the box closes
  EXPECT_EQ(answers, std::vector<bool>{true});
  Seconds(0.3);
  EXPECT_FALSE(UIManager::GetWindow("MessageBoxWindow")->IsOpen());

  // One button name is given, so "OK" becomes "Delete" while "Cancel" keeps its own text.
  Box::Ask(std::string("Photos"), std::string("Delete it?"), answer, {std::string("Delete")});
  Seconds(0.4);
  Shot("deed");
  EXPECT_EQ(Text(kBox + "OK") + Text(kBox + "Cancel"), "DeleteCancel");
  auto look = [&] { return Find(kBox + "OK")->Need<Button>()->NormalSprite(); };
  EXPECT_EQ(look(), "button_coral") << "something is lost";
  // Closed without a tap, the box gives no answer: the list at the end of the test has no entry
  // for it.
  UIManager::CloseWindow("MessageBoxWindow", true);

  UIManager::OpenWindow("MessageBoxWindow", {"Again?", answer});
  // The same window is used again, so the name and colour set for the deletion must not linger.
  EXPECT_EQ(Text(kBox + "OK") + look(), "OKbutton_sun");
  Seconds(0.5);
  Tap(kBox + "Cancel");
  EXPECT_EQ(answers, (std::vector<bool>{true, false}));
}

TEST_F(MessageBoxes, IgnoreTapsWhileClosing) {
  const std::string box = "MessageBoxChatSettingWindow/Mask/Background/";
  UIManager::OpenWindow("MessageBoxChatSettingWindow", {"25", "Sunset bubble", "30", answer});
  Seconds(0.4);
  const Vector2 ok = PointOf(Find(box + "OK")), cancel = PointOf(Find(box + "Cancel"));
  // Both fingers are down before either is lifted. Lifting the first answers yes and starts the
  // closing, so the second is released on a button that was pressed while the box was still open.
  Touch(TouchPhase::Began, ok, 0);
  Touch(TouchPhase::Began, cancel, 1);
  Touch(TouchPhase::Ended, ok, 0);
  Touch(TouchPhase::Ended, cancel, 1);
  // The box must still be visible here, or the ignored tap would prove nothing.
  ASSERT_TRUE(Sees(box + "OK")) << "it still fades";
  EXPECT_EQ(answers, std::vector<bool>{true});
  UIManager::OpenWindow("MessageBoxChatSettingWindow", {"25", "Sunset bubble", "30", answer});
  Seconds(0.5);
  Tap(cancel);
  EXPECT_EQ(answers, (std::vector<bool>{true, false})) << "open again, it takes them";
}

TEST_F(MessageBoxes, HaveOneButtonIfNoAnswerIsExpected) {
  // Arguments that are not text are passed over: {"Title", 5, 5} keeps its title and has an empty
  // text, while {7} also falls back to the usual title. A single text is the message, not the
  // title.
  struct {
    Args pars;
    std::string title, text;
  } cases[] = {{{"only this"}, "Good to know", "only this"},
               {{"Title", "and this"}, "Title", "and this"},
               {{"Title", "and this", 5}, "Title", "and this"},
               {{"Title", 5, 5}, "Title", ""},
               {{7}, "Good to know", ""}};
  for (auto& [pars, title, text] : cases) {
    UIManager::OpenWindow("MessageBoxWindow", pars);
    EXPECT_EQ(Text(kBox + "Others/LabelTitle"), title);
    EXPECT_EQ(Text(kBox + "Board/Label"), text);
    EXPECT_FALSE(Sees(kBox + "Cancel"));
    Seconds(0.5);
    Tap(kBox + "OKOne");
  }
  EXPECT_THROW(UIManager::OpenWindow("MessageBoxWindow", {}), std::runtime_error);
}

TEST_F(MessageBoxes, AnswerYesWhenTheCountdownEnds) {
  const std::string line = "MessageBoxCountDownWindow/Mask/Background/Board/CDLabel";
  // The count is a 64-bit number here and a plain int further down, so the box has to accept both.
  UIManager::OpenWindow("MessageBoxCountDownWindow", {"Shall we start?", std::int64_t{3}, answer});
  EXPECT_EQ(Text(line), "3 seconds left");
  Seconds(1.1);
  Shot("count_down");
  EXPECT_EQ(Text(line), "2 seconds left");
  EXPECT_TRUE(answers.empty());
  Seconds(2);
  EXPECT_EQ(answers, std::vector<bool>{true});

  UIManager::OpenWindow("MessageBoxCountDownWindow", {"Shall we start?", 1, answer});
  UIManager::CloseWindow("MessageBoxCountDownWindow");
  // The count of one second would have ended by now if closing had not stopped it.
  Seconds(2);
  EXPECT_EQ(answers.size(), 1u) << "closed from outside it gives no answer";
}

TEST_F(MessageBoxes, TheBackKeyOpensAndClosesTheQuitQuestion) {
  // Reports whether the question is open 0.6 seconds after the key. The keys fall at about 0, 0.6,
  // 1.7, 1.9 and 2.5 seconds: the first opens it, the third closes it and the fifth opens it
  // again. The second and fourth follow too soon and change nothing.
  auto back = [&] {
    Input::PostKey(Key::Escape);
    Seconds(0.6);
    const auto box = UIManager::GetWindow("QuitAppWindow");
    return box && box->IsOpen();
  };
  EXPECT_TRUE(back());
  EXPECT_TRUE(back()) << "pressed twice in haste";
  Seconds(0.5);
  Input::PostKey(Key::Escape);
  Seconds(0.2);
  EXPECT_FALSE(back()) << "nor does haste ask once more";
  EXPECT_TRUE(back());
  // Cleared first, so that nothing but the tap below can account for the flag. The flag is static,
  // so it is cleared again afterwards.
  Device::quit = false;
  EXPECT_EQ(Text("QuitAppWindow/Mask/Background/OK"), "Leave");
  Tap("QuitAppWindow/Mask/Background/OK");
  EXPECT_TRUE(std::exchange(Device::quit, false));
}

TEST_F(MessageBoxes, WarnAtStartOnUnsupportedDevices) {
  MessageBoxWindowEquipmentWarning::CheckEquipentSupport();
  EXPECT_EQ(UIManager::GetWindow("MessageBoxWindowEquipmentWarning"), nullptr);
  MessageBoxWindowEquipmentWarning::unsupportdevices.push_back("");  // an empty name matches any device
  MessageBoxWindowEquipmentWarning::CheckEquipentSupport();
  // The list is static, so the added name is taken out again for the tests that follow.
  MessageBoxWindowEquipmentWarning::unsupportdevices.pop_back();
  EXPECT_TRUE(UIManager::GetWindow("MessageBoxWindowEquipmentWarning")->IsOpen());
}

TEST(UpdateCountDown, CallsBackOnceAfterItsCount) {
  for (int count : {0, 2}) {
    int calls = 0;
    UpdateCountDown down(count, VoidCallBack([&] { ++calls; }));
    // With a count of 2 the calls return false, false, true and then false. With 0 the very first
    // call returns true.
    for (int i = 0; i < 6; ++i) EXPECT_EQ(down.update(), i == count);
    EXPECT_EQ(calls, 1);
  }
}

}  // namespace
