// Tests the friend manager's rules, the player menu's buttons and small windows that need no server.
#include "client/core/spans.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/rankings/rankings.hpp"
#include "client/social/page/board_windows.hpp"
#include "client/social/page/pickers.hpp"
#include "client/social/page/social_system_menu.hpp"
#include "tests/client/ui/stage.hpp"

namespace {

using namespace Qm;

struct Relations : Stage {
  // Sets the number alone. The other fields keep the defaults of FriendInfo, so a test fills in
  // whatever else it compares.
  static SocialSystemMgr::Entry MakeFriendEntry(int usersn) {
    auto entry = std::make_shared<FriendInfo>();
    entry->usersn = usersn;
    return entry;
  }
  void AddRecentContact(int usersn) {
    auto base = std::make_shared<PacketBaseInfo>();
    base->usersn = usersn;
    relations.AddRecentlyUser(base);
  }
  SocialSystemMgr& relations = SocialSystemMgr::Ins();
};

}  // namespace

TEST_F(Relations, RecentContactsAreLimitedToTwentyWithoutBlockedPlayers) {
  // Player 5 gets a position in the nearby list, so that the recent entry for 5 can be seen to
  // take its details from there.
  relations.nearByList = {MakeFriendEntry(5)};
  relations.nearByList[0]->xpos = 7;
  for (int usersn = 1; usersn <= 21; ++usersn) AddRecentContact(usersn);
  // Meeting 5 again moves that player to the front instead of adding a second entry. The limit
  // drops the oldest contact, 1, and blocking hides 21, which leaves 5, 20, 19 and so on down to
  // 2: nineteen entries.
  AddRecentContact(5);
  relations.blackList = {MakeFriendEntry(21)};
  const auto recent = relations.RecentlyList();
  ASSERT_EQ(recent.size(), 19u);
  EXPECT_EQ(recent.front()->xpos, 7);
  EXPECT_EQ(recent[1]->usersn, 20);
  EXPECT_EQ(recent.back()->usersn, 2);
}

TEST_F(Relations, ALocationIsSentOnlyInTheGameAndAfterAKilometre) {
  EXPECT_NEAR(SocialSystemMgr::CalcDistanceByPos({0, 0}, {0, 1}), 111198.9, 0.1);
  EXPECT_FLOAT_EQ(relations.Posx(), 120.51f);
  auto fixAt = [&](float latitude) {
    Device::location.latitude = latitude;
    Frames(113, 1);
  };
  Device::location.enabled = true;
  Game::Instance()->StartGetGPS();
  fixAt(50);
  EXPECT_EQ(relations.Posy(), 50);
  // NaN means that no position has been sent. The fix has reached Posy, but sending waits for
  // isentergame.
  EXPECT_TRUE(std::isnan(relations.sendPosY));
  relations.isentergame = true;
  // The distance counts from the position last sent: 0.008 degrees is about 890 m, so 50 stays,
  // while 0.01 degrees is about 1112 m, so 50.01 is sent.
  for (auto [latitude, told] : {std::pair(50.f, 50.f), {50.008f, 50.f}, {50.01f, 50.01f}}) {
    fixAt(latitude);
    EXPECT_EQ(relations.sendPosY, told);
  }
  // The location is shared by the whole program, so it is reset here for the tests that follow.
  Device::location = {};
}

