/*
 * Lets guests talk on a running server and checks who hears what, from lines on the square and
 * whispers to horns, banners and speech bubbles. A test sends a request as one guest, reads the
 * result from the reply, and then empties another guest's inbox with Heard() to see what was
 * delivered. Tests reach into the server's own state inside server.Do(), for instance to put an
 * item into a bag or to take a player offline. Mutes, queues and expiry depend on the clock, which
 * the tests turn by hand instead of waiting.
 */
#include "server/chat/talk.hpp"

#include <gtest/gtest.h>

#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/shop.hpp"
#include "engine/device/device.hpp"
#include "server/chat/crier.hpp"
#include "server/core/results.hpp"
#include "server/town/inhabitants.hpp"
#include "server/town/square.hpp"
#include "tests/errors.hpp"
#include "tests/server/full_disk.hpp"
#include "tests/server/guest.hpp"

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr int kBigHorn = 100004;

struct Talking : testing::Test {
  // The clock is shared by the whole process, so it is put back for the tests that follow. The
  // members are destroyed after this body, so server and guests still exist when the clock
  // changes.
  ~Talking() override { Time::UseSystemClock(); }
  template <class Reply, class Request>
  std::shared_ptr<Reply> Say(Guest& who, const std::string& text, int type = 0, int to = 0) {
    return who.Ask<Reply, Request>([&](Request& request) {
      request.content = text;
      request.type = type;
      // Only some chat requests have a target. For the others the assignment is left out at
      // compile time and `to` has no effect, so one helper serves them all.
      if constexpr (requires { request.targetsn; }) request.targetsn = to;
    });
  }
  auto SayOnSquare(Guest& who, const std::string& text, int type = 0) {
    return Say<CS_PacketChatLobbyRes, CS_PacketChatLobbyReq>(who, text, type);
  }
  ret_error_code Whisper(Guest& who, int to, const std::string& text) {
    return Say<CS_PacketChatPrivateRes, CS_PacketChatPrivateReq>(who, text, 0, to)->res;
  }
  // The empty Do() lets the server act on the new time before the test looks at an inbox.
  void Wait(double seconds) {
    Time::Turn(seconds);
    server.Do([] {});
  }

  // Must stay above the guests: members are constructed in this order and destroyed in reverse, so
  // the guests find a server at both ends of their life.
  GameServer server;
  Guest ada{server, "Ada"}, ben{server, "Ben"};
};

}  // namespace

// Each case holds a text, its type and whether it is to be heard. A face is seven characters long,
// so 60 of them make 420, which is still allowed, while one more character is not. The 500 euro
// signs are fewer characters than the 600 letters above them, but take three bytes each in UTF-8,
// 1500 in all.
TEST_F(Talking, OnlyValidTextOfAllowedLengthIsDelivered) {
  std::string faces, wide;
  for (int i = 0; i < 500; ++i) wide += "€";
  for (int i = 0; i < 60; ++i) faces += "[:(12)]";
  const std::tuple<std::string, int, bool> cases[] = {
      {"Hello {0} %s [ff0000]", 0, true},
      {faces, 0, true},
      {faces + "!", 0, false},
      {std::string(60000, '['), 0, false},
      {"bad \xff\xfe", 0, false},
      {"two\nlines", 0, false},
      {"  ", 0, false},
      {"{\"time\":\"3\"}", 1, true},
      {std::string(600, 'v'), 1, false},
      {wide, 1, false},  // too long: a list of 50 waiting texts must fit into a message

      {"what is this", 7, false}};
  for (auto& [text, type, isHeard] : cases) {
    // Keeps the eleven cases apart, so that none is refused for flooding instead of for its text.
    Wait(2);
    EXPECT_EQ(SayOnSquare(ada, text, type)->res, isHeard ? ERROR_NONE : Server::kTextNotAllowed)
        << text.substr(0, 30);
    // `isHeard` converts to 1 or 0, so a valid line must arrive exactly once and a refused one not
    // at all.
    EXPECT_EQ(ben.Heard<CS_PacketChatLobbyRes>().size(), isHeard);
  }
  server.Do([&] { server.FindPlayer(ben.usersn)->channel = 7; });
  SayOnSquare(ada, "Anybody?");
  EXPECT_TRUE(ben.Heard<CS_PacketChatLobbyRes>().empty());
  // Ada is in no room, so there is nobody to deliver the line to.
  EXPECT_EQ((Say<CS_PacketChatRoomRes, CS_PacketChatRoomReq>(ada, "Hi")->res), Server::kNobodyListens);
}

