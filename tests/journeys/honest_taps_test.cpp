// Tests that a visible button reacts to the first or second tap, even on a slow phone.
#include <list>

#include "client/game/rhythm/dance_game.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/world/avatar/role.hpp"
#include "server/guilds/guilds.hpp"
#include "tests/client/rooms/in_room.hpp"
#include "tools/journey/steady_finger.hpp"

namespace {

const std::string kBox = "MessageBoxWindow/Mask/Background/";

// Measures how long a steady finger needs until a button reacts, at 60, 30, 12 and 6 frames a
// second. Each test brings about a moment in which taps are easily lost and hands `ExpectTapWorks`
// a condition that tells whether the tap was heard.
struct IntendedTaps : InRoom, testing::WithParamInterface<int> {  // parameter: frames a second
  SteadyFinger finger{*this, 1.0 / GetParam()};

  // The first tap is over after 0.32 seconds and the second after 0.67. A test passes `kFirstTap`
  // where a second attempt would already be too much.
  static constexpr double kFirstTap = 0.25 + 0.07, kSecondTap = kFirstTap + 0.35;

  void ExpectTapWorks(const std::string& what, const std::string& path, const std::function<bool()>& isHeard,
                      double latest = kSecondTap) {
    const double after = finger.TapUntilHeard(path, isHeard);
    std::printf("%3d frames  %-60s %.2f\n", GetParam(), what.c_str(), after);
    // Two frames and 0.02 seconds are added for the answer to show. With `kSecondTap` the limit is
    // about 0.72 seconds at 60 frames and 1.02 at 6.
    EXPECT_LT(after, latest + 2 * finger.frame + 0.02) << what;
  }
};

INSTANTIATE_TEST_SUITE_P(, IntendedTaps, testing::Values(60, 30, 12, 6));

}  // namespace

TEST_P(IntendedTaps, WorkInWindowsThatOpenedByThemselves) {
  bool isAnswered = false;
  // The window is opened without a tap, as news would open it, so the finger comes down on a
  // window that has only just appeared.
  Qm::UIManager::OpenWindow("MessageBoxWindow",
                            {"Would you like to part?", OnBoolChange([&](bool) { isAnswered = true; })});
  ExpectTapWorks("a question that comes with news", kBox + "Cancel", [&] { return isAnswered; });
  Seconds(1);
  Input::PostKey(Key::Escape);
  ExpectTapWorks("a question of the back key", "QuitAppWindow/Mask/Background/Cancel",
                 [this] { return !Reaches("QuitAppWindow/Mask/Background/Cancel"); });
}

TEST_P(IntendedTaps, WorkBelowAWindowThatWasClosed) {
  auto escape = [this] {
    Seconds(1.2);  // the quit question cannot be closed for a second
    Input::PostKey(Key::Escape);
  };
  auto expect = [&](const std::string& what) {
    escape();
    ExpectTapWorks(
        "below " + what, "CommunityWindow/BottomRight/BagWindow",
        [this] { return Sees("BagWindow/TopLeft/Back"); }, kFirstTap);
  };
  Open("MountWindow");
  expect("a window that slides out first");
  // This closes the bag that the tap before has opened. The next call brings up the quit question,
  // and the one inside `expect` takes it back, so the measured tap follows directly on its
  // closing.
  escape();
  escape();
  expect("a question that the back key takes back");
}

TEST_P(IntendedTaps, WorkAfterARound) {
  const std::string room = "DanceWaitingWindow/Container/TopRight/";
  Create({.password = "alone"});
  Seconds(1);
  // Pretends that a round is over, which gives the way back to the room without playing one.
  Lua("local room = Room.CurrentRoom() room.phase = 'results' room:BackToWaiting()");
  // The loading picture is awaited first and its end second; checking for its absence alone could
  // succeed before it has appeared.
  Until("the way", [this] { return Sees("/TopUI/Loading/Picture"); });
  Until("the room", [this] { return !Sees("/TopUI/Loading/Picture"); });
  ExpectTapWorks("the room after the results", room + "ButtonPlayers",
                 [&] { return Sees(room + "PlayersContainer"); });
}

