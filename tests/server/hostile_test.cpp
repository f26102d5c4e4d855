// Tests hostile clients that guess passwords, flood the server, send false data, or never read.
#include <gtest/gtest.h>

#include <future>

#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "engine/base/log_watch.hpp"
#include "engine/device/device.hpp"
#include "server/core/checks.hpp"
#include "server/core/results.hpp"
#include "tests/errors.hpp"
#include "tests/server/guest.hpp"
#include "tests/server/handler_replacement.hpp"
#include "tests/server/raw_connection.hpp"

namespace {

using namespace Qm;
using namespace Server;
using enum ret_error_code;

// Another loopback address, so that the server sees these connections come from a different place
// than those from 127.0.0.1.
constexpr const char* kElsewhere = "127.0.0.2";

// The server is declared before `line`, because the connection needs its port, and is destroyed
// after it.
struct Hostile : testing::Test {
  Hostile() { Time::Turn(0); }
  // The digest is computed once and shared, so that many accounts can be added quickly.
  void Register(int accounts) {
    const std::string digest = Accounts::Digest("her password");
    server.Do([&] {
      for (int account = 0; account < accounts; ++account) server.accounts.Add(AccountName(account), digest);
    });
  }
  static std::string AccountName(int account) { return Format("player{0}", account); }
  // Sends a hundred sign-ins without the password over one new connection. Refusals for other
  // reasons, such as kTooManyTries, are not counted, and the loop ends when no further answer
  // comes.
  int GuessPassword(int account,
                    const std::string& from = kElsewhere) {  // returns how many guesses were checked
    RawConnection stranger(server.Port(), from.c_str());
    stranger.SendRequest<CS_PacketLoginLoginReq>(
        [&](auto& request) { request.username = AccountName(account); }, 100);
    int wrong = 0;
    while (auto answer = stranger.Hear<CS_PacketLoginLoginRes>()) wrong += answer->res == kWrongPassword;
    return wrong;
  }
  ret_error_code SignIn(int account, const char* from = "127.0.0.1") {
    return RawConnection(server.Port(), from).SignIn(AccountName(account), "her password");
  }
  GameServer server;
  RawConnection line{server.Port()};
};

// Three rules meet here: an address has 5 wrong tries for each account and 40 in all, and neither
// limit touches other addresses or people who have already signed in from there.
TEST_F(Hostile, WrongPasswordsLockOnlyTheGuessingAddress) {
  constexpr int kAccounts = 30;
  Register(kAccounts);
  // Makes the address known for account 9 before the guessing begins. That is why this player gets
  // in below, while account 10, which was never used there, is turned away.
  EXPECT_EQ(SignIn(9, kElsewhere), ERROR_NONE);
  EXPECT_EQ(GuessPassword(0), 5);
  EXPECT_EQ(GuessPassword(0), 0) << "a new line does not begin anew";
  EXPECT_EQ(SignIn(0), ERROR_NONE) << "a stranger has locked her out";
  int wrong = 5;
  // Eight more accounts with 5 tries each would make 45 with the first five; the limit of the
  // address stops the count at 40.
  for (int account = 1; account < 9; ++account) wrong += GuessPassword(account);
  EXPECT_EQ(wrong, 40) << "who tries one account after the other";
  EXPECT_EQ(SignIn(10, kElsewhere), kTooManyTries);
  EXPECT_EQ(SignIn(9, kElsewhere), ERROR_NONE) << "she plays beside the stranger";
  RawConnection newcomer(server.Port(), kElsewhere);
  newcomer.SendRequest<CS_PacketLoginRegisterReq>(
      [](auto& request) { request.username = "newcomer", request.passwd = "her password"; });
  EXPECT_EQ(newcomer.Hear<CS_PacketLoginRegisterRes>()->res, ERROR_NONE);
  EXPECT_EQ(newcomer.SignIn("newcomer", "her password"), ERROR_NONE) << "and begins there";
  // The locks last a minute.
  Time::Turn(61);
  EXPECT_EQ(SignIn(0, kElsewhere), ERROR_NONE);

  std::deque<RawConnection> friends;  // friends who sign in at the same time
  for (int account = 0; account < kAccounts; ++account)
    friends.emplace_back(server.Port()).SendRequest<CS_PacketLoginLoginReq>([&](auto& request) {
      request.username = AccountName(account), request.passwd = "her password";
    });
  for (auto& each : friends) EXPECT_EQ(each.Hear<CS_PacketLoginLoginRes>()->res, ERROR_NONE);
}

TEST_F(Hostile, GuessingFromManyAddressesLocksNoOwnerOut) {
  constexpr const char* kHers = "127.0.0.9";
  Register(1);
  int wrong = 0;
  // Five addresses with 5 tries each make 25. After that the account itself is under attack, and
  // an address that is new to it gets a single try.
  for (int host = 2; host < 7; ++host) wrong += GuessPassword(0, Format("127.0.0.{0}", host));
  EXPECT_EQ(wrong, 25);
  EXPECT_EQ(GuessPassword(0, "127.0.0.7"), 1) << "from now on each has one try in a minute";
  EXPECT_EQ(SignIn(0, kHers), ERROR_NONE) << "so she has hers, though she has never been here";
  // Having signed in from here, she has five tries at this address again. The stranger who uses
  // them up locks it, but for a known address eleven seconds are enough to open it, not the minute
  // that others wait.
  EXPECT_EQ(GuessPassword(0, kHers), 5);
  EXPECT_EQ(SignIn(0, kHers), kTooManyTries);
  Time::Turn(11);
  EXPECT_EQ(SignIn(0, kHers), ERROR_NONE) << "where she plays, a stranger holds her up for seconds only";
}

// The answer 293222 shows the turns: the first job of address 2 is already running, then 9 and 3
// each get one although they asked last, and the other three jobs of address 2 follow.
TEST_F(Hostile, AddressesTakeTurnsWithSlowWork) {
  std::promise<void> begun, mayEnd;
  std::string order;
  std::atomic<int> asked = 0;
  server.Replace<CS_PacketGsListReq>([&](Session& session, const auto&) {
    // Taken here and copied into the job, because `asked` will have grown by the time the job
    // runs.
    const bool isFirst = ++asked == 1;
    session.RunInBackground(
        [&, isFirst, host = session.Address().back()] {
          if (isFirst) begun.set_value(), mayEnd.get_future().wait();
          order += host;
        },
        [](Session& session) { session.Send<CS_PacketGsListRes>(); });
  });
  std::deque<RawConnection> callers;
  // Each request must have reached its handler before the next is sent, or the order of arrival
  // would be left to chance. After the first one the loop also waits until its job is running, so
  // that the others really queue behind it.
  for (int host : {2, 2, 2, 2, 9, 3}) {
    callers.emplace_back(server.Port(), Format("127.0.0.{0}", host).c_str())
        .SendRequest<CS_PacketGsListReq>();
    while (asked < std::ssize(callers)) std::this_thread::yield();
    if (asked == 1) begun.get_future().wait();
  }
  // `asked` rises before the handler hands over its job. The empty call lets the last handler
  // finish, so that all jobs are queued when the first is released.
  server.Do([] {});
  mayEnd.set_value();
  for (auto& caller : callers) caller.Hear<CS_PacketGsListRes>();
  EXPECT_EQ(order, "293222");
}

TEST_F(Hostile, ReconnectingDoesNotResetRateLimits) {
  // Carries the result of the limiter back in `inLobby`: two calls a minute are allowed.
  server.Replace<CS_PacketInviteReq>([](Session& player, const auto&) {
    player.Send<CS_PacketSetInLobbyRes>(
        [&](auto& push) { push.inLobby = player.IsWithinRateLimit("topic", 2, 60); });
  });
  auto isAllowed = [](RawConnection& player) {
    return player.Ask<CS_PacketSetInLobbyRes, CS_PacketInviteReq>()->inLobby;
  };
  line.EnterAsGuest();
  EXPECT_TRUE(isAllowed(line));
  // Both connections enter with the same default device and so as the same player. One of the two
  // calls was spent on the first connection; hence the second connection has one left, and the
  // next is refused.
  RawConnection again(server.Port());
  again.EnterAsGuest();
  EXPECT_TRUE(isAllowed(again));
  EXPECT_FALSE(isAllowed(again));
  Time::Turn(61);
  EXPECT_TRUE(isAllowed(again));
}

// Players at one address cannot flood a client, whichever feature they use.
TEST_F(Hostile, MessagesFromACrowdedAddressAreLimited) {
  // Each request makes the server send a message to every player, so the crowd would cause 10 * 90
  // = 900 messages to `line`. Less than half of them may arrive.
  constexpr int kCrowd = 10, kTimes = 90;  // 90 requests are below each player's limit
  server.Replace<CS_PacketInviteReq>([](Session& player, const auto&) {
    for (Session* other : player.server.Players()) other->Send<CS_PacketSetInLobbyRes>();
  });
  line.EnterAsGuest();
  std::deque<RawConnection> crowd;
  for (int i = 0; i < kCrowd; ++i)
    crowd.emplace_back(server.Port(), kElsewhere).EnterAsGuest(1, Format("a device with number {0}", i));
  for (auto& stranger : crowd) stranger.SendRequest<CS_PacketInviteReq>(nullptr, kTimes);
  // Pings until nothing but the answer to the ping has come within a tenth of a second, and
  // returns the number of messages received so far. The count is complete only then, since
  // messages may still be under way after the requests have been served.
  const auto hearAll = [&] {
    int before = 0;
    do {
      before = line.heard + 1;  // + 1 for the answer to the ping
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
      line.Ask<CS_PacketLoginPingRes, CS_PacketLoginPingReq>();
    } while (line.heard > before);
    return before;
  };
  const int heard = hearAll();
  EXPECT_LT(heard, kCrowd * kTimes / 2);
  RawConnection friendly(server.Port());
  friendly.EnterAsGuest(1, "the device of a friend");
  friendly.SendRequest<CS_PacketInviteReq>(nullptr, kTimes);
  friendly.Ask<CS_PacketLoginPingRes, CS_PacketLoginPingReq>();  // waits until the invitations are served
  // All 90 messages of the friend must arrive on top of the earlier ones, although the crowd has
  // used up its share.
  EXPECT_GE(hearAll(), heard + kTimes) << "a friend elsewhere is heard as ever";
}

// Twenty clients behind one router walk by joystick in one room.
TEST_F(Hostile, TwentyPlayersAtOneAddressAreNotLimited) {
  constexpr int kPhones = 20, kSeconds = 30, kReportsPerSecond = 4;
  std::deque<RawConnection> party;
  for (int i = 0; i < kPhones; ++i)
    party.emplace_back(server.Port()).EnterAsGuest(1, Format("a device with number {0}", i));
  // Guests have no character yet, and one is needed for entering rooms. Inhabitants already have
  // theirs.
  server.Do([&] {
    for (Session* player : server.Players())
      if (!player->isInhabitant) Players::Make(*player, Format("Friend{0}", player->usersn));
  });
  const auto room = party[0].Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([](auto& request) {
    request.roomname = "Ours";
    request.passwd = "sesame";
    request.roomkind = ROOMKIND::ROOMKIND_SNS;
  });
  for (int i = 1; i < kPhones; ++i)
    ASSERT_EQ((party[i]
                   .Ask<CS_PacketRoomEnterRes, CS_PacketRoomEtnerReq>([&](auto& request) {
                     request.roomno = room->roominfo->roomno;
                     request.passwd = "sesame";
                   })
                   ->res),
              ERROR_NONE);
  for (auto& phone : party) phone.Ask<CS_PacketRoomSlotlistRes, CS_PacketRoomSlotlistReq>();
  const int before = party[0].heard;
  for (int report = 1; report <= kSeconds * kReportsPerSecond; ++report) {
    // Four reports make one second, so the limits see the rate of real phones, however fast the
    // test runs.
    Time::Turn(1.0 / kReportsPerSecond);
    for (auto& phone : party)
      phone.SendRequest<CS_PacketRoomWalkReq>(
          [&](auto& request) { request.posx = static_cast<float>(report % 5); });
    for (auto& phone : party)
      phone.Ask<CS_PacketLoginPingRes, CS_PacketLoginPingReq>();  // a limited client would wait in vain
  }
  // The bound is 20 * 30 * 4 = 2400. The 19 others with 120 reports each make 2280, and the 120
  // answers to this phone's own pings make up the rest.
  EXPECT_GE(party[0].heard - before, kPhones * kSeconds * kReportsPerSecond);
}

// Strangers send slow requests. The first request blocks until the test has sent all of them.
struct BusyServer : Hostile {
  // The ping makes sure that the player's connection is accepted before a request can block the
  // server.
  BusyServer() {
    player.Ask<CS_PacketLoginPingRes, CS_PacketLoginPingReq>();
    // The counters are captured as shared pointers: the members of this struct are destroyed
    // before the server in its base, which may still be working through the queue. The promises
    // are used by the first request alone, so references are enough for them.
    server.Replace<CS_PacketGsListReq>([served = served, &begun = begun, &mayGoOn = mayGoOn](auto&&...) {
      if (!*served) begun.set_value(), mayGoOn.get_future().wait();
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
      ++*served;
    });
    server.Do([&] {  // counts the slow requests served before each answer
      // This hook replaces the sending of answers, so it has to pass the body on itself. As the
      // slow requests are never answered, the value noted last belongs to the ping.
      server.between = [served = served, before = servedBefore](Session& to, const std::string& body) {
        *before = served->load();
        to.SendBody(body);
      };
    });
  }
  // All strangers connect and are answered before the first slow request, which would otherwise
  // keep the later ones from being accepted.
  void SendSlowRequests(int lines, int times) {
    for (int i = 0; i < lines; ++i)
      strangers.emplace_back(server.Port(), kElsewhere).Ask<CS_PacketLoginPingRes, CS_PacketLoginPingReq>();
    for (auto& stranger : strangers) {
      stranger.SendRequest<CS_PacketGsListReq>(nullptr, times);
      // Once the first request blocks in its handler, everything sent afterwards has to queue, and
      // the fairness of the queue can be measured.
      if (&stranger == &strangers.front()) begun.get_future().wait();
    }
  }
  // Queues a ping behind the slow requests, lets the server go on, and returns how many of them
  // were served before the answer. Call it once in a test, because a promise can be fulfilled only
  // once.
  int CountServedBeforePing(RawConnection& one) {
    one.SendRequest<CS_PacketLoginPingReq>();
    mayGoOn.set_value();
    one.Hear<CS_PacketLoginPingRes>();
    return *servedBefore;
  }
  std::promise<void> begun, mayGoOn;
  const std::shared_ptr<std::atomic<int>> served = std::make_shared<std::atomic<int>>(0),
                                          servedBefore = std::make_shared<std::atomic<int>>(0);
  std::deque<RawConnection> strangers;
  RawConnection player{server.Port()};
};

TEST_F(BusyServer, SlowRequestsOfOneConnectionLeaveTurnsToTheOthers) {
  // If requests were served in the order of arrival, all 16 would come before the ping.
  SendSlowRequests(1, 16);
  EXPECT_LT(CountServedBeforePing(player), 8);
}

TEST_F(BusyServer, AnAddressWithManyConnectionsHoldsUpOnlyItself) {
  // Thirty connections send 90 requests in all. If each connection had a turn of its own, about
  // thirty would come before the ping; turns must therefore go by address.
  SendSlowRequests(30, 3);
  EXPECT_LT(CountServedBeforePing(player), 10);
}

TEST_F(BusyServer, AConnectionThatHasClosedGetsOnlyOneTurn) {
  SendSlowRequests(2, 3);
  // The temporary connection closes at the end of this statement, with its 50 requests still
  // unserved.
  RawConnection(server.Port(), kElsewhere).SendRequest<CS_PacketGsListReq>(nullptr, 50);
  mayGoOn.set_value();
  // A connection's requests are served in order, so the answers to these pings show that all
  // earlier ones are done: 2 * 3 from the strangers and 1 from the closed connection make 7.
  for (auto& stranger : strangers) stranger.Ask<CS_PacketLoginPingRes, CS_PacketLoginPingReq>();
  EXPECT_EQ(*served, 7);
}

TEST_F(BusyServer, ManyNewConnectionsAreAcceptedAtOnce) {
  // At 20 ms each these would take two seconds. The forty callers must not need one round of the
  // server each, or the last would wait for far more than 20 requests.
  SendSlowRequests(1, 100);
  std::deque<RawConnection> callers;
  for (int i = 0; i < 40; ++i) callers.emplace_back(server.Port());
  EXPECT_LT(CountServedBeforePing(callers.back()), 20);
}

// The job of `line` stays blocked while another connection gets its answer. The ping on `line`
// itself has to wait, so that the answers of one connection keep their order.
TEST_F(Hostile, SlowWorkHoldsUpOnlyItsOwnConnection) {
  std::promise<void> begun, mayEnd;
  server.Replace<CS_PacketGsListReq>([&](Session& session, const auto&) {
    session.RunInBackground([&] { begun.set_value(), mayEnd.get_future().wait(); },
                            [](Session& session) { session.Send<CS_PacketGsListRes>(); });
  });
  line.SendRequest<CS_PacketGsListReq>();
  line.SendRequest<CS_PacketLoginPingReq>();
  begun.get_future().wait();
  // This has to come before the release: it shows that the server answers while the job is still
  // running.
  RawConnection(server.Port()).Ask<CS_PacketLoginPingRes, CS_PacketLoginPingReq>();
  mayEnd.set_value();
  EXPECT_TRUE(line.Hear<CS_PacketGsListRes>());
  EXPECT_TRUE(line.Hear<CS_PacketLoginPingRes>());
}

TEST_F(Hostile, TheDataOfANewCharacterIsChecked) {
  using Request = CS_PacketCreateCharReq;
  constexpr auto kNoNick = ERROR_ITEM_CHANGE_NICK_INVALID;
  Guest ada(server, "Ada");
  ASSERT_EQ(line.EnterAsGuest(), ERROR_ENTERGAME_NO_CHAR);
  // Starts from a request that would be accepted and lets `change` spoil one part, so each refusal
  // can be traced to that part.
  auto create = [&](std::function<void(Request&)> change) {
    return line
        .Ask<CS_PacketCreateCharRes, Request>([&](auto& request) {
          request.nick = "Jürgen 小";
          request.gender = GENDER::GENDER_FEMALE;
          request.defaultavatar = {20403, 20762};
          change(request);
        })
        ->res;
  };
  // The length is given for the first nick because a plain literal would end at the zero byte.
  for (auto& nick : {std::string("a\0b", 3),
                     {"a\u200bb"},
                     {"\u202eabc"},
                     {"a\xff"},
                     {"a😀"},
                     {"a\u00a0"},
                     {"[b]x"},
                     {"FestivaI"},  // the last letter is a capital i
                     {"G.M. 2"},
                     {"Admin Lisa"},
                     {"Tamboree"},
                     {"Tаmb0ree 2"},  // the first "a" is Cyrillic
                     {"【News】"},
                     {"Nevvs"},
                     {"Grn"},  // reads as "Gm"
                     {"Server News"},
                     {" "},
                     {"far too long a name"}})
    EXPECT_EQ(create([&](auto& request) { request.nick = nick; }), kNoNick) << nick;
  // The order matters at the end: the next to last case is valid and creates the character, and
  // therefore the last one is refused although its nick is fine.
  const std::pair<std::function<void(Request&)>, ret_error_code> cases[] = {
      {[](auto& request) { request.nick = "mikuli"; }, ERROR_ITEM_CHANGE_NICK_ALREADY},  // inhabitant's name
      {[](auto& request) { request.nick = "MikuIi"; }, ERROR_ITEM_CHANGE_NICK_ALREADY},
      {[](auto& request) { request.nick = "Mikul\u04c0"; }, ERROR_ITEM_CHANGE_NICK_ALREADY},
      {[](auto& request) { request.gender = static_cast<GENDER>(77); }, kLooksNotAllowed},
      {[](auto& request) { request.defaultavatar = {23101}; }, kLooksNotAllowed},
      {[](auto& request) { request.defaultavatar = {20400, 20401}; }, kLooksNotAllowed},
      {[](auto& request) { request.skin = 20400; }, kLooksNotAllowed},
      {[](auto& request) { request.birthday = -218'000'000; }, kNoBirthday},  // a date in 2099, overflowed
      {[](auto& request) { request.birthday = Now() + 1'000'000; }, kNoBirthday},
      {[](auto& request) { request.location = "a\nb"; }, kTextNotAllowed},
      {[](auto& request) { request.location = " \u200d "; }, kTextNotAllowed},
      {[](auto& request) { request.sign = "😀"; }, kCannotBeShown},
      {[](auto& request) { request.invitemask = "T77"; }, ERROR_INVITE_MASK_NOTEXIST},
      {[&](auto& request) { request.invitemask = Format("t{0}", ada.usersn); }, ERROR_NONE},
      {[](auto& request) { request.nick = "Again"; }, ERROR_OPERATE_FAILED},
  };
  for (auto& each : cases) EXPECT_EQ(create(each.first), each.second) << "case " << &each - cases;

  auto sign = [](auto& request) { request.sign.assign(60'000, 'x'); };
  EXPECT_EQ((line.Ask<CS_PacketModifyUserRes, CS_PacketModifyUserReq>(sign)->res), kTextNotAllowed);
  auto nobody = [](auto& request) { request.targetsn = INT32_MIN; };
  EXPECT_FALSE((line.Ask<CS_PacketUserinfoDetailRes, CS_PacketUserinfoDetailReq>(nobody)->baseinfo));
  // This connection already belongs to a guest, so it cannot sign in to another account, whatever
  // the password.
  EXPECT_EQ(line.SignIn("guest.0", "whatever"), ERROR_LOGIN_ALREADY_LOGIN);
  // Each request reports a new number, which the server would have to keep. It must refuse at some
  // point before 3000, so that a client cannot fill the storage.
  int guides = 0;
  auto next = [&](auto& request) { request.intro = ++guides; };
  while (guides < 3000 &&
         ada.Ask<CS_PacketIntroUpdateRes, CS_PacketIntroUpdateReq>(next)->res == ERROR_NONE) {
  }
  EXPECT_LT(guides, 3000);
}

TEST(Nicks, AreFoundInUpperAndLowerCase) {
  GameServer server;
  for (auto& [nick, small, capitals] : {std::tuple("Łukasz", "łukasz", "ŁUKASZ"),
                                        {"Šárka", "šárka", "ŠÁRKA"},
                                        {"Işık", "ışık", "IŞIK"},
                                        {"Вика", "вика", "ВИКА"},
                                        {"Ντίνος", "ντίνος", "ΝΤΊΝΟΣ"},
                                        {"νίκη", "Νίκη", "ΝΊΚΗ"}}) {
    Guest owner(server, nick);
    for (auto* typed : {nick, small, capitals})
      server.Do([&] { EXPECT_EQ(Players::Find(server, typed), owner.usersn) << typed; });
  }
}

TEST(Nicks, ThatLookAlikeHaveOneOwner) {
  GameServer server;
  // The others use letters of other scripts or styles, different hyphens and apostrophes, and
  // compatibility forms of Chinese characters. All must lead to the owner of the plain nick.
  for (auto& [nick, others] : std::map<const char*, std::vector<const char*>>{
           {"Peggy", {"Peɡɡy", "Рeggу", "ⓟeggy"}},
           {"Cy-Young", {"Ϲy\u2011Үoung", "cy\u2043young", "ϲy-уoung"}},
           {"Zoë O'Neil", {"Zoё O’Neil"}},
           {"李小龍", {"\uf9e1小\uf9c4"}}}) {
    Guest owner(server, nick);
    for (auto* other : others)
      server.Do([&] { EXPECT_EQ(Players::Find(server, other), owner.usersn) << other; });
  }
}

TEST(OldNicks, CannotBeTakenByLookalikes) {
  Time::Turn(0);
  // Both servers use this file in turn; the first is closed at the end of its block, before the
  // second opens it.
  const std::string file = Device::persistentPath + "/nicks.db", nick = "Мilou";  // the "M" is Cyrillic
  {
    GameServer server({.database = file});
    Guest old(server, nick);
    server.Do([&] {  // removes the lookalike key, which old databases lack
      server.store.SetName<Kept::Character>(LookalikeKey(nick), 0);
      server.store.SetName<Kept::Character>(Lower(nick), old.usersn);
    });
  }
  GameServer server({.database = file});
  RawConnection line(server.Port());
  line.EnterAsGuest();
  auto fill = [](auto& request) {
    request.nick = "Milou";
    request.gender = GENDER::GENDER_FEMALE;
    request.defaultavatar = {20403, 20762};
  };
  // The lookalike key was removed above, so the new server has to find the old nick by other means
  // than an entry written when it was chosen.
  EXPECT_EQ((line.Ask<CS_PacketCreateCharRes, CS_PacketCreateCharReq>(fill)->res),
            ERROR_ITEM_CHANGE_NICK_ALREADY);
}

TEST(OldNicks, ThatLookAlikeStillLeadToTheirOwners) {
  const std::string file = Device::persistentPath + "/alike.db";
  std::map<std::string, int> owners;
  {
    GameServer server({.database = file});
    for (auto& nick : {"Ali", "All", "Peggy", "Peɡɡy"}) {
      Guest old(server, nick);
      owners[nick] = old.usersn;
      // Without its lookalike key the nick does not stand in the way of the next one, so pairs
      // such as "Ali" and "All" can be created side by side.
      server.Do([&] { server.store.SetName<Kept::Character>(LookalikeKey(nick), 0); });
    }
    // The lower-case names are written after all removals. The lookalike key of "Peɡɡy" is
    // "peggy", which is also the lower-case name of "Peggy"; done in one loop, the removal for the
    // one would erase the name of the other.
    server.Do([&] {
      for (auto& [nick, owner] : owners) server.store.SetName<Kept::Character>(Lower(nick), owner);
    });
  }
  // The second start reads the file as the first has left it, so whatever the first start adds
  // must not hide an owner.
  for (int start = 0; start < 2; ++start) {
    GameServer server({.database = file});
    for (auto& [nick, owner] : owners) server.Do([&] { EXPECT_EQ(Players::Find(server, nick), owner); });
  }
}

TEST(OldNicks, AreNotTakenWhenALookalikeIsRenamed) {
  constexpr int kNameCard = 100030;
  GameServer server;
  Guest other(server, "Peɡɡy");
  // Makes room for the second player, whose nick would otherwise be refused as a lookalike.
  server.Do([&] { server.store.SetName<Kept::Character>("peggy", 0); });  // old databases lack this key
  Guest peggy(server, "Peggy");
  server.Do([&] { Server::Bag::Give(server, other.usersn, kNameCard, 1); });
  // The new nick differs from the old in case alone and still resembles "Peggy". The change is
  // allowed, but it may not take over the name under which the other player is found.
  auto inCapitals = [](auto& request) { request.newnick = "PEɡɡY"; };
  EXPECT_EQ((other.Ask<CS_PacketChangeNickRes, CS_PacketChangeNickReq>(inCapitals)->res), ERROR_NONE);
  server.Do([&] { EXPECT_EQ(Players::Find(server, "Peggy"), peggy.usersn); });
}

TEST_F(Hostile, FullServersAndChannelsRefusePlayers) {
  constexpr int kFullServer = 5, kPlaces = 200;
  EXPECT_EQ(line.EnterAsGuest(kFullServer), kServerFull);
  // Fills the first channel with 200 players. A newcomer who names no channel is then led to the
  // second, while asking for the first is refused.
  server.Do([&] {
    for (int usersn = 1; usersn <= kPlaces; ++usersn) server.Admit(usersn);
  });
  line.EnterAsGuest();
  EXPECT_EQ(line.Hear<CS_PacketChannelenterRes>()->channelno, 2);
  auto first = [](auto& request) { request.channelno = 1; };
  EXPECT_EQ((line.Ask<CS_PacketChannelenterRes, CS_PacketChannelenterReq>(first)->res), kChannelFull);
}

TEST_F(Hostile, FloodingRequestsAreServedAtALimitedRate) {
  RawConnection victim(server.Port());
  // The victim has to enter first: the handler below finds it as the player whose number is one
  // less than the sender's.
  victim.EnterAsGuest(1, "the victim's device");
  line.EnterAsGuest();
  int sent = 0;
  const HandlerReplacement<CS_PacketInviteReq> unlimited(server, [&](Session& player, const auto&) {
    player.server.FindPlayer(player.usersn - 1)->Send<CS_PacketInviteRes>();
    ++sent;
  });
  // Waits for `count` messages, then lets ten pings go back and forth so that any excess is
  // served, too. The total is read inside `server.Do` because the handler changes it there.
  auto heard = [&](int count) {
    for (int i = 0; i < count; ++i) victim.Hear<CS_PacketInviteRes>();
    for (int i = 0; i < 10; ++i) victim.Ask<CS_PacketLoginPingRes, CS_PacketLoginPingReq>();
    server.Do([&] { count = sent; });
    return count;
  };
  line.SendRequest<CS_PacketInviteReq>(nullptr, 6000);
  // About a hundred requests may be served at once, however many are waiting.
  const int atOnce = heard(100);
  EXPECT_LE(atOnce, 101);
  Time::Turn(1);
  // One second allows twenty more. The call waits for 19, the fewest that the tolerance of one
  // permits, so that it does not wait for a message that may not come.
  EXPECT_NEAR(heard(19), atOnce + 20, 1);
}

TEST(CrowdOfOneAddress, HasLimitedAccountsAndSilentConnectionsMakeWay) {
  Time::Turn(0);
  GameServer server({.mostFromOneAddress = 3});
  std::deque<RawConnection> strangers;
  // A connection counts as accepted if its ping is answered. Refused ones stay in the deque as
  // well, so `strangers.back()` is the latest attempt in either case.
  auto comes = [&](const char* from = kElsewhere) {
    auto& one = strangers.emplace_back(server.Port(), from);
    one.SendRequest<CS_PacketLoginPingReq>();
    return one.Hear<CS_PacketLoginPingRes>() != nullptr;
  };
  for (int i = 0; i < 3; ++i) {
    ASSERT_TRUE(comes());
    strangers.back().EnterAsGuest(1, Format("device of stranger {0}", i));
  }
  EXPECT_FALSE(comes());
  EXPECT_TRUE(comes("127.0.0.1"));
  // The reference stays valid while the deque grows at its end.
  RawConnection& elsewhere = strangers.back();
  elsewhere.EnterAsGuest();
  // Passes the time in steps of about a minute, in which only the first stranger and the player
  // elsewhere give a sign of life. One long jump would make these two look silent as well.
  auto wait = [&](int minutes) {
    for (; minutes > 0; --minutes) {
      Time::Turn(61);
      server.Do([] {});
      for (auto* plays : {&strangers.front(), &elsewhere})
        plays->Ask<CS_PacketLoginPingRes, CS_PacketLoginPingReq>();
    }
  };
  wait(10);
  EXPECT_FALSE(comes()) << "a phone may lie in a pocket for a while";
  wait(10);
  // Between ten and twenty minutes of silence a connection becomes replaceable when its address
  // has no place left.
  EXPECT_TRUE(comes()) << "two have fallen silent";
  auto join = [&](const char* device) {
    return strangers.back()
        .Ask<CS_PacketLoginRegisterRes, CS_PacketLoginAutoRegisterReq>(
            [&](auto& request) { request.mac = device; })
        ->res;
  };
  // Three accounts have been made from this address, and another device would need a fourth. A
  // known device gets its existing account back and is not counted again; an hour later new
  // accounts are allowed.
  EXPECT_EQ(join("one more device, a fourth"), kTooManyAccounts);
  EXPECT_EQ(join("device of stranger 1"), ERROR_NONE);
  Time::Turn(3600);
  EXPECT_TRUE(comes());
  EXPECT_EQ(join("one more device, a fourth"), ERROR_NONE);
}

TEST_F(Hostile, AConnectionThatNeverSignsInIsClosed) {
  RawConnection player(server.Port());
  line.Ask<CS_PacketLoginPingRes, CS_PacketLoginPingReq>();
  player.EnterAsGuest();
  Time::Turn(61);
  // The ping had been answered before, so it is the missing sign-in that closes the line after a
  // minute. The player who entered as a guest is still served.
  EXPECT_FALSE(line.Hear<CS_PacketLoginPingRes>());
  player.Ask<CS_PacketLoginPingRes, CS_PacketLoginPingReq>();
}

TEST_F(Hostile, AConnectionThatDoesNotReadIsClosed) {
  line.EnterAsGuest();
  bool isThere = true;
  // Each pass queues 20 * 50'000 bytes, one megabyte, which the client never reads. The passes are
  // separate calls so that the server can send, or give up, in between.
  for (int megabytes = 0; isThere && megabytes < 100; ++megabytes)
    server.Do([&] {
      // The guest has the newest login. The session is looked up again in each pass, because a
      // pointer from an earlier one would not survive the closing.
      Session* player = server.FindPlayer(server.store.Highest<Kept::Login>());
      isThere = player != nullptr;
      for (int i = 0; isThere && i < 20; ++i)
        player->Send<CS_PacketLoginLoginRes>([](auto& answer) { answer.reason.assign(50'000, 'x'); });
    });
  EXPECT_FALSE(isThere);
}

TEST_F(Hostile, AMessageWithoutAHandlerLogsOneErrorWithItsName) {
  std::vector<std::string> errors;
  WatchLog([&](LogLevel level, std::string_view text) {
    if (level >= LogLevel::Error) errors.emplace_back(text);
  });
  line.EnterAsGuest();
  line.SendRequest<CS_PacketUpdateBagRes>(nullptr, 3);         // only servers send this message
  line.SendRequest<CS_PacketRoomSlotUserInfoReq>(nullptr, 3);  // refused, as the guest has no character yet
  // The answer to this request also shows that the six before it have been handled, so the list of
  // errors is complete.
  const auto unknown = line.Ask<CS_PacketFriendAcpRes, CS_PacketFriendAcpReq>();
  EXPECT_EQ(unknown->res, kUnknownRequest) << "so that nobody waits for more";
  // The watcher refers to `errors` and has to be removed before the vector is gone.
  WatchLog(nullptr);
  EXPECT_EQ(errors,
            (std::vector<std::string>{"Nobody answers GAME_UPDATE_BAG.",
                                      "the answer to ROOM_GET_SLOTUSERINFO: refused: ERROR_OPERATE_FAILED",
                                      "Nobody answers SOCIAL_FRIEND_ACP."}));
  line.SendRequest<CS_PacketFriendAcpReq>([](auto& request) { request.unknownMembers = "\x1a\x7f"; });
  EXPECT_FALSE(line.Hear<CS_PacketFriendAcpRes>()) << "the end of the line, as for anything damaged";
}

TEST_F(Hostile, ARefusalRepeatsNoPassword) {
  // Makes the handler fail after the request has been read, so that the server has to compose the
  // refusal itself.
  const HandlerReplacement<CS_PacketLoginRegisterReq> failing(
      server, [](Session&, auto&) { throw std::runtime_error("the disk is damaged"); });
  ExpectErrors("the disk is damaged");
  const auto refused = line.Ask<CS_PacketLoginRegisterRes, CS_PacketLoginRegisterReq>([](auto& request) {
    request.username = "adalovelace";
    request.passwd = "her password";
  });
  // Checks two things at once: the answer repeats the user name, and its password is empty.
  EXPECT_EQ(refused->username + refused->passwd, "adalovelace");
}

}  // namespace
