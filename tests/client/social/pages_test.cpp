// Tests pages, cards, lists and rankings by taps.
#include "client/config/data_manager.hpp"
#include "client/model/badges/badge_mgr.hpp"
#include "client/model/friends/boards.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/net/add_temp_msg_handle.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/social/page/social_system_menu.hpp"
#include "client/ui/overlay/dynamic_activity_mgr.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "client/world/scene/camera_control.hpp"
#include "engine/device/files.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "server/badges/badges_kept.hpp"
#include "server/claw/claw_kept.hpp"
#include "server/couples/couples.hpp"
#include "server/guilds/guilds.hpp"
#include "server/player/relations.hpp"
#include "server/rooms/ladder/ladder_kept.hpp"
#include "server/social/invitations.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/signing_in.hpp"
#include "tests/time_zone_override.hpp"

namespace {

using namespace Qm;

// Paths into the profile window. Text and Tap take them whole, so a renamed node in the layout
// breaks the tests here and not the build.
const std::string kDetails = "PersonalWindow/Mask/Page/Details/",
                  kBack = "PersonalWindow/Mask/TopLeft/Return";
constexpr int kRose = 25001;
const std::string kBoards = "PersonalBoardSelect/Mask/Container/Sprite/", kFriends = "SocialSystemWindow/";

// Adds to the signed-in player what these tests share: views of the server's data to compare with
// the client's, and ways to find a row in a scrolling list by its text or its place.
struct SocialPages : Playing {
  int NumberOf(const std::string& nick) {
    int found = 0;
    server.Do([&] { found = Server::Players::Find(server, nick); });
    return found;
  }
  // Returns a copy of the player's record as the server has it. Tests poll it in Until to learn
  // that a change has really arrived, which the client's own data cannot tell, as that may run
  // ahead of the server.
  PacketBaseInfo Kept() {
    PacketBaseInfo base;
    server.Do([&] { base = Server::Players::Base(server, usersn); });
    return base;
  }
  // Compares the whole text of any label in the list, not just names, so a level such as "1" can
  // be looked for too. The list itself must exist, as WaitFor waits for it.
  bool IsListed(const std::string& nick, const std::string& list = kFriends + "Page/List") {
    return std::ranges::any_of(WaitFor(list)->AllInChildren<Label>(), [&](Label* label) {
      const auto corners = label->WorldCorners();
      return label->Text() == nick && corners[1].y > corners[0].y;  // hidden rows have no size
    });
  }
  void AddFriendsAndFans() {
    // Each guest leaves at the end of its pass, but the follower entry stays. The inhabitants
    // below are linked both ways, so they show up as friends and as fans, while these twelve are
    // fans only.
    for (int i = 0; i < 12; ++i) {  // more followers than the first page shows
      Guest fan(server, Format("Fan{0}", i));
      server.Do([&] { Server::Relations::AddFollower(server, fan.usersn, usersn); });
    }
    server.Do([&] {
      for (Session* one : Server::Inhabitants::All(server)) {
        Server::Relations::AddFollower(server, usersn, one->usersn);
        Server::Relations::AddFollower(server, one->usersn, usersn);
      }
    });
  }
  // Picks the name label closest to height 325, about the middle of a screen 640 high. Other
  // labels count as infinitely far, so they lose to any name. The list must hold at least one
  // label, because the result of the search is dereferenced unchecked.
  Label* NameInTheMiddle(const std::string& list = kFriends + "Page/List") {
    const auto words = WaitFor(list)->AllInChildren<Label>();
    return *std::ranges::min_element(words, {}, [](Label* label) {
      return label->node->name == "Name" ? std::abs(PointOf(label->node).y - 325) : INFINITY;
    });
  }
  void TakePicture(const char* picture) {
    Seconds(0.7);
    Shot(picture);
  }
  SocialSystemMgr& relations = SocialSystemMgr::Ins();
};

}  // namespace

TEST_F(SocialPages, ThePlayerCanEditTheirOwnProfile) {
  Tap("CommunityWindow/TopLeft/Face");
  Type(kDetails + "OwnMotto", "Two left feet 👣");  // saved on leaving the tab, without the emoji
  Tap(kDetails + "Birthday/Change");
  TakePicture("birthday");
  Tap("SelectBrithdayWindow/Mask/Background/Button_OK");
  // Sets the city in the client's data alone, to a name the wheel does not offer, before the
  // window reads it.
  RoleManager::Instance().SelfData()->Address = "Otterburn";
  Tap(kDetails + "City/Change");
  EXPECT_EQ(Text("SelectCityWindow/Mask/Background/City/Scroll View/LabelPfb(Clone)"), "Otterburn")
      << "also a city that is no longer in the list";
  TakePicture("city");
  // Turns the city wheel away from its initial value. The pause lets it come to rest before OK
  // takes the city it stands on.
  Drag({480, 320}, {480, 420});
  Seconds(3);
  Tap("SelectCityWindow/Mask/Background/Button_OK");
  Tap(kDetails + "Charm");
  TakePicture("charm");
  Tap("CharmTipsWindow/Mask/Board/Background/btn_close");
  Seconds(0.5);
  TakePicture("own_page");
  Tap("PersonalWindow/Mask/Tabs/Tab6");
  WaitFor("PersonalWindow/Mask/Page/Gifts/NoGift");
  TakePicture("no_gifts");
  // Changing the tab above has sent the motto. The space before the emoji is gone as well, so the
  // two texts must match exactly.
  Until("the motto", [&] { return Kept().sign == "Two left feet"; });
  EXPECT_EQ(Kept().costellation, 12);
  EXPECT_NE(Kept().location, "");
  EXPECT_NE(Kept().location, "Lantern Quay");  // the wheel's initial value
  Tap(kBack);
  WaitFor("CommunityWindow");
  // The menu beside the profile is a window of its own and has to close together with it.
  EXPECT_FALSE(Sees("SocialSystemMenu"));
}

// The zone is 14 hours ahead of UTC; the POSIX notation turns the sign round. Noon on 1 January in
// London is 02:00 on 2 January there, so a conversion by local time would show the wrong day.
TEST_F(SocialPages, ABirthdayDoesNotDependOnTheTimeZone) {
  std::unique_ptr<TimeZoneOverride> abroad;
  server.Do(
      [&] { abroad = std::make_unique<TimeZoneOverride>("<+14>-14"); });  // no thread reads the time zone now
  Open("PersonalWindow");
  // The second pass starts from the day stored by the first. A shift that happens on each save
  // would show here even if the first one looked right.
  for (int times = 0; times < 2; ++times) {
    Tap(kDetails + "Birthday/Change");
    Tap("SelectBrithdayWindow/Mask/Background/Button_OK");
    Until("the day", [&] { return Text(kDetails + "Birthday/Value") == "1 Jan"; });
  }
  EXPECT_EQ(Kept().birthday, 946'728'000) << "noon in London, in 2000";
  // Restored while the server stands still, for the same reason as it was set that way.
  server.Do([&] { abroad.reset(); });
}