TEST_F(Relations, TheMenuOffersWhatMaskAndRelationAllow) {
  constexpr int kStranger = 1, kFriend = 2, kBlocked = 3;
  relations.friendList = {MakeFriendEntry(kFriend)};
  relations.blackList = {MakeFriendEntry(kBlocked)};
  UIManager::OpenWindow("SocialSystemMenu");
  const auto menu = UIManager::GetWindow<SocialSystemMenu>();
  using Menu = SocialSystemMenu;
  // The mask selects a set of buttons and the relation then removes some of them. One window
  // serves the five cases in turn, so a button left over from the case before would also show up
  // as a difference.
  for (auto [mask, usersn, offered] : {
           std::tuple(Menu::personType, kStranger,
                      "addfriend privatechat followit blackit sendgifts kissit "),
           {Menu::personType, kBlocked, "unblackit "},
           {Menu::ladderrankType, kFriend, "golook delfriend sendgifts "},
           {Menu::samecity, kFriend, "golook sendgifts kissit "},
           {Menu::samecity, kBlocked, ""},
       }) {
    ClientMsgDispatcher::Instance().Dispatch(MH_SOCIAL, MA_UserMenu, {mask, usersn, "Ada", 0});
    std::string shown;
    for (auto& [slot, button] : menu->m_btn)
      if (button->Active()) shown += button->name + " ";
    EXPECT_EQ(shown, offered);
  }
}

TEST_F(Relations, ThePickedBirthdayIsAlwaysADate) {
  CalendarDate picked;
  MethodCallback2 take = [&](Value date) { picked = *date.To<std::shared_ptr<CalendarDate>>(); };
  UIManager::OpenWindow("SelectBrithdayWindow",
                        {take, std::make_shared<CalendarDate>(CalendarDate{2000, 2, 29})});
  Frames(15);
  const auto picker = UIManager::GetWindow<SelectBrithdayWindow>();
  // The label is read before the year changes, which shows that the window starts from the date
  // passed to it.
  EXPECT_EQ(picker->m_LabelDate->Text(), "00-02-29, Tuesday");
  // 2001 has no 29 February, so the day must drop to 28 when the year changes.
  picker->OnSelectYear("2001");
  picker->OnClickOK(picker->Root.get());
  EXPECT_EQ(std::tuple(picked.year, picked.month, picked.day), std::tuple(2001, 2, 28));
}

TEST_F(Relations, RemainingTimesRoundDownForItemsAndUpForWaits) {
  constexpr int kHour = 3600, kDay = 24 * kHour;
  // Zero still reads as one minute. At 3570 seconds, 59.5 minutes become "59 min" to keep, but 60
  // minutes and therefore "1 h" to wait. Items also show the hours beside a few days, but no
  // longer at 119 days.
  struct {
    int seconds;
    const char *toKeep, *toWait;
  } cases[] = {{0, "1 min", "1 min"},
               {59, "1 min", "1 min"},
               {90, "1 min", "2 min"},
               {kHour - 30, "59 min", "1 h"},
               {kHour, "1 h", "1 h"},
               {kHour + 1, "1 h", "2 h"},
               {kDay - 30, "23 h", "1 d"},
               {25 * kHour, "1 d 1 h", "2 d"},
               {7 * kDay, "7 d", "7 d"},
               {7 * kDay - 1, "6 d 23 h", "7 d"},
               {120 * kDay - 1, "119 d", "120 d"}};
  for (auto& [seconds, toKeep, toWait] : cases) {
    EXPECT_EQ(TimeLeft::ToKeep(seconds), toKeep) << seconds;
    EXPECT_EQ(TimeLeft::ToWait(seconds), toWait) << seconds;
  }
}

TEST_F(Relations, ProfileBoardsShowTheirTimeLeftAndRanksFindTheirReward) {
  for (auto [seconds, text] : {std::pair(90000u, "1 d 1 h"), {7260, "2 h 1 min"}, {59, "1 min"}})
    EXPECT_EQ(PersonalBoardItemInfo::GetTimeText(seconds), text);
  auto& ranks = RankingManager::Instance();
  // Each pair is the first and last rank of a band, and the band is known by its first rank. Rank
  // 3 lies in 2 to 3 and gives 2; rank 11 lies beyond the last band and gives 0.
  ranks.mRankKeys = {{1, 1}, {2, 3}, {4, 10}};
  for (auto [rank, band] : {std::pair(1, 1), {3, 2}, {4, 4}, {11, 0}})
    EXPECT_EQ(ranks.GetRankRewardId(rank), band);
}
