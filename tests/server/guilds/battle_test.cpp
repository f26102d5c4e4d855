/*
 * Checks the weekly guild battle at two levels: the functions that place a moment in the calendar
 * and rank runs, then a whole server driven by the requests of simulated players. BattleWeek
 * starts on a Monday at noon with Ada's guild signed up, and its helpers reduce a request to its
 * result code. Tests move the clock to reach a phase, act as players, and look at server state
 * inside server.Do. StoredBattle adds a database file, so that a second server can show what would
 * survive the first.
 */
#include "server/guilds/battle/battles.hpp"

#include <random>

#include "client/protocol/messages/guild_battles.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/shop.hpp"
#include "engine/base/log_watch.hpp"
#include "engine/base/stream.hpp"
#include "engine/data/lzma.hpp"
#include "engine/device/device.hpp"
#include "server/core/days.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/server/rooms/hall.hpp"
#include "tests/start_date.hpp"

namespace {

using namespace Qm;
using namespace Server;
using enum ret_error_code;
using GuildBattles::Step;

constexpr ret_error_code kFine{};
// In seconds, so it is multiplied by 1000 where the clock wants milliseconds.
constexpr int kWeek = 7 * kDay;

// Returns UTC milliseconds. The hours are elapsed time added after the conversion from local time:
// 30 means Tuesday 6:00. They are widened to 64 bits before multiplying, because the 684 hours
// used below make 2,462,400,000 ms, more than a 32-bit int holds.
std::int64_t Monday(int hours = 0) {  // a Monday in a week without a DST change, plus `hours`
  return Date{.year = 2026, .month = 6, .day = 1, .hour = 0}.LocalToUtc() +
         std::int64_t{hours} * kHour * 1000;
}

// Reads the store directly, so callers run it inside server.Do. A reward letter is recognised by
// its title alone.
std::ptrdiff_t CountRewardsOf(GameServer& server, int usersn) {
  const std::string title = server.catalogue.Text("server_battle");
  return std::ranges::count_if(server.store.Get<Kept::Mailbox>(usersn).letters,
                               [&](auto& letter) { return letter->head->titile == title; });
}

// Ada's guild signs up on a Monday; Ben belongs to it, Cleo to none.
struct BattleWeek : StartDate, Hall {
  // Bases are constructed in this order, so the date is set before Hall receives the database.
  explicit BattleWeek(const std::string& database = {})
      : StartDate({.year = 2026, .month = 6, .day = 1, .hour = 12}), Hall(database) {
    server.Do([&] {
      ours = Guilds::Found(server, ada.usersn, "Roof Cats", "");
      Guilds::AddMember(server, ours, ben.usersn);
    });
    // Ben asks first: if his refused request signed the guild up all the same, Ada's first one
    // would return ALREADY.
    EXPECT_EQ(SignUp(ben), ERROR_GUILD_BATTLE_SIGN_NODUTY);
    EXPECT_EQ(SignUp(ada), kFine);
    EXPECT_EQ(SignUp(ada), ERROR_GUILD_BATTLE_SIGN_ALREADY);
  }
  // The target counts from Monday, not from the present clock, so 85 after 83 advances two hours.
  // Time::Turn takes the difference in seconds, hence the division.
  void MoveClockTo(int hours) {  // moves the clock to `hours` after Monday 0:00, and runs due jobs
    Time::Turn(static_cast<double>(Monday(hours) - Time::Utc()) / 1000);
    for (int i = 0; i < 3; ++i) server.Do([] {});
  }
  ret_error_code SignUp(Guest& guest) {
    return guest.Ask<CS_PacketBattleSignRes, CS_PacketBattleSignReq>()->res;
  }
  ret_error_code ChooseDancers(Guest& guest, std::vector<int> dancers) {
    return guest
        .Ask<CS_PacketBattleModifyMemberRes, CS_PacketBattleModifyMemberReq>(
            [&](auto& request) { request.usersn = dancers; })
        ->res;
  }
  // Ask drops unread messages of the reply's type before it sends. A test that counts pushed song
  // infos must therefore call Heard before it calls this for the same guest.
  auto Songs(Guest& guest) { return guest.Ask<CS_PacketBattleSongInfoRes, CS_PacketBattleSongInfoReq>(); }
  auto Ranking() { return ada.Ask<CS_PacketBattleRankInfoRes, CS_PacketBattleRankInfoReq>()->guildinfo; }
  ret_error_code BuyAttempt(Guest& guest, int song) {
    return guest
        .Ask<CS_PacketBattleBuyTimesRes, CS_PacketBattleBuyTimesReq>(
            [&](auto& request) { request.id = song; })
        ->res;
  }
  // Creates a room for the song and starts the game in it. Ada looks the song up, so this also
  // works for a guest without a guild, but it empties her unread song infos. Songs are numbered
  // from 1; `at` throws if the list is shorter. After a refused start the guest may still be in
  // the new room.
  ret_error_code BeginAttempt(Guest& guest, int song) {
    const auto dance = Songs(ada)->songinfo.at(static_cast<std::size_t>(song - 1));
    auto created = guest.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([&](auto& request) {
      request.roomname = "Battle";
      request.roomkind = ROOMKIND::ROOMKIND_GUILDBATTLE;
      request.gamemode = dance->gamemode;
      request.musicid = dance->musicid;
      request.musicdiff = dance->diff;
    });
    if (created->res != kFine) return created->res;
    return guest
        .Ask<CS_PacketGameStartRes, CS_PacketGameStartReq>(
            [&](auto& request) { request.guildbattle_songid = song; })
        ->res;
  }
  // Sends one message that carries all the hits, not one message per hit.
  void Hit(Guest& guest, int times) {
    SendRequest<CS_PacketGameInGameReq>(guest, [&](auto& request) {
      request.echo = std::make_shared<PacketInGameEcho>();
      request.echo->panding.assign(static_cast<std::size_t>(times), PANJUNG::PERFECT);
    });
  }
  // Dances a whole guild battle round with `hits` perfect hits.
  ret_error_code Dance(Guest& guest, int song, int hits = 20) {
    // A refusal returns before Leave, so the caller has to leave a room that was already made.
    const auto begun = BeginAttempt(guest, song);
    if (begun != kFine) return begun;
    SendRequest<CS_PacketGameSyncReq>(guest);
    Hit(guest, hits);
    SendRequest<CS_PacketGameEndReq>(guest, [](auto& request) { request.score = 100; });
    Leave(guest);
    return kFine;
  }
  // Returns a recording as a client saves it, with the scores that the client claims.
  static std::string MakeRecording(int usersn, std::vector<std::pair<float, int>> scores) {
    DanceGameBaseRecord dance;
    for (auto [time, score] : scores) {
      auto& groups = dance.playerScores;
      // Neighbouring scores with equal times share a group. Just the last group is compared, so a
      // time that returns later opens a new one, and so does each NAN, which is unequal even to
      // itself.
      if (groups.empty() || groups.back()->time != time)
        groups.emplace_back(std::make_shared<DanceIntIntRecords>())->time = time;
      auto& entry = *groups.back()->scores.emplace_back(std::make_shared<DanceIntIntRecord>());
      entry.id = usersn;
      entry.value = score;
    }
    // The order is fixed: a number, four texts, then the encoded dance, all packed together.
    ByteWriter file;
    file.Add<std::int32_t>(3);
    for (int i = 0; i < 4; ++i) file.AddText("");
    file.AddText(dance.Encode());
    return Lzma::Pack(file.bytes);
  }
  // Sends the recording as given, so tests can also pass text that is no archive.
  ret_error_code Send(Guest& guest, int song, const std::string& recording) {
    return guest
        .Ask<CS_PacketBattleUploadFileRes, CS_PacketBattleUploadFileReq>([&](auto& request) {
          request.id = song;
          request.replay = Bytes(recording);
        })
        ->res;
  }
  // `guest` is the one who asks, `usersn` the player whose dance is wanted.
  auto FetchRecording(Guest& guest, int song, int usersn) {
    return guest.Ask<CS_PacketBattleReplayRes, CS_PacketBattleReplayReq>([&](auto& request) {
      request.id = song;
      request.playersn = usersn;
    });
  }
  std::ptrdiff_t CountRewards(Guest& guest) {
    std::ptrdiff_t count = 0;
    server.Do([&] { count = CountRewardsOf(server, guest.usersn); });
    return count;
  }
  int ours = 0;
};

TEST(GuildBattleCalendar, TellsTheStepOfEachMinute) {
  // Starts and closes are minutes after Monday 0:00, durations are relative to their start. The
  // first sign-up thus runs from 100 to 150, its battle from 200 to 300 and its review up to 400.
  std::map<std::string, int> values{
      {"FAMILY_REGISTRATION_START1", 100},    {"FAMILY_REGISTRATION_DURATION1", 50},
      {"FAMILY_MATCH_START1", 200},           {"FAMILY_MATCH_DURATION1", 100},
      {"FAMILY_MATCH_SCORE_CLOSE1", 400},     {"FAMILY_REGISTRATION_START2", 500},
      {"FAMILY_REGISTRATION_DURATION2", 100}, {"FAMILY_MATCH_START2", 550},
      {"FAMILY_MATCH_DURATION2", 100},        {"FAMILY_MATCH_SCORE_CLOSE2", 700}};
  const std::int64_t monday = Monday() / 1000;
  // A week in minutes, 10080: after the second battle closes, the next sign-up begins at 10180.
  constexpr int kNext = 7 * 24 * 60;
  // Each case holds a minute, the expected step, the minute it ends and the minute its battle
  // begins. A boundary belongs to the step that starts there: at 400 the plan already points to
  // the second battle.
  const std::tuple<double, Step, int, int> cases[] = {
      {0, Step::Prepare, 100, 200},
      {100, Step::Signup, 150, 200},
      {150, Step::Sleep, 200, 200},
      {200, Step::Battle, 300, 200},
      {300, Step::BattleReview, 400, 200},
      {400, Step::Prepare, 500, 550},
      {599, Step::Signup, 600, 550},
      {600, Step::Battle, 650, 550},  // the second sign-up lasts past the start of its battle
      {699.9, Step::BattleReview, 700, 550},
      {700, Step::Prepare, kNext + 100, kNext + 200},
      {kNext - 1, Step::Prepare, kNext + 100, kNext + 200}};
  for (auto [minute, step, ends, begins] : cases) {
    // Plans work in whole seconds, so minute 699.9 still falls just before the close at 700. A
    // setting name outside the map makes `at` throw.
    const auto plan =
        GuildBattles::PlanAt(monday + static_cast<std::int64_t>(minute * 60), WallClocks::Here(monday),
                             [&](auto& name) { return values.at(name); });
    EXPECT_EQ(plan.step, step) << minute;
    EXPECT_EQ(plan.stepEnds, monday + ends * 60) << minute;
    EXPECT_EQ(plan.begins, monday + begins * 60) << minute;
  }
}

TEST(GuildBattleRanking, KeepsTheBestRunOfEachPlayer) {
  GuildBattles::Runs runs;
  for (auto [usersn, song, score, sec, isComplete] : {std::tuple(1, 1, 80, 5, false),
                                                      {1, 1, 50, 9, true},
                                                      {2, 1, 50, 7, true},
                                                      {3, 1, 90, 1, false},
                                                      {2, 1, 40, 1, true},
                                                      {4, 2, 99, 1, true},
                                                      {5, 1, 60, 3, true},
                                                      {7, 1, 50, 7, true},
                                                      {6, 1, 50, 7, true}}) {
    auto& run = *runs.emplace_back(std::make_shared<GuildBattleUserSongInfo>());
    run.usersn = usersn;
    run.id = song;
    run.score = score;
    run.sec = sec;
    run.iscomplete = isComplete;
  }
  auto order = [&] {
    std::vector<int> players;
    for (auto& run : GuildBattles::BestRuns(runs, 1)) players.push_back(run->usersn);
    return players;
  };
  // Complete runs come first, then more points, then less time, then the lower user number. Player
  // 5 leads with 60; 2, 6 and 7 tie at 50 points in 7 seconds; player 1 follows with 50 in 9, as
  // the incomplete 80 does not count. Player 3 is last despite 90 points, and player 4 danced
  // another song.
  EXPECT_EQ(order(), (std::vector{5, 2, 6, 7, 1, 3}));
  // This run went in incomplete with 80 points. BestRuns writes the 0 into the shared entry
  // itself, not into a copy.
  EXPECT_EQ(runs[0]->score, 0);
  std::ranges::reverse(runs);
  EXPECT_EQ(order(), (std::vector{5, 2, 6, 7, 1, 3})) << "whoever asks has the same order";
}

TEST_F(BattleWeek, WithoutALoadingReportAnAttemptCountsFromItsFirstHit) {
  EXPECT_EQ(ChooseDancers(ada, {ben.usersn}), kFine);
  // Hour 30 lies in the battle phase. Other tests use 83 for the review and 85 for the time after
  // it.
  MoveClockTo(30);
  EXPECT_EQ(BeginAttempt(ben, 1), kFine);
  Seconds(26);  // the server stops waiting for loading players
  Hit(ben, 1);
  SendRequest<CS_PacketGameEndReq>(ben);  // Ben gives up the round
  Leave(ben);
  // The one hit has used up the attempt, though no CS_PacketGameSyncReq was ever sent.
  EXPECT_NE(BeginAttempt(ben, 1), kFine);
}

TEST_F(BattleWeek, ALineUpSentWithinTheGracePeriodCounts) {
  const auto begins = [&] {
    std::int64_t begins = 0;
    server.Do([&] { begins = Battles::Plan(server).begins; });
    return begins;
  }();
  // The plan is in seconds, the clock in milliseconds. Two seconds after the start a line-up is
  // still taken, twenty seconds after it is not.
  Time::SetUtc((begins + 2) * 1000);
  EXPECT_EQ(ChooseDancers(ada, {ben.usersn}), kFine);
  Time::SetUtc((begins + 20) * 1000);
  EXPECT_EQ(ChooseDancers(ada, {ada.usersn}), ERROR_GUILD_BATTLE_MODIFY_MEMBER_NOTIME);
}

TEST_F(BattleWeek, AChosenMemberDancesEachSongOnceAndIsRewardedOnce) {
  // The push came from Ada's sign-up in the constructor. Exactly one shows that the refused
  // sign-ups pushed nothing.
  EXPECT_EQ(ben.Heard<CS_PacketBattleSignInfoRes>().size(), 1u) << "he sees at once that they take part";
  EXPECT_EQ(Songs(ben)->res, ERROR_GUILD_BATTLE_SONGINFO_NOTOPEN);
  EXPECT_EQ(ChooseDancers(ben, {ben.usersn}), ERROR_GUILD_BATTLE_MODIFY_MEMBER_NODUTY);
  // Cleo is in no guild. Naming her does not spoil the request, but it gives her no right to dance
  // either, as her refused attempt below shows.
  EXPECT_EQ(ChooseDancers(ada, {ben.usersn, cleo.usersn}), kFine);
  MoveClockTo(30);
  EXPECT_EQ(ChooseDancers(ada, {ada.usersn}), ERROR_GUILD_BATTLE_MODIFY_MEMBER_NOTIME);
  const auto songs = Songs(ben);
  ASSERT_EQ(songs->songinfo.size(), 4u);
  ASSERT_NE(songs->guildid, 0);
  EXPECT_EQ(Songs(cleo)->guildid, 0);

  EXPECT_NE(BeginAttempt(ada, 1), kFine) << "she has not put herself into the line-up";
  EXPECT_NE(BeginAttempt(cleo, 1), kFine);
  // Both may stand in a room whose game was refused, see BeginAttempt.
  Leave(ada);
  Leave(cleo);
  EXPECT_EQ(BeginAttempt(ben, 1), kFine);
  SendRequest<CS_PacketGameEndReq>(ben);
  Leave(ben);
  EXPECT_EQ(Dance(ben, 1), kFine) << "a song that did not load has cost nothing";
  // Dance asked for Ada's songs before the round and thereby emptied her inbox of them, so this
  // one message comes from the round itself.
  EXPECT_EQ(ada.Heard<CS_PacketBattleSongInfoRes>().size(), 1u) << "she sees his points at once";
  EXPECT_NE(Dance(ben, 1), kFine) << "once each";
  EXPECT_EQ((ben.Ask<CS_PacketGuildQuitRes, CS_PacketGuildQuitReq>()->res), ERROR_GUILD_QUIT_BATTLE);

  server.Do([&] { Players::Base(server, ben.usersn).mcash = 30; });
  // An attempt costs 20 of the 30. The second request also succeeds but takes nothing while the
  // bought attempt is unused, which leaves 10.
  for (int i = 0; i < 2; ++i) EXPECT_EQ(BuyAttempt(ben, 1), kFine);
  server.Do([&] { EXPECT_EQ(Players::Base(server, ben.usersn).mcash, 10) << "he has one, and asks twice"; });
  EXPECT_EQ(Dance(ben, 1, 30), kFine);
  server.Do([&] { Players::Base(server, ben.usersn).mcash = 10; });  // removes diamonds won in the round
  EXPECT_EQ(BuyAttempt(ben, 1), ERROR_GUILD_BATTLE_BUY_TIMES_NOMONEY);
  for (int song : {2, 3}) EXPECT_EQ(Dance(ben, song), kFine);
  EXPECT_NE(Dance(ben, 4), kFine) << "three songs each";
  constexpr int kNameCard = 100030;
  server.Do([&] { Bag::Give(server, ben.usersn, kNameCard, 1); });
  ben.Send<CS_PacketChangeNickReq>([](auto& request) { request.newnick = "Marlo"; });
  // The new name has to appear in runs recorded before the change too.
  const auto after = Songs(ada);
  for (auto& run : after->usersonginfo) EXPECT_NE(run->nick, "Ben");

  MoveClockTo(83);  // the battle's review phase
  EXPECT_EQ(BeginAttempt(ben, 2), ERROR_CREATE_ROOM_NOT_BATTLETIME);
  // Rewards come when the review closes, not when the dancing ends.
  EXPECT_EQ(CountRewards(ben), 0);
  MoveClockTo(85);
  EXPECT_EQ(CountRewards(ben), 1);
  EXPECT_EQ(CountRewards(ada), 0);
  EXPECT_FALSE(Ranking().empty()) << "of the last one, until the next begins";
  EXPECT_EQ(SignUp(ada), kFine);
  // By the next Monday at 1:00 the week's second battle is over as well.
  MoveClockTo(24 * 7 + 1);
  EXPECT_EQ(CountRewards(ben), 1) << "he has not danced in the second one";
}

TEST_F(BattleWeek, AMemberExpelledDuringLoadingStillScoresForTheOldGuild) {
  MoveClockTo(30);
  ASSERT_EQ(BeginAttempt(ben, 1), kFine);
  // The expulsion falls between the start of the game and the loading report. The run must keep
  // the guild he had at the start.
  server.Do([&] { Guilds::Expel(server, ben.usersn); });
  SendRequest<CS_PacketGameSyncReq>(ben);
  Hit(ben, 20);
  SendRequest<CS_PacketGameEndReq>(ben);
  Leave(ben);
  server.Do([&] { EXPECT_EQ(Battles::Current(server).runs.back()->guildid, ours); });
}

TEST_F(BattleWeek, AGuildMeetsAllRivalsBeforeARematch) {
  std::map<int, int> rivals;  // sign-up time of a battle -> rival guild
  // Steps of six hours through four weeks meet each battle several times. Keyed by sign-up time,
  // the sightings of one battle fall into one entry, so two battles a week make eight. The result
  // of SignUp is ignored because it is refused outside the sign-up and when repeated.
  for (int hour = 12; hour < 4 * 7 * 24; hour += 6) {
    MoveClockTo(hour);
    SignUp(ada);
    server.Do([&] {
      auto& battle = Battles::Current(server);
      auto* mine = Battles::Find(battle, ours);
      if (!mine || !mine->rival) return;
      rivals[battle.signs] = mine->rival;
      EXPECT_EQ(Battles::Find(battle, mine->rival)->rival, ours) << "else each would see other points";
    });
  }
  ASSERT_EQ(rivals.size(), 8u);
  std::vector<int> met;
  for (auto [time, rival] : rivals) met.push_back(rival);
  // The map yields battles in order of time. Each window of four successive battles must hold four
  // different rivals; with eight battles, `i` runs from 0 to 4.
  for (std::size_t i = 0; i + 3 < met.size(); ++i)
    EXPECT_EQ(std::set(met.begin() + static_cast<std::ptrdiff_t>(i),
                       met.begin() + static_cast<std::ptrdiff_t>(i) + 4)
                  .size(),
              4u)
        << i;
}

TEST_F(BattleWeek, AClosedGuildGetsNoRival) {
  int other = 0;
  server.Do([&] { other = Guilds::Found(server, cleo.usersn, "One Night", ""); });
  EXPECT_EQ(SignUp(cleo), kFine);
  // Cleo is the only member, so her leaving closes a guild that has already signed up.
  EXPECT_EQ((cleo.Ask<CS_PacketGuildQuitRes, CS_PacketGuildQuitReq>()->res), kFine);
  MoveClockTo(30);
  server.Do([&] {
    auto& battle = Battles::Current(server);
    EXPECT_FALSE(Battles::Find(battle, other));
    for (auto& entry : battle.guilds) EXPECT_TRUE(entry->rival && entry->rival != other) << entry->guild;
  });
}

TEST_F(BattleWeek, RecentlyActiveMembersDanceBeforeAbsentOnes) {
  std::deque<Guest> visitors;
  // Makes room for the twenty visitors beside the members the guild already has.
  server.Do([&] { Guilds::Find(server, ours)->room = 50; });
  for (int i = 0; i < 20; ++i) {
    auto& visitor = visitors.emplace_back(server, Format("Visitor{0}", i));
    server.Do([&] {
      Guilds::AddMember(server, ours, visitor.usersn);
      server.Leave(*server.FindPlayer(visitor.usersn));
    });
  }
  // The visitors have now been offline for more than three days, and the second sign-up of the
  // week is open.
  MoveClockTo(90);
  server.Do([&] { Guilds::AddMember(server, ours, cleo.usersn); });
  EXPECT_EQ(SignUp(ada), kFine);
  // Nobody sent a line-up, so the server picked it. Cleo is in it although she joined after all
  // the visitors.
  server.Do([&] { EXPECT_TRUE(Battles::IsChosen(server, Battles::Current(server), cleo.usersn)); });
}

TEST_F(BattleWeek, InAnInhabitantsGuildANewcomerReplacesAnAbsentDancer) {
  int bells = 0;
  server.Do([&] { bells = Guilds::Of(server, Inhabitants::Named(server, "Kofimbo").usersn); });
  std::deque<Guest> visitors;
  for (int i = 0; i < 5; ++i) {
    auto& visitor = visitors.emplace_back(server, Format("Visitor{0}", i));
    server.Do([&] {
      Guilds::AddMember(server, bells, visitor.usersn);
      server.Leave(*server.FindPlayer(visitor.usersn));
    });
  }
  // The visitors left at noon on the first Monday, exactly four weeks before this.
  MoveClockTo(4 * 7 * 24 + 12);
  // Cleo joins in the same server.Do that checks her, so the answer describes the line-up right
  // after she joined.
  auto isChosen = [&] {
    bool is = false;
    server.Do([&] {
      Guilds::AddMember(server, bells, cleo.usersn);
      is = Battles::IsChosen(server, Battles::Current(server), cleo.usersn);
    });
    return is;
  };
  Time::Turn(60);
  EXPECT_TRUE(isChosen());
  server.Do([&] {
    EXPECT_TRUE(Battles::IsChosen(server, Battles::Current(server), visitors[0].usersn)) << "who is back";
  });
}

// With an odd number of guilds, three fight in a ring: our rival's own rival is another guild.
TEST_F(BattleWeek, AGuildThatBeatsItsOwnRivalGetsTheWinnersReward) {
  MoveClockTo(30);
  server.Do([&] {
    auto& battle = Battles::Current(server);
    auto& rival = *Battles::Find(battle, Battles::Find(battle, ours)->rival);
    // Cuts one direction only: our entry still names this rival, but the rival no longer names us.
    // The result must be judged from our own entry.
    rival.rival = 0;
    battle.runs.clear();
    const int other = Guilds::Find(server, rival.guild)->members[0]->usersn;
    // With the other runs cleared, 50 against 40 decides the battle. Both runs are marked complete
    // because an incomplete one is worth no points.
    for (auto [usersn, score] : {std::pair(ben.usersn, 50), {other, 40}}) {
      auto& run =
          *battle.runs.emplace_back(Battles::BeginRun(server, battle, Guilds::Of(server, usersn), usersn, 1));
      run.score = score;
      run.iscomplete = true;
    }
  });
  MoveClockTo(85);
  server.Do([&] {
    const auto& letters = server.store.Get<Kept::Mailbox>(ben.usersn).letters;
    const int reward = server.catalogue.Value("FAMILY_MATCH_SENIOR_GIFT");
    EXPECT_TRUE(
        std::ranges::any_of(letters, [&](auto& letter) { return letter->head->pid == std::vector{reward}; }));
  });
}

TEST_F(BattleWeek, OnlyRecordingsMatchingTheScoreAreShared) {
  MoveClockTo(30);
  ASSERT_EQ(Dance(ben, 1), kFine);
  int score = 0;
  const auto songs = Songs(ada);
  for (auto& run : songs->usersonginfo)
    if (run->usersn == ben.usersn) score = run->score;
  // The cases below are built around the score the server recorded, so they mean nothing if it is
  // zero.
  ASSERT_GT(score, 0);
  EXPECT_EQ(FetchRecording(ada, 1, ben.usersn)->res, ERROR_OPERATE_FAILED) << "it has not come yet";
  int lines = 0;
  WatchLog([&](LogLevel, std::string_view line) { lines += line.starts_with("The recording of"); });
  for (int i = 0; i < 40; ++i) EXPECT_NE(Send(ben, 1, "no archive"), kFine);
  // The watcher refers to the local `lines`, so it must be removed before the test ends.
  WatchLog(nullptr);
  EXPECT_LE(lines, 10) << "he fills the log";
  // Four MiB of one letter pack into a tiny upload.
  EXPECT_NE(Send(ben, 1, Lzma::Pack(std::string(1 << 22, 'x'))), kFine);
  EXPECT_NE(Send(ben, 1, MakeRecording(ben.usersn, {{1, score + 1}})), kFine);
  // The last score is right, but its time is not a number.
  EXPECT_NE(Send(ben, 1, MakeRecording(ben.usersn, {{9, 1}, {NAN, score}})), kFine);
  // Random values hardly compress, so this file stays large even when packed. The generator has
  // its default seed and yields the same noise on each run.
  std::vector<std::pair<float, int>> noise(20000);
  std::minstd_rand random;
  for (auto& [time, value] : noise) value = -static_cast<int>(random());
  EXPECT_NE(Send(ben, 1, MakeRecording(ben.usersn, noise)), kFine) << "no message could bring it to anybody";
  EXPECT_NE(Send(ben, 2, MakeRecording(ben.usersn, {})), kFine) << "he has not danced it";
  // The last score equals the recorded one; the 10 before it is a value on the way there.
  EXPECT_EQ(Send(ben, 1, MakeRecording(ben.usersn, {{1, 10}, {60, score}})), kFine);
  // Once a recording is accepted, a further upload gets a success even if it is no archive, and
  // the good one can still be fetched.
  EXPECT_EQ(Send(ben, 1, "again"), kFine);
  EXPECT_EQ(FetchRecording(ada, 1, ben.usersn)->res, kFine);
  EXPECT_EQ(FetchRecording(cleo, 1, ben.usersn)->res, ERROR_OPERATE_FAILED);
}

}  // namespace