TEST_F(SocialPages, AMottoAndANameSurviveADisconnect) {
  const std::string name = "ModifyNameWindow/Mask/Board/";
  server.Do([&] { Server::Bag::Reward(server, usersn, 100030, 1); });
  // The card is given on the server, and the rename needs the client to know of it first.
  Until("a card", [] { return BagDataManager::Instance().CheckHasItem(100030); });
  Open("PersonalWindow");
  Tap(kDetails + "Rename");
  // Typing adds to what the field holds, so "Juno" becomes "Juno May".
  Type(name + "input_name", " May");
  LoseRequest<CS_PacketChangeNickReq>(*this, [&] { Tap(name + "Buttons/OK"); });
  // A lost rename is not repeated by itself, but the typed name is still in the field, so OK alone
  // sends it again. The motto below is different: it has to arrive without another tap.
  Tap(kDetails + "Rename");
  Tap(name + "Buttons/OK");
  Until("the name", [&] { return Kept().nick == "Juno May"; });

  Type(kDetails + "OwnMotto", "Two left feet");
  LoseRequest<CS_PacketModifyUserReq>(*this, [&] { Tap(kBack); });
  Until("the motto", [&] { return Kept().sign == "Two left feet"; }, 20);
}

TEST_F(SocialPages, TextTypedWithoutReturnSurvivesSigningOut) {
  Open("PersonalWindow");
  Type(kDetails + "OwnMotto", "Two left feet");
  // Neither Return nor a change of tab has sent the motto at this point, so signing out has to do
  // it.
  GameNetHandler::Instance().LeaveAccount();
  Until("the motto", [&] { return Kept().sign == "Two left feet"; });

  Tap("LoginWindow/Welcome/Continue");
  WaitFor("CommunityWindow/BottomRight/BagWindow");
  Open("PersonalWindow");
  Type(kDetails + "OwnMotto", ", two right ones");
  // With no connection the text cannot be sent on the way out. It has to be kept on the device
  // until the same player signs in again.
  SignOutWhileOffline(*this);
  Tap("LoginWindow/Welcome/Continue");
  Until("the whole motto", [&] { return Kept().sign == "Two left feet, two right ones"; }, 20);

  WaitFor("CommunityWindow/BottomRight/BagWindow");
  Open("PersonalWindow");
  server.Do([&] { server.between = [](auto&, auto&) {}; });  // drops all answers
  Type(kDetails + "OwnMotto", ", a hat");
  // This change reaches the server, but its answer is dropped, so the client has to treat it as
  // unconfirmed. The " on" added next is newer and never sent before signing out, and repeating
  // the older text must not win over it.
  Input::PostKey(Key::Return);
  Until("the hat", [&] { return Kept().sign.ends_with("hat"); });
  Tap(kDetails + "OwnMotto");
  Input::PostKey(Key::End);
  Input::Post({.kind = InputEvent::Kind::Text, .text = " on"});
  Frames(2);
  SignOutWhileOffline(*this);
  Tap("LoginWindow/Welcome/Continue");
  Until("the hat on", [&] { return Kept().sign.ends_with("hat on"); }, 20);
}

TEST_F(SocialPages, AMottoResentAfterSigningInIsShown) {
  using Change = CS_PacketModifyUserReq;
  Open("PersonalWindow");
  Type(kDetails + "OwnMotto", "Two left feet");
  // The empty handler lets the request arrive and be recorded but changes nothing and answers
  // nothing. The wait below makes sure that it was this handler that got it, before the real one
  // is restored.
  server.Replace<Change>([](Server::Session&, const Change&) {});
  Tap(kBack);
  Until("what is lost", [&] { return !server.Received<Change>().empty(); });
  server.Restore<Change>();
  GameNetHandler::Instance().ReturnLoginUI();
  WaitFor("LoginWindow/Welcome/Continue");
  Seconds(12);  // until all requests have timed out
  Tap("LoginWindow/Welcome/Continue");
  WaitFor("CommunityWindow/BottomRight/BagWindow");
  Until("the motto", [&] { return Kept().sign == "Two left feet"; });
  // The sign-in brings the old motto with the player's data, so the client has to show the new one
  // after sending it again. Checking the server alone would miss that.
  Until("the same here", [] { return RoleManager::Instance().SelfData()->Sign == "Two left feet"; });
}

TEST_F(SocialPages, ALostMottoIsResentAfterAnotherAccountSignedIn) {
  using Change = CS_PacketModifyUserReq;
  Guest ada(server, "Ada");
  auto signInAs = [&](int who) {
    SignInAs(*this, who);
    WaitFor("CommunityWindow/BottomRight/BagWindow");
  };
  auto write = [&](const char* motto) {
    Open("PersonalWindow");
    Type(kDetails + "OwnMotto", motto);
    Tap(kBack);
  };
  // Juno's motto is lost in this way, and the real handler returns before Ada signs in, so that
  // hers is answered normally.
  server.Replace<Change>([](Server::Session&, const Change&) {});
  write("Two left feet");
  Until("what is lost", [&] { return !server.Received<Change>().empty(); });
  server.Restore<Change>();
  signInAs(ada.usersn);
  write("Two right ones");
  Until("hers", [] { return RoleManager::Instance().SelfData()->Sign == "Two right ones"; });
  // The count includes Juno's lost request, so two means hers and Ada's. Juno's waiting motto must
  // not be sent under Ada's name, and it may go out once Juno is back.
  Until("her answer", [&] { return server.Received<Change>().size() == 2; });
  Seconds(0.5);
  signInAs(usersn);
  Until("the motto", [&] { return Kept().sign == "Two left feet"; }, 20);
}

