/*
 * Plays whole rounds on a test server: guests start a round, report that they have loaded, send
 * judgements and finish, and the tests check what the others hear, what is paid and how long the
 * server waits for the silent. The fixture leaves a round loading, so a test that wants another
 * one in the same room must end this one first. The music starts once nobody is left to load, and
 * the results go out once nobody is left to dance; time-outs are reached by moving the clock. One
 * test feeds judgements straight into a tally, without a room.
 */
#include "server/rooms/rounds.hpp"

#include "client/protocol/guide_units.hpp"
#include "client/protocol/messages/account.hpp"
#include "server/core/results.hpp"
#include "server/rooms/choices.hpp"
#include "server/rooms/tally.hpp"
#include "server/tasks/deeds.hpp"
#include "tests/server/rooms/hall.hpp"

using namespace Qm;
using enum ret_error_code;
using enum PANJUNG;

namespace {

struct Rounds : Hall {
  // Ada, the room's master, and Ben are loading a round.
  Rounds() {
    Create(ada);
    Enter(ben);
    GetReady(ben);
    Start(ada);
  }
  void ReportLoaded(Guest& guest) { SendRequest<CS_PacketGameSyncReq>(guest); }
  // The 999999 is a false claim: the server counts from the judgements alone, as the first test
  // shows with its 1003 points.
  void Hit(Guest& guest, std::vector<PANJUNG> judgements) {
    SendRequest<CS_PacketGameInGameReq>(guest, [&](auto& request) {
      request.echo = std::make_shared<PacketInGameEcho>();
      request.echo->panding = judgements;
      request.echo->score = 999999;
    });
  }
  // A score of 0 means that the guest gives the round up, which is possible even while loading.
  // Any other score only reports the end; the points in the result come from the judgements.
  void Finish(Guest& guest, int score = 100) {
    SendRequest<CS_PacketGameEndReq>(guest, [&](auto& request) { request.score = score; });
  }
  int Gold(Guest& guest) {
    int gold = 0;
    server.Do([&] { gold = Server::Players::Base(server, guest.usersn).gcash; });
    return gold;
  }
};

}  // namespace

TEST_F(Rounds, TheServerCountsScoresAndRewardsAResultOnce) {
  ReportLoaded(ada);
  EXPECT_TRUE(ada.Heard<CS_PacketGameSyncRes>().empty());
  ReportLoaded(ben);
  EXPECT_EQ(ada.Heard<CS_PacketGameSyncRes>().size(), 1u);
  Hit(ben, {PERFECT, GREAT, MISS, GOOD});
  auto relay = ada.Heard<CS_PacketGameInGameRes>().at(0);
  // Ben sits in slot 1. PERFECT, GREAT and GOOD bring 500, 303 and 200 points; the MISS brings
  // none and breaks the combo, so GOOD starts again at 1.
  EXPECT_EQ(std::tuple(relay->slot, relay->echo->score, relay->echo->combo),
            std::tuple(1, 500 + 303 + 200, 1));

  const int gold = Gold(ben);
  // Neither the late hit nor the repeated ends may change the result, send it again or pay twice.
  // The 150 seconds let a remaining time-out run as well.
  Finish(ben);
  Hit(ben, {PERFECT});
  for (Guest* guest : {&ben, &ada, &ada, &ben}) Finish(*guest);
  Seconds(150);
  auto results = ben.Heard<CS_PacketGameEndRes>();
  ASSERT_EQ(results.size(), 1u);
  auto& best = *results[0]->record.at(0);
  // The longest combo is 2, PERFECT and GREAT before the MISS.
  EXPECT_EQ(std::tuple(best.usersn, best.score, best.miss, best.max_combo),
            std::tuple(ben.usersn, 1003, 1, 2));
  EXPECT_GT(best.base_exp, 0);
  EXPECT_EQ(Gold(ben), gold + best.base_gcash);
  EXPECT_EQ(results[0]->record.at(1)->base_gcash, 0) << "nothing for standing by";
  EXPECT_EQ(Start(ada), Server::kNotAllReady) << "nobody is any more";
}

TEST_F(Rounds, ALeavingPlayerCountsAsARivalOnlyAfterTheMusicStarts) {
  int wins = 0;
  // The fixture supplies the round of the first pass; the end of the loop body starts the one for
  // the next.
  for (bool hasBegun : {false, true}) {
    ReportLoaded(ada);
    if (hasBegun) ReportLoaded(ben);
    Leave(ben);
    Hit(ada, {PERFECT});
    Finish(ada);
    Seconds(150);
    server.Do([&] { wins = Server::Deeds::Total(server, ada.usersn, Server::Deed::Win); });
    // The total runs on over both passes: 0 after the round that Ben left while loading, 1 after
    // the one that he left during the music.
    EXPECT_EQ(wins, hasBegun) << "of all rounds";
    Enter(ben);
    GetReady(ben);
    Start(ada);
  }
}

