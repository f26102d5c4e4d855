#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "tests/client/rooms/in_room.hpp"

using namespace Qm;

namespace {

const std::string kMenu = "DanceWaitingWindow/Container/BottomRight/Grid/",
                  kBoard = "PresentWindow/Mask/Board/", kBox = "PresentSendWindow/Mask/Board/Information/",
                  kFirstPlayer = "PresentChoosePlayerWindow/Mask/Board/player_list/Grid/player_0";

struct Presents : InRoom {
  Presents() {
    Create({.password = "sesame"});
    Join(ada, "sesame");
  }
  Guest ada{server, "Ada"};
};

TEST_F(Presents, OneIsGivenAndItsReceiverRemembered) {
  Tap(kMenu + "Gift");
  Seconds(0.5);
  Shot("present_board");
  Tap(kBoard + "item_list/item_5");
  Tap(kBox + "Number/btn_up");
  Shot("present_box");
  Tap(kBox + "btn_send");
  Shot("chooser");
  Tap(kFirstPlayer);
  Until("the answer", [&] { return !Sees("PresentSendWindow"); });
  Seconds(1);
  Shot("present_effect");
  EXPECT_EQ(ada.Heard<CS_PacketItemSendPresentRes>().at(0)->itemcnt, 2);

  Tap(kBoard + "Information/btn_choose");
  Tap(kFirstPlayer);
  Tap(kBoard + "Background/btn_close");
  Until("the room", [&] { return !Sees("PresentWindow"); });
  EXPECT_TRUE(ada.Heard<CS_PacketItemSendPresentRes>().empty()) << "a plain choice sends nothing";
  Tap(kMenu + "Gift");
  Seconds(0.5);
  EXPECT_EQ(Text(kBoard + "Information/Target/lab_name"), "Ada");
}

TEST_F(Presents, ALostAnswerBlocksOnlyForAWhile) {
  int requests = 0;
  server.Replace<CS_PacketItemSendPresentReq>([&](auto&, auto&) { ++requests; });
  UIManager::OpenWindow("PresentWindow", {ada.usersn, std::string("Ada")});
  Seconds(0.5);
  Tap(kBoard + "item_list/item_0");
  for (float pause : {0.5f, 10.5f, 0.5f}) {
    Tap(kBox + "btn_send");
    Seconds(pause);
  }
  server.Do([&] { EXPECT_EQ(requests, 2); });
}

TEST_F(Presents, EachBoardSendsOnlyItsOwnThings) {
  Tap(kMenu + "Interact");
  Seconds(0.5);
  Shot("interact_board");
  Tap("InteractWindow/Mask/Board/item_list/item_4");
  Shot("interact_box");
  Tap("InteractSendWindow/Mask/Board/Information/btn_send");
  Tap(kFirstPlayer);
  Until("the board hides", [&] { return !Sees("InteractWindow"); });
  Seconds(2);
  Shot("peck");
  EXPECT_EQ(RoleManager::Instance().SelfData()->Gold, 2000 - 80);

  Tap(kMenu + "Gift");
  Seconds(2.5);
  Tap(kBoard + "item_list/item_0");
  Tap(kBox + "btn_send");
  Tap(kFirstPlayer);
  Until("the answer", [&] { return !Sees("PresentSendWindow"); });
  EXPECT_EQ(ada.Heard<CS_PacketRoomActionRes>().size(), 1u);
  EXPECT_EQ(ada.Heard<CS_PacketItemSendPresentRes>().size(), 1u);
  Tap(kBoard + "Background/btn_close");
  Until("the room", [&] { return !Sees("PresentWindow"); });

  Tap(kMenu + "Interact");
  Seconds(0.5);
  Tap("InteractWindow/Mask/Board/btn_alone");
  Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_00");
  EXPECT_NE(room().GetMyPlayer()->action, 0);
}

TEST_F(Presents, TheLogTellsWhoGaveWhat) {
  Open("PresentLogWindow");
  Until("nothing", [&] { return Sees("PresentLogWindow/Mask/Board/Empty"); });
  Shot("log_empty");
  ada.Send<CS_PacketItemSendPresentReq>(
      [&](auto& request) { request.itemcode = 25012, request.itemcnt = 1, request.targetsn = usersn; });
  for (int i = 0; i < 2; ++i) Client::Send<CS_PacketItemPresentLogReq>();
  Seconds(5);
  Shot("log");
  EXPECT_NE(Text("PresentLogWindow/Mask/Board/log_list/Grid/log_1/Label").find("1 min ago"),
            std::string::npos);
  EXPECT_FALSE(Sees("PresentLogWindow/Mask/Board/log_list/Grid/log_2"));
  Tap("PresentLogWindow/Mask/Board/btn_ok");
}

}  // namespace