TEST_F(Talking, FloodingTheChatIsLimitedAndThenMuted) {
  std::shared_ptr<CS_PacketChatLobbyRes> last;
  // Forty lines without a pause: six reach Ben, and going on regardless earns a mute of about 120
  // seconds. The mute covers whispers too, and is over after 121 seconds.
  for (int i = 0; i < 40; ++i) last = SayOnSquare(ada, "Me!");
  EXPECT_EQ(ben.Heard<CS_PacketChatLobbyRes>().size(), 6u);
  EXPECT_EQ(last->res, ERROR_CHAT_BANTALK);
  EXPECT_NEAR(last->remainsec, 120, 2);
  EXPECT_EQ(Whisper(ada, ben.usersn, "Me!"), ERROR_CHAT_BANTALK);
  Wait(121);
  EXPECT_EQ(SayOnSquare(ada, "Sorry")->res, ERROR_NONE);
}

TEST_F(Talking, AMuteEndsInTimeWhenTheClockWasSetBack) {
  // In milliseconds, like the time it is added to: 86,400,000, which still fits into an `int` of
  // 32 bits.
  constexpr int kDay = 24 * 60 * 60 * 1000;
  // Ada is muted while the clock is a day ahead. Once it is set back, an end noted as a plain
  // point in time would lie a day and two minutes away, 86,520 seconds instead of 120.
  Time::SetUtc(Time::Utc() + kDay);
  for (int i = 0; i < 40; ++i) SayOnSquare(ada, "Me!");
  Session* line = nullptr;
  server.Do([&] {
    line = server.FindPlayer(ada.usersn);
    // Leave() takes the player out of the game but keeps the session, so the same pointer can
    // enter again below. With the notes gone, the mute has to come from somewhere that outlasts a
    // connection.
    server.Leave(*line);
    line->notes = {};  // simulates a reconnect, which clears `notes`
  });
  Time::SetUtc(Time::Utc() - kDay);
  server.Do([&] {
    server.Enter(*line, 1);
    Server::Raise(*line, Server::Square::Arrived{});
  });
  // Both halves matter: the mute must survive the return, and must still end within its two
  // minutes.
  EXPECT_EQ(SayOnSquare(ada, "Me!")->res, ERROR_CHAT_BANTALK);
  Wait(121);
  EXPECT_EQ(SayOnSquare(ada, "Sorry")->res, ERROR_NONE);
}

TEST_F(Talking, AWhisperWaitsForAnOfflinePlayerUnlessBlocked) {
  Session* bensLine = nullptr;
  // Ben's connection stays open while the server counts him as offline, so the same guest can come
  // back later.
  server.Do([&] { server.Leave(*(bensLine = server.FindPlayer(ben.usersn))); });
  // This result does not mean that the whisper is lost: it is kept, and Ben finds it below. A
  // number that belongs to no player gets a different error.
  EXPECT_EQ(Whisper(ada, ben.usersn, "Call me"), ERROR_CHAT_OFFLINE);
  EXPECT_EQ(Whisper(ada, 999999, "Hello?"), ERROR_SOCIAL_USER_NOEXIST);
  server.Do([&] { server.Enter(*bensLine, 1); });
  // Asking does not use up the waiting whispers: the second call still finds Ada's. They go when
  // Ben deletes them by their sender.
  auto left = [&] { return ben.Ask<CS_PacketLeaveWordRes, CS_PacketLeaveWordReq>()->leaveword; };
  ASSERT_EQ(left().size(), 1u);
  EXPECT_EQ(left()[0]->sourcenick, "Ada");
  ben.Send<CS_PacketLeaveWordDelReq>([&](auto& request) { request.usersn = ada.usersn; });
  EXPECT_TRUE(left().empty());

  ben.Send<CS_PacketBlackListAddReq>([&](auto& request) { request.usersn = ada.usersn; });
  EXPECT_EQ(Whisper(ada, ben.usersn, "Why not?"), ERROR_SOCIAL_BLACKLIST_EXIST);
  EXPECT_TRUE(ben.Heard<CS_PacketChatPrivateRes>().empty());
}

