// Tests the rules of karaoke rooms: turns, a song's rewards, and diamonds for song requests.
#include "client/protocol/messages/karaoke.hpp"

#include <unistd.h>

#include "client/config/rows/songs.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/karaoke/anchors.hpp"
#include "tests/server/rooms/hall.hpp"

using namespace Qm;
using enum ret_error_code;

namespace {

// The tests share one room through `number`: the helpers and tests that open a room store it
// there, and `Enter` is called without naming a room.
struct KaraokeRules : Hall {
  static constexpr int kOtherSong = 20023, kLines = 16;

  // Ada creates the room and the other two follow. A refused creation comes back without
  // `roominfo`; then `number` becomes 0 and nobody enters, which the anchor test uses to see the
  // refusal. The request carries the password for both kinds of room, but Ben and Cleo need it
  // just for a KTV room and enter an anchor's room with an empty one.
  void OpenKaraokeRoom(ROOMKIND kind) {
    auto answer = ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([&](auto& request) {
      request.roomname = "Ours";
      request.passwd = kPassword;
      request.roomkind = kind;
    });
    number = answer->roominfo ? answer->roominfo->roomno : 0;
    for (Guest* guest : {&ben, &cleo})
      if (number) Enter(*guest, kind == ROOMKIND::ROOMKIND_KTV ? kPassword : "");
  }
  // This doesn't check an answer, so a refused song shows up later, as a missing entry in
  // `ListQueue` or a refused `Start`.
  void Queue(Guest& guest, int song) {
    guest.Send<CS_PacketRoomSelectSongReq>([&](auto& request) { request.song = song; });
  }
  std::vector<int> ListQueue() {
    return cleo.Ask<CS_PacketRoomSonglistRes, CS_PacketRoomSonglistReq>()->musicid;
  }
  void ReportPerfectLines(Guest& guest, int lines) {
    guest.Send<CS_PacketGameInGameReq>([&](auto& request) {
      (request.echo = std::make_shared<PacketInGameEcho>())->panding.assign(lines, PANJUNG::PERFECT);
    });
  }
  // The score is what the client claims. The server counts the reported lines instead, so the
  // default of 100 doesn't appear in a result.
  void EndSong(Guest& guest, int score = 100) {
    guest.Send<CS_PacketGameEndReq>([&](auto& request) { request.score = score; });
  }
  ret_error_code Request(Guest& guest, int song) {
    return guest
        .Ask<CS_PacketAchorAddsongRes, CS_PacketAchorAddsongReq>([&](auto& ask) { ask.musicid = song; })
        ->res;
  }
  // Must come before an anchor room is opened, because Ada is refused one until she is appointed.
  // Ben's 50 diamonds are the starting point of the sums in the tests: at the price of 10, which
  // holds while Ada sets none, one request leaves him 40.
  void MakeAdaAnchorAndFundBen() {
    server.Do([&] {
      Server::Anchors::Appoint(server, ada.usersn);
      Server::Players::Base(server, ben.usersn).mcash = 50;
    });
  }
  // Returns a copy taken inside `Do`, so a test can compare the values while the server goes on
  // changing its own.
  PacketBaseInfo Base(Guest& guest) {
    PacketBaseInfo base;
    server.Do([&] { base = Server::Players::Base(server, guest.usersn); });
    return base;
  }
};

}  // namespace

