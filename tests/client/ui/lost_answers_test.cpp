// Windows that were asking when the line dropped: afterwards each shows what it would have shown, and until
// it knows, none says that there is nothing.
#include "client/core/helper.hpp"
#include "engine/widgets/widgets.hpp"
#include "tests/client/playing.hpp"

using namespace Qm;

namespace {

struct Opening {
  std::string window, tab, none;  // the text for a player who has nothing there
};

struct LostAnswers : Playing {
  std::multiset<std::string> Reads(const Opening& opening) {
    std::multiset<std::string> texts;
    for (auto* label : UIManager::GetWindow(opening.window)->Root->AllInChildren<Label>())
      if (label->IsActive()) texts.insert(label->Text());
    return texts;
  }
  void Enter(const Opening& opening) {
    Open(opening.window);
    if (!opening.tab.empty()) Tap(opening.window + "/" + opening.tab);
    Seconds(1);
  }
  void Leave(const Opening& opening) {
    UIManager::CloseWindow(opening.window, true);
    UIManager::OpenWindow("CommunityWindow");
  }
  void Hush(bool on) {
    server.Do([&] {
      server.between = nullptr;
      if (on) server.between = [](auto&, auto&) {};
    });
  }
};

}  // namespace
TEST_F(LostAnswers, ComeOnTheNewLine) {
  const std::string tab = "Mask/Tabs/Tab";
  const Opening openings[] = {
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
      {"DanceHallWindow", "", "lobby_no_rooms"},
      {"Email", "", ""},
      {"LadderWindow", "", ""},
  };
  for (auto& opening : openings) {
    SCOPED_TRACE(opening.window + " " + opening.tab);
    Enter(opening);
    const auto whole = Reads(opening);
    Leave(opening);
    Hush(true);
    Enter(opening);
    if (!opening.none.empty()) EXPECT_FALSE(Reads(opening).contains(Helper::GetLanguage(opening.none)));
    server.CutLines();
    Hush(false);
    Until("what was asked for", [&] { return Reads(opening) == whole; });
    Leave(opening);
  }
}

TEST_F(LostAnswers, AreNotTakenForNoneOnAnotherTab) {
  struct Case {
    std::string window;
    std::vector<std::string> tabs;
    std::string none;
  };
  const std::string mail = "Container/Mask/EmailAera/", lobby = "Container/BL/BG/";
  const Case cases[] = {
      {"Email", {mail + "Box/Title/Toggle2"}, mail + "LabNoEmail"},
      {"SocialSystemWindow", {"Tabs/Nearby"}, "Page/Empty"},
      {"HallPlayersWindow", {lobby + "ToggleFriends", lobby + "ToggleOhers"}, lobby + "Empty"},
      {"BadgeMineWindow", {}, "Mask/Empty"},
  };
  Hush(true);
  for (auto& [window, tabs, none] : cases) {
    Open(window);
    for (auto& tab : tabs) Tap(window + "/" + tab);
    Seconds(0.5);
    EXPECT_FALSE(Sees(window + "/" + none)) << window;
    Leave({window, "", ""});
  }
}