TEST_F(SocialPages, AnswersAreMatchedToTheirMottoInOrder) {
  using Change = CS_PacketModifyUserReq;
  Open("PersonalWindow");
  auto write = [&](const char* words) {
    Type(kDetails + "OwnMotto", words);
    // Return sends the text so far, so two calls make two requests, the second with the longer
    // motto.
    Input::PostKey(Key::Return);
    Seconds(0.5);
  };
  // Sends an answer by hand, without a request being handled. An answer does not say which motto
  // it belongs to, so the client has to match it by order.
  auto answerOne = [&](ret_error_code result) {
    server.Do([&] {
      for (auto* player : server.Players())
        if (player->usersn == usersn)
          player->Send<CS_PacketModifyUserRes>([&](auto& answer) { answer.res = result; });
    });
    Seconds(0.5);
  };
  server.Replace<Change>([](Server::Session&, const Change&) {});
  write("Two");
  write(" left feet");
  answerOne(ret_error_code::ERROR_NONE);  // answers the first request; the second is lost
  server.Restore<Change>();
  // One answer has confirmed "Two", so "Two left feet" is still open and must be sent again over
  // the new line. If the answer were matched to the newest request, the server would never get the
  // whole motto.
  server.CutLines();
  Until("the whole motto", [&] { return Kept().sign == "Two left feet"; }, 20);

  server.Replace<Change>([](Server::Session&, const Change&) {});
  write(", a hat");
  write(" on");
  // Both changes are refused. After the second refusal the client must be back at the last
  // confirmed motto, not at "Two left feet, a hat", which was shown in between but never accepted.
  for (int i = 0; i < 2; ++i) answerOne(ret_error_code::ERROR_OPERATE_FAILED);
  EXPECT_EQ(RoleManager::Instance().SelfData()->Sign, "Two left feet") << "as the server has it";
}

TEST_F(SocialPages, AnUndrawableMottoStaysForCorrection) {
  Open("PersonalWindow");
  // The last character lies outside the basic Unicode plane and takes four bytes in UTF-8. A
  // single Backspace below has to remove it as a whole.
  Type(kDetails + "OwnMotto", "Two left feet!𠮷");
  Tap(kBack);
  WaitForTip(*this, "The game cannot show some of these characters.");
  // The refused text must still be in the field when the window opens again, so that the player
  // can mend it instead of typing it anew.
  Open("PersonalWindow");
  Tap(kDetails + "OwnMotto");
  for (Key key : {Key::End, Key::Backspace}) Input::PostKey(key);
  Tap(kBack);
  Until("the motto", [&] { return Kept().sign == "Two left feet!"; });
}

TEST_F(SocialPages, AProfileBoardCanBeBoughtWornAndTakenOff) {
  auto worn = [] { return RoleManager::Instance().SelfData()->PersonalBoardID; };
  Open("PersonalWindow");
  Tap("SocialSystemMenu/Boards");
  Tap(kBoards + "item_list/Grid/180001");
  Tap(kBoards + "BtnOk");
  TakePicture("board_buy");
  const int gold = Kept().gcash;
  // The place is stored because the first tap may already close the window, and a second tap by
  // path would then wait for a button that is gone.
  const Vector2 buy = PointOf(WaitFor("PersonalBoardBuy/Mask/Background/OK"));
  // The server sells the board, but the client does not hear of it. Repeating the request must
  // neither charge again nor leave the board unworn: 400 is the price of one purchase, and two
  // would cost 800.
  LoseAnswer<CS_PacketItemShopBuyReq>(*this, [&] {
    Tap(buy);
    Tap(buy);
  });
  Until("the board", [&] { return worn() == 180001 && !Sees("PersonalBoardSelect"); });
  Seconds(1);
  EXPECT_EQ(Kept().gcash, gold - 400) << "two taps pay once";
  Tap("SocialSystemMenu/Boards");
  WaitFor(kBoards + "item_list/Grid/180001/btnBuy");
  TakePicture("boards");
  Tap(kBoards + "item_list/Grid/180001/btnBuy");
  Tap("PersonalBoardBuy/Mask/Background/OK");
  WaitForTip(*this, "It is yours!");
  // Two purchases of seven days make fourteen. As a little of the first day has passed, thirteen
  // full days are left.
  Until("a second week",
        [&] { return Text(kBoards + "item_list/Grid/180001/Sprite/lab_name").starts_with("13"); });
  EXPECT_EQ(worn(), 180001);
  // 180000 is the entry for the plain look. Choosing it takes the board off, which the player's
  // data shows as 0.
  Tap(kBoards + "item_list/Grid/180000");
  Tap(kBoards + "BtnOk");
  Seconds(1);
  EXPECT_EQ(worn(), 0);

  Tap("SocialSystemMenu/Boards");
  // Returning to the sign-in from an open selection has to close that window and the profile below
  // it.
  GameNetHandler::Instance().ReturnLoginUI();
  Until("the sign-in", [&] { return !Sees("PersonalBoardSelect") && !Sees("PersonalWindow"); });
}

TEST_F(SocialPages, TheCardShowsTheBoardThatTheServerKeepsAfterALostAnswer) {
  constexpr int kBoard = 180001;
  server.Do([&] { Server::Bag::Give(server, usersn, kBoard, 7); });
  Open("PersonalWindow");
  auto wear = [&](int board) {
    Tap("SocialSystemMenu/Boards");
    Tap(Format("{0}item_list/Grid/{1}", kBoards, board));
    Tap(kBoards + "BtnOk");
  };
  // Looks at the board the card has on, not at the player's data, so the test sees what is drawn.
  auto isShown = [] { return UIManager::GetWindow<SocialSystemMenu>()->lastpersonalboard == kBoard; };
  LoseAnswer<CS_PacketItemEquipReq>(*this, [&] { wear(kBoard); });
  // One second more than the client waits for an answer, so the request has surely timed out and
  // the client has had to settle on a state.
  Seconds(AddTempMsgHandle::kSeconds + 1);
  EXPECT_TRUE(isShown()) << "the server has put it on";
  LoseRequest<CS_PacketItemEquipReq>(*this, [&] { wear(Boards::kPlain); });
  // The card changes at once, before any answer. When the request turns out to be lost, it has to
  // return to the board that the server still has on the player.
  EXPECT_FALSE(isShown());
  Seconds(AddTempMsgHandle::kSeconds + 1);
  EXPECT_TRUE(isShown()) << "the server has not taken it off";
}