TEST_F(KaraokeRules, OnlyTheFirstInTheQueueSingsAndScores) {
  OpenKaraokeRoom(ROOMKIND::ROOMKIND_KTV);
  Queue(ben, kOtherSong);
  // The server has to turn this song down: 4711 is absent from the list below.
  Queue(cleo, 4711);
  Queue(ada, kOtherSong);
  // Ben's second choice replaces his first and keeps its place, so the list begins with `kSong`
  // and not with Ada's song.
  Queue(ben, kSong);
  // Cleo tries to remove Ben's song. Had that worked, his entry would not stand first in the list
  // that follows.
  cleo.Send<CS_PacketRoomDeleteSongReq>([&](auto& request) { request.usersn = ben.usersn; });
  EXPECT_EQ(ListQueue(), (std::vector{kSong, kOtherSong}));
  EXPECT_NE(Start(ada), ERROR_NONE);
  EXPECT_EQ(Start(ben), ERROR_NONE);

  // Ada isn't the singer, so neither her three lines nor her end of the song may have an effect;
  // Ben's song must still be running below.
  ReportPerfectLines(ada, 3);
  EndSong(ada);
  // Reports 160 lines for a song of 16. The server keeps 16 of them, as the size of the echo
  // shows.
  ReportPerfectLines(ben, 10 * kLines);
  for (Guest* guest : {&ada, &ben}) ReportPerfectLines(*guest, 0);  // an empty report asks for the ratings
  // Cleo's first praise counts, her second comes too soon, and Ben can't praise himself. That
  // makes the single praise in his record.
  EXPECT_EQ((cleo.Ask<CS_PacketRoomPraiseRes, CS_PacketRoomPraiseReq>()->res), ERROR_NONE);
  EXPECT_NE((cleo.Ask<CS_PacketRoomPraiseRes, CS_PacketRoomPraiseReq>()->res), ERROR_NONE);
  EXPECT_NE((ben.Ask<CS_PacketRoomPraiseRes, CS_PacketRoomPraiseReq>()->res), ERROR_NONE);
  // Four reports were sent, two of them by Ada and two empty, but Cleo hears just one message.
  EXPECT_EQ(cleo.Heard<CS_PacketGameInGameRes>().size(), 1u);
  EXPECT_EQ(ben.Heard<CS_PacketGameInGameRes>().at(1)->echo->panding.size(), std::size_t{kLines});
  EXPECT_EQ(ada.Heard<CS_PacketGameInGameRes>().size(), 1u);
  ben.Send<CS_PacketSetSongReq>(
      [](auto& request) { (request.song_info = std::make_shared<PacketSongInfo>())->sound_effect = 2; });
  // The message types swap roles here: the question is a `Res` and the answer a `Req`, which
  // returns the sound effect that Ben has just set.
  EXPECT_EQ((cleo.Ask<CS_PacketSetSongReq, CS_PacketSetSongRes>()->song_info->sound_effect), 2);
  EndSong(ben);
  auto record = cleo.Heard<CS_PacketGameEndRes>().at(0)->record.at(0);
  // 16 perfect lines at 1000 points give 16000 and three stars, although Ben's client claimed 100.
  EXPECT_EQ((std::array{record->usersn, record->score, record->star_num, record->praise}),
            (std::array{ben.usersn, kLines * 1000, 3, 1}));
  EXPECT_EQ(ben.Heard<CS_PacketStarInfoRes>().size(), 1u);
  EXPECT_EQ(ListQueue(), std::vector{kOtherSong});
}

TEST_F(KaraokeRules, NewSongsAreMarkedAlikeForSingingAndDancing) {
  constexpr int kNew = 2;  // value of `bq` that marks a new song
  server.Do([&] {
    for (auto& song : server.Rows<KSongInfo>("ksong")) {
      auto& dances = server.Rows<DanceSongInfo>("dancesong");
      const auto dance = std::ranges::find(dances, song.id, &DanceSongInfo::id);
      // Songs that can't be danced to have no row to compare and are skipped. For the others both
      // tables must agree, in either direction.
      if (dance != dances.end()) EXPECT_EQ(song.new_ > 0, dance->bq == kNew) << song.name;
    }
  });
}

