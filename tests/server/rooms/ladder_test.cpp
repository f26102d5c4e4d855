/*
 * Checks how ladder fights are matched, counted and rewarded, from one fight up to several
 * seasons. Fights are either played by request, from `SearchForRival` through `BeginMusic` to
 * `Finish` or an early exit, or counted directly with `WinFights` where only points matter. A
 * match puts both fighters in a room whose number arrives with `CS_PacketRoomEnterRes`. Seasons
 * end when a test turns the time past the seconds left in `Standings`.
 */
#include "client/protocol/messages/mail.hpp"
#include "server/rooms/ladder/ladder_kept.hpp"
#include "server/rooms/ladder/standings.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/server/rooms/hall.hpp"

namespace {

using namespace Qm;
using enum ret_error_code;
using Server::Outcome;

struct LadderRules : Hall {
  // `ready` false cancels a search. The result is only the direct answer; a rival found later is
  // announced by a further `CS_PacketLadderPPRes`, to be read with `Heard`.
  ret_error_code SearchForRival(Guest& guest, bool ready = true) {
    return guest
        .Ask<CS_PacketLadderPPRes, CS_PacketLadderPPReq>([&](auto& request) { request.ready = ready; })
        ->res;
  }
  auto Standings(Guest& guest) { return guest.Ask<CS_PacketLadderInfoRes, CS_PacketLadderInfoReq>(); }
  // Counts won fights against Cleo without a room or a song. In these tests a win brings 30
  // points, so 4 wins give 120 and 80 give 2400.
  void WinFights(Guest& guest, int fights) {
    server.Do([&] {
      for (int i = 0; i < fights; ++i)
        Server::Ladder::CountFight(server, guest.usersn, cleo.usersn, Outcome::Won);
    });
  }
  // The second search completes the match at once, so no time has to pass. Without a match,
  // `at(0)` throws and the test fails.
  void MatchAdaWithBen() {
    SearchForRival(ada);
    SearchForRival(ben);
    number = ada.Heard<CS_PacketRoomEnterRes>().at(0)->roominfo->roomno;
  }
  void BeginMusic() {
    Seconds(3);
    for (Guest* guest : {&ada, &ben}) guest->Send<CS_PacketGameSyncReq>();
  }
  void Hit(Guest& guest) {
    guest.Send<CS_PacketGameInGameReq>([](auto& request) {
      request.echo = std::make_shared<PacketInGameEcho>();
      request.echo->panding = {PANJUNG::PERFECT};
    });
  }
  // Ada reports her end twice, which must not bring a second reward. All scores are 100, so it is
  // the earlier `Hit` that decides: without one the fight is a draw.
  void Finish() {
    for (Guest* guest : {&ada, &ben, &ada})
      guest->Send<CS_PacketGameEndReq>([](auto& request) { request.score = 100; });
  }
  // Ends the session without a request to leave the room, as when a line breaks. Unlike
  // `Disconnect` it does not keep the session for a return.
  void DropConnection(Guest& guest) {
    server.Do([&] { server.Leave(*server.FindPlayer(guest.usersn)); });
  }
  int Points(Guest& guest) {
    int points = 0;
    server.Do([&] { points = Server::Ladder::Points(server, guest.usersn); });
    return points;
  }
  int CountItem(Guest& guest, int code) {
    int count = 0;
    server.Do([&] {
      if (auto* item = Server::Bag::Find(server, guest.usersn, code)) count = item->itemcnt;
    });
    return count;
  }
};

}  // namespace

