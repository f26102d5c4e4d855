// After a reconnect, windows whose requests were lost show the right content. Until then they show that they
// are waiting, not that there is nothing.
#include "client/core/helper.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "engine/widgets/widgets.hpp"
#include "server/player/mail.hpp"
#include "server/player/news.hpp"
#include "tests/client/playing.hpp"

using namespace Qm;

namespace {

// An empty `tab` means that the window is checked as it opens. An empty `none` turns off the check
// for the empty-list text.
struct WindowTab {
  std::string window, tab, none;  // `none`: text shown for an empty list
  bool isLive = false;            // inhabitants change the list at any time
};

// Compares what a window shows with and without the server's answers. The tests drop answers, cut
// the line, and use `hasNewLine` to learn when the client has reconnected.
struct LostAnswers : Playing {
  // A multiset also counts equal texts, so a list that lost one of two identical rows is noticed.
  // Texts ending in " ago" are left out because they change as time passes.
  std::multiset<std::string> ShownTexts(const WindowTab& opening) {
    std::multiset<std::string> texts;
    for (auto* label : UIManager::GetWindow(opening.window)->Root->AllInChildren<Label>())
      if (label->IsActive() && !label->Text().ends_with(" ago")) texts.insert(label->Text());
    return texts;
  }
  void Enter(const WindowTab& opening) {
    Open(opening.window);
    if (!opening.tab.empty()) Tap(opening.window + "/" + opening.tab);
  }
  // Returns the window's texts once they are stable, as each answer may cause another request.
  std::multiset<std::string> SettledTexts(const WindowTab& opening) {
    std::multiset<std::string> before, now;
    // The condition itself waits a second, so two equal readings lie a second apart. `now` starts
    // empty, so the first reading can match only if the window shows no text at all.
    Until("all that it asks for", [&] {
      before = std::exchange(now, ShownTexts(opening));
      Seconds(1);
      return now == before;
    });
    return now;
  }
  void Leave(const WindowTab& opening) {
    UIManager::CloseWindow(opening.window, true);
    UIManager::OpenWindow("CommunityWindow");
    // The delay is doubled to cover the way there and back.
    Seconds(0.5 + 2 * ConnectionDelay());  // lets late answers arrive before the next window opens
  }
  // Puts a hook that does nothing between server and client, so that answers go no further.
  // Clearing the hook lets them through again, but does not bring back those already dropped.
  void DropAnswers(bool on) {
    server.Do([&] {
      server.between = nullptr;
      if (on) server.between = [](auto&, auto&) {};
    });
  }
  // Stays true once a reconnect was reported, because of `|=`. Tests must clear it before they cut
  // the line, or an earlier reconnect would end their wait at once.
  bool hasNewLine = false;
  EventSubscription news{MH_Reconnect, MA_Refresh,
                         [this](Args news) { hasNewLine |= news.Get<bool>(1, false); }};
};

}  // namespace
// Visits each window twice: first with a working line to learn its full content, then with dropped
// answers. After the reconnect the second visit must end with the same content, without any
// further tap.
TEST_F(LostAnswers, ArriveAfterReconnecting) {
  const std::string tab = "Mask/Tabs/Tab";
  const WindowTab openings[] = {
      {"PersonalWindow", tab + "4", ""},
      {"PersonalWindow", tab + "5", ""},
      {"PersonalWindow", tab + "6", "page_no_gifts"},
      {"PersonalWindow", tab + "9", "page_no_gifts"},
      {"PersonalWindow", tab + "10", "wish_none"},
      {"PresentLogWindow", "", "present_none"},
      {"FriendShipWindow", "", ""},
      {"ListNaiveBoyWindow", "", ""},
      {"BadgeFactoryWindow", "", ""},
      {"BadgeMineWindow", "", ""},
      {"WaWaJiRankWindow", "", "claw_nobody"},
      {"WaWaExchangeWindow", "", ""},
      {"LoversTreeRank", "", "couple_nobody"},
      {"GuildInviteWindow", "", "guild_nobody_free"},
      {"DanceHallWindow", "", "lobby_no_rooms", true},
      {"Email", "", ""},
      {"LadderWindow", "", ""},
      {"GuildWindow", "", ""},
      {"LotteryWindow", "", ""},
      {"LuckyDrawWindow", "", ""},
      {"MuseumWindow", "", ""},
      {"PetWindow", "", ""},
  };
  const std::string waits = "One moment";
  for (auto& opening : openings) {
    SCOPED_TRACE(opening.window + " " + opening.tab);
    Enter(opening);
    const auto whole = SettledTexts(opening);
    EXPECT_FALSE(whole.contains(waits));
    Leave(opening);
    DropAnswers(true);
    Enter(opening);
    // Either outcome will do: a window that still has its data may show all of it, and one that
    // has none must say that it waits. It gets three seconds for this.
    Until(
        "a word about what is missing",
        [&] {
          const auto now = ShownTexts(opening);
          return now == whole || now.contains(waits);
        },
        3);
    Shot(opening.window);
    // Is false for windows without a `none` text, so the check below then asks nothing of them.
    auto saysNone = [&] {
      return !opening.none.empty() && ShownTexts(opening).contains(Helper::GetLanguage(opening.none));
    };
    EXPECT_FALSE(saysNone());
    hasNewLine = false;
    // The line is cut while answers are still dropped. Nothing asked on the old line can be
    // answered late, so the content must come from the new line.
    server.CutLines();
    DropAnswers(false);
    Until("what was asked for", [&] {
      // A live list may have changed in the meantime, so it must merely have stopped waiting and
      // not claim to be empty. Other windows must show exactly the earlier texts.
      const auto now = ShownTexts(opening);
      return hasNewLine && (opening.isLive ? !now.contains(waits) && !saysNone() : now == whole);
    });
    Leave(opening);
  }
}