TEST_F(KaraokeRules, PresentsWaitUntilTheSongHasEnded) {
  constexpr int kSongs = 12, kLength = 60;
  // Created without a password and without the helper, so that inhabitants can come in and give
  // presents.
  ada.Send<CS_PacketRoomCreateReq>([&](auto& request) {
    request.roomname = "Ours";
    request.roomkind = ROOMKIND::ROOMKIND_KTV;
  });
  Seconds(5);  // until inhabitants have joined the room
  std::size_t behind = 0;
  for (int i = 0; i < kSongs; ++i) {
    Queue(ada, kSong);
    ASSERT_EQ(Start(ada), ERROR_NONE);
    // `Heard` hands over the messages gathered so far and forgets them. This call empties the
    // list, so that the check after the lines sees just what came during this song.
    ada.Heard<CS_PacketItemSendPresentRes>();
    // 60 / 16 is 3 in whole numbers, so the sixteen lines take 48 seconds.
    for (int line = 0; line < kLines; ++line) ReportPerfectLines(ada, 1), Seconds(kLength / kLines);
    EXPECT_TRUE(ada.Heard<CS_PacketItemSendPresentRes>().empty());
    EndSong(ada);
    Seconds(1);
    // One song may bring no present at all, so the presents are added up over twelve songs before
    // they are checked.
    behind += ada.Heard<CS_PacketItemSendPresentRes>().size();
  }
  EXPECT_GT(behind, 1u);
}

TEST_F(KaraokeRules, SongCommentsOfABlockedPlayerAreNotDelivered) {
  OpenKaraokeRoom(ROOMKIND::ROOMKIND_KTV);
  Queue(ben, kSong);
  EXPECT_EQ(Start(ben), ERROR_NONE);
  // Has to come before Ada's comment, as it decides who receives that comment. Ben has blocked
  // nobody and hears it.
  cleo.Send<CS_PacketBlackListAddReq>([&](auto& request) { request.usersn = ada.usersn; });
  ada.Send<CS_PacketEvaluateMediaReq>([](auto& request) {
    request.type = EVALUATE_TYPE::EVALUATE_COMMENT;
    request.content = "10001#Bravo!";
  });
  EXPECT_EQ(ben.Heard<CS_PacketEvaluateMediaRes>().size(), 1u);
  EXPECT_TRUE(cleo.Heard<CS_PacketEvaluateMediaRes>().empty());
}

TEST_F(KaraokeRules, ALateRequestIsRefusedWithAReason) {
  auto like = [](Guest& guest) { return guest.Ask<CS_PacketRoomPraiseRes, CS_PacketRoomPraiseReq>()->res; };
  // Asks for the second seat, position 1. Ben gets it first, so the same request from Cleo is
  // refused with the reason that somebody was quicker.
  auto takeMicrophone = [](Guest& guest) {
    auto second = [](auto& request) { request.pos = static_cast<EPOS>(1); };
    return guest.Ask<CS_PacketRoomSetPosRes, CS_PacketRoomSetPosReq>(second)->res;
  };
  OpenKaraokeRoom(ROOMKIND::ROOMKIND_KTV);
  EXPECT_EQ(like(cleo), Server::kNobodySings);
  Queue(ben, kSong);
  // Ben's song is first in the queue, so even the host can't start now.
  EXPECT_EQ(Start(ada), Server::kSomebodyElsesTurn);
  EXPECT_EQ(takeMicrophone(ben), ERROR_NONE);
  EXPECT_EQ(takeMicrophone(cleo), Server::kSomebodyWasQuicker);
  Start(ben);
  EXPECT_EQ(like(cleo), ERROR_NONE);
  EXPECT_EQ(like(cleo), Server::kVotesTooFast);
  Leave(ben);

  // Without the appointment the next room would be refused and `number` would be 0.
  server.Do([&] { Server::Anchors::Appoint(server, ada.usersn); });
  OpenKaraokeRoom(ROOMKIND::ROOMKIND_ANCHOR);
  Request(ben, kSong);
  Start(ada);
  auto withdraw = [&] {
    return ben
        .Ask<CS_PacketAchorDelsongRes, CS_PacketAchorDelsongReq>(
            [&](auto& request) { request.usersn = ben.usersn, request.musicid = kSong; })
        ->res;
  };
  // The request can no longer be withdrawn, since Ada has started the song.
  EXPECT_EQ(withdraw(), Server::kSongHasBegun);
  // Ada offers the second seat to slot 1 and names the player she believes to be there. The result
  // is true if slot 1 then holds that seat.
  auto isAskedOnStage = [&](int seen) {
    ada.Send<CS_PacketAchorShowReq>(
        [&](auto& request) { request.slot = 1, request.pos = EPOS::E_SECOND, request.usersn = seen; });
    return Info().ktvpos.at(1) == 1;
  };
  // Slot 1 is Ben's. Naming Cleo stands for a screen that is out of date, and the server must not
  // seat Ben by mistake.
  EXPECT_FALSE(isAskedOnStage(cleo.usersn)) << "Ben has come into her place";
  EXPECT_TRUE(isAskedOnStage(ben.usersn));
  // Fills the list to 20 entries directly, which spares the test 19 paid requests. The next
  // request then meets the limit.
  server.Do([&] { Server::Karaoke::Queue(*Server::Rooms::Find(server, number)).resize(20); });
  EXPECT_EQ(Request(ben, kOtherSong), Server::kSongListFull);
}