TEST_P(IntendedTaps, WorkWhileScoresAndChatUpdate) {
  const std::string pads = "TaiguDanceWindow/Hud/Right/Live/Pads/";
  Create({.teams = 2, .password = "sesame"});
  // A list keeps its elements in place, so the reference to a guest stays valid while more are
  // added.
  std::list<Guest> couples;
  for (auto [name, gender] : {std::pair("Ada", Qm::GENDER::GENDER_FEMALE),
                              {"Ben", Qm::GENDER::GENDER_MALE},
                              {"Eve", Qm::GENDER::GENDER_FEMALE},
                              {"Tom", Qm::GENDER::GENDER_MALE}}) {
    Guest& guest = couples.emplace_back(server, name);
    server.Do([&] { Server::Players::Base(server, guest.usersn).gender = gender; });
    Join(guest, "sesame");
    // The player turns to watching once Ada is in the room. It is then Ada, the front of the list,
    // who sends the request to start.
    if (couples.size() == 1) Tap("DanceWaitingWindow/Container/BottomRight/Watch");
  }
  for (auto& guest : couples)
    guest.Send<Qm::CS_PacketRoomReadyReq>([](auto& request) { request.ready = true; });
  couples.front().Send<Qm::CS_PacketGameStartReq>();
  for (auto& guest : couples) guest.Send<Qm::CS_PacketGameSyncReq>();
  Until("the music", [] { return room().Game && room().Game->m_IsStart; });
  // `score` belongs to the lambda and grows from call to call: the four guests get 950, 1900, 2850
  // and 3800, and the next call starts at 4750. Each call thus changes all scores and adds a line
  // of chat.
  auto goOn = [&, score = 0]() mutable {
    for (auto& guest : couples) room().Game->GetScore(guest.usersn, score += 950, 1);
    couples.front().Send<Qm::CS_PacketChatRoomReq>([](auto& line) { line.content = "I bet 50 gold!"; });
    Frames(2, finger.frame);
  };
  for (bool hides : {true, false, true}) {
    Seconds(1);
    const Vector2 place = PointOf(WaitFor(pads + "HideScene"));
    // The scores and the chat change between touching and releasing. If the update rebuilt the
    // button or ended the touch, the switch would keep its old value.
    Touch(TouchPhase::Began, place);
    goOn();
    Touch(TouchPhase::Ended, place);
    EXPECT_EQ(WaitFor(pads + "HideScene")->Need<Toggle>()->Value(), hides);
  }
  Seconds(1);
  goOn();
  Input::PostKey(Key::Escape);
  Seconds(0.5);
  EXPECT_TRUE(Sees(kBox + "Cancel")) << "Escape asks whether to leave";
}

TEST_P(IntendedTaps, WorkOnALockedRoomAfterCancelling) {
  Guest ada(server, "Ada");
  const int number = ada.Ask<Qm::CS_PacketRoomCreateRes, Qm::CS_PacketRoomCreateReq>(
                            [](auto& request) { request.roomname = "Practice", request.passwd = "sesame"; })
                         ->roominfo->roomno;
  Open("DanceHallWindow");
  const std::string cell = Format("HallWindow/Page/Scroll View/Grid/room_9_{0:00}", number);
  Tap(cell);
  // The first visit ends with Cancel, and the same cell is tapped again as soon as the password
  // window has gone.
  Tap("PasswordWindow/ButtonCancel");
  Until("the hall", [this] { return !Sees("PasswordWindow"); });
  line.value().delay = 0;  // measures the tap without the server's delay
  ExpectTapWorks("a locked room, again", cell, [this] { return Sees("PasswordWindow"); });
}