TEST_F(LadderRules, TwoSearchingPlayersFightAndAreRewardedOnce) {
  WinFights(ben, 4);
  MatchAdaWithBen();
  // A fighter in a match cannot search again, and an outsider who knows the room's number cannot
  // enter it.
  EXPECT_EQ(SearchForRival(ada), ERROR_LADDER_PP_FAILED);
  EXPECT_EQ(Enter(cleo), ERROR_ROOMENTER_FIELD_NOT_EXIST);
  EXPECT_EQ(Info().diff, 1);
  BeginMusic();
  Hit(ada);
  Finish();
  auto records = ada.Heard<CS_PacketGameEndRes>().at(0)->record;
  // Ada's win brings 30 points and costs Ben 10, so he keeps 110 of his 120. The winner's record
  // comes first. Leaving after the end must change nothing, hence the check 20 seconds later.
  EXPECT_EQ(records.at(0)->ladderpoint, 30);
  EXPECT_EQ(records.at(1)->ladderpoint, -10);
  Leave(ben);
  Leave(ada);
  Seconds(20);
  EXPECT_EQ(Standings(ada)->mypoint, 30);
  EXPECT_EQ(Standings(ada)->ladderes.at(0)->nick, "Ben");
  EXPECT_EQ(Points(ben), 110);
}

TEST_F(LadderRules, ADrawChangesNoLadderPoints) {
  WinFights(ben, 1);
  MatchAdaWithBen();
  BeginMusic();
  Finish();
  EXPECT_EQ(Points(ada), 0);
  EXPECT_EQ(Points(ben), 30);
}

TEST_F(LadderRules, WinStreaksCountBeyondTheListedFights) {
  WinFights(ada, 25);
  EXPECT_EQ(Standings(ada)->wins, 25);
  server.Do([&] { server.store.Get<Kept::Fighter>(ada.usersn).wins = 0; });  // older servers kept no `wins`
  WinFights(ada, 1);
  // With the stored count at 0, the streak is taken from the listed fights. The result is 20, not
  // 26, so no more than twenty of them are counted. A draw then ends the streak.
  EXPECT_EQ(Standings(ada)->wins, 20);
  server.Do([&] { Server::Ladder::CountFight(server, ada.usersn, ben.usersn, Outcome::Even); });
  EXPECT_EQ(Standings(ada)->wins, 0);
}

TEST_F(LadderRules, LeavingCountsAsALossOnlyAfterTheMusicStarts) {
  enum Step { Found, Loading, Dancing };
  for (bool byLine : {false, true})
    for (Step step : {Found, Loading, Dancing}) {
      SCOPED_TRACE(Format("step {0}, by the line: {1}", static_cast<int>(step), byLine));
      // Each of the six cases gets a new rival, because leaving fights affects later matches. He
      // wins one fight first, so that he has points to lose.
      Guest rival(server, Format("Rival{0}{1}", static_cast<int>(step), static_cast<int>(byLine)));
      WinFights(rival, 1);
      const int before = Points(ada);
      SearchForRival(rival);
      SearchForRival(ada);
      number = ada.Heard<CS_PacketRoomEnterRes>().at(0)->roominfo->roomno;
      // The steps build on each other: in `Loading` only Ada has loaded the song, in `Dancing`
      // both have. The rival even leads by a hit there and must still lose by leaving.
      if (step >= Loading) Seconds(3), ada.Send<CS_PacketGameSyncReq>();
      if (step == Dancing) rival.Send<CS_PacketGameSyncReq>(), Hit(rival);
      byLine ? DropConnection(rival) : Leave(rival);
      // The place of a dropped player is kept for `kPlaceIsKept` seconds, so the outcome is
      // certain only after that time.
      Seconds(Server::Lobby::kPlaceIsKept + 3);
      // The comparison yields 0 or 1, so exactly one of the two messages is expected: a result
      // once the music plays, otherwise a dismissal from the room. Only the result moves points:
      // 30 more for Ada, and 5 less for the rival, from 30 to 25.
      EXPECT_EQ(ada.Heard<CS_PacketGameEndRes>().size(), step == Dancing);
      EXPECT_EQ(ada.Heard<CS_PacketKickOutRoomRes>().size(), step != Dancing);
      EXPECT_EQ(Points(ada), before + (step == Dancing ? 30 : 0));
      EXPECT_EQ(Points(rival), step == Dancing ? 25 : 30);
      Leave(ada);
    }
}