TEST_F(KaraokeRules, TheRoomContinuesWhenTheSingerLeavesOrFallsSilent) {
  OpenKaraokeRoom(ROOMKIND::ROOMKIND_KTV);
  for (Guest* guest : {&ben, &ada}) Queue(*guest, kSong);
  Start(ben);
  // A further song that Ben queues while he sings. It has to vanish with him, or Ada could not
  // start next.
  Queue(ben, kOtherSong);
  Leave(ben);
  // The song ends for the listeners with an empty record: a singer who left gets no result.
  EXPECT_TRUE(cleo.Heard<CS_PacketGameEndRes>().at(0)->record.empty());
  EXPECT_EQ(Start(ada), ERROR_NONE);
  // Ada starts but reports no line. The room must end her song by itself, remove it from the queue
  // and return to waiting.
  Seconds(150);
  EXPECT_EQ(Info().state, FIELD_STATE::FIELD_STATE_WAIT);
  EXPECT_TRUE(ListQueue().empty());
}

TEST_F(KaraokeRules, ARestartedClientMayListenToTheSongButNotContinueIt) {
  OpenKaraokeRoom(ROOMKIND::ROOMKIND_KTV);
  Queue(ada, kSong);
  Start(ada);
  // Empties Ben's list of start messages, so that the check at the end sees just those sent after
  // his return.
  ben.Heard<CS_PacketGameStartRes>();
  for (Guest* guest : {&ben, &ada}) {
    // In the second round this also proves that the song went on while Ben, a listener, was away
    // and came back.
    EXPECT_EQ(Info().state, FIELD_STATE::FIELD_STATE_PLAYING);
    Disconnect(*guest);
    Reconnect();
    // Both come back with an empty password, though the room was created with one.
    EXPECT_EQ(Enter(*guest, ""), ERROR_NONE);
  }
  EXPECT_TRUE(ben.Heard<CS_PacketGameStartRes>().empty()) << "it would load the stage twice";
  // Ada was the singer, so her restart ends the song, once, as the next check shows.
  EXPECT_EQ(Info().state, FIELD_STATE::FIELD_STATE_WAIT);
  EXPECT_EQ(cleo.Heard<CS_PacketGameEndRes>().size(), 1u);
}

TEST_F(KaraokeRules, ASongStoppedAfterItsLastLineCountsAsSung) {
  OpenKaraokeRoom(ROOMKIND::ROOMKIND_KTV);
  Queue(ada, kSong);
  Start(ada);
  ReportPerfectLines(ada, kLines);
  // A score of 0 claims nothing, but all 16 lines had been reported before. The server goes by the
  // lines and gives three stars.
  EndSong(ada, 0);
  EXPECT_EQ(cleo.Heard<CS_PacketGameEndRes>().at(0)->record.at(0)->star_num, 3);
}

