/*
 * Checks presents and interactions between players, mostly in a room that Juno has created and the
 * guest Ada has joined. Juno acts through the windows, while Ada speaks the protocol directly:
 * Send makes her requests and Heard shows what reached her, which proves what the server really
 * passed on. A board offers the items, a box sets the number, and a chooser appears when no
 * receiver is set yet. Several tests hold back, drop or replace the server's answers to see what
 * the client does in between.
 */
#include "server/shop/presents.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/world/avatar/role.hpp"
#include "tests/client/karaoke/in_song.hpp"
#include "tools/journey/double_tap.hpp"

using namespace Qm;

namespace {

// The first three are prefixes ending in a slash, to which a node's path is added; the last is a
// complete path. The chooser leaves out the player herself, so its first row is Ada.
const std::string kMenu = "DanceWaitingWindow/Container/BottomRight/Grid/",
                  kBoard = "PresentWindow/Mask/Board/", kBox = "PresentSendWindow/Mask/Board/Information/",
                  kFirstPlayer = "PresentChoosePlayerWindow/Mask/Board/player_list/Grid/player_0";

// Ada is a member, so she exists before the constructor's body lets her join, although she is
// declared below it.
struct Presents : InRoom {
  Presents() {
    Create({.password = "sesame"});
    Join(ada, "sesame");
  }
  Guest ada{server, "Ada"};
};

TEST_F(Presents, APresentIsSentAndItsReceiverRemembered) {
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
  EXPECT_TRUE(Sees("EffectWindow/lab_notice"));
  EXPECT_EQ(Text("EffectWindow/lab_notice"), "From Juno to Ada");
  // One tap on plus raises the number from 1 to 2. Heard also uses up what it returns, which is
  // why the same call can come back empty further down.
  EXPECT_EQ(ada.Heard<CS_PacketItemSendPresentRes>().at(0)->itemcnt, 2);

  // Choosing from the board only sets the receiver, whereas choosing after btn_send also sends.
  Tap(kBoard + "Information/btn_choose");
  Tap(kFirstPlayer);
  Tap(kBoard + "Background/btn_close");
  Until("the room", [&] { return !Sees("PresentWindow"); });
  EXPECT_TRUE(ada.Heard<CS_PacketItemSendPresentRes>().empty()) << "a plain choice sends nothing";
  // The window was closed in between, so the name shown must have been remembered.
  Tap(kMenu + "Gift");
  Seconds(0.5);
  EXPECT_EQ(Text(kBoard + "Information/Target/lab_name"), "Ada");
}

TEST_F(Presents, AReceivedPresentAppearsOnTheProfileAtOnce) {
  constexpr int kRose = 25001;
  const std::string gifts = "PersonalWindow/Mask/Page/Gifts/";
  auto give = [&](int item) {
    ada.Send<CS_PacketItemSendPresentReq>(
        [&](auto& request) { request.itemcode = item, request.itemcnt = 1, request.targetsn = usersn; });
  };
  Open("PersonalWindow");
  Tap("PersonalWindow/Mask/Tabs/Tab6");
  WaitFor(gifts + "NoGift");
  give(kRose);
  WaitFor(gifts + "HasGift");

  Node* view = WaitFor(gifts + "HasGift/Scroll View");
  auto kinds = [&] { return view->Find("Grid")->Get<Grid>()->ChildList().size(); };
  server.Do([&] {
    auto& got = server.store.Get<Kept::Presents>(usersn);
    // Adds 11 kinds, from kRose + 2 to kRose + 12, which makes 12 with the rose. kRose + 1 is left
    // out so that it can arrive later as a new kind. Codes and counts are parallel lists and must
    // grow together.
    for (int more = 2; more < 13; ++more) got.codes.push_back(kRose + more), got.counts.push_back(1);
  });
  // The store was changed directly, so the client learns of it only by asking again.
  Client::Send<CS_PacketItemPresentLogReq>();
  Until("all of them", [&] { return kinds() == 12; });
  const Vector2 middle = PointOf(view);
  Drag(middle, middle + Vector2(0, 100));
  // Lets the list come to rest, since its position is compared exactly.
  Seconds(2);
  const float place = view->LocalPosition().y;
  give(kRose + 1);
  Until("one more", [&] { return kinds() == 13; });
  EXPECT_EQ(view->LocalPosition().y, place) << "she is looking at the others";
}

TEST_F(Presents, TheLastItemIsGivenOnceAndNoReplacementIsBought) {
  server.Do([&] { Server::Bag::Give(server, usersn, 25001, 1); });
  Seconds(1);
  // Passing a receiver here means the chooser is not needed, so btn_send sends at once.
  UIManager::OpenWindow("PresentWindow", {ada.usersn, std::string("Ada")});
  Seconds(1);
  server.Do([&] {  // delays the server's messages by a second
    server.between = [](Server::Session& session, const std::string& body) {
      session.After(1, [body](Server::Session& later) { later.SendBody(body); });
    };
  });
  const int gold = RoleManager::Instance().SelfData()->Gold;
  Tap(kBoard + "item_list/item_0");
  Tap(kBox + "btn_send");
  Until("it is given", [&] { return !Sees("PresentSendWindow"); });
  Tap(kBoard + "item_list/item_0");  // sends the item again: the bag is not updated yet
  Tap(kBox + "btn_send");
  // Longer than the one-second delay, so that gold charged for a replacement would be seen by now.
  Seconds(4);
  EXPECT_EQ(RoleManager::Instance().SelfData()->Gold, gold);
}

TEST_F(Presents, ADancerIsToldWhoSentAPresent) {
  ada.Send<CS_PacketRoomReadyReq>([](auto& request) { request.ready = true; });
  Until("Ada", [] { return room().AllPlayerReady(); });
  Tap("DanceWaitingWindow/Container/BottomRight/Begin");
  // Game is tested first because it can be null before the round exists. Loading may be slow,
  // hence the longer limit of 60.
  Until("the round", [] { return room().Game && room().Game->m_IsStart; }, 60);
  ada.Send<CS_PacketItemSendPresentReq>(
      [&](auto& request) { request.itemcode = 25001, request.itemcnt = 2, request.targetsn = usersn; });
  Until("the line", [this] { return ShowsTip("Ada has a present for you: Rose ×2"); });
  Shot("danced");
}

// Bo never joins the room, yet his present is announced both while waiting and during a round. The
// counts differ so that the second wait cannot be satisfied by the first line.
TEST_F(Presents, APresentFromOutsideTheRoomIsAnnounced) {
  Guest bo{server, "Bo"};
  auto give = [&](int count) {
    bo.Send<CS_PacketItemSendPresentReq>(
        [&](auto& request) { request.itemcode = 25001, request.itemcnt = count, request.targetsn = usersn; });
    Until("the line", [&] { return ShowsTip(Format("Bo has a present for you: Rose ×{0}", count)); });
  };
  give(2);
  ada.Send<CS_PacketRoomReadyReq>([](auto& request) { request.ready = true; });
  Until("Ada", [] { return room().AllPlayerReady(); });
  Tap("DanceWaitingWindow/Container/BottomRight/Begin");
  Until("the round", [] { return room().Game && room().Game->m_IsStart; }, 60);
  give(3);
}

TEST_F(Presents, ALostAnswerBlocksSendingOnlyBriefly) {
  auto counts = std::make_shared<std::atomic<int>>(0);  // each request's item count as a digit
  // This handler records the request and never answers. It shares ownership of the counter, which
  // therefore lives as long as the handler does.
  server.Replace<CS_PacketItemSendPresentReq>(
      [counts](auto&, auto& request) { *counts = *counts * 10 + request.itemcnt; });
  UIManager::OpenWindow("PresentWindow", {ada.usersn, std::string("Ada")});
  Seconds(0.5);
  Tap(kBoard + "item_list/item_0");
  // The first try sends 1. The second, half a second later with the number at 2, is blocked. The
  // third comes about 11 seconds after the first and sends 3. The digits therefore read 13; an
  // unblocked second try would make them 123.
  for (float pause : {0.5f, 10.5f, 0.5f}) {
    Tap(kBox + "btn_send");
    Seconds(pause);
    Tap(kBox + "Number/btn_up");
  }
  Until("the third try", [&] { return *counts % 10 == 3; });
  EXPECT_EQ(*counts, 13);
}

TEST_F(Presents, HoldingThePlusButtonKeepsCounting) {
  UIManager::OpenWindow("PresentWindow", {ada.usersn, std::string("Ada")});
  Seconds(0.5);
  Tap(kBoard + "item_list/item_0");
  const Vector2 plus = PointOf(WaitFor(kBox + "Number/btn_up"));
  Seconds(0.5);
  // A drag from a point to itself holds the finger still on the button.
  Drag(plus, plus, 2);
  const std::string reached = Text(kBox + "Number/lab_num");
  EXPECT_GT(std::stoi(reached), 10);
  Seconds(0.5);
  // The number must stop with the release, and a short tap afterwards must change it by exactly
  // one.
  EXPECT_EQ(Text(kBox + "Number/lab_num"), reached);
  Tap(kBox + "Number/btn_down");
  EXPECT_EQ(std::stoi(Text(kBox + "Number/lab_num")), std::stoi(reached) - 1);
}

TEST_F(Presents, PresentsAndInteractionsAreSentFromTheirOwnBoards) {
  Tap(kMenu + "Interact");
  Seconds(0.5);
  Shot("interact_board");
  Tap("InteractWindow/Mask/Board/item_list/item_3");
  Shot("interact_box");
  Tap("InteractSendWindow/Mask/Board/Information/btn_send");
  EXPECT_EQ(Text("PresentChoosePlayerWindow/Mask/Board/Background/Ribbon/Title"), "With whom?");
  Tap(kFirstPlayer);
  Until("the board hides", [&] { return !Sees("InteractWindow"); });
  const std::string players = "DanceWaitingWindow/Container/TopRight/";
  // Tapped right after the board has hidden, where the room's own button lies. The room must not
  // react yet.
  TapBlindly(*this, PointOf(World::Find(players + "ButtonPlayers")));
  EXPECT_FALSE(Sees(players + "PlayersContainer")) << "the finger was meant for the board";
  Seconds(2);
  Shot("peck");
  EXPECT_EQ(RoleManager::Instance().SelfData()->Gold, 2000 - 80);

  Tap(kMenu + "Gift");
  Seconds(2.5);
  Tap(kBoard + "item_list/item_0");
  Tap(kBox + "btn_send");
  Tap(kFirstPlayer);
  Until("the answer", [&] { return !Sees("PresentSendWindow"); });
  // One message of each sort shows that neither board sent the other's kind and that nothing was
  // sent twice.
  EXPECT_EQ(ada.Heard<CS_PacketRoomActionRes>().size(), 1u);
  EXPECT_EQ(ada.Heard<CS_PacketItemSendPresentRes>().size(), 1u);
  Tap(kBoard + "Background/btn_close");
  Until("the room", [&] { return !Sees("PresentWindow"); });

  Tap(kMenu + "Interact");
  Seconds(0.5);
  Tap("InteractWindow/Mask/Board/btn_alone");
  Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_00");
  // An action done alone needs no receiver and is set on the player without waiting.
  EXPECT_NE(room().GetMyPlayer()->action, 0);
}

// Each case spoils one condition and expects the matching text. The stubbed ShowTip keeps the last
// tip, and a number is turned into its text. The texts differ from case to case, so a leftover tip
// cannot pass for the right one.
TEST_F(Presents, AnInvalidInteractionIsRefusedBeforeItIsSent) {
  Lua(Format("ada = {0}", ada.usersn) + R"(
    function TopUI:ShowTip(tip) told = tip end
    function try(spoil, target)
      local entry = ShopItem { ID = 23505, Cost = 80 }
      spoil(entry, Room.CurrentRoom():GetMyRole().mRoleData)
      Qm.UIManager.OpenWindow('InteractSendWindow', { 1, entry, target or ada })
      local box = Qm.UIManager.GetWindow 'InteractSendWindow'
      box:setPars { 1, entry, target or ada }
      box:onBtnSendClicked()
      return tonumber(told) and Helper.GetLanguage(told) or told
    end)");
  // The cost of 2001 is one more than the 2000 gold she has. The third case passes a second
  // argument, a receiver who is not in the room. The last one changes the player's own role data,
  // which nothing resets, so it has to stay last.
  for (auto [call, text] : {std::pair("function(entry) entry.NeedVipLv = 3 end", 2293),
                            {"function(entry) entry.Cost = 2001 end", 27},
                            {"function() end, 987654", 2398},
                            {"function(_, me) me.mDriver = ada end", 8415}})
    EXPECT_EQ(Lua(std::string("return try(") + call + ")").To<std::string>(), Helper::GetLanguage(text));
  Seconds(0.5);
  EXPECT_TRUE(ada.Heard<CS_PacketRoomActionRes>().empty());
}

// Closing the chooser must also forget the pending interaction. Otherwise the later choice of a
// receiver, meant only for the board, would send it.
TEST_F(Presents, ACancelledInteractionIsNotSentLater) {
  Tap(kMenu + "Interact");
  Tap("InteractWindow/Mask/Board/item_list/item_3");
  Tap("InteractSendWindow/Mask/Board/Information/btn_send");
  Tap("PresentChoosePlayerWindow/Mask/Board/Background/btn_close");
  Tap("InteractWindow/Mask/Board/Information/btn_choose");
  Tap(kFirstPlayer);
  Seconds(0.5);
  EXPECT_EQ(Text("InteractWindow/Mask/Board/Information/Target/lab_name"), "Ada");
  EXPECT_TRUE(ada.Heard<CS_PacketRoomActionRes>().empty());
}

TEST_F(Presents, APlayerWhoStartsWatchingIsNoLongerTheTarget) {
  Tap(kMenu + "Interact");
  Seconds(0.5);
  Tap("InteractWindow/Mask/Board/Information/btn_choose");
  Tap(kFirstPlayer);
  EXPECT_EQ(Text("InteractWindow/Mask/Board/Information/Target/lab_name"), "Ada");
  // Players[1] is Ada, who joined second. The message is dispatched inside the client, so its
  // effect can be checked at once.
  ClientMsgDispatcher::Instance().Dispatch(MH_Room, MA_Audience, {room().Players[1]});
  EXPECT_TRUE(Sees("InteractWindow/Mask/Board/Information/Target/Nobody"));
  // Someone who only watches can still be given presents.
  UIManager::OpenWindow("PresentWindow", {room().GetRole(ada.usersn)->mRoleData});
  EXPECT_EQ(Text(kBoard + "Information/Target/lab_name"), "Ada");
}

TEST_F(Presents, ThePresentLogListsEachPresentOnce) {
  Open("PresentLogWindow");
  Until("nothing", [&] { return Sees("PresentLogWindow/Mask/Board/Empty"); });
  Shot("log_empty");
  ada.Send<CS_PacketItemSendPresentReq>(
      [&](auto& request) { request.itemcode = 25012, request.itemcnt = 1, request.targetsn = usersn; });
  // Two requests bring two answers with the same entry, which must not become two rows. Rows count
  // from 1, so log_2 would be the duplicate.
  for (int i = 0; i < 2; ++i) Client::Send<CS_PacketItemPresentLogReq>();
  Until("the row", [&] { return Sees("PresentLogWindow/Mask/Board/log_list/Grid/log_1"); });
  Seconds(5);
  Shot("log");
  // Only seconds have passed, but the age shown is never less than one minute here.
  EXPECT_NE(Text("PresentLogWindow/Mask/Board/log_list/Grid/log_1/Label").find("1 min ago"),
            std::string::npos);
  EXPECT_FALSE(Sees("PresentLogWindow/Mask/Board/log_list/Grid/log_2"));
  Tap("PresentLogWindow/Mask/Board/btn_ok");
}

TEST_F(Playing, APresentReceivedOnTheSquareIsAnnounced) {
  // Starts as an empty string so that told:find works before the first tip arrives.
  Lua("told = '' function TopUI:ShowTip(tip) told = tip end");
  Guest ada{server, "Ada"};
  ada.Send<CS_PacketItemSendPresentReq>(
      [&](auto& request) { request.itemcode = 25001, request.itemcnt = 2, request.targetsn = usersn; });
  Until("the line", [] { return Lua("return told:find 'Ada .*Rose ×2' ~= nil").To<bool>(); });
}

TEST_F(InSong, ThePresentWindowPreselectsTheSinger) {
  ListenToInhabitant();
  Tap(kPads + "More");
  Tap(kPads + "Gift");
  // Nobody has been chosen by hand, so the name can only come from the first entry in Singers.
  EXPECT_EQ(Text(kBoard + "Information/Target/lab_name"), room().GetRoleData(room().Singers.at(0))->nick);
}

}  // namespace
