// Tests two months of half an hour a day: week nine must be as rewarding as week one.
#include "client/protocol/messages/guild_battles.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "server/core/days.hpp"
#include "server/guilds/battle/battles.hpp"
#include "server/rooms/ladder/standings.hpp"
#include "server/rooms/rounds.hpp"
#include "tests/server/rooms/hall.hpp"
#include "tests/start_date.hpp"

namespace {

using namespace Qm;
using namespace Server;

constexpr int kMostForAnEvening = 60000;  // most gold from weekly prizes after one evening

// One week of Ada's play as PlayForAWeek measures it. Both sets ignore repeats, so meeting the
// same rival or guild twice in a week counts once.
struct Week {
  int gained = 0;               // worth of the week's gains, in gold
  int farthest = 0;             // largest gap to a ladder rival, in points
  std::set<int> rivals, clubs;  // ladder rivals; rival guilds in battles
};

// Plays whole days for Ada against a server whose clock the test moves. StartDate is listed before
// Hall, so C++ constructs it first and the start date is set before Hall's constructor runs.
struct Months : StartDate, Hall {
  // 1 June 2026 is a Monday, so each run of seven days covers one calendar week.
  Months() : StartDate({.year = 2026, .month = 6, .day = 1, .hour = 19}) {
    server.Do([&] { guild = Guilds::Found(server, ada.usersn, "Roof Cats", ""); });
  }

  // Adds up gold and diamonds as one sum, so a reward in either currency counts. At a rate of 10,
  // a player with 100 gold and 5 diamonds has 150.
  int MoneyInGold(Guest& guest) {
    int gold = 0;
    server.Do([&] {
      auto& base = Players::Base(server, guest.usersn);
      gold = base.gcash + base.mcash * server.catalogue.Value("GOLD_FOR_A_DIAMOND");
    });
    return gold;
  }
  // Keeps the session pointer in `away` before leaving, because EnterGame has no other way to find
  // it.
  void LeaveGame(Guest& guest) {
    server.Do([&] { server.Leave(*(away[&guest] = server.FindPlayer(guest.usersn))); });
  }
  // Needs an earlier LeaveGame for the same guest: without it, `away` would hold a null pointer
  // here.
  void EnterGame(Guest& guest) {
    server.Do([&] { server.Enter(*away[&guest], 1), away[&guest]->channel = 1; });
  }
  void OpenLetters(Guest& guest) {
    // Copies the list out of the reply, which is a temporary and ends with this line.
    const auto letters = guest.Ask<CS_PacketNoteListRes, CS_PacketNoteListReq>()->notelist;
    for (auto& letter : letters)
      if (!letter->pid.empty())
        guest.Send<CS_PacketNoteFetchReq>([&](auto& request) { request.noteid = letter->id; });
  }
  // Dances a round, hitting two notes in three. Takes the player's hearts first: they would buy random gifts.
  void DanceAlone(Guest& guest) {
    server.Do([&] { Hearts::Take(server, guest.usersn, Hearts::Count(server, guest.usersn)); });
    Create(guest);
    Start(guest);
    std::size_t notes = 0;
    // The judgement list below needs one entry per note, so the count comes from the chart of the
    // room's round.
    server.Do([&] { notes = Rounds::Chart(*Rooms::Find(server, number)).notes.size(); });
    SendRequest<CS_PacketGameSyncReq>(guest);
    SendRequest<CS_PacketGameInGameReq>(guest, [&](auto& request) {
      request.echo = std::make_shared<PacketInGameEcho>();
      // Integer division rounds the hits down, and resize then fills the rest with misses: 100
      // notes give 66 PERFECT and 34 MISS.
      request.echo->panding.assign(notes * 2 / 3, PANJUNG::PERFECT);
      request.echo->panding.resize(notes, PANJUNG::MISS);
    });
    SendRequest<CS_PacketGameEndReq>(guest, [](auto& request) { request.score = 100; });
    Leave(guest);
  }
  // Finds Ada a ladder rival, and counts a win without dancing the song.
  void WinLadderFight(Week& week) {
    ada.Send<CS_PacketLadderPPReq>([](auto& request) { request.ready = true; });
    Seconds(4);
    const auto found = ada.Heard<CS_PacketLadderPPRes>();
    // Takes the largest usersn among the replies heard. At least one reply must have arrived by
    // now, since std::ranges::max has no result for an empty range.
    const int rival = std::ranges::max(found, {}, [](auto& each) { return each->usersn; })->usersn;
    Leave(ada);
    server.Do([&] {
      // Measures the gap before CountFight records the win, so it is the gap at which the two were
      // matched.
      const int between = std::abs(Ladder::Points(server, ada.usersn) - Ladder::Points(server, rival));
      week.farthest = std::max(week.farthest, between);
      week.rivals.insert(rival);
      Ladder::CountFight(server, ada.usersn, rival, Outcome::Won);
    });
    Seconds(2);
  }
  void SignUpForTheBattle(Week& week) {
    ada.Send<CS_PacketBattleSignReq>();
    server.Do([&] {
      auto& battle = Battles::LatestBattle(server);
      // A guild that is not in the latest battle, or has no rival there yet, adds nothing to the
      // week.
      if (auto* ours = Battles::Find(battle, guild); ours && ours->rival) week.clubs.insert(ours->rival);
    });
  }
  // Expects Ada to be away at the start and leaves her away at the end, so calls can follow one
  // another.
  Week PlayForAWeek() {
    Week week;
    for (int day = 0; day < 7; ++day) {
      EnterGame(ada);
      // Taken after she enters and compared before she leaves, so the week's gains are those from
      // her letters, dance, fights and sign-up.
      const int before = MoneyInGold(ada);
      ada.Send<CS_PacketSignGetReq>();
      OpenLetters(ada);
      DanceAlone(ada);
      for (int fights = 0; fights < 2; ++fights) WinLadderFight(week);
      SignUpForTheBattle(week);
      week.gained += MoneyInGold(ada) - before;
      LeaveGame(ada);
      // The day changes while she is away, and the next pass of the loop lets her in again.
      Time::Turn(kDay);
      Seconds(1);
    }
    return week;
  }

