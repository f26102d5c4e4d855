// Tests guide units that an operator has added.
#include "tests/client/playing.hpp"

// The unit is registered, listed as unfinished and the guide opened before the event is raised, so
// that its handlers find everything in place. The left button has to show contentEx1.
TEST_F(Playing, AGuideUnitCanBeginWithAChoiceOfTwoButtons) {
  Lua(R"(local guide = GuideManager.Instance
         guide:AddGuideConfig(Qm.NoviceGuide { id = 9001, unit = 90, force = true, type = GuideType.GT_Choose, expireLevel = 99,
                                               content = 'Where to?', contentEx1 = 'The beach', contentEx2 = 'The hills' })
         guide.unfinishForceGuides:Add(90)
         guide.openGuide = true
         Raise(MsgHandle.MH_Guide, MsgAction.MA_GuideActive))");
  Until("the choice", [&] { return Sees("GuideStartWindow"); });
  EXPECT_EQ(Lua("return Qm.UIManager.GetWindow('GuideStartWindow').leftLab.text").To<std::string>(),
            "The beach");
}