struct StoredBattle : BattleWeek {
  StoredBattle() : BattleWeek(Device::persistentPath + "/tries.db") {}
  // Counts Ben's battle rounds that would remain if the server were killed now.
  std::ptrdiff_t CountStoredAttempts() {
    const std::string killed = Device::persistentPath + "/killed.db";
    // SQLite may hold the latest commits just in the write-ahead log, so the copy needs both
    // files. Old copies are removed first because copy_file fails if its target exists.
    for (auto* part : {"", "-wal"}) {
      std::filesystem::remove(killed + part);
      std::filesystem::copy_file(Device::persistentPath + "/tries.db" + part, killed + part);
    }
    std::ptrdiff_t tries = 0;
    GameServer next({.database = killed});
    next.Do([&] {
      tries = std::ranges::count(Battles::Current(next).runs, ben.usersn, &GuildBattleUserSongInfo::usersn);
    });
    return tries;
  }
};

TEST_F(StoredBattle, AnAttemptCutByAServerShutdownDoesNotCount) {
  MoveClockTo(30);
  EXPECT_EQ(BeginAttempt(ben, 1), kFine);
  SendRequest<CS_PacketGameSyncReq>(ben);
  Hit(ben, 5);
  // Hits use up an attempt in the running server, but an unfinished one must not be found after a
  // restart.
  EXPECT_EQ(CountStoredAttempts(), 0);
  server.Do([&] { server.Leave(*server.FindPlayer(ben.usersn)); });  // a clean shutdown does the same
  EXPECT_EQ(CountStoredAttempts(), 0);
  // After this long without Ben the round counts as danced, and now a restart finds it.
  Seconds(400);
  EXPECT_EQ(CountStoredAttempts(), 1) << "he has not come back";
}

// A server that was off for weeks still pays the battle's rewards, once.
TEST(GuildBattleAfterAPause, IsEndedAndPaidOnce) {
  Time::Turn(0);
  Time::SetUtc(Monday(30));
  const std::string file = Device::persistentPath + "/battles.db";
  int dancer = 0;
  // Each pass opens a new server on the same file. The first sees the battle running, the second
  // starts two weeks later and pays, and the third, at the same time, must not pay again.
  for (auto [weeks, rewards] : {std::pair(0, 0), {2, 1}, {2, 1}}) {
    Time::SetUtc(Monday(30) + std::int64_t{weeks} * kWeek * 1000);
    GameServer server({.database = file});
    for (int i = 0; i < 3; ++i) server.Do([] {});
    server.Do([&] {
      auto& battle = Battles::Current(server);
      // Kept from the first pass, because the later servers have a different current battle.
      if (!dancer) dancer = battle.runs.at(0)->usersn;
      EXPECT_EQ(CountRewardsOf(server, dancer), rewards);
    });
  }
}