// 61 whispers compete for 50 places. Ada's is the oldest, and would be the first to go if age
// alone decided; as she is Ben's friend, eleven strangers have to give way instead.
TEST_F(Talking, WaitingWhispersOfFriendsOutlastThoseOfStrangers) {
  ben.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = ada.usersn; });
  Session* bensLine = nullptr;
  server.Do([&] { server.Leave(*(bensLine = server.FindPlayer(ben.usersn))); });
  EXPECT_EQ(Whisper(ada, ben.usersn, "Call me"), ERROR_CHAT_OFFLINE);
  for (int i = 0; i < 60; ++i) {
    // A new guest for each whisper, so that no sender runs into the flood limit.
    Guest stranger(server, Format("Stranger{0}", i));
    Whisper(stranger, ben.usersn, "Buy gold");
  }
  server.Do([&] { server.Enter(*bensLine, 1); });
  auto left = ben.Ask<CS_PacketLeaveWordRes, CS_PacketLeaveWordReq>()->leaveword;
  ASSERT_EQ(left.size(), 50u);
  EXPECT_EQ(left[0]->sourcenick, "Ada");
  EXPECT_EQ(left.back()->sourcenick, "Stranger59");
}

TEST_F(Talking, ABigHornIsPaidOnceAndReachesLatecomersOnce) {
  auto blow = [&] { return Say<CS_PacketChatDalabaRes, CS_PacketChatDalabaReq>(ada, "Party!")->res; };
  server.Do([&] {
    // Removes the horns Ada may already own, so that she has exactly one. The second attempt then
    // fails for lack of a horn, which shows that the first was paid for.
    std::erase_if(Server::Bag::Items(server, ada.usersn),
                  [](auto& each) { return each->itemcode == kBigHorn; });
    Server::Bag::Give(server, ada.usersn, kBigHorn, 1);
  });
  EXPECT_EQ(blow(), ERROR_NONE);
  EXPECT_EQ(blow(), ERROR_CHAT_DALABA_NOMONEY);
  EXPECT_EQ(ben.Heard<CS_PacketChatDalabaRes>().size(), 1u);
  EXPECT_EQ(ben.Heard<CS_PacketChatDalabaHenguRes>().size(), 1u);
  constexpr int kNameCard = 100030;
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kNameCard, 1); });
  // The horn was blown under the old name, but Cleo is to see "Marlo": a missed horn carries the
  // sender's name of the moment it is delivered.
  ada.Send<CS_PacketChangeNickReq>([](auto& request) { request.newnick = "Marlo"; });
  Guest cleo(server, "Cleo");
  // The first request brings the horn that Cleo missed, the second nothing, because she has had it
  // by then.
  for (std::size_t missed : {1u, 0u}) {
    cleo.Send<CS_PacketLeaveWordReq>();
    const auto horns = cleo.Heard<CS_PacketLeaveDalabaRes>();
    EXPECT_EQ(horns.size(), missed);
    for (auto& horn : horns) EXPECT_EQ(horn->dalaba.at(0)->sourcenick, "Marlo");
  }
}