TEST_F(KaraokeRules, ASongEndsByItselfSoonAfterItsLength) {
  OpenKaraokeRoom(ROOMKIND::ROOMKIND_KTV);  // `kSong` lasts 83 seconds
  for (Guest* guest : {&ben, &ada}) Queue(*guest, kSong);
  Start(ben);
  // 95 seconds are longer than the song's 83. Ben's turn is over without a line sung, and Ada's
  // entry moves up.
  Seconds(95);
  EXPECT_EQ(ListQueue(), std::vector{kSong}) << "he has not sung a line";

  Start(ada);
  Seconds(50);  // Ada's client first downloads the song
  for (int line = 0; line < kLines; ++line) {
    ReportPerfectLines(ada, 1);
    // Fifteen pauses of 3 seconds and one of 35 make 80. With the 50 seconds of download Ada's
    // song has run for 130, far beyond its 83, and must still be running because lines kept
    // coming.
    Seconds(line == kLines / 2 ? 35 : 3);  // 35 seconds: a long interlude
  }
  EXPECT_EQ(ListQueue(), std::vector{kSong}) << "she still sings";
  // Drops the end of Ben's song, so that the first message read below belongs to Ada's.
  cleo.Heard<CS_PacketGameEndRes>();
  Seconds(25);
  EXPECT_TRUE(ListQueue().empty());
  EXPECT_EQ(cleo.Heard<CS_PacketGameEndRes>().at(0)->record.at(0)->star_num, 3) << "she has sung all of it";
}

TEST_F(KaraokeRules, AnInhabitantMasterSkipsIdleSingers) {
  // Gives the inhabitants time to open a room of their own; the first one in the list is used.
  Seconds(6);
  number = ada.Ask<CS_PacketRoomlistRes, CS_PacketRoomlistReq>(
                  [](auto& request) { request.roomkind = ROOMKIND::ROOMKIND_KTV; })
               ->roominfo.at(0)
               ->roomno;
  for (Guest* guest : {&ada, &ben}) {
    ASSERT_EQ(Enter(*guest, ""), ERROR_NONE);
    Queue(*guest, kSong);
  }
  // Ada is first and does nothing. After 20 seconds it is still her turn, after 35 she has been
  // skipped and Ben may start.
  Seconds(20);
  EXPECT_NE(Start(ben), ERROR_NONE);
  Seconds(15);
  EXPECT_EQ(Start(ben), ERROR_NONE);
  ben.Send<CS_PacketGameEndReq>();
  // The same order again. This time Ada loses her turn between 10 and 20 seconds, sooner than in
  // the first round.
  for (Guest* guest : {&ada, &ben}) Queue(*guest, kSong);
  Seconds(10);
  EXPECT_NE(Start(ben), ERROR_NONE) << "she may still read his result";
  Seconds(10);
  EXPECT_EQ(Start(ben), ERROR_NONE) << "but the next time nobody waits as long for her";
}

TEST_F(KaraokeRules, AnIdleSingerMakesWayForTheNext) {
  OpenKaraokeRoom(ROOMKIND::ROOMKIND_KTV);
  for (Guest* guest : {&ben, &cleo}) Queue(*guest, kSong);
  // Ben is first and doesn't start, but he touches the screen once a minute. That keeps his turn
  // for four minutes.
  for (int minute = 0; minute < 4; ++minute) {
    TouchScreen(ben);
    Seconds(60);
  }
  EXPECT_NE(Start(cleo), ERROR_NONE) << "he is there";
  Seconds(30);
  // Ada's touch must not count for Ben. 130 seconds after his own last touch he loses his turn,
  // although the host was active in between.
  TouchScreen(ada);
  Seconds(40);
  EXPECT_EQ(Start(cleo), ERROR_NONE) << "whatever the host does";
  // Ben is told why his song is gone: the message marks it as having made way.
  EXPECT_TRUE(ben.Heard<CS_PacketRoomDeleteSongRes>().at(0)->hasMadeWay);
}