TEST_F(SocialPages, TappingAPlayerOnTheSquareOpensTheirMenu) {
  auto& roles = RoleManager::Instance();
  Role* other = nullptr;
  // Other players appear some time after the square does, so the search is repeated until one is
  // there besides Juno.
  Until("a neighbour", [&] {
    for (Role* role : roles.RoleRoot()->AllInChildren<Role>())
      if (role != roles.Self()) other = role;
    return other != nullptr;
  });
  // Moves the neighbour on this client alone, next to Juno, where the camera sees them. The point
  // tapped below is 0.8 above the feet, so it hits the body and not the ground.
  other->SetPosition(roles.Self()->node->Position() + Vector3(0, 0, -1));
  const int number = other->Data()->ID;
  Tap(Vector2(
      CameraControl::Instance->MainCamera()->WorldToScreen(other->node->Position() + Vector3(0, 0.8f, 0))));
  TakePicture("person");
  UIManager::CloseWindow("PopupMenuWindow");
  const auto board = other->NameBoard();
  // The name board fades in, so the test waits until it is fully visible. It has its own camera,
  // and the main one would give a wrong point for the tap.
  Until("the name", [&] { return board->panel->GetAlpha() == 1; });
  Tap(Vector2(board->BoardCamera()->WorldToScreen(board->nameLabel->node->Position())));
  Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_00");
  Tap("SocialSystemMenu/Actions/addfriend");
  WaitFor("SocialSystemMenu/Actions/delfriend");
  EXPECT_TRUE(relations.IsFriend(number));
  TakePicture("page_of_another");

  const std::string first = Text(kDetails + "Name");
  // Opens Juno's own profile on top of the neighbour's. Return must lead back to the one below and
  // not close both.
  relations.GoLookPlayer(usersn);
  EXPECT_EQ(Text(kDetails + "Name"), "Juno");
  TakePicture("second_card");
  Tap("SocialSystemMenu/Return");
  EXPECT_EQ(Text(kDetails + "Name"), first);
}

TEST_F(SocialPages, BlockingAFriendUpdatesAllFollowerCounts) {
  Guest ada(server, "Ada");
  ada.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = usersn; });
  relations.GoLookPlayer(ada.usersn);
  // Checks fans and follows together. They are equal here because the two players follow each
  // other, and after the block neither link is left: both numbers go from 1 to 0.
  auto counts = [&](const char* each) {
    Until("fans and follows: " + std::string(each),
          [&] { return Text(kDetails + "Fans") == each && Text(kDetails + "Follows") == each; });
  };
  Tap("SocialSystemMenu/Actions/addfriend");
  counts("1");
  Tap("SocialSystemMenu/Actions/blackit");
  TakePicture("question_before_a_block");
  Tap("MessageBoxWindow/Mask/Background/OK");
  counts("0");
  Tap("SocialSystemMenu/Actions/unblackit");
  // The page still shows Ada. Juno's own counts must have fallen too, and lifting the block must
  // not bring the old links back.
  relations.GoLookPlayer(usersn);
  counts("0");
}

TEST_F(SocialPages, ProfileButtonsAreCorrectAfterReconnecting) {
  Guest ada(server, "Ada");
  const std::string actions = "SocialSystemMenu/Actions/";
  relations.GoLookPlayer(ada.usersn);
  WaitFor(actions + "addfriend");
  // The server has made the link, but the client misses the answer. The button has to follow the
  // server's state after the reconnection, not fall back to what it was before the tap. The block
  // below repeats this for the other button.
  LoseAnswer<CS_PacketFriendAddReq>(*this, [&] { Tap(actions + "addfriend"); });
  WaitFor(actions + "delfriend");
  LoseAnswer<CS_PacketBlackListAddReq>(*this, [&] {
    Tap(actions + "blackit");
    Tap("MessageBoxWindow/Mask/Background/OK");
  });
  WaitFor(actions + "unblackit");
}

TEST_F(SocialPages, AProfileWithInvalidDataOpens) {
  // Replaces the real answer for whatever player is asked for, with values at the ends of their
  // ranges and text full of markup. The page has to open all the same.
  server.Replace<CS_PacketUserinfoDetailReq>([](Session& player, auto& request) {
    player.Send<CS_PacketUserinfoDetailRes>([&](auto& answer) {
      auto& base = *(answer.baseinfo = std::make_shared<PacketBaseInfo>());
      base.usersn = request.targetsn;
      base.nick = base.location = base.sign = "{5}[ff0000]%s{";
      base.headurl = "file:///etc/passwd";
      base.headmd5 = "../../escape";
      base.birthday = INT32_MIN;
      base.level = base.costellation = base.charmlevel = base.icon = -7;
      base.popularlevel = base.popularexp = INT32_MAX;
      answer.itemcode = {25001, 25002, 25003, 25004, 25005};
      // Five gifts come with four counts. A page that reads the lists side by side must stop at
      // the shorter one or handle the gap.
      answer.itemcnt = {3, 1, 12, 140};
    });
  });
  relations.GoLookPlayer(4711);
  EXPECT_EQ(Text(kDetails + "Name"), "{5}[ff0000]%s{");
  TakePicture("hostile");
  Tap("PersonalWindow/Mask/Tabs/Tab6");
  TakePicture("gifts");
  Tap(kBack);
  Open("PersonalBriefWindow", {4711});
  Tap("PersonalBriefWindow/mask/ButtonAttention");  // player 4711 does not exist
  // The follow is shown at once and has to be taken back when the server refuses it: the button
  // returns and the number of fans is 0 again.
  Until("the follow undone", [&] {
    return Sees("PersonalBriefWindow/mask/ButtonAttention") &&
           Text("PersonalBriefWindow/mask/other/LabelFansNum") == "0";
  });
}

TEST_F(SocialPages, APresentRaisesTheReceiversPopularityAtOnce) {
  Guest ada(server, "Ada");
  relations.GoLookPlayer(ada.usersn);
  EXPECT_EQ(Text(kDetails + "Popularity/Value"), "0");
  Tap("SocialSystemMenu/Actions/sendgifts");
  Tap("PresentWindow/Mask/Board/item_list/item_0");
  Tap("PresentSendWindow/Mask/Board/Information/btn_send");
  // The profile stays open below the present windows, so the new value has to reach it without
  // being opened again.
  Until("the rose", [&] { return Text(kDetails + "Popularity/Value") == "1"; });
}

TEST_F(SocialPages, TheProfileCardFollowsPlayersAndClosesForUnknownOnes) {
  const int kofi = NumberOf("Kofimbo");
  Open("PersonalBriefWindow", {kofi});
  Until("the card", [&] { return Text("PersonalBriefWindow/mask/LabelName") == "Kofimbo"; });
  TakePicture("brief");
  Tap("PersonalBriefWindow/mask/ButtonAttention");
  Until("the follow", [&] { return relations.IsFriend(kofi); });
  Tap("PersonalBriefWindow/mask/ButtonClose");
  Seconds(0.5);
  Open("PersonalBriefWindow", {4711});
  // Nobody answers to this number, so the card has to close by itself. The limit of 11 seconds
  // leaves time for the request to fail first.
  Until("its end", [&] { return !Sees("PersonalBriefWindow"); }, 11);
}

