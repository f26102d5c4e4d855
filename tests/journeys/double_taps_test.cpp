// Tests that a double tap acts only once, and hits no button that has appeared since its first tap.
#include "client/model/chat/chat_manager.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/world/avatar/role.hpp"
#include "server/couples/couples.hpp"
#include "server/guilds/guilds.hpp"
#include "server/wishes/wishes_kept.hpp"
#include "tests/client/shop/shopping.hpp"
#include "tools/journey/double_tap.hpp"
#include "tools/journey/journeys.hpp"
#include "tools/journey/steady_finger.hpp"

using namespace Qm;

namespace {

// Taps buttons twice and checks that the second tap neither repeats the action, undoes it nor hits
// something new in the same place. TapTwiceOn does the tapping, and CountRequestsOfTwoTapsOn
// compares how many requests the server has received before and after. Where a count cannot tell,
// the tests look at the window, the bag or the server's store. The last tests tap a remembered
// point while windows open and close by themselves. Several end with a deliberate tap, which must
// still work.
constexpr double kAnswered = 1, kSlow = 0.2;      // seconds; `kSlow` delays each message
constexpr double kQuick = 0.15, kDoubting = 0.7;  // seconds between two taps; `kDoubting` outlasts the answer
const std::string kGuild = "GuildWindow/Mask/Bottom/";

// Waits before tapping so that the window has settled, and checks that nothing covers the button.
// The point is fixed before the first tap, so the second lands on whatever has taken the button's
// place. The final wait gives requests time to reach the server; one that arrives later is not
// counted.
void TapTwiceOn(Player& player, const std::string& path, double between = kQuick) {
  player.WaitFor(path);
  player.Seconds(kAnswered);
  EXPECT_TRUE(player.Reaches(path)) << path;
  TapTwice(player, Player::PointOf(World::Find(path)), between);
  player.Seconds(kAnswered);
}

struct DoubleTaps : Playing {
  // Counts the difference, so earlier requests of the same type do not matter. Other request types
  // go unnoticed: a second tap that triggers a different action needs a check of its own.
  template <class Request>
  std::size_t CountRequestsOfTwoTapsOn(const std::string& path, double between = kQuick) {
    const auto before = server.Received<Request>().size();
    TapTwiceOn(*this, path, between);
    return server.Received<Request>().size() - before;
  }
  // Founds the guild in the server's store, then waits until the client knows it too. Windows
  // opened earlier would still show a player without a guild.
  void CreateGuild() {
    server.Do([&] {
      guild = Server::Guilds::Found(server, usersn, "Roof Cats", "Meow");
      Server::Guilds::Tell(server, usersn, GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
    });
    Until("the guild", [&] { return GuildManager::Instance().SelfGuildId == guild; });
  }
  int guild = 0;
};

}  // namespace

TEST_F(Shopping, ADoubleTapOnTheCartBuysNothing) {
  const int hat = AddToCart(1), gold = Me().Gold;
  TapTwiceOn(*this, kShop + "Cart");
  // Pay can be reached, so the cart did open, and the unchanged gold shows that the second tap did
  // not press it.
  EXPECT_TRUE(Reaches(kCart + "Pay"));
  EXPECT_FALSE(Owns(hat));
  EXPECT_EQ(Me().Gold, gold);
  // A single later tap must still buy, or a button that ignores taps for good would pass.
  Tap(kCart + "Pay");
  Until("the purchase", [&] { return Owns(hat); });
}

TEST_F(Shopping, ADoubleTapOnPreviewTogglesItOnce) {
  constexpr std::size_t kHat = 2;
  // Index 2 needs at least three cells on the shelf.
  Until("the shelves", [&] { return Shelves().loopSrollView->itemsList.size() > kHat; });
  Node* cell = Shelves().loopSrollView->itemsList[kHat]->itemObj.get();
  const auto isOn = [&] { return cell->Get<ShopItemInfo>()->select->IsActive(); };
  // Two double taps act as two single ones: on, then off. If both taps of a pair counted, the item
  // would be off after the first pair.
  for (bool on : {true, false}) {
    TapTwice(*this, PointOf(cell->Find("Preview")));
    Seconds(kAnswered);
    EXPECT_EQ(isOn(), on);
  }
}

TEST_F(DoubleTaps, SendNoDraftAndBuyNoHorns) {
  const std::string chat = "ChatWindow/Container/", floor = chat + "Bottom/RightFloorArea/multi/",
                    layer = chat + "AutoLaba/";
  Open("ChatWindow", {ChatChannel::Channel});
  Type(floor + "txt/InputChat", "Half a thought");
  Tap(floor + "txt/ButtonSound");
  // The first tap brings back the text line with its Send button. Zero requests show that the
  // second did not send the half-written draft.
  EXPECT_EQ(CountRequestsOfTwoTapsOn<CS_PacketChatLobbyReq>(floor + "sound/Buttontxt"), 0);
  EXPECT_TRUE(Sees(floor + "txt/ButtonSend"));

  Tap(chat + "Bottom/btnAutoLaba");
  Type(layer + "SendText", "Come and dance");
  // She owns no horns, so the first tap opens the window that sells them, and the second must not
  // buy there.
  EXPECT_EQ(CountRequestsOfTwoTapsOn<CS_PacketItemShopBuyReq>(layer + "btnStart"), 0);
  EXPECT_TRUE(Sees("HornWindow"));
}

TEST_F(DoubleTaps, BlowOneHorn) {
  const std::string chat = "ChatWindow/Container/", layer = chat + "AutoLaba/";
  // Three horns, because with a single one the second tap could fail merely for lack of another.
  server.Do([&] { Server::Bag::Give(server, usersn, ChatManager::kBigHorn, 3); });
  Until("the horns", [] { return BagDataManager::Instance().CheckHasItem(ChatManager::kBigHorn); });
  Open("ChatWindow", {ChatChannel::World});
  Tap(chat + "Bottom/btnAutoLaba");
  Type(layer + "SendText", "Come and dance");
  EXPECT_EQ(CountRequestsOfTwoTapsOn<CS_PacketChatDalabaReq>(layer + "btnStart"), 1);
}

TEST_F(DoubleTaps, SendAChatMessageOnceAndShowNoWarning) {
  const std::string line = "ChatWindow/Container/Bottom/RightFloorArea/multi/txt/",
                    tip = "TopUI/Tips/Tip(Clone)";
  Open("ChatWindow", {ChatChannel::Channel});
  Type(line + "InputChat", "Who dances?");
  EXPECT_EQ(CountRequestsOfTwoTapsOn<CS_PacketChatLobbyReq>(line + "ButtonSend"), 1);
  // Sending empties the line, so a second tap that counted would bring up the warning about having
  // nothing to send.
  EXPECT_FALSE(Sees(tip)) << Text(tip);
  Tap(line + "ButtonSend");
  WaitFor(tip);  // the tip says that there is nothing to send

  const auto lines = [&] { return server.Received<CS_PacketChatLobbyReq>().size(); };
  const auto before = lines();
  Tap(line + "InputChat");
  // Zero frames after the second text put the second and third into the same frame. All three must
  // be sent, so equal text alone must not be taken for a double tap.
  for (int frames : {3, 0, 3}) {  // repeated text is sent again, even within one frame
    Input::Post({.kind = InputEvent::Kind::Text, .text = "Ha!"});
    Input::PostKey(Key::Return);
    Frames(frames);
  }
  Seconds(kAnswered);
  EXPECT_EQ(lines() - before, 3);
  // The tip from the earlier empty tap has to vanish first, or the check for no tip below would
  // see it.
  Until("no word", [&] { return !Sees(tip); });
  Input::Post({.kind = InputEvent::Kind::Text, .text = "Ho!"});
  // One text but two presses of Return, six frames apart: the count rises from 3 to 4, and the
  // second press gives no warning.
  for (int i = 0; i < 2; ++i) {
    Input::PostKey(Key::Return);
    Frames(6);
  }
  EXPECT_EQ(lines() - before, 4);
  EXPECT_FALSE(Sees(tip)) << Text(tip);

  ExpectErrors("CHAT_LOBBY");
  // The refusal puts the words back into the line, so a second tap would find something to send
  // again.
  server.Replace<CS_PacketChatLobbyReq>(
      [](Server::Session&, const auto&) { throw Server::Refusal(ret_error_code::ERROR_OPERATE_FAILED); });
  Type(line + "InputChat", "Who sings?");
  EXPECT_EQ(CountRequestsOfTwoTapsOn<CS_PacketChatLobbyReq>(line + "ButtonSend"), 1)
      << "its words have come back";
}

TEST_F(DoubleTaps, KeepThePlayerOnTheRide) {
  constexpr int kScooter = 23001;
  server.Do([&] { Server::Bag::Give(server, usersn, kScooter, 1); });
  Until("the ride", [] { return BagDataManager::Instance().CheckHasItem(kScooter); });
  Open("MountWindow");
  TapTwiceOn(*this, "MountWindow/Board/Rides/View/Grid/Item1");
  // A second tap that counted would take her off the ride again.
  EXPECT_EQ(RoleManager::Instance().Self()->MountID(), kScooter);
}

TEST_F(DoubleTaps, LeaveThePlayerMenuOpen) {
  Open("ChatWindow", {ChatChannel::Channel});
  TapTwiceOn(*this,
             "ChatWindow/Container/Bottom/ChatArea/ChatBorad/Scroll View/Container/ChatElementLeft(Clone)/"
             "WidgetPoint/Head");
  EXPECT_TRUE(Sees("PopupMenuWindow"));
}

TEST_F(DoubleTaps, ToggleSlotsAndThePlayerListOnce) {
  const std::string room = "DanceWaitingWindow/";
  OpenARoom(*this);
  TapTwiceOn(*this, room + "FreePads/Pad3");
  // Tapping the slot again would reopen it, so "Closed" proves a single toggle.
  EXPECT_EQ(Text(room + "FreePads/Pad3"), "Closed");
  TapTwiceOn(*this, room + "Container/TopRight/ButtonPlayers");
  EXPECT_TRUE(Sees(room + "Container/TopRight/PlayersContainer"));
}

TEST_F(DoubleTaps, RefuseOneApplicantAndUnblockOnePlayer) {
  CreateGuild();
  Guest ada(server, "Ada"), ben(server, "Ben"), eve(server, "Eve"), tom(server, "Tom");
  // Four guests give each list four rows. Two double taps remove two of them, so a wrongly hit
  // neighbour would still be there to be removed.
  for (auto* guest : {&ada, &ben, &eve, &tom}) {
    guest->Send<CS_PacketGuildAppReq>([&](auto& request) { request.guildid = guild; });
    Client::Send<CS_PacketBlackListAddReq>([&](auto& request) { request.usersn = guest->usersn; });
  }
  Open("GuildWindow");
  Tap(kGuild + "MyGuildActive/Right/buttons/btn_examine_application");
  // At 0.2 seconds per message, request and answer take about 0.4. The quick second tap, after
  // 0.15, comes before the answer; the doubting one, after 0.7, comes when the next row has
  // already moved up under the finger.
  line.value().delay = kSlow;
  for (double between : {kQuick, kDoubting})
    EXPECT_EQ(
        CountRequestsOfTwoTapsOn<CS_PacketGuildAcpReq>(
            "GuildApplicationWindow/Mask/Board/application_list/Grid/app_0/Buttons/btn_refuse", between),
        1);
  // Of four applicants two remain, in rows 0 and 1. A third row would mean that a refusal had no
  // effect.
  EXPECT_FALSE(Sees("GuildApplicationWindow/Mask/Board/application_list/Grid/app_2"));

  Tap("GuildApplicationWindow/Mask/Board/Background/btn_close");
  Open("SocialSystemWindow");
  Tap("SocialSystemWindow/Tabs/Blocked");
  for (double between : {kQuick, kDoubting})
    EXPECT_EQ(CountRequestsOfTwoTapsOn<CS_PacketBlackListDelReq>(
                  "SocialSystemWindow/Page/List/View/board/element(Clone)/Row/Left/Act", between),
              1);
}

TEST_F(DoubleTaps, SelectAPlayerInInviteLists) {
  // The tapped part may be a label beside the toggle. Two toggles would cancel out and leave the
  // row unticked, so a true value means that one tap counted.
  auto isTickedByTwoTapsOn = [&](const std::string& row, const std::string& part, const std::string& toggle) {
    TapTwiceOn(*this, row + part);
    return WaitFor(row + toggle)->Need<Toggle>()->Value();
  };
  OpenARoom(*this);
  CreateGuild();
  Guest ada(server, "Ada");
  Open("RoomInviteWindow");
  Tap("RoomInviteWindow/TogglePlayers");
  EXPECT_TRUE(isTickedByTwoTapsOn("RoomInviteWindow/Board/Scroll View/Grid/player_000/", "LabelName",
                                  "ToggleChoose"));
  Tap("RoomInviteWindow/Cancel");
  Open("GuildInviteWindow");
  Tap("GuildInviteWindow/Mask/Board/TopButtons/Player_Tog");
  EXPECT_TRUE(isTickedByTwoTapsOn("GuildInviteWindow/Mask/Board/candidate_list/Grid/player_0/", "tog_select",
                                  "tog_select"));
  ExpectErrors("GUILD_INVITE");
  // After a refusal the invitation is still unsent, and the second tap must not try it again.
  server.Replace<CS_PacketGuildInviteReq>([](Server::Session&, const auto&) {
    throw Server::Refusal(ret_error_code::ERROR_GUILD_INVITE_FAILED);
  });
  EXPECT_EQ(
      CountRequestsOfTwoTapsOn<CS_PacketGuildInviteReq>("GuildInviteWindow/Mask/Board/Bottom/btn_ensure"), 1);
}

TEST_F(DoubleTaps, DeleteOneWish) {
  constexpr int kWishes = 6;
  int expected = kWishes;
  // Counts in the server's store, as a row missing from the screen does not prove that the wish is
  // deleted.
  auto left = [&] {
    std::ptrdiff_t count = 0;
    server.Do([&] {
      count = std::ranges::count(server.store.Get<Kept::WishPool>(1).wishes, usersn, &WishInfo::usersn);
    });
    return count;
  };
  server.Do([&] {
    auto& pool = server.store.Get<Kept::WishPool>(1);
    for (int i = 0; i < kWishes; ++i) {
      auto& wish = pool.wishes.emplace_back(std::make_shared<WishInfo>());
      // Raising lastID first gives each wish a number of its own, so that deleting one cannot
      // match another.
      wish->id = ++pool.lastID;
      wish->usersn = usersn;
      wish->lastsec = static_cast<int>(Time::Utc() / 1000);
      wish->shopbatch = std::make_shared<ShopBatch>();
    }
  });
  // Rows are searched anew each time because deleting changes them. Rows without a visible delete
  // button are skipped, and if none has one the search throws.
  auto first = [&](const std::string& list, const std::string& button) {
    for (auto* row : WaitFor(list)->Children())
      if (Sees(list + row->name + button)) return list + row->name + button;
    throw std::runtime_error("no wish to delete");
  };
  const std::string pool = "WishPoolWindow/Container/Mask/Wish/Box/",
                    page = "PersonalWindow/Mask/Page/Wishes/HasGift/";
  Open("WishPoolWindow");
  Tap(pool + "Toggles/MyWish");
  Tap(pool + "ButtonMgr");
  for (double between : {kQuick, kDoubting}) {
    TapTwiceOn(*this, first(pool + "WishPool/DragablePanel/Grid/", "/ButtonDel"), between);
    // The count falls from 6 to 5 and then 4. If the second tap hit the row that moves up, it
    // would already be 4 after the first pair.
    EXPECT_EQ(left(), --expected);
  }

  Open("PersonalWindow");
  Tap("PersonalWindow/Mask/Tabs/Tab10");
  Tap(page + "btn_gift_log");
  // Continues from 4 down to 2 in the other list, which leaves a wish for the last check.
  for (double between : {kQuick, kDoubting}) {
    TapTwiceOn(*this, first(page + "Scroll View/Grid/", "/BtnDel"), between);
    EXPECT_EQ(left(), --expected);
  }
  // The path is kept because `first` would throw once the delete buttons are hidden.
  const std::string last = first(page + "Scroll View/Grid/", "/BtnDel");
  Tap(last);
  Tap(page + "btn_gift_log");  // "Done" works at once, before the row is deleted
  Frames(2);
  EXPECT_FALSE(Sees(last));
}

TEST_F(DoubleTaps, ApplyToAGuildWithoutWithdrawing) {
  line.value().delay = kSlow;
  Open("GuildWindow");
  const std::string row = kGuild + "AllGuildActive/Right/guild_list/Grid/guild_1/Functions/";
  EXPECT_EQ(CountRequestsOfTwoTapsOn<CS_PacketGuildAppReq>(row + "btn_apply"), 1);
  // Once she has applied, the button to withdraw takes over. Seeing it shows that the second tap
  // did not take the application back.
  EXPECT_TRUE(Sees(row + "btn_unapply"));
}

TEST_F(DoubleTaps, ApplyToAGuildOnceFromAProfile) {
  constexpr int kMayJoin = 15;
  Guest ada(server, "Ada");
  server.Do([&] {
    Server::Guilds::Found(server, ada.usersn, "Roof Cats", "Meow");
    Server::Players::Base(server, usersn).level = kMayJoin;
  });
  // The level was changed in the server's store directly, so the client's own copy is set to
  // match.
  RoleManager::Instance().SelfData()->Level = kMayJoin;
  Lua(Format("SocialSystemMgr.Ins:GoLookPlayer({0})", ada.usersn));
  Tap("PersonalWindow/Mask/Tabs/Tab5");
  EXPECT_EQ(CountRequestsOfTwoTapsOn<CS_PacketGuildAppReq>(
                "PersonalWindow/Mask/Page/Guild/HasFamily/familyinfo/icon/ButtonAdd"),
            1);
}

TEST_F(DoubleTaps, DonateToTheGuildOnce) {
  CreateGuild();
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::GCASH, 50'000); });
  Open("GuildWindow");
  Tap(kGuild + "MyGuildActive/Right/buttons/btn_guild_contribution");
  const std::string give = "GuildContributionWindowNew/Mask/Board/Gift1/Give";
  for (double between : {kQuick, kDoubting})
    EXPECT_EQ(CountRequestsOfTwoTapsOn<CS_PacketGuildContributeReq>(give, between), 1);

  constexpr double kBetween = 0.4;  // seconds between two taps; slow frames lengthen it
  // Frames of a sixth of a second put the second tap between two frames: 0.4 seconds is 2.4
  // frames, so it is noticed at the third, after 0.5.
  SteadyFinger finger{*this, 1.0 / 6};
  const double begin = Time::Real() + finger.frame;
  for (double time : {begin, begin + kBetween}) finger.Tap(PointOf(WaitFor(give)), time);
  finger.WaitUntil(begin + 2 * kAnswered);
  // Counts from the start of the test: two gifts from the loop above and one from this pair.
  EXPECT_EQ(server.Received<CS_PacketGuildContributeReq>().size(), 3);
}

TEST_F(DoubleTaps, ProposeOneSeparationToThePartner) {
  Guest ada(server, "Ada");
  server.Do([&] { Server::Couples::Join(server, usersn, ada.usersn, "Next Dance"); });
  Open("SeparateWindow");
  EXPECT_EQ(CountRequestsOfTwoTapsOn<CS_PacketCoupleSeprateReq>("SeparateWindow/ButtonDiscuss"), 1);
}

TEST_F(DoubleTaps, PlaceOneRechargeOrder) {
  Open("RechargeWindow", {1});
  line.value().delay = kSlow;
  EXPECT_EQ(CountRequestsOfTwoTapsOn<CS_PacketCPOrderIDReq>(
                "RechargeWindow/Mask/Board/RechargePanel/item_list/Grid/item_2"),
            1);
  // The order opens the store; its Pay button still waiting shows that the second tap did not
  // press it.
  EXPECT_TRUE(Reaches("StandInStoreWindow/Board/Pay"));
}

TEST_F(DoubleTaps, DoNotAnswerTheQuestionTheyOpen) {
  Tap("CommunityWindow/BottomRight/More");
  TapTwiceOn(*this, "CommunityWindow/Drawer/Plate/Challenge");
  // The question must still be open, as the second tap could have answered it.
  EXPECT_TRUE(Reaches("MessageBoxWindow/Mask/Background/OK"));
}

TEST_F(DoubleTaps, DoNotAcceptAPriceThatJustChanged) {
  CreateGuild();
  Guest ada(server, "Ada");
  server.Do([&] {
    Server::Guilds::AddMember(server, guild, ada.usersn);
    auto& cats = *Server::Guilds::Find(server, guild);
    cats.points = 1000;
    cats.level = 4;
    // As deputy, Ada can enlarge the guild while the player still has the question with the old
    // price before her.
    Server::Guilds::Member(cats, ada.usersn)->duty = Server::Guilds::kDeputy;
    Server::Guilds::RefreshGuildPages(server, cats, 0);
  });
  Open("GuildWindow");
  Tap(kGuild + "MyGuildActive/Right/buttons/btn_setting");
  Tap("GuildSetWindow/Mask/Board/Modify/Information/btn_expand_guild");
  const std::string yes = "MessageBoxWindow/Mask/Background/OK";
  WaitFor(yes);
  const int price = GuildManager::Instance().EnlargePrice();
  ada.Send<CS_PacketGuildEnlargeReq>();
  Until("the new price", [&] { return GuildManager::Instance().EnlargePrice() > price; });
  // Confirming now would accept the old price, so no request may leave. The first tap brings the
  // question with the new price, and the second must not answer that.
  EXPECT_EQ(CountRequestsOfTwoTapsOn<CS_PacketGuildEnlargeReq>(yes), 0);
  EXPECT_TRUE(Reaches(yes)) << "she is asked once more";
  Tap("MessageBoxWindow/Mask/Background/Cancel");
  Tap("GuildSetWindow/Mask/Board/Left/Background/btn_close");  // else settings reopen with the guild window
}

TEST_F(DoubleTaps, DoNotAnswerAQuestionJustUncovered) {
  int answers = 0;
  const std::string yes = "/Mask/Background/OK", above = "MessageBoxCountDownWindow";
  UIManager::OpenWindow("MessageBoxWindow", {"Ten horns?", OnBoolChange([&](bool) { ++answers; })});
  WaitFor("MessageBoxWindow" + yes);
  Box::AskWithCountdown(2, Box::Text(std::string("Shall we start?")), OnBoolChange([](bool) {}));
  // The point is taken while the upper box is open. When its count ends, the OK of the question
  // below lies in the same place.
  const Vector2 place = PointOf(WaitFor(above + yes));
  Until("the end of the count", [&] { return !Sees(above); });
  TapBlindly(*this, place);
  EXPECT_EQ(answers, 0);
  // The question has stayed open and takes a deliberate answer.
  Tap("MessageBoxWindow" + yes);
  EXPECT_EQ(answers, 1);
}

TEST_F(DoubleTaps, DoNothingBelowAWindowThatJustClosedItself) {
  const std::string search = "ReconnectServerWindow/Board", more = "CommunityWindow/BottomRight/More";
  // The button's place is noted before the search for a connection covers it.
  const Vector2 place = PointOf(WaitFor(more));
  server.CutLines();
  WaitFor(search);
  Until("the new line", [&] { return !Sees(search); });
  // Falls just after the covering window has gone, as when a finger was already on its way.
  TapBlindly(*this, place);
  EXPECT_FALSE(Sees("CommunityWindow/Drawer"));
  Tap(more);
  EXPECT_TRUE(Sees("CommunityWindow/Drawer"));
}

TEST_F(DoubleTaps, DoNotAnswerAQuestionOpenedDuringTapping) {
  int answers = 0;
  const std::string yes = "MessageBoxWindow/Mask/Background/OK";
  auto ask = [&] {
    UIManager::OpenWindow("MessageBoxWindow",
                          {"Would you like to part?", OnBoolChange([&](bool) { ++answers; })});
  };
  ask();
  const Vector2 place = PointOf(WaitFor(yes));
  Tap(yes);
  ask();
  // Taps for about 1.5 seconds, ten times a second. A pause that merely ran for a short fixed time
  // after the question opened would let one of the later taps through.
  for (int tap = 0; tap < 15; ++tap) {
    Seconds(0.1);
    TapBlindly(*this, place);
  }
  // The one answer belongs to the first question; the second has survived the tapping.
  EXPECT_EQ(answers, 1);
  Tap(yes);
  EXPECT_EQ(answers, 2);
}