TEST_F(LostAnswers, AreNotShownAsEmptyLists) {
  struct Case {
    std::string window;
    std::vector<std::string> tabs;
    std::string none;
  };
  const std::string mail = "Container/Mask/EmailAera/", lobby = "Container/BL/BG/";
  // Here `none` is the path of the node that says a list is empty, not a text key as in WindowTab.
  const Case cases[] = {
      {"Email", {mail + "Box/Title/Toggle2"}, mail + "LabNoEmail"},
      {"SocialSystemWindow", {"Tabs/Nearby"}, "Page/Empty"},
      {"HallPlayersWindow", {lobby + "ToggleFriends", lobby + "ToggleOhers"}, lobby + "Empty"},
      {"BadgeMineWindow", {}, "Mask/Empty"},
  };
  // Answers stay dropped for all the cases, so no window can learn that its list really is empty.
  DropAnswers(true);
  for (auto& [window, tabs, none] : cases) {
    Open(window);
    for (auto& tab : tabs) Tap(window + "/" + tab);
    Seconds(0.5);
    EXPECT_FALSE(Sees(window + "/" + none)) << window;
    // `Leave` reads just the window's name, so the other two fields can be empty.
    Leave({window, "", ""});
  }
}

TEST_F(LostAnswers, AreNotAwaitedAfterAServerError) {
  ExpectErrors("on purpose");
  // The handler throws instead of answering. The request was heard, so the window must not go on
  // showing its late notice three seconds afterwards.
  server.Replace<CS_PacketRankInfoReq>([](auto&, const auto&) { throw std::runtime_error("on purpose"); });
  Open("RankingWindow");
  Seconds(3);
  EXPECT_FALSE(Sees("RankingWindow/Late"));
}