TEST_F(KaraokeRules, ASeatHoldsOnePlayerAndAPlayerOneSeat) {
  OpenKaraokeRoom(ROOMKIND::ROOMKIND_KTV);
  auto sit = [](Guest& guest, EPOS seat) {
    guest.Send<CS_PacketRoomSetPosReq>([&](auto& request) { request.pos = seat; });
  };
  // Ada closes the fourth seat, which appears as 254 at the end and can't be taken by Cleo.
  ada.Send<CS_PacketOperateDisplayReq>([](auto& request) { request.ktvpos = EPOS::E_FORTH; });
  sit(ben, EPOS::E_SECOND);
  // Moving to the third seat gives up the second, so that one is free again, shown as 255.
  sit(ben, EPOS::E_THIRD);
  // Cleo tries the host's seat, Ben's, the closed one and a value past the last seat. None of them
  // may change anything.
  for (EPOS seat : {EPOS::E_MASTER, EPOS::E_THIRD, EPOS::E_FORTH, EPOS::E_MAX}) sit(cleo, seat);
  // Ada keeps the first seat: the list below still has her slot 0 there, and Ben's slot 1 in the
  // third.
  sit(ada, EPOS::E_SECOND);
  EXPECT_EQ(Info().ktvpos, (std::vector{0, 255, 1, 254}));
}

TEST_F(KaraokeRules, InhabitantsLeaveTheStageToPlayers) {
  auto open = [](auto& request) {
    request.roomname = "Ours";
    request.roomkind = ROOMKIND::ROOMKIND_KTV;
  };
  number = ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>(open)->roominfo->roomno;
  Seconds(15);
  // Counts the seats that aren't free out of four, whether a player or an inhabitant has them.
  auto taken = [&] { return 4 - std::ranges::count(Info().ktvpos, Server::kFreeSingersSeat); };
  EXPECT_EQ(taken(), 3) << "two of the town sing with her";
  Guest dora(server, "Dora");
  // With Ada these three need all four seats, so both inhabitants must step down one after the
  // other. The two seconds give them time to do so before the newcomer looks for a free seat.
  for (Guest* each : {&ben, &cleo, &dora}) {
    EXPECT_EQ(Enter(*each, ""), ERROR_NONE);
    Seconds(2);
    const auto seats = Info().ktvpos;
    const auto free = std::ranges::find(seats, Server::kFreeSingersSeat);
    ASSERT_NE(free, seats.end()) << "no seat for " << each->usersn;
    each->Send<CS_PacketRoomSetPosReq>(
        [&](auto& request) { request.pos = static_cast<EPOS>(free - seats.begin()); });
  }
  EXPECT_EQ(taken(), 4);
}