// Ben and Cleo block Ada, and Dora does not. Dora's inbox shows that horn and banner really went
// out, so that the empty ones are due to the block. Ada still gets ERROR_NONE and does not learn
// of it.
TEST_F(Talking, HornsAndBannersOfABlockedPlayerAreNotDelivered) {
  constexpr int kSmallHorn = 100051, kRibbon = 100017;
  Guest cleo(server, "Cleo"), dora(server, "Dora");
  server.Do([&] {
    for (int code : {kSmallHorn, kBigHorn, kRibbon}) Server::Bag::Give(server, ada.usersn, code, 1);
  });
  for (Guest* one : {&ben, &cleo})
    one->Send<CS_PacketBlackListAddReq>([&](auto& request) { request.usersn = ada.usersn; });
  EXPECT_EQ((Say<CS_PacketChatXiaolabaRes, CS_PacketChatXiaolabaReq>(ada, "Ben!")->res), ERROR_NONE);
  EXPECT_EQ((Say<CS_PacketChatDalabaRes, CS_PacketChatDalabaReq>(ada, "Ben!")->res), ERROR_NONE);
  ada.Ask<CS_PacketChatHengfuRes, CS_PacketChatHengfuReq>(
      [&](auto& request) { request.itemcode = kRibbon, request.content = "Ben!"; });
  Wait(1);
  EXPECT_TRUE(ben.Heard<CS_PacketChatXiaolabaRes>().empty());
  EXPECT_TRUE(ben.Heard<CS_PacketChatDalabaRes>().empty());
  EXPECT_TRUE(ben.Heard<CS_PacketChatDalabaHenguRes>().empty());
  EXPECT_TRUE(ben.Heard<CS_PacketChatHengfuRes>().empty());
  EXPECT_EQ(dora.Heard<CS_PacketChatDalabaRes>().size(), 1u);
  EXPECT_EQ(dora.Heard<CS_PacketChatHengfuRes>().size(), 1u);
  // Asking for missed horns must not be a way round the block. No message at all passes as well as
  // one with an empty list.
  cleo.Send<CS_PacketLeaveWordReq>();
  for (auto& missed : cleo.Heard<CS_PacketLeaveDalabaRes>()) EXPECT_TRUE(missed->dalaba.empty());
}

TEST_F(Talking, EachBannerRunsToItsEndBeforeTheNext) {
  constexpr int kRibbon = 100017, kRun = 20;
  // Three ribbons for the three banners that are accepted, so the text of 41 letters must be
  // refused without costing one.
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kRibbon, 3); });
  auto fly = [&](const std::string& text) {
    return ada.Ask<CS_PacketChatHengfuRes, CS_PacketChatHengfuReq>(
        [&](auto& request) { request.itemcode = kRibbon, request.content = text; });
  };
  EXPECT_EQ(fly(std::string(41, 'o'))->res, Server::kTextNotAllowed);
  // `listcnt` tells how many banners come before the new one, including the one that runs. The
  // first finds none and the second one; the system's banner then joins the queue, so the last
  // finds three.
  EXPECT_EQ(fly("Ada dances")->listcnt, 0);
  EXPECT_EQ(fly("and sings")->listcnt, 1);
  server.Do(
      [&] { Server::Crier::AnnounceWithBanner(server, HENGFU_TYPE::HENGFU_SYSTEM_GM, "The band plays"); });
  EXPECT_EQ(fly("all night")->listcnt, 3);
  for (auto* text : {"Ada dances", "and sings", "The band plays", "all night"}) {
    const auto seen = ben.Heard<CS_PacketChatHengfuRes>();
    ASSERT_EQ(seen.size(), 1u) << text;
    EXPECT_EQ(seen[0]->content, text);
    // Looks in the middle of the 20 seconds, when the next banner must not have started, and then
    // waits for the rest of them.
    Wait(10);
    EXPECT_TRUE(ben.Heard<CS_PacketChatHengfuRes>().empty()) << "it still runs";
    Wait(kRun - 10);
  }
}

