/*
 * Checks that the tip shows the text it was opened with, closes by its button and is empty when
 * opened again without a text.
 */
#include "tests/client/ui/stage.hpp"

using Qm::UIManager;

struct MessagePersonalTipTest : Stage {};

TEST_F(MessagePersonalTipTest, ClosesByItsButtonAndForgetsItsText) {
  UIManager::OpenWindow("MessagePersonalTip", {"Noor is asleep."});
  EXPECT_EQ(Text("MessagePersonalTip/LabelContent"), "Noor is asleep.");
  Tap("MessagePersonalTip/Button");
  Seconds(0.4);
  EXPECT_FALSE(UIManager::GetWindow("MessagePersonalTip")->IsOpen());
  UIManager::OpenWindow("MessagePersonalTip");
  EXPECT_EQ(Text("MessagePersonalTip/LabelContent"), "");
}