TEST_F(KaraokeRules, AnchorRequestsArePaidAndRefundedUnlessSung) {
  OpenKaraokeRoom(ROOMKIND::ROOMKIND_ANCHOR);
  EXPECT_EQ(number, 0) << "she is no anchor yet";
  MakeAdaAnchorAndFundBen();
  // Sent before Ada's room opens, so that Cleo hears of the list with her in it as well as of the
  // one without her.
  cleo.Send<CS_PacketSetInLobbyReq>([](auto& request) { request.inLobby = true; });
  OpenKaraokeRoom(ROOMKIND::ROOMKIND_ANCHOR);
  auto price = [](Guest& guest, int mcash) {
    return guest
        .Ask<CS_PacketAchorSetPriceRes, CS_PacketAchorSetPriceReq>([&](auto& ask) { ask.mcash = mcash; })
        ->res;
  };
  EXPECT_NE(price(ben, 10), ERROR_NONE);
  EXPECT_EQ(price(ada, 40), ERROR_ANCHOR_SET_PRICE_INVALID);
  EXPECT_EQ(price(ada, 20), ERROR_NONE);

  // Ben has 50 and the price is 20. Two songs leave 10, the repeated request costs nothing, and
  // the third song is too expensive.
  EXPECT_EQ(Request(ben, kSong), ERROR_NONE);
  EXPECT_EQ(Request(ben, kSong), ERROR_ANCHOR_ADD_SONG_ALREADY);
  EXPECT_EQ(Request(ben, kOtherSong), ERROR_NONE);
  EXPECT_EQ(Request(ben, 20025), ERROR_ANCHOR_ADD_SONG_NOMONEY);
  EXPECT_NE(Start(ben), ERROR_NONE);
  Start(ada);
  EndSong(ada);
  // The song ended at once, so Ben's 20 come back: 10 + 20 = 30.
  EXPECT_EQ(Base(ben).mcash, 30) << "nobody sings that fast";
  EXPECT_EQ(Request(ben, kSong), ERROR_NONE);
  Start(ada);
  Seconds(80);
  EndSong(ada);
  // The new request cost 20 again, and the song just sung stays paid: 30 - 20 = 10.
  EXPECT_EQ(Base(ben).mcash, 10);
  // The result shows twice the price of 20 as `hot`.
  EXPECT_EQ(ben.Heard<CS_PacketGameEndRes>().back()->record.at(0)->hot, 2 * 20);
  EXPECT_GT(Base(ada).popularexp + Base(ada).popularlevel, Base(ben).popularexp + Base(ben).popularlevel);

  Start(ada);
  // Ada leaves during the last requested song. It counts as unsung and is refunded: 10 + 20 = 30.
  Leave(ada);
  Seconds(1);
  EXPECT_EQ(Base(ben).mcash, 30);
  EXPECT_EQ(ben.Heard<CS_PacketRoomLeaveRes>().size(), 1u) << "the room closes with its anchor";
  // An anchor's room isn't handed to another player, so nobody is told of a new master.
  EXPECT_TRUE(ben.Heard<CS_PacketChangeMasterRes>().empty());

  const auto lists = cleo.Heard<CS_PacketAchorInfoRes>();  // Cleo has the list of anchors open
  // True if Ada is in the list exactly once; a double entry would fail too.
  auto hasAda = [&](auto& list) {
    return std::ranges::count(list->anchorinfo, ada.usersn, &AnchorInfo::usersn) == 1;
  };
  EXPECT_TRUE(std::ranges::any_of(lists, hasAda));
  EXPECT_FALSE(hasAda(lists.back()));
}

TEST_F(KaraokeRules, LeavingAnAnchorsRoomRefundsSongsNotYetBegun) {
  MakeAdaAnchorAndFundBen();
  OpenKaraokeRoom(ROOMKIND::ROOMKIND_ANCHOR);
  Request(ben, kSong);
  Request(cleo, 20025);
  Request(ben, kOtherSong);
  Start(ada);
  Leave(ben);
  // Ben paid 10 for each of two songs. The one not begun comes back, 30 + 10 = 40, while the one
  // Ada is singing stays paid.
  EXPECT_EQ(Base(ben).mcash, 40);
  auto queue = ada.Ask<CS_PacketAchorSonglistRes, CS_PacketAchorSonglistReq>()->songlist;
  // Ben's running song and Cleo's request remain.
  EXPECT_EQ(queue.size(), 2u);
  Seconds(80);
  EndSong(ada);
  // The song has been sung by now, so nothing more is returned to Ben after he left.
  EXPECT_EQ(Base(ben).mcash, 40);
}

TEST_F(KaraokeRules, ABrieflyDisconnectedAnchorKeepsTheRoomAndRequests) {
  MakeAdaAnchorAndFundBen();
  OpenKaraokeRoom(ROOMKIND::ROOMKIND_ANCHOR);
  Request(ben, kSong);
  const int before = number;
  Disconnect(ada);
  Seconds(10);
  Reconnect();
  OpenKaraokeRoom(ROOMKIND::ROOMKIND_ANCHOR);  // Ada reopens her room after her client restarted
  // Reopening within the time her place is kept leads Ada back to the same room, with Ben's
  // request still paid and ready to start.
  EXPECT_EQ(number, before);
  // Waits on, to show that the earlier disconnection doesn't close the room afterwards.
  Seconds(10);
  EXPECT_TRUE(ben.Heard<CS_PacketRoomLeaveRes>().empty());
  EXPECT_EQ(Base(ben).mcash, 40);
  EXPECT_EQ(Start(ada), ERROR_NONE);

  Disconnect(ada);
  Seconds(Server::Lobby::kPlaceIsKept + 1);
  EXPECT_EQ(ben.Heard<CS_PacketRoomLeaveRes>().size(), 1u) << "nobody waits longer";
  // The song had begun but wasn't finished, so its 10 come back as well.
  EXPECT_EQ(Base(ben).mcash, 50);
}