TEST_F(Rounds, RewardedRoundsPerHalfHourAreLimited) {
  constexpr int kMost = 40;  // rewarded rounds per half hour
  // Needs a round that is loading and leaves the next one in that state, so calls can follow each
  // other. The PERFECT matters, since a dancer without hits would earn nothing anyway.
  auto dance = [&](int rounds) {
    const int before = Gold(ada);
    for (int round = 0; round < rounds; ++round) {
      for (Guest* guest : {&ada, &ben}) ReportLoaded(*guest);
      for (Guest* guest : {&ada, &ben}) Hit(*guest, {PERFECT}), Finish(*guest);
      GetReady(ben);
      EXPECT_EQ(Start(ada), ERROR_NONE);
    }
    return Gold(ada) - before;
  };
  EXPECT_GT(dance(kMost), 0);
  EXPECT_EQ(dance(5), 0);
  // One second more than half an hour, so that the rounds counted so far no longer fill the limit.
  Time::Turn(1801);
  server.Do([] {});  // runs the timer that ends the latest round
  // The round that the last call left loading has timed out, so a new one must be started for
  // `dance`.
  GetReady(ben);
  Start(ada);
  EXPECT_GT(dance(1), 0);
}

TEST_F(Rounds, ASilentClientDelaysLoadingAndResultsOnlyBriefly) {
  ReportLoaded(ben);
  // Ada never reports, so only the time-out of loading can start the music for Ben.
  Seconds(26);
  EXPECT_EQ(ben.Heard<CS_PacketGameSyncRes>().size(), 1u);
  Finish(ben);
  Seconds(120);
  EXPECT_EQ(ben.Heard<CS_PacketGameEndRes>().size(), 1u);
}

TEST_F(Rounds, AnAbsentDancerDoesNotDelayTheResultAfterTheMusic) {
  ReportLoaded(ben);
  Seconds(26);
  double music = 0;
  server.Do([&] { music = Server::Choices::Song(server, kSong, Server::kFalling)->duration; });
  // Truncating and adding one second lands just past the end of the song. Until Ben finishes there
  // is still no result; then it comes at once, since Ada is not waited for after the music.
  Seconds(static_cast<int>(music) + 1);
  EXPECT_TRUE(ben.Heard<CS_PacketGameEndRes>().empty());
  Finish(ben);
  EXPECT_EQ(ben.Heard<CS_PacketGameEndRes>().size(), 1u);
}

TEST_F(Rounds, TheRoundContinuesWhenTheMasterLeavesWhileLoading) {
  ReportLoaded(ben);
  // Ada was the last one still loading, so her leaving must itself start the music.
  Leave(ada);
  EXPECT_EQ(ben.Heard<CS_PacketGameSyncRes>().size(), 1u);
  EXPECT_EQ(Info().mastersn, ben.usersn);
  Finish(ben, 0);
  EXPECT_EQ(Start(ben), ERROR_NONE);
  // Together with the 100 seconds below, 120 seconds pass after the first round. A time-out left
  // over from it would end the second round, which Ben is still dancing.
  Seconds(20);
  ReportLoaded(ben);
  Seconds(100);
  EXPECT_TRUE(ben.Heard<CS_PacketGameEndRes>().empty()) << "the time-out of the first round is void";
}

TEST_F(Rounds, ADancerWithoutTheSongDoesNotDelayTheRound) {
  // Giving up while loading takes Ada out of both waits, so Ben alone starts the music and ends
  // the round.
  Finish(ada, 0);
  ReportLoaded(ben);
  EXPECT_EQ(ben.Heard<CS_PacketGameSyncRes>().size(), 1u);
  Finish(ben);
  EXPECT_EQ(ben.Heard<CS_PacketGameEndRes>().size(), 1u);
}

