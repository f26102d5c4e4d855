// Tests the windows about the player's own avatar by taps, over the square.
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/world/avatar/name_board_controller.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/script/script.hpp"
#include "engine/widgets/interface.hpp"
#include "tests/client/playing.hpp"

using Qm::UIManager;

namespace {

// Steps shared by tests that open a window, tap their way through it and then expect the square's
// own interface back.
struct AvatarWindows : Playing {
  // Asks the scripts' wardrobe for the code of a model in a colour, then looks that code up among
  // the client's items. The model is pasted into the script between single quotes, so it must not
  // contain one.
  static std::shared_ptr<Item> FindItem(const std::string& model, int colour) {
    int code = Script::Run(Format("return Wardrobe.CodeOf('{0}', {1})", model, colour), "test").To<int>();
    return ItemDataManager::Instance().GetItem(code);
  }
  // Waits 0.8 seconds for the window to slide away. It must then be gone altogether, not just
  // hidden, while the square's window and the riches at the top are visible again.
  void ExpectOnlyTheSquare(const std::string& closed) {
    Seconds(0.8);
    EXPECT_FALSE(UIManager::GetWindow(closed)) << closed;
    EXPECT_TRUE(Sees("CommunityWindow")) << "after " << closed;
    EXPECT_TRUE(Sees("TopUI/Riches/Riches")) << "after " << closed;
  }
};

TEST_F(AvatarWindows, TryingOnColoursAndPetsDoesNotChangeTheAvatar) {
  // Keeps the clothes from before the fitting, to compare with once the window is closed.
  const auto own = RoleManager::Instance().SelfData()->Avatar;
  const std::string cells = "RoleDressingWindow/Mask/Right/Items/View/Grid/item_";
  RoleManager::Instance().OpenRoleDressing(FindItem("sailor", 0));
  Role* shown = RoleManager::Instance().Extra();
  for (int colour : {4, 15}) {
    // The cells are named after the colours, so colour 4 is the cell "item_4". The second tap has
    // to replace the first colour on the figure in the window.
    Tap(cells + std::to_string(colour));
    EXPECT_EQ(shown->Data()->GetAvatar(RolePart::Coat), FindItem("sailor", colour)->ID);
  }
  // Only the cell tapped last may carry the mark.
  EXPECT_TRUE(Sees(cells + "15/spr_on"));
  EXPECT_FALSE(Sees(cells + "4/spr_on"));
  Seconds(1);
  Shot("try_on");
  // A second tap on the chosen cell takes the coat off again, and the figure goes back to the coat
  // the player really wears.
  Tap(cells + "15");
  EXPECT_EQ(shown->Data()->GetAvatar(RolePart::Coat), own[PlaceOf(RolePart::Coat)]);
  Tap("RoleDressingWindow/Mask/TopLeft/Return");
  ExpectOnlyTheSquare("RoleDressingWindow");
  EXPECT_EQ(RoleManager::Instance().SelfData()->Avatar, own);

  // Opens the same window with a pet, which shows up on the figure only after a while, hence the
  // wait.
  RoleManager::Instance().OpenRoleDressing(ItemDataManager::Instance().GetItem(24013));
  Until("a pet, which the package lacks", [] { return RoleManager::Instance().Extra()->PetID() == 24013; });
  Seconds(0.5);
  Shot("try_pet");
  Tap("RoleDressingWindow/Mask/TopLeft/Return");
  ExpectOnlyTheSquare("RoleDressingWindow");
}

TEST_F(AvatarWindows, TheLevelUpWindowShowsItsRewards) {
  // Reads the number beside a reward, counted from 0.
  auto count = [&](int reward) { return Text(Format("RoleLevelUpWindow/Board/Reward{0}/Count", reward)); };
  Open("RoleLevelUpWindow", {2, Value()});
  EXPECT_EQ(count(0) + " " + count(1), "1 150");
  // Two rewards fill the places 0 and 1, so the third place has to stay hidden.
  EXPECT_FALSE(Sees("RoleLevelUpWindow/Board/Reward2"));
  Tap("RoleLevelUpWindow/Board/Ok");
  ExpectOnlyTheSquare("RoleLevelUpWindow");

  Open("RoleLevelUpWindow", {6, std::vector{1, 3, 4}, 40});  // a round took Juno from level 1 to 6
  EXPECT_EQ(count(0) + " " + count(1) + " " + count(2), "9 1250 10");
  Shot("level_up");
  // Place 2 holds the third reward, whose count above is 10; a tap on it has to open the tip with
  // its name.
  Tap("RoleLevelUpWindow/Board/Reward2");
  EXPECT_EQ(Text("ItemTipCenter/Tip/Sprite/LabName"), "Diamonds");
  Seconds(0.5);
  Shot("item_tip");
  Tap("ItemTipCenter/Tip/Sprite/BtnOk");
  // Closing this window leads on to the heart and then to the window with the things received.
  // After that last one is closed, no heart window may be left behind.
  Tap("RoleLevelUpWindow/Board/Ok");
  Seconds(0.5);
  Shot("heart");
  EXPECT_EQ(Text("CommonRewardWindow/Board/Things/View/Grid/Thing1/Count"), "240")
      << "with the gold of the gifts";
  Seconds(0.5);
  Shot("rewards");
  Tap("CommonRewardWindow/Board/Ok");
  ExpectOnlyTheSquare("HeartGiftWindow");
}

// Tries a resized desktop window, and a tablet, which is narrower than a phone.
TEST_F(AvatarWindows, WidgetsAtAnEdgeOfTheScreenStayThere) {
  // Scales a widget's point by the interface's pixel size, so that places measured at different
  // screen sizes can be compared.
  auto place = [&](const std::string& path) { return PointOf(WaitFor(path)) * InterfaceRoot::PixelSize(); };
  const float pad = place("TopUI/MusicBox/Board/Handle").x;
  Open("MountWindow");
  const float rides = place("MountWindow/Board").y;
  for (auto [width, height] : {std::pair(1280, 590), std::pair(960, 720)}) {
    Screen::SetSize(width, height);
    // The ride window is closed at once and opened anew at each size, whereas the music box stays
    // open and has to follow the change by itself.
    UIManager::CloseWindow("MountWindow", true);
    Seconds(0.5);
    Open("MountWindow");
    EXPECT_NEAR(place("TopUI/MusicBox/Board/Handle").x, pad, 1) << width;
    EXPECT_NEAR(place("MountWindow/Board").y, rides, 1) << height;
  }
}

TEST_F(AvatarWindows, TappingARideMountsAndDismountsIt) {
  constexpr int kScooter = 23001;
  // The server gives the ride, and the client learns of it by a message, so the test waits until
  // the bag holds it before it opens the window.
  server.Do([&] { Server::Bag::Give(server, usersn, kScooter, 1); });
  Until("the ride", [] { return BagDataManager::Instance().CheckHasItem(kScooter); });
  Role* me = RoleManager::Instance().Self();
  Open("MountWindow");
  Tap("MountWindow/Board/Rides/View/Grid/Item1");
  // Checked without waiting for an answer from the server: the avatar mounts as soon as the ride
  // is tapped.
  EXPECT_EQ(me->MountID(), kScooter);
  Seconds(0.5);
  Shot("riding");
  // A second tap on the same ride means getting off.
  Tap("MountWindow/Board/Rides/View/Grid/Item1");
  Until("on foot", [&] { return me->MountID() == 0; });
  const auto self = RoleManager::Instance().SelfData();
  // Swallows the request, so the client shows a choice that the server never stored.
  server.Replace<Qm::CS_PacketHideInviteSettingReq>([](auto&, const auto&) {});
  // Ticks the refusal in the settings and expects the client to show it at once, before any
  // answer.
  auto refuse = [&] {
    Tap("MountWindow/Board/BtnSetting");
    Tap("MountSetting/Mask/Right/RefuseRequest");
    Tap("MountSetting/Mask/BtnClose");
    EXPECT_TRUE(self->RefuseMountRequire);
  };
  refuse();
  server.CutLines();  // loses Juno's choice
  server.Restore<Qm::CS_PacketHideInviteSettingReq>();
  // Once the client is connected again, the server's value, which is still false, has to replace
  // the lost choice.
  Until("what holds", [&] { return !self->RefuseMountRequire; }, 20);
  refuse();
  Tap("MountWindow/Board/BtnClose");
  Lua("Qm.UIManager.GetWindow('MountWindow'):showWin()");  // reopens the window as it slides away
  Seconds(1);
  // The reopened window has to stay, or this tap would find no button.
  Tap("MountWindow/Board/BtnClose");
  ExpectOnlyTheSquare("MountWindow");

  Qm::UIManager::OpenWindow("MountWindow");
  // Just one frame passes between opening and closing. No expectation follows, so what counts is
  // that the next half second brings no error.
  Frames(1);
  Qm::UIManager::CloseWindow("MountWindow", true);  // closes it as when the player goes to another place
  Seconds(0.5);
}

TEST_F(AvatarWindows, ATapOnAPlayersEntryOpensTheProfile) {
  // Builds the entry by hand, gives it the player's own data and calls its click handler directly.
  // The same node also gets the component whose count of seconds is read further down.
  Lua(R"(local node = PrefabManager.CreateEmptyObject('parts', RoleManager.Instance:RoleRoot())
         local entry = node:AddComponent 'UserInfo'
         entry:SetData(RoleManager.Instance:SelfData())
         entry:OnClick()
         node:AddComponent 'OnLineTime')");
  Tap("PersonalWindow/Mask/TopLeft/Return");
  ExpectOnlyTheSquare("PersonalWindow");
  const int before = Lua("return OnLineTime.TimeOnLine()").To<int>();
  Seconds(3);
  // The count is in whole seconds, so one of the three may be lost to rounding: from 7 it has to
  // reach at least 9.
  EXPECT_GE(Lua("return OnLineTime.TimeOnLine()").To<int>(), before + 2);
}

TEST_F(AvatarWindows, ANameBoardShowsBadgesGuildAndExpressions) {
  // Works on data made from the player's own, which is then handed to the avatar and its name
  // board.
  auto data = RoleData::CreateFormData(RoleManager::Instance().SelfData());
  data->VIPLevel = 3;
  data->BadgeIdLst = {21, 1, 4711};
  data->GuildInfo = std::make_shared<Qm::PacketGuildInfo>();
  data->GuildInfo->guildid = 5, data->GuildInfo->icon = 1003, data->GuildInfo->guildname = "Roof Band";
  Role* me = RoleManager::Instance().Self();
  me->UpdateData(data);
  UserNameBoard* board = me->NameBoard();
  board->SetData(me);
  EXPECT_EQ(board->badgeGrid->ChildList().size(), 2u) << "one that nobody knows is left out";
  EXPECT_TRUE(board->guildIconTex->GetTexture());
  EXPECT_TRUE(board->guildIconEff->effect()->IsActive());
  // The combos are 9, 18, 27 and 36, with the flag on for the odd faces, so both kinds of combo
  // are shown twice.
  for (int face : {1, 2, 3, 4}) {  // a missing sprite or clip would be an error
    me->ShowExpression(face);
    me->ShowCombo(face * 9, face % 2);
    EXPECT_TRUE(board->m_Perfect->Get<ClipPlayer>()->IsPlaying());
    Seconds(0.4);
    if (face > 2) Shot("name_board");
  }
}

}  // namespace