// The client has not noticed yet that it is disconnected.
TEST_F(LostAnswers, ShowAWaitingMessageAfterATap) {
  const std::string late = "/TopUI/Late/Busy";
  // Taps while answers are dropped, expects the busy notice within four seconds, then cuts the
  // line and expects the notice to be gone once the client has reconnected.
  auto isSilentAfter = [&](const std::string& name, const std::function<void()>& tap) {
    SCOPED_TRACE(name);
    DropAnswers(true);
    tap();
    Until("a word", [&] { return Sees(late); }, 4);
    EXPECT_EQ(Text(late + "/Label"), "One moment");
    Shot("silent_" + name);
    hasNewLine = false;
    // Answers must flow again before the line is cut, since the reconnect itself is meant to
    // succeed.
    DropAnswers(false);
    server.CutLines();
    Until("the new line", [&] { return hasNewLine; });
    EXPECT_FALSE(Sees(late));
    Seconds(2 * ConnectionDelay());  // waits until the server answers new requests
  };
  Seconds(3);  // until inhabitants have opened their rooms
  Open("DanceHallWindow");
  Seconds(1);
  // Taps the first room by its position, because the inhabitants decide which rooms there are.
  isSilentAfter("room", [&] {
    Tap(PointOf(WaitFor("HallWindow/Page/Scroll View/Grid")->Get<Grid>()->ChildList().at(0)));
  });
  isSilentAfter("new_room", [&] {
    Tap("HallWindow/BottomRight/Create");
    Tap("CreateDanceRoomWindow/Ensure");
  });
  // The first tap on this button got no answer, so the dialog is still open. This second tap
  // creates the room that the last case needs to leave.
  Tap("CreateDanceRoomWindow/Ensure");
  WaitFor("DanceWaitingWindow");
  isSilentAfter("way_out", [&] { Tap("DanceWaitingWindow/Container/TopLeft/Return"); });
}

// The client has noticed the loss, but not reconnected yet.
TEST_F(LostAnswers, OpenTheReconnectWindowOnATapWhileOffline) {
  // Looks up the button's position before the cut, so that the tap can follow as soon as the
  // client knows that the line is gone and before it has a new one.
  auto isToldAfter = [&](const std::string& button) {
    SCOPED_TRACE(button);
    WaitFor(button);
    Seconds(1);
    const Vector2 point = PointOf(WaitFor(button));
    hasNewLine = false;
    server.CutLines();
    Until("a gone line", [] { return !Client::Instance().tcpClient->IsConnected(); });
    Tap(point);
    // Half a second is the limit, so the window must open because of the tap and not after a long
    // wait for an answer.
    Until("a word", [&] { return Sees("ReconnectServerWindow/Board"); }, 0.5);
    Until("the new line", [&] { return hasNewLine; });
  };
  Open("DanceHallWindow");
  isToldAfter("HallWindow/BottomLeft/Players");
  UIManager::CloseWindow("HallPlayersWindow");
  Tap("HallWindow/BottomRight/Create");
  isToldAfter("CreateDanceRoomWindow/Ensure");
  // The tap made while offline must not be sent later by itself. The player taps again below, and
  // a request kept back would then ask for a second room.
  EXPECT_TRUE(server.Received<CS_PacketRoomCreateReq>().empty());
  Tap("CreateDanceRoomWindow/Ensure");
  WaitFor("DanceWaitingWindow");
}

// After reconnecting, a letter that came meanwhile shows its dot, and a reward already taken shows none.
TEST_F(LostAnswers, DoNotLeaveOutdatedDotsAfterReconnecting) {
  using enum REDPOINT;
  const std::string letters = "CommunityWindow/BottomRight/Email/Dot",
                    rewards = "CommunityWindow/BottomRight/TaskWindow/Dot";
  // Sets a known start: no dot for letters and one for rewards. Both are reversed below while the
  // client cannot hear of it.
  server.Do([&] {
    Server::Dots::Clear(server, usersn, REDPOINT_NOTE);
    Server::Dots::Light(server, usersn, REDPOINT_QUEST);
  });
  Until("a reward", [&] { return Sees(rewards) && !Sees(letters); });
  // News of the two changes is lost here, so the client can learn of them only by asking again
  // after the reconnect.
  DropAnswers(true);
  server.Do([&] {
    Server::Mail::Send(server, usersn, {}, "For you");
    Server::Dots::Clear(server, usersn, REDPOINT_QUEST);
  });
  DropAnswers(false);
  server.CutLines();
  // Both dots must be right at the same moment, so lighting the new one without clearing the old
  // one is not enough.
  Until("a letter", [&] { return Sees(letters) && !Sees(rewards); });
}