// The crowd shares one address, while Ada and Ben connect from elsewhere and must not suffer from
// its limit.
TEST_F(Talking, ChatLimitByAddressStopsCrowdsButNotParties) {
  constexpr int kRibbon = 100017;
  const char* kThere = "10.0.0.1";
  Time::Turn(0);
  std::vector<Guest> crowd;
  for (int i = 0; i < 90; ++i) crowd.emplace_back(server, Format("Guest{0}", i), kThere);
  // Counts the lines Ben hears when each guest speaks once in `oneIn` seconds. Adding the guest's
  // index spreads them out: with 30 guests and `oneIn` 10, three speak in each second, which makes
  // 90 lines in 30 seconds.
  auto heardIn = [&](int seconds, std::size_t guests, int oneIn) {
    ben.Heard<CS_PacketChatLobbyRes>();
    for (int second = 0; second < seconds; ++second, Wait(1))
      for (std::size_t i = 0; i < guests; ++i)
        if ((static_cast<int>(i) + second) % oneIn == 0) SayOnSquare(crowd[i], "Hello!");
    return ben.Heard<CS_PacketChatLobbyRes>().size();
  };
  EXPECT_EQ(heardIn(30, 30, 10), 90u) << "thirty friends, each with a line in ten seconds";
  Wait(30);
  EXPECT_EQ(heardIn(30, 20, 3), 200u) << "twenty friends, each with a line in three seconds";
  Wait(30);
  // 90 guests with a line every second make 2700 lines, of which at most 200 may arrive. The
  // whispers follow without a pause, so they meet a limit that is already used up.
  EXPECT_LE(heardIn(30, crowd.size(), 1), 200u);
  for (auto& guest : crowd) Whisper(guest, ben.usersn, "Me!");
  EXPECT_LT(ben.Heard<CS_PacketChatPrivateRes>().size(), 20u);
  EXPECT_EQ(SayOnSquare(ada, "Anybody?")->res, ERROR_NONE);

  auto fly = [&](Guest& guest) {
    server.Do([&] { Server::Bag::Give(server, guest.usersn, kRibbon, 1); });
    return guest
        .Ask<CS_PacketChatHengfuRes, CS_PacketChatHengfuReq>(
            [&](auto& request) { request.itemcode = kRibbon, request.content = "Me!"; })
        ->res;
  };
  Wait(20);
  // A banner that flies at once is answered differently from one that has to wait. Of Ada's four,
  // the first flies, the next two wait and the fourth is refused.
  EXPECT_EQ(fly(ada), ERROR_CHAT_NOTICE) << "after the answer comes the banner";
  std::vector<ret_error_code> answers;
  for (int i = 0; i < 3; ++i) answers.push_back(fly(ada));
  EXPECT_EQ(answers, (std::vector{ERROR_NONE, ERROR_NONE, Server::kTooManyBanners})) << "one flies, two wait";
  // All 90 guests try to fill the queue, and Ben must still get a place in it.
  for (auto& guest : crowd) fly(guest);
  EXPECT_EQ(fly(ben), ERROR_NONE);
}