TEST_F(LadderRules, AFighterWhoKeepsLeavingIsNotMatchedWithPlayers) {
  std::vector<Guest> runaways;
  for (int i = 0; i < 6; ++i) runaways.emplace_back(server, Format("Guest{0}", i), "10.0.0.1");
  int metThem = 0;
  for (auto& runaway : runaways) {
    SearchForRival(runaway);
    SearchForRival(ada);
    // `Heard` returns only new messages, so a match counts just in the turn in which it happened.
    // Three of six runaways meet Ada; after that the server keeps them from her.
    metThem += !ada.Heard<CS_PacketRoomEnterRes>().empty();
    Leave(runaway);
    // Lets Ada get out of the room that the runaway left, so that she can search again in the next
    // turn.
    Seconds(2);
  }
  EXPECT_EQ(metThem, 3);
  // Drops the message of the earlier match, so that the count below covers only the new search.
  // The same is done for the next runaway.
  runaways[0].Heard<CS_PacketRoomEnterRes>();
  SearchForRival(runaways[0]);
  Seconds(15);
  EXPECT_EQ(ada.Heard<CS_PacketRoomEnterRes>().size(), 1u) << "an inhabitant";
  EXPECT_EQ(runaways[0].Heard<CS_PacketRoomEnterRes>().size(), 1u) << "another one";
  runaways[1].Heard<CS_PacketRoomEnterRes>();
  for (int i : {1, 2}) SearchForRival(runaways[static_cast<std::size_t>(i)]);
  EXPECT_EQ(runaways[1].Heard<CS_PacketRoomEnterRes>().size(), 1u) << "friends at one address meet";
}

TEST_F(LadderRules, AnInhabitantBecomesTheRivalUnlessTheSearchIsCancelled) {
  SearchForRival(ada);
  EXPECT_EQ(SearchForRival(ada), ERROR_LADDER_PP_ALREADY);
  // The cancelled search must stay without a rival for the same eleven seconds in which the next
  // one finds an inhabitant.
  SearchForRival(ada, false);
  Seconds(11);
  EXPECT_TRUE(ada.Heard<CS_PacketRoomEnterRes>().empty());

  SearchForRival(ada);
  Seconds(11);
  auto found = ada.Heard<CS_PacketLadderPPRes>().at(0);
  EXPECT_EQ(found->res, ERROR_LADDER_PP_NOTICE);
  EXPECT_LT(found->ladderpoint, 100);
  Leave(ada);
  Seconds(2);
  // Inhabitants are found like players by `FindPlayer`. The rival must have left the room within
  // two seconds of Ada.
  server.Do([&] { EXPECT_NE(server.FindPlayer(found->usersn)->room, found->roomno); });
}

TEST_F(LadderRules, RungRewardsComeOnceASeasonAndRankRewardsAtItsEnd) {
  constexpr int kThrone = 23101;
  // Either suit may be the reward, so both codes are added up. One more suit after 80 wins shows
  // that the reward came once and not with each win.
  auto suits = [&] { return CountItem(ada, 20060) + CountItem(ada, 20061); };
  const int hadSuits = suits(), hadThrones = CountItem(ada, kThrone);
  WinFights(ada, 80);
  EXPECT_EQ(suits(), hadSuits + 1);
  auto first = Standings(ada);
  EXPECT_EQ(first->myrank, 1);
  EXPECT_TRUE(first->lastladderinfo.empty());
  EXPECT_EQ(CountItem(ada, kThrone), hadThrones);

  // `sec` is the time left in the season, so one second more passes its end. Ben asks first, so
  // Ada's results must hold even if another player is the first to look.
  Time::Turn(first->sec + 1);
  Standings(ben);
  auto second = Standings(ada);
  EXPECT_EQ(second->lastladderinfo.at(0)->point, 2400);
  // Half the points carry over into the new season: 1200 of 2400.
  EXPECT_EQ(second->mypoint, 1200);
  const auto letters = ada.Ask<CS_PacketNoteListRes, CS_PacketNoteListReq>()->notelist;
  const auto prize =
      std::ranges::find(letters, "Your ladder reward for season 1", &PacketNoteInfoLite::titile);
  ASSERT_NE(prize, letters.end());
  // The throne comes with the letter, so it is counted after fetching that letter.
  ada.Ask<CS_PacketNoteFetchRes, CS_PacketNoteFetchReq>(
      [&](auto& request) { request.noteid = (*prize)->id; });
  EXPECT_EQ(CountItem(ada, kThrone), hadThrones + 1);
}