TEST_F(SocialPages, FriendshipAndInvitationsBringRewards) {
  Guest ada(server, "Ada");
  // Enters Ada as invited by Juno, which gives the invitation window a reward to take and a
  // newcomer to list later.
  server.Do([&] { Server::Invitations::AddNewcomer(server, usersn, ada.usersn); });
  for (auto* nick : {"Mikuli", "Ravolo", "Solmi", "Kofimbo", "Linlu"}) relations.AddFriend(NumberOf(nick));
  Open("SocialSystemWindow");
  TakePicture("friends");
  Tap(kFriends + "Tabs/Nearby");
  TakePicture("nearby");
  Tap(kFriends + "Together");
  TakePicture("together");
  Tap("FriendShipWindow/mask/left/Grid/gift");
  Tap("FriendShipWindow/mask/Boards/Gift/Panel/Grid/1/Take");
  WaitFor("FriendShipWindow/mask/Boards/Gift/Panel/Grid/1/Taken");
  TakePicture("together_gifts");
  Tap("FriendShipWindow/mask/left/Grid/rank");
  TakePicture("together_ranking");
  Tap(Vector2(560, 344));  // taps the ranking's second row
  Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_00");
  Tap(kBack);
  Tap("FriendShipWindow/mask/ButtonClose");

  Tap(kFriends + "Invite");
  TakePicture("invitations");
  Tap("ListNaiveBoyWindow/mask/Board/Scroll View/Container/Item(Clone)/Reward/Take");
  Tap("ListNaiveBoyWindow/mask/ButtonDump");
  Tap("ListNaiveBoyWindow/mask/ButtonInvite");
  Tap("InviteNaiveBoyWindow/Copy");
  TakePicture("poster");
  Tap("InviteNaiveBoyWindow/Share");
  WaitFor("SelectSharePlatform/Board/Place");
  TakePicture("poster_shared");
  // The label names the place where the picture was saved, so the test can check that the file was
  // really written.
  EXPECT_TRUE(Files::Exists(Text("SelectSharePlatform/Board/Place")));
  Tap("SelectSharePlatform/Board/OK");
  Tap("InviteNaiveBoyWindow/Close");
  Tap("ListNaiveBoyWindow/mask/ButtonNaive");
  Until("the newcomer", [&] { return IsListed("Ada"); });
  // The dot stands for rewards that wait. The one for Ada has been taken, so it must be gone.
  EXPECT_FALSE(Sees(kFriends + "Invite/Dot"));
}

TEST_F(SocialPages, AnInvitedFriendsRewardAppearsAtOnce) {
  const std::string take = "ListNaiveBoyWindow/mask/Board/Scroll View/Container/Item(Clone)/Reward/Take",
                    dot = kFriends + "Invite/Dot";
  Open("SocialSystemWindow");
  Tap(kFriends + "Invite");
  WaitFor("ListNaiveBoyWindow/mask/Board/Scroll View/Container/Item(Clone)");
  // Finds the button afresh for each check, so it stays valid if the row is rebuilt when the news
  // arrives.
  auto waits = [&] { return WaitFor(take)->Get<Button>()->IsEnabled(); };
  EXPECT_FALSE(waits());
  Guest ada(server, "Ada");
  server.Do([&] { Server::Invitations::AddNewcomer(server, usersn, ada.usersn); });
  Until("the reward", waits);
  Tap("ListNaiveBoyWindow/mask/ButtonClose");
  Seconds(1);
  // The reward was seen but not taken, so closing the window must leave the dot on.
  EXPECT_TRUE(Sees(dot)) << "the reward still waits";
}

TEST_F(SocialPages, AnOpenProfileUpdatesWithItsPlayer) {
  const std::string page = "PersonalWindow/Mask/Page/", tabs = "PersonalWindow/Mask/Tabs/Tab";
  Guest ada(server, "Ada"), ben(server, "Ben");
  server.Do([&] {
    Server::Guilds::Found(server, ada.usersn, "Roof Cats", "Meow");
    Server::Bag::Reward(server, ben.usersn, kRose, 5);
  });
  relations.GoLookPlayer(ada.usersn);
  // Waits until the page has loaded. Otherwise the new motto could come with the first answer, and
  // the test would not show that an open page updates.
  WaitFor(kDetails + "Motto/Label");
  ada.Send<CS_PacketModifyUserReq>([](auto& request) { request.sign = "Two left feet"; });
  Until("her motto", [&] { return Text(kDetails + "Motto/Label") == "Two left feet"; });
  constexpr int kRide = 23002;
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kRide, 1); });
  ada.Send<CS_PacketItemEquipReq>([](auto& request) { request.itemcode = kRide, request.inuse = true; });
  // The second figure beside the profile wears what Ada wears, so the ride has to appear there and
  // not just in her data.
  Until("her ride", [] { return RoleManager::Instance().Extra()->MountID() == kRide; });
  Tap(tabs + "5");
  ada.Send<CS_PacketGuildSettingReq>([](auto& request) { request.notice = "Purr"; });
  Until("her guild's notice",
        [&] { return Text(page + "Guild/HasFamily/stranger/LabelFamilyPub") == "Purr"; });
  Tap(tabs + "6");
  WaitFor(page + "Gifts/NoGift");
  ben.Send<CS_PacketItemSendPresentReq>(
      [&](auto& request) { request.itemcode = kRose, request.itemcnt = 1, request.targetsn = ada.usersn; });
  WaitFor(page + "Gifts/HasGift");
}

TEST_F(SocialPages, ATapAppliesToNoGuildThatJustMovedThere) {
  constexpr int kMayJoin = 15;
  const std::string guild = "PersonalWindow/Mask/Page/Guild/HasFamily/familyinfo/",
                    apply = guild + "icon/ButtonAdd";
  Guest ada(server, "Ada");
  server.Do([&] { Server::Guilds::Found(server, ada.usersn, "Roof Cats", "Meow"); });
  // Raises the level in the client's data alone, so that the button to apply is offered. The
  // server is never meant to get an application in this test.
  RoleManager::Instance().SelfData()->Level = kMayJoin;
  relations.GoLookPlayer(ada.usersn);
  Tap("PersonalWindow/Mask/Tabs/Tab5");
  const Vector2 place = PointOf(WaitFor(apply));
  Seconds(1);
  // The finger goes down while the page shows Roof Cats and comes up when it shows Yard Dogs, at
  // the same point. A tap that began on one guild must not apply to another, so no request may
  // have been sent.
  Touch(TouchPhase::Began, place);
  server.Do([&] {
    Server::Guilds::Remove(server, ada.usersn);
    Server::Guilds::Found(server, ada.usersn, "Yard Dogs", "Woof");
  });
  Until("the other", [&] { return Text(guild + "name/LabelFamilyName") == "Yard Dogs"; }, 60);
  Touch(TouchPhase::Ended, place);
  Seconds(1);
  EXPECT_TRUE(server.Received<CS_PacketGuildAppReq>().empty());
}