  int guild = 0;
  std::map<Guest*, Session*> away;
};

}  // namespace

// Pins the pace of the first evening from both sides: the first dance must not be enough for level
// 2, and the second must be.
TEST_F(Months, TwoDancesLeadToTheSecondLevel) {
  auto level = [&] {
    int level = 0;
    server.Do([&] { level = Players::Base(server, ada.usersn).level; });
    return level;
  };
  DanceAlone(ada);
  EXPECT_EQ(level(), 1);
  DanceAlone(ada);
  EXPECT_EQ(level(), 2);
}

// Ada plays every day. Ben danced on one evening only.
TEST_F(Months, LaterWeeksRewardAsMuchAsTheFirst) {
  DanceAlone(ben);
  // PlayForAWeek begins with EnterGame, so Ada has to leave first. Ben stays away for all nine
  // weeks, that is 63 days.
  for (Guest* guest : {&ada, &ben, &cleo}) LeaveGame(*guest);
  std::vector<Week> weeks;
  for (int week = 0; week < 9; ++week) weeks.push_back(PlayForAWeek());
  for (std::size_t week = 1; week < weeks.size(); ++week) {
    // Counts weeks from one in failure messages, so index 8 is reported as week 9.
    SCOPED_TRACE(week + 1);
    EXPECT_GE(weeks[week].gained, weeks[0].gained);
    // Ada has 14 ladder fights a week, two on each of seven days, and must meet at least four
    // different rivals in them.
    EXPECT_GE(weeks[week].rivals.size(), 4u);
    EXPECT_GE(weeks[week].clubs.size(), 2u);
  }
  EXPECT_LT(weeks[8].farthest, 500) << "the ladder has fallen behind her";
  EnterGame(ben);
  // Taken after Ben enters, so the difference below is what opening his letters adds.
  const int before = MoneyInGold(ben);
  OpenLetters(ben);
  EXPECT_LE(MoneyInGold(ben) - before, kMostForAnEvening);
}