TEST_F(LadderRules, EverySeasonHasRivalsAndSendsItsPrizes) {
  auto best = [&] {  // returns the most points of any fighter but Ada
    int most = 0;
    const auto standings = Standings(ada);
    for (auto& each : standings->curladderinfo)
      if (each->usersn != ada.usersn) most = std::max(most, each->point);
    return most;
  };
  // Each turn leaves out the first twenty people and collects the rungs of the rest; rotating by
  // one then tries the next twenty. The rungs found must be as many as the table has rows. It
  // reads server state itself and must therefore be called inside `server.Do`.
  auto hasRivalsOnEachRung = [&] {  // true even if any twenty inhabitants in a row are busy
    constexpr std::size_t kTaken = 20;
    auto people = Server::Inhabitants::All(server);
    for (std::size_t turn = 0; turn < people.size(); ++turn) {
      std::set<int> rungs;
      for (std::size_t i = kTaken; i < people.size(); ++i)
        rungs.insert(Server::Ladder::Rung(server, Server::Ladder::Points(server, people[i]->usersn)).level);
      if (rungs.size() < server.Rows<LadderLevellist>("ladderlevellist").size()) return false;
      std::ranges::rotate(people, people.begin() + 1);
    }
    return true;
  };
  std::set<int> leaders;
  const int first = best();
  for (int season = 1; season <= 5; ++season) {
    SCOPED_TRACE(season);
    // Rivals may weaken by a tenth at most over the seasons: from 1000 points, 900 would still do.
    EXPECT_GE(best(), first * 9 / 10);
    server.Do([&] { EXPECT_TRUE(hasRivalsOnEachRung()); });
    // Read before Ada's eighty wins of this season, so these do not decide who leads.
    leaders.insert(Standings(ada)->curladderinfo.at(0)->usersn);
    WinFights(ada, 80);
    Time::Turn(Standings(ada)->sec + 1);
    Seconds(1);
    server.Do([&] {
      const std::string title = Format("Your ladder reward for season {0}", season);
      EXPECT_TRUE(std::ranges::any_of(server.store.Get<Kept::Mailbox>(ada.usersn).letters,
                                      [&](auto& letter) { return letter->head->titile == title; }));
    });
  }
  // Five seasons must have at least three different leaders.
  EXPECT_GT(leaders.size(), 2u);
}

TEST_F(LadderRules, AFighterAbsentForASeasonWinsNoPrizeInIt) {
  // 160 wins give 4800 points. The half that carries over still puts Ada first in the second
  // season, but as she does not fight in it, only the first season may bring a letter.
  WinFights(ada, 160);
  for (int season = 1; season <= 2; ++season) {
    EXPECT_EQ(Standings(ada)->myrank, 1);
    Time::Turn(Standings(ada)->sec + 1);
    Seconds(1);
  }
  const auto letters = ada.Ask<CS_PacketNoteListRes, CS_PacketNoteListReq>()->notelist;
  EXPECT_EQ(std::ranges::count_if(letters, [](auto& one) { return one->titile.starts_with("Your ladder"); }),
            1);
}

TEST_F(LadderRules, TheLadderLeaderMeetsADifferentRivalEachTime) {
  WinFights(ada, 80);
  std::vector<int> met;
  for (int fight = 0; fight < 4; ++fight) {
    SearchForRival(ada);
    Seconds(14);
    met.push_back(ada.Heard<CS_PacketLadderPPRes>().at(0)->usersn);
    ada.Send<CS_PacketGameSyncReq>();
    Hit(ada);
    Leave(ada);
    Seconds(20);
  }
  // A set drops duplicates, so equal sizes mean that the four rivals were four different people.
  EXPECT_EQ(std::set(met.begin(), met.end()).size(), met.size());
}