TEST(Banners, QueuedBannersSurviveARestartAndAFullDisk) {
  ExpectErrors("disk I/O error");
  constexpr int kRibbon = 100017, kEndOfFirst = 2;
  const std::string file = Device::persistentPath + "/banners.db";
  Time::Turn(0);
  {
    // The inner block ends this server before the next one opens the same database, as in a
    // restart.
    GameServer server({.database = file});
    Guest ada(server, "Ada");
    server.Do([&] { Server::Bag::Give(server, ada.usersn, kRibbon, 2); });
    for (auto* words : {"One", "Two"})
      ada.Send<CS_PacketChatHengfuReq>(
          [&](auto& request) { request.itemcode = kRibbon, request.content = words; });
  }
  GameServer server({.database = file});
  // 300 seconds would be enough for both banners to run out unseen if they did not wait for a
  // player.
  for (int i = 0; i < 10; ++i) Time::Turn(30), server.Do([] {});  // banners wait until a player is online
  Guest ben(server, "Ben");
  std::vector<std::string> seen;
  for (int i = 0; i < 5; ++i) {
    // Lives for one round of the loop, so the disk is full only during the third of the five
    // turns. SQLite writes its changes to the "-wal" file first, so this is where saving fails.
    std::optional<FullDisk> full;
    if (i == kEndOfFirst) full.emplace(file + "-wal");
    Time::Turn(30);
    server.Do([] {});
    for (auto& banner : ben.Heard<CS_PacketChatHengfuRes>()) seen.push_back(banner->content);
  }
  // Ignores repeats: the first banner is shown again after the disk was full.
  seen.erase(std::unique(seen.begin(), seen.end()), seen.end());
  // std::unique() removes only neighbouring repeats: One, One, Two passes, but One, Two, One would
  // still fail.
  EXPECT_EQ(seen, (std::vector<std::string>{"One", "Two"}));
  Time::UseSystemClock();
}

TEST_F(Talking, AChatBubbleIsBoughtOnceAndExpires) {
  constexpr int kMarigold = 20002, kRoyal = 20009, kPlain = 20001;
  auto buy = [&](int code) {
    return ada.Ask<CS_PacketBuyPenRes, CS_PacketBuyPenReq>([&](auto& request) { request.itemcode = code; })
        ->res;
  };
  auto choose = [&](int code) {
    return ada
        .Ask<CS_PacketSetPaoPaoRes, CS_PacketSetPaoPaoReq>([&](auto& request) { request.paopaocode = code; })
        ->res;
  };
  // The bubble is checked as Ben sees it, by the code on the last line that reached him.
  auto shown = [&] { return SayOnSquare(ada, "Look"), ben.Heard<CS_PacketChatLobbyRes>().back()->bgcode; };
  server.Do([&] { Server::Players::Base(server, ada.usersn).gcash = 4000; });
  // A bubble cannot be chosen before it is bought.
  EXPECT_EQ(choose(kMarigold), ERROR_BUYPEN_FAIL);
  EXPECT_EQ(choose(10001), ERROR_BUYPEN_FAIL);  // 10001 is a pen, not a speech bubble
  EXPECT_EQ(buy(kRoyal), ERROR_BUYPEN_VIP);
  EXPECT_EQ(buy(kMarigold), ERROR_NONE);
  EXPECT_EQ(buy(kMarigold), ERROR_BUYPEN_FAIL);
  EXPECT_EQ(choose(kMarigold), ERROR_NONE);
  EXPECT_EQ(shown(), kMarigold);
  server.Do([&] {
    // 4000 less 1500 for the one purchase: neither the refused bubble nor the second attempt to
    // buy the same one may cost anything.
    EXPECT_EQ(Server::Players::Base(server, ada.usersn).gcash, 2500);
    EXPECT_EQ(Server::Players::Info(server, ada.usersn)->peninfo.size(), 1u);
  });
  // After 31 days the bubble has run out, and Ada's lines show the plain one again without her
  // choosing it.
  Wait(31 * 86400);
  EXPECT_EQ(shown(), kPlain);
}

TEST_F(Talking, AnInhabitantAnswersWhispersOnce) {
  int mika = 0;
  server.Do([&] { mika = Server::Inhabitants::Named(server, "Mikuli").usersn; });
  // The second whisper comes before the first is answered, and both together get a single answer.
  for (const char* text : {"Hi", "Hello?"}) EXPECT_EQ(Whisper(ada, mika, text), ERROR_NONE);
  Wait(3);
  // Whisper() has already taken the replies to Ada's own requests, so what is left comes from the
  // inhabitant.
  const auto answers = ada.Heard<CS_PacketChatPrivateRes>();
  ASSERT_EQ(answers.size(), 1u);
  EXPECT_EQ(answers[0]->sourcesn, mika);
  EXPECT_NE(answers[0]->content.find("Ada"), std::string::npos);
}