TEST_F(Rounds, OnlyANewPlayersFirstRoundLocksTheRoom) {
  Finish(ben, 0);
  Finish(ada, 0);
  // A player is new until the guide's list contains `kFirstShow`.
  auto isNewcomer = [](Guest& guest) {
    auto guides = guest.Ask<CS_PacketIntroInfoRes, CS_PacketIntroInfoReq>()->introlist;
    return !std::ranges::count(guides, GuideUnits::kFirstShow);
  };
  auto danceWithBen = [&] {
    GetReady(ben);
    EXPECT_EQ(Start(ada), ERROR_NONE);
    for (Guest* guest : {&ada, &ben}) ReportLoaded(*guest);
    Hit(ben, {MISS});
    // The comparison serves as the score: 0 for Ada, who gives up, and 1 for Ben, who thereby
    // counts as having danced despite his MISS.
    for (Guest* guest : {&ada, &ben}) Finish(*guest, guest == &ben);
  };
  for (Guest* guest : {&ada, &ben}) NewPlayer::MeetsTheGuide(server, guest->usersn);
  danceWithBen();
  EXPECT_TRUE(isNewcomer(ada)) << "she has given it up";
  EXPECT_FALSE(isNewcomer(ben)) << "he has missed all, but danced";

  Create(ben, Server::kLocked);
  EXPECT_EQ(Enter(cleo, "sesame"), ERROR_ROOMENTER_PASSWORD_ERROR);
  EXPECT_EQ(Enter(cleo, Server::kLocked), ERROR_NONE) << "a password like any other";
  Create(ben, "");
  ben.Send<CS_PacketRoomModifyReq>(
      [](auto& request) { request.name = "Ours", request.passwd = Server::kLocked; });
  EXPECT_EQ(Enter(cleo, ""), ERROR_NONE) << "here it leaves the door as it is";
  // Ada is still new, so here the same password really locks the room: even the right one is
  // refused until her round is over, and then the door is open without any.
  Create(ada, Server::kLocked);
  EXPECT_EQ(Enter(cleo, Server::kLocked), Server::kFirstShow);
  EXPECT_EQ(Start(ada), ERROR_NONE);
  Finish(ada, 0);
  EXPECT_EQ(Enter(cleo, ""), ERROR_NONE);
}

TEST_F(Rounds, TheLessonSongIsShownAsTheGuidesSongOnceLoaded) {
  constexpr int kFirstSteps = 30000;
  for (Guest* guest : {&ada, &ben}) Finish(*guest, 0);
  SendRequest<CS_PacketChangeMusicReq>(ada, [](auto& request) { request.musicid = kFirstSteps; });
  GetReady(ben);
  ASSERT_EQ(Start(ada), ERROR_NONE);
  EXPECT_EQ(Info().musicid, kFirstSteps) << "by it the clients find what to dance";
  for (Guest* guest : {&ada, &ben}) ReportLoaded(*guest);
  // The id changes only after everyone has loaded; earlier, the clients would look for the wrong
  // dance.
  EXPECT_EQ(Info().musicid, server.catalogue.Value("GUIDE_VOS"));
}

TEST_F(Rounds, ADisconnectedDancerMayReturnToTheRound) {
  ReportLoaded(ada);
  Disconnect(ada);
  ReportLoaded(ben);
  Seconds(3);
  Reconnect();
  // With `kLocked` as the password a running client returns to its place; an empty one, as in the
  // tests below, comes from a client that has restarted.
  EXPECT_EQ(Enter(ada, Server::kLocked), ERROR_NONE);
  EXPECT_EQ(ada.Heard<CS_PacketGameSyncRes>().size(), 1u) << "what she missed";
  Hit(ada, {PERFECT});
  Finish(ben);
  Seconds(10);
  Disconnect(ada);
  // Stops one second before the place is given up, and the next step goes one second beyond. Then
  // Ada leaves the room, the result and the master's seat.
  Seconds(Server::Lobby::kPlaceIsKept - 1);
  EXPECT_TRUE(ben.Heard<CS_PacketRoomLeaveNoticeRes>().empty());
  Seconds(2);
  EXPECT_EQ(ben.Heard<CS_PacketGameEndRes>().at(0)->record.size(), 1u);
  EXPECT_EQ(Info().mastersn, ben.usersn);
}

TEST_F(Rounds, AReconnectedDancerGetsTheResultsEvenAfterARepeatedEnd) {
  for (Guest* guest : {&ada, &ben}) ReportLoaded(*guest);
  for (Guest* guest : {&ada, &ben, &ada}) Finish(*guest);
  // Takes the results heard so far off the list, so that the count below covers only what is sent
  // after the return.
  ada.Heard<CS_PacketGameEndRes>();
  Disconnect(ada);
  Reconnect();
  Enter(ada, Server::kLocked);
  EXPECT_EQ(ada.Heard<CS_PacketGameEndRes>().size(), 1u);
}

TEST_F(Rounds, NobodyWaitsForADancerWhoseClientHasRestarted) {
  for (Guest* guest : {&ada, &ben}) ReportLoaded(*guest);
  Disconnect(ada);
  Reconnect();
  EXPECT_EQ(Enter(ada, ""), ERROR_NONE);
  Finish(ben);
  EXPECT_EQ(ben.Heard<CS_PacketGameEndRes>().size(), 1u);
}

TEST_F(Rounds, ADancerAloneWhoseClientRestartsIsPaidAfterTheLastNoteOnly) {
  for (const bool isOver : {false, true}) {
    for (Guest* guest : {&ada, &ben}) ReportLoaded(*guest);
    Leave(ben);
    const int gold = Gold(ada);
    Hit(ada, std::vector(500, PERFECT));
    // 80 seconds are past the last note though not past the end of the song, and that is enough to
    // be paid.
    Seconds(isOver ? 80 : 20);  // `kSong` lasts 83 seconds
    Disconnect(ada);
    Reconnect();
    EXPECT_EQ(Enter(ada, ""), ERROR_NONE);
    EXPECT_EQ(Gold(ada) > gold, isOver);
    Enter(ben);
    GetReady(ben);
    Start(ada);
  }
}