TEST_F(KaraokeRules, InhabitantsRequestSongsFromAnAnchorWithoutRequests) {
  // An anchor enters her own room by this number, and doing so opens it. For others there is no
  // such room.
  number = Server::Anchors::kOwnRoom;
  EXPECT_EQ(Enter(ada, ""), ERROR_ROOMENTER_FIELD_NOT_EXIST) << "she is no anchor yet";
  server.Do([&] { Server::Anchors::Appoint(server, ada.usersn); });
  ASSERT_EQ(Enter(ada, ""), ERROR_NONE) << "it opens by that";
  // Nobody has requested a song for 70 seconds, so an inhabitant does, at the price of 10.
  Seconds(70);
  auto queue = ada.Ask<CS_PacketAchorSonglistRes, CS_PacketAchorSonglistReq>()->songlist;
  ASSERT_EQ(queue.size(), 1u);
  EXPECT_EQ(queue[0]->mcash, 10);
}

// Copies the database as a killed server would leave it. `rich` has a full purse, which must not stop the
// later refund of `payer`.
TEST(KaraokeRequests, PendingRequestsAreRefundedOnceAfterAKill) {
  namespace fs = std::filesystem;
  // The process id keeps test runs that go on at the same time out of each other's folders.
  const fs::path folder = fs::temp_directory_path() / Format("paid_requests_{0}", getpid());
  fs::create_directories(folder / "live");
  int payer = 0, rich = 0;
  {
    GameServer server({.database = folder / "live/store"});
    Guest ada(server, "Ada"), cleo(server, "Cleo"), ben(server, "Ben");
    payer = ben.usersn;
    rich = cleo.usersn;
    server.Do([&] {
      Server::Players::Base(server, payer).mcash = 50;
      Server::Anchors::Appoint(server, ada.usersn);
      // Opens the room and seats both players directly, because this test has no `Hall` to do it.
      auto& room = Server::Anchors::OpenRoom(*server.FindPlayer(ada.usersn));
      Server::Rooms::Seat(room, *server.FindPlayer(payer), 1);
      Server::Rooms::Seat(room, *server.FindPlayer(rich), 2);
    });
    cleo.Send<CS_PacketAchorAddsongReq>([](auto& request) { request.musicid = 20021; });
    // Three songs at 10 leave 20, and withdrawing 20022 returns 10, hence 30. Cleo's earlier
    // request for 20021 doesn't stop Ben from asking for it too.
    for (int song : {20021, 20022, 20023})
      ben.Send<CS_PacketAchorAddsongReq>([&](auto& request) { request.musicid = song; });
    ben.Send<CS_PacketAchorDelsongReq>(
        [&](auto& request) { request.usersn = payer, request.musicid = 20022; });
    server.Do([&] {
      EXPECT_EQ(Server::Players::Base(server, payer).mcash, 30);
      // A purse at the highest value can't take a refund without overflowing.
      Server::Players::Base(server, rich).mcash = INT32_MAX;
    });
    // Copied while the server still runs, so an orderly shutdown can't settle the requests first.
    server.Do([&] { fs::copy(folder / "live", folder / "left"); });
  }
  // The first start refunds Ben's two open songs, 30 + 20 = 50. The second start, on the same
  // files, must not pay again.
  for (int start = 0; start < 2; ++start) {
    GameServer server({.database = folder / "left/store"});
    server.Do([&] {
      EXPECT_EQ(Server::Players::Base(server, payer).mcash, 50);
      // Cleo's refund doesn't fit her purse, so she gets a letter, and still just one after the
      // second start.
      EXPECT_EQ(server.store.Get<Kept::Mailbox>(rich).letters.size(), 1u);
    });
  }
  fs::remove_all(folder);
}