TEST_F(SocialPages, EachProfileTabUpdatesWithoutNotifications) {
  const std::string page = "PersonalWindow/Mask/Page/", tabs = "PersonalWindow/Mask/Tabs/Tab",
                    couple = page + "CoupleTab/";
  Guest ada(server, "Ada"), ben(server, "Ben");
  // Opens a tab, waits for its empty state, changes the server's data and waits for the new state.
  // The wait before the change matters: without it the page might load the new data at once and
  // prove nothing about updating.
  auto happens = [&](const char* tab, const std::string& before, std::function<void()> deed,
                     const std::string& after) {
    Tap(tabs + tab);
    WaitFor(page + before);
    server.Do(std::move(deed));
    WaitFor(page + after);
  };
  relations.GoLookPlayer(ada.usersn);
  happens(
      "9", "Toys/NoGift",
      [&] {
        // Writes straight into the store, so nothing tells the client about it. The two lists
        // belong together by position: one code, one count.
        auto& toys = server.store.Get<Kept::CaughtToys>(ada.usersn);
        toys.codes = {kRose}, toys.counts = {1};
      },
      "Toys/HasGift");
  happens(
      "2", "Badges/OtherNoBadge",
      [&] {
        server.store.Get<Kept::Badges>(ada.usersn).owned = {BadgeMgr::Ins().BadgesAt(2).front()->badgeid};
      },
      "Badges/HasBadge");
  // Kept outside the call because growing and separating the couple below need the number that
  // joining returned.
  int pair = 0;
  happens(
      "4", "CoupleTab/OtherNoCouple",
      [&] { pair = Server::Couples::Join(server, ada.usersn, ben.usersn, "Rain"); }, "CoupleTab/CoupleData");
  WaitFor("CoupleBoardWindow");
  EXPECT_FALSE(Sees("SocialSystemMenu/Actions/kissit")) << "no letters to her any more";
  server.Do([&] { Server::Couples::Grow(server, pair, 100'000); });
  Until("that they are closer",
        [&] { return Text(couple + "CoupleData/coupleInfo/couplelevel/LabelCoupleLevel") != "Lv.1"; });
  server.Do([&] { Server::Couples::Separate(server, pair); });
  WaitFor(couple + "OtherNoCouple");
  WaitFor("RoleBoardWindow");  // shows the player alone again
  Tap(tabs + "10");
  WaitFor(page + "Wishes/OtherNoGift");
  EXPECT_EQ(Text(page + "Wishes/OtherNoGift"), "No wishes. The music is enough.") << "a guest throws none in";
  ada.Send<CS_PacketItemWishReq>([](auto& request) {
    request.shopbatch = std::make_shared<ShopBatch>();
    // The offer is numbered from the rose's code: 25001 * 10 + 1 is 250011.
    request.shopbatch->shopid = {250011}, request.shopbatch->buycnt = {1};
  });
  WaitFor(page + "Wishes/HasGift");
}

TEST_F(SocialPages, TheFriendListUpdatesNamesLevelsAndFans) {
  constexpr int kNameCard = 100030;
  Guest ada(server, "Ada");
  server.Do([&] {
    Server::Relations::AddFollower(server, usersn, ada.usersn);
    Server::Relations::AddFollower(server, ada.usersn, usersn);
    Server::Bag::Reward(server, ada.usersn, kNameCard, 1);
  });
  Open("SocialSystemWindow");
  Until("her", [&] { return IsListed("Ada"); });
  ada.Send<CS_PacketChangeNickReq>([](auto& request) { request.newnick = "Adela"; });
  Until("her new name", [&] { return IsListed("Adela"); });
  server.Do([&] { Server::Experience::Give(server, ada.usersn, 10'000); });
  // The list shows levels as bare numbers, so the label "1" disappears when Ada rises. This holds
  // as long as no other visible label reads "1".
  Until("her new level", [&] { return !IsListed("1"); });
  Tap(kFriends + "Tabs/Fans");
  Until("a fan", [&] { return IsListed("Adela"); });
  ada.Send<CS_PacketFriendDelReq>([&](auto& request) { request.usersn = usersn; });
  WaitFor(kFriends + "Page/Empty");
  // Ada stops following, which empties the fans. Juno still follows her, so that number stays at
  // 1.
  Until("the count", [&] { return Text(kFriends + "TopLeft/Note") == "Following 1, fans 0"; });
}

TEST_F(SocialPages, APlayerIsNearbyAgainAfterReconnecting) {
  Guest ada(server, "Ada");
  // Asks as Ada, since the list is about who is near her. A position of 0 does not count, so being
  // listed without a place is not enough.
  auto sees = [&] {
    auto near = ada.Ask<CS_PacketNearbyListRes, CS_PacketNearbyListReq>()->info;
    return std::ranges::any_of(near, [&](auto& each) { return each->usersn == usersn && each->xpos != 0; });
  };
  ada.Send<CS_PacketSetPosReq>([](auto& request) { request.pos_x = 16.4f, request.pos_y = 48.2f; });
  relations.SetPosx(16.4f);
  relations.SetPosy(48.2f);
  relations.SendSetPosReq();
  Until("her place", sees);
  server.CutLines();
  Until("the lost line", [&] { return !sees(); });
  // The test sends no position again after the cut. The client has to repeat the last one by
  // itself when it is back, or Juno would stay off the list.
  Until("her place again", sees, 30);
}

TEST_F(SocialPages, NearbyPlayersLoadPageByPage) {
  constexpr int kOnAPage = 50;
  // All stand at the same latitude, so the longitude alone decides the order by distance.
  auto stand = [](Guest& who, float longitude) {
    who.Send<CS_PacketSetPosReq>([&](auto& request) { request.pos_x = longitude, request.pos_y = 30.6f; });
  };
  Guest ada(server, "Żak O’Neil"), ben(server, "Ben");
  for (Guest* each : {&ada, &ben}) stand(*each, 80);
  for (int i = 1; i <= kOnAPage; ++i) {
    Guest one(server, Format("Near{0}", i));
    stand(one, 120.5f);
  }
  Open("SocialSystemWindow");
  Tap(kFriends + "Tabs/Nearby");
  Until("the first page", [&] { return IsListed("Mikuli"); });
  stand(ben, 120.51f);  // moves Ben, which pushes a player to the second page
  Until("who is farthest", [&] {
    Drag({480, 150}, {480, 500}, 0.2);
    return IsListed("Żak O’Neil");
  });
  // When Ben moves forward, the last player of the first page slides onto the second and arrives
  // twice. The script counts numbers that occur more than once in the window's list, and there
  // must be none.
  EXPECT_EQ(Lua(R"(local seen, twice = {}, 0
    for _, entry in ipairs(Qm.UIManager.GetWindow 'SocialSystemWindow'.luaObj.entries) do
      if seen[entry.usersn] then twice = twice + 1 end
      seen[entry.usersn] = true
    end
    return twice)")
                .To<int>(),
            0);
  Type(kFriends + "Wanted", "Mikuli");
  Tap(kFriends + "Find");
  Until("who was on the first page", [&] { return IsListed("Mikuli"); });
  WaitFor(kFriends + "Wanted")->Get<InputField>()->SetValue("");
  // The search has to treat upper and lower case alike, also for Ż, and the plain apostrophe like
  // the curved one. The last search differs by one letter and must find nobody, so the match may
  // not be looser than that.
  Type(kFriends + "Wanted", "żak o'neil");
  Tap(kFriends + "Find");
  Until("who has a capital letter", [&] { return IsListed("Żak O’Neil"); });
  WaitFor(kFriends + "Wanted")->Get<InputField>()->SetValue("");
  Type(kFriends + "Wanted", "żak o'nell");
  Tap(kFriends + "Find");
  Until("nobody, as that only looks like her", [&] { return Sees(kFriends + "Page/Empty"); });
}

TEST_F(SocialPages, NewsLeadToAProfileAndFansLoadPageByPage) {
  Guest ada(server, "Ada");
  ada.Send<CS_PacketItemSendPresentReq>(
      [&](auto& request) { request.targetsn = usersn, request.itemcode = kRose, request.itemcnt = 1; });
  DynamicActivityMgr::Instance().SendDynamicListReq();
  WaitFor("CommunityWindow/TopLeft/News/Dot");
  Seconds(1);
  Tap("CommunityWindow/TopLeft/News");
  Tap("DynamicActivityWindow/Board/News/View/board/element(Clone)/Row/Back");
  Tap(kBack);

  server.Do([&] {
    // Ada follows first and so comes last in a list with the newest on top. Reaching her takes the
    // later pages, which load as the list is dragged.
    Server::Relations::AddFollower(server, ada.usersn, usersn);
    for (Session* fan : Server::Inhabitants::All(server))
      Server::Relations::AddFollower(server, fan->usersn, usersn);
  });
  Open("SocialSystemWindow");
  Tap(kFriends + "Tabs/Fans");
  Until("the oldest fan", [&] {
    Drag({480, 150}, {480, 500}, 0.2);
    return IsListed("Ada");
  });
}

TEST_F(SocialPages, ReturningFromAProfileKeepsTheListsScrollPosition) {
  AddFriendsAndFans();
  Open("SocialSystemWindow");
  // Three drags stay near the top, while twelve go deep into the fans, past the first page. Coming
  // back there needs more than one page loaded again.
  for (auto [tab, drags] : {std::pair("Friends", 3), {"Fans", 3}, {"Fans", 12}}) {
    SCOPED_TRACE(tab);
    Tap(kFriends + "Tabs/" + tab);
    Seconds(1);
    const std::string first = Text(kFriends + "Page/List/View/board/element(Clone)/Row/Left/Name");
    for (int i = 0; i < drags; ++i) Drag({480, 150}, {480, 500}, 0.2);
    Seconds(1);
    // If the first row were still visible, a list that jumped to the top would pass unnoticed.
    ASSERT_FALSE(IsListed(first));
    TakePicture("deep_in_the_friends");
    const Label& one = *NameInTheMiddle();
    // The text is copied because the label belongs to the list, which may be rebuilt while the
    // profile is open.
    const std::string friendOfHers = one.Text();
    Tap(PointOf(one.node));
    Tap(kBack);
    WaitFor(kFriends + "Page");
    Seconds(1);
    TakePicture("back_in_the_friends");
    EXPECT_TRUE(IsListed(friendOfHers));
  }

  std::vector<std::string> late;  // page 2, which arrives as Juno scrolls up
  server.Do([&] {
    server.between = [&](Server::Session& player, const std::string& body) {
      const bool isFans = Frames::ReadIds(body).id2 == static_cast<int>(CS_PacketFanInfoRes::kMessage);
      // Pages are counted from 0, so this holds back the second and later ones and lets the first
      // through. Other messages pass unchanged, or the client would take the line for dead.
      if (isFans && Message::Read<CS_PacketFanInfoRes>(body)->pageNo) return late.push_back(body);
      player.SendBody(body);
    };
  });
  Tap(PointOf(NameInTheMiddle()->node));
  Tap(kBack);
  Until("the question for the second page", [&] {
    bool isAsked = false;
    // The hook fills the list on the server's side, so it is read there as well.
    server.Do([&] { isAsked = !late.empty(); });
    return isAsked;
  });
  for (int i = 0; i < 3; ++i) Drag({480, 500}, {480, 150}, 0.2);
  Seconds(1);
  const std::string chosen = NameInTheMiddle()->Text();
  server.Do([&] {
    // The hook goes first, so that later pages pass normally and nothing refers to the local list
    // any more. The held pages then fill in around the rows on the screen, which must not move out
    // of sight.
    server.between = nullptr;
    for (auto& body : late) server.FindPlayer(usersn)->SendBody(body);
  });
  Seconds(1);
  EXPECT_TRUE(IsListed(chosen));
}

TEST_F(SocialPages, AnOpenListKeepsItsScrollPositionUntilItIsLeft) {
  AddFriendsAndFans();
  const std::string first = kFriends + "Page/List/View/board/element(Clone)/Row/Left/Name";
  Guest fan(server, "Newfan");
  Open("SocialSystemWindow");
  Seconds(1);
  const std::string firstFriend = Text(first);
  Tap(kFriends + "Tabs/Fans");
  Seconds(1);
  const std::string firstFan = Text(first);
  for (int i = 0; i < 12; ++i) Drag({480, 150}, {480, 500}, 0.2);
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"the line drops", [&] { server.CutLines(); }},
      {"she has one fan more", [&] {
         // Waits for the answer, so the new fan is surely counted before the pause begins. The new
         // row belongs at the top and would push the others down if the list did not make up for
         // it.
         fan.Ask<CS_PacketFriendAddRes, CS_PacketFriendAddReq>(
             [&](auto& request) { request.usersn = usersn; });
       }}};
  for (auto& [what, happens] : cases) {
    Seconds(1);
    const std::string chosen = NameInTheMiddle()->Text();
    happens();
    Seconds(6);
    EXPECT_TRUE(IsListed(chosen)) << what;
  }

  Tap(PointOf(NameInTheMiddle()->node));
  WaitFor(kBack);
  // The player left from the fans, but another tab is asked for. The remembered place belongs to
  // the fans, so the friends have to start at the top.
  relations.SetPreOpenType(1);  // preselects the friends, as some windows do
  Open("SocialSystemWindow");
  Seconds(1);
  EXPECT_TRUE(IsListed(firstFriend)) << "another tab";
  Tap(kFriends + "Tabs/Fans");
  for (int i = 0; i < 3; ++i) Drag({480, 150}, {480, 500}, 0.2);
  // Leaving by the Back button ends the visit. The next one starts at the top even on the same
  // tab, unlike a return from a profile.
  Tap(kFriends + "TopLeft/Back");
  relations.SetPreOpenType(2);
  Open("SocialSystemWindow");
  Seconds(1);
  EXPECT_TRUE(IsListed(firstFan)) << "she had left";
}

TEST_F(SocialPages, SearchResultsRemainAfterReturningFromAProfile) {
  Open("SocialSystemWindow");
  Tap(kFriends + "Tabs/Nearby");
  Until("a neighbour", [&] { return IsListed("Mikuli"); });
  // Part of the name in lower case is enough to find Mikuli. The result and the word in the field
  // must both survive the visit to the profile.
  Type(kFriends + "Wanted", "mikul");
  Tap(kFriends + "Find");
  Tap(kFriends + "Page/List/View/board/element(Clone)/Row/Left");
  Tap(kBack);
  Until("who was found", [&] { return IsListed("Mikuli"); });
  EXPECT_EQ(WaitFor(kFriends + "Wanted")->Get<InputField>()->Value(), "mikul");
}

TEST_F(SocialPages, ReturningFromAProfileKeepsTheRankingsScrollPosition) {
  Open("LadderWindow");  // opening the ladder starts a season
  Seconds(1);
  // Moves the end of the season far into the past, so that the server closes it and the page for
  // the last season has something to show.
  server.Do([&] { server.store.Get<Kept::Ladder>().ends = 1; });
  Tap("LadderWindow/TopLeft/Back");
  const std::pair<std::string, std::string> rankings[] = {{"RankingWindow", "/Tabs/level"},
                                                          {"LadderWindow", "/Page/Season"},
                                                          {"LadderWindow", "/Page/LastSeason"}};
  for (auto& [window, tab] : rankings) {
    SCOPED_TRACE(tab);
    const std::string list = window + "/Page/List";
    Open(window);
    Tap(window + tab);
    Seconds(1);
    for (int i = 0; i < 4; ++i) Drag({480, 220}, {480, 480}, 0.2);
    Seconds(1);
    const std::string chosen = NameInTheMiddle(list)->Text();
    // The lost request makes the client reconnect while the ranking is open. The place has to
    // survive this and, further down, a visit to a profile.
    LoseRequest<CS_PacketFriendListReq>(*this, [&] { relations.SendFriendListReq(); });
    Seconds(0.5);
    Until("the same place", [&] { return IsListed(chosen, list); });
    Tap(PointOf(NameInTheMiddle(list)->node));
    Tap(kBack);
    Until("the same place again", [&] { return IsListed(chosen, list); });
    TakePicture("back_in_a_ranking");
    Tap(PointOf(NameInTheMiddle(list)->node));
    WaitFor(kBack);
    UIManager::OpenWindow("CommunityWindow");  // as if Juno had joined a room from the page and left it
    Lua("Qm.UIManager.OpenWindow '" + window + "'");
    Seconds(1);
    EXPECT_FALSE(IsListed(chosen, list)) << "she had left";
    // Leaves the window the normal way, so that the next ranking starts without a remembered
    // place.
    Tap(window + "/TopLeft/Back");
  }
}

TEST_F(SocialPages, TheLeaderOfARankingSitsOnAThrone) {
  Open("RankingWindow");
  WaitFor("RoleBoardWindow");
  TakePicture("ranking");
  EXPECT_NE(RoleManager::Instance().Extra()->Data()->BaozuoID(), 0);
  Screen::SetSize(1400, 640);
  Seconds(1);
  TakePicture("ranking_wide");
  // On a wider screen the figure's camera has to move along with the page: the centre of its
  // picture may be at most 3 pixels from that of the stage.
  const Rect seen = World::Find("RoleCamera")->Need("Camera")->Need<Camera>()->PixelRect();
  EXPECT_NEAR(seen.Center().x, PointOf(WaitFor("RankingWindow/Page/Stage")).x, 3);
  Screen::SetSize(960, 640);
  Seconds(1);
  // Changes the loaded configuration itself. With no reward for the first place, the list has to
  // skip it and begin with places 2 to 3.
  auto& winner = *DataManager::Instance()._rankInfoDatas->GetUnit(1);
  winner.pop_maleid = winner.pop_femaleid = 0;  // removes the configured rewards
  Tap("RankingWindow/Page/Rewards");
  EXPECT_EQ(Text("RankRewardsWindow/Board/Bands/View/Grid/Band(Clone)/Places"), "Places 2 to 3");
  TakePicture("ranking_rewards");
  Tap("RankRewardsWindow/Board/Close");
  Tap("RankingWindow/Tabs/friendship");
  WaitFor("RankingWindow/Page/Empty");
  TakePicture("ranking_empty");
  Tap("RankingWindow/Tabs/level");
  TakePicture("ranking_level");
  // The row with the player's own place leads to their own profile, and going back must bring the
  // figure on the stage back too.
  Tap("RankingWindow/Page/Own");
  EXPECT_EQ(Text(kDetails + "Name"), "Juno");
  Tap(kBack);
  WaitFor("RoleBoardWindow");
}

TEST_F(SocialPages, AListLoadsDespiteADisconnect) {
  Open("RankingWindow");
  // The tab is tapped once and its request is lost. The window has to ask again by itself, or it
  // would go on waiting for a list. The nearby players below go through the same.
  LoseRequest<CS_PacketRankInfoReq>(*this, [&] { Tap("RankingWindow/Tabs/friendship"); });
  WaitFor("RankingWindow/Page/Empty");
  Open("SocialSystemWindow");
  LoseRequest<CS_PacketNearbyListReq>(*this, [&] { Tap(kFriends + "Tabs/Nearby"); });
  Until("a neighbour", [&] { return IsListed("Mikuli"); });
}