TEST_F(Rounds, ADancerIsPaidThoughThePartnersClientRestarted) {
  for (Guest* guest : {&ada, &ben}) ReportLoaded(*guest);
  Hit(ada, {PERFECT});
  Finish(ada);
  Disconnect(ben);
  Reconnect();
  EXPECT_EQ(Enter(ben, ""), ERROR_NONE);
  // Ben is no longer waited for, but his record stays in the result, so Ada has not danced alone.
  EXPECT_EQ(ada.Heard<CS_PacketGameEndRes>().at(0)->record.size(), 2u);
}

TEST(Tally, GradesAndStarsDependOnTheWholeChart) {
  ChartOutline chart;
  chart.mode = Server::kDrum;
  chart.notes.resize(100);
  chart.shows.resize(2);
  struct Case {
    std::vector<std::pair<PANJUNG, int>> played;
    RANK_PANDING grade;
    int stars;
  };
  using enum RANK_PANDING;
  // In the stars, the highest bit is lost with the first MISS and the middle one when all notes
  // are only GREAT. TAIKO_HIT does not lift the grade, and values outside the judgements count for
  // nothing.
  for (auto& [played, grade, stars] :
       std::vector<Case>{{{{PERFECT, 100}}, RANK_S, 0b111},
                         {{{PERFECT, 98}, {MISS, 2}}, RANK_S, 0b011},
                         {{{PERFECT, 95}, {MISS, 5}}, RANK_A, 0b011},
                         {{{GREAT, 100}}, RANK_B, 0b101},
                         {{{PERFECT, 10}, {TAIKO_HIT, 90}}, RANK_F, 0},
                         {{{DECISION_COUNT, 50}, {PANJUNG(-1), 50}}, RANK_F, 0}}) {
    Server::Tally tally(chart);
    for (auto [judgement, count] : played)
      for (int i = 0; i < count; ++i) tally.Count(judgement);
    EXPECT_EQ(std::pair(tally.Result().rank_panding, tally.Result().star_desc), std::pair(grade, stars));
  }
  // A GREAT continues the combo on the drum, which gives 3, but breaks it in the classic mode,
  // which leaves 1.
  for (auto [mode, combo] : {std::pair(Server::kDrum, 3), {Server::kClassic, 1}}) {
    chart.mode = mode;
    Server::Tally tally(chart);
    for (auto judgement : {PERFECT, GREAT, PERFECT}) tally.Count(judgement);
    EXPECT_EQ(tally.Result().max_combo, combo) << "other than the dancer's screen counts";
  }
  chart.mode = Server::kDrum;
  Server::Tally greedy(chart);
  // At 500 points each, 10000 hits would bring 5000000. The score must stay within what 100 notes
  // and 2 shows allow, however much a client sends.
  for (int i = 0; i < 10000; ++i) greedy.Count(PERFECT), greedy.CountShowTime(i % 5, true);
  EXPECT_LT(greedy.Score(), 210000);
}

TEST_F(Rounds, ACouplesHeartDisappearsWhenOnePartnerLeaves) {
  Guest dora(server, "Dora");
  Guest* dancers[] = {&ada, &ben, &cleo, &dora};
  server.Do([&] {
    // `std::exchange` returns the old value and stores its opposite, so Ada and Cleo become girls,
    // Ben and Dora boys.
    for (bool isGirl = true; Guest * dancer : dancers)
      Server::Players::Base(server, dancer->usersn).gender =
          std::exchange(isGirl, !isGirl) ? GENDER::GENDER_FEMALE : GENDER::GENDER_MALE;
  });
  Create(ada, kPassword, Server::kFalling, Server::kCouples);
  for (Guest* dancer : {&ben, &cleo, &dora}) Enter(*dancer), GetReady(*dancer);
  EXPECT_EQ(Start(ada), ERROR_NONE);
  for (Guest* dancer : dancers) ReportLoaded(*dancer);
  for (Guest* dancer : dancers) Hit(*dancer, {PERFECT});
  // One heart for each of the two couples; everyone in the room hears of both.
  EXPECT_EQ(ada.Heard<CS_PacketRoomNotesSameTriggerRes>().size(), 2u);
  Leave(ben);
  const auto hearts = ada.Heard<CS_PacketRoomNotesSameTriggerRes>();
  ASSERT_EQ(hearts.size(), 1u);
  // DECISION_COUNT in place of a judgement takes the heart away.
  EXPECT_EQ(hearts[0]->panding, DECISION_COUNT);
}