TEST_P(IntendedTaps, WorkWhileTheMoneyChanges) {
  const std::string purse = "/TopUI/Riches/Riches/Gold/", props = "UsePropWindow/Mask";
  // Puts the finger down, lets the server pay 50 gold, and lifts the finger one frame after the
  // new amount is shown. The press must survive that change of the display.
  auto fillUnder = [&](Vector2 place, const std::string& amount) {
    Seconds(1);
    const std::string before = Text(amount);
    Touch(TouchPhase::Began, place);
    server.Do([&] { Server::Wallet::Give(server, usersn, Qm::MONEYTYPE::GCASH, 50); });
    Until("the gold", [&] { return Text(amount) != before; });
    Frames(1, finger.frame);
    Touch(TouchPhase::Ended, place);
  };
  for (bool isCross : {true, false}) {
    Open("UsePropWindow");
    // Takes the middle of the mask and moves it to the left edge at the same height: 640 across
    // becomes 12.8. A touch there misses the board and must close the box as the cross does.
    const Vector2 besideTheBoard = PointOf(WaitFor(props)) * Vector2(0.02f, 1);
    fillUnder(isCross ? PointOf(WaitFor(props + "/Board/Background/btn_close")) : besideTheBoard,
              props + "/Board/Gold/Label");
    Until("no box", [&] { return !Sees(props); });
  }
  fillUnder(PointOf(WaitFor(purse + "About")), purse + "Label");
  WaitFor("MessageBoxWindow");
}

TEST_P(IntendedTaps, WorkWhereTheLastButtonWas) {
  Tap("CommunityWindow/TopLeft/Face");
  // The new window's button lies where the face was tapped a moment ago, so the second tap at this
  // place must not be taken for a repetition of the first.
  ExpectTapWorks("Back, under her face", "PersonalWindow/Mask/TopLeft/Return",
                 [this] { return Reaches("CommunityWindow/TopLeft/Face"); });
}

TEST_P(IntendedTaps, WorkInTheBag) {
  auto wears = [] { return RoleManager::Instance().SelfData()->Avatar[0] != 0; };
  Tap("CommunityWindow/BottomRight/BagWindow");
  Tap("BagWindow/Right/Page/Things/View/Grid/Choice1");
  // Both the worn item and the button's new words are awaited, so that the measured tap meets
  // "Take off" and not the act before it.
  Until("the dress", [&] { return wears() && Text("BagWindow/Right/Act") == "Take off"; });
  Lua("isHeard = false function BagWindow:Act() isHeard = true end");  // measures the tap, not the answer
  ExpectTapWorks("Take off", "BagWindow/Right/Act", [] { return Lua("return isHeard").To<bool>(); });
}

TEST_P(IntendedTaps, WorkWhileAPageLoads) {
  const std::string guild = "GuildWindow/Mask/Bottom/MyGuildActive/Right/",
                    give = guild + "buttons/btn_guild_contribution",
                    level = guild + "Info/lab_my_Guild_Level";
  // Slows the server's answers, which leaves time to put the finger down before the guild's
  // details arrive.
  line.value().delay = 0.4;
  server.Do([&] {
    Server::Guilds::Found(server, usersn, "Roof Cats", "Meow");
    Server::Guilds::Tell(server, usersn, Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  Until("the guild", [] { return GuildManager::Instance().SelfGuildId != 0; });
  GuildManager::Instance().SelfGuildInfoDetail = nullptr;  // as if the guild's details were still loading
  Open("GuildWindow");
  const Vector2 place = PointOf(WaitFor(give));
  const auto picture = WaitFor(guild + "icon/btn_icon")->Get<Button>();
  // The picture stays disabled until the details are there, whereas the contribution button can be
  // pressed at once.
  EXPECT_FALSE(picture->IsEnabled()) << "its window shows the details";
  Touch(TouchPhase::Began, place);
  // The empty level proves that the touch began before the details came. They then fill the page
  // under the finger, and the release must still open the window.
  EXPECT_EQ(Text(level), "");
  Until("the guild's level", [&] { return Text(level) == "Lv.1"; });
  Frames(1, finger.frame);
  Touch(TouchPhase::Ended, place);
  WaitFor("GuildContributionWindowNew");
  EXPECT_TRUE(picture->IsEnabled());
}
