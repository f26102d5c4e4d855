/*
 * Runs servers inside the test process and talks to them over real sockets, mostly through the
 * client's own network code. Connect opens the link and fetches the key, SignIn and the request to
 * enter come after it, and Ask sends one request and waits for its answer. The client only
 * advances while WaitUntil runs its frames, so a test has to wait there for anything to arrive.
 * The server's state is reached through server.Do.
 */
#include "server/core/game_server.hpp"

#include <gtest/gtest.h>

#include <fstream>

#include "client/net/client.hpp"
#include "client/net/udp_client.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/voice.hpp"
#include "client/ui/overlay/dynamic_activity_mgr.hpp"
#include "client/ui/overlay/red_dot_manager.hpp"
#include "engine/objects/world.hpp"
#include "server/core/every.hpp"
#include "server/player/players.hpp"
#include "tests/errors.hpp"
#include "tests/server/guest.hpp"
#include "tests/server/handler_replacement.hpp"

namespace {

using namespace Qm;

class GameServerTest : public testing::Test {
 protected:
  // The client's objects are singletons that outlive a test. Clearing them gives the next test a
  // new client without an old connection, dots or news.
  void TearDown() override { Singletons::Clear(); }

  // Registers by device. The same device text gets the same account back, which the first test
  // checks across a restart. Within this fixture the name hides the type Guest, which the clock
  // test at the end uses.
  std::string Guest() {
    return Ask<CS_PacketLoginRegisterRes, CS_PacketLoginAutoRegisterReq>(
               [](auto& request) { request.mac = "0123456789abcdef"; })
        ->username;
  }

  template <class F>
  static bool WaitUntil(F test) {
    // Each round sleeps for at least a millisecond, so this gives up after five seconds or a
    // little more. The test is called once more for the return value and must therefore bear
    // repetition.
    for (int i = 0; i < 5000 && !test(); ++i) {
      World::Frame(0.001);
      Client::Instance().Update(0.001f);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return test();
  }

  // Sends a request; returns the answer, or null if none comes.
  template <class Answer, class Request>
  std::shared_ptr<Answer> Ask(std::function<void(Request&)> fill = nullptr) {
    std::shared_ptr<Answer> answer;
    // Declared after `answer`, so that it ends first: its callback writes to that variable. It is
    // in place before the request goes out.
    MessageSubscription listening(Client::Dispatcher(), Answer::kFamily, Answer::kMessage,
                                  [&](const Bytes& stream) { answer = Message::Read<Answer>(stream); });
    auto request = Message::New<Request>();
    if (fill) fill(*request);
    Client::Channel().Send(request);
    // A closed connection ends the wait at once, since no answer can come any more. The result is
    // null then.
    WaitUntil([&] { return answer || !Client::Instance().tcpClient->IsConnected(); });
    return answer;
  }

  // Returns nothing because the ASSERT macros need a void function. The key request must come
  // first, as it travels before both sides share a key.
  void Connect(GameServer& server) {
    bool connected = false;
    Client::Instance().tcpClient->Connect("127.0.0.1", server.Port(),
                                          [&](bool success) { connected = success; });
    ASSERT_TRUE(WaitUntil([&] { return connected; }));
    auto reply = Ask<CS_PacketLoginKeyRes, CS_PacketLoginKeyReq>();
    ASSERT_TRUE(reply && reply->key.size() == 8);
    Bytes key;
    // The key arrives as eight integers, each of which holds one byte.
    for (int byte : reply->key) key += static_cast<char>(byte);
    Client::Channel().SetKey(key);
  }

  // Returns -1 if the connection ends or no answer comes, so that such a case never passes for
  // ERROR_NONE.
  ret_error_code SignIn(const std::string& name, const std::string& password) {
    auto answer = Ask<CS_PacketLoginLoginRes, CS_PacketLoginLoginReq>([&](auto& request) {
      request.username = name;
      request.passwd = password;
    });
    return answer ? answer->res : static_cast<ret_error_code>(-1);
  }

  // Takes a guest account straight from the server, which fills in the password, and signs in with
  // it over the network. Another device text gives another account, which is how a test gets two
  // players. The answer to the last request is not checked, since a new guest has no character
  // yet.
  void Enter(GameServer& server, const std::string& device = "0123456789abcdef") {
    Connect(server);
    std::string name, password;
    server.Do([&] { name = server.store.Get<Kept::Login>(server.accounts.Guest(device, password)).name; });
    ASSERT_EQ(SignIn(name, password), ret_error_code::ERROR_NONE);
    Ask<CS_PacketEnterGameRes, CS_PacketEnterGameReq>([](auto& request) { request.gsid = 1; });
  }
};

TEST_F(GameServerTest, KeepsAccountsWithoutTheirPasswords) {
  // The process id keeps test runs that happen at the same time out of each other's files.
  auto folder = std::filesystem::temp_directory_path() / Format("game_server_test_{0}", getpid());
  std::string file = (folder / "server.db").string(), guest;
  {
    GameServer server({.database = file});
    Connect(server);
    auto registered = Ask<CS_PacketLoginRegisterRes, CS_PacketLoginRegisterReq>([](auto& request) {
      request.username = "Mika.Hale";
      request.passwd = "jingle-jangle";
    });
    EXPECT_EQ(registered->res, ret_error_code::ERROR_NONE);
    guest = Guest();
  }
  GameServer server({.database = file});
  Connect(server);
  EXPECT_EQ(Guest(), guest);
  // The beginning of the right password must not be enough. The name, however, was registered as
  // "Mika.Hale" and is found in lower case.
  EXPECT_NE(SignIn("mika.hale", "jingle"), ret_error_code::ERROR_NONE);
  EXPECT_NE(SignIn("nobody", "jingle-jangle"), ret_error_code::ERROR_NONE);
  EXPECT_EQ(SignIn("mika.hale", "jingle-jangle"), ret_error_code::ERROR_NONE);
  // Searches the raw bytes of the database. Finding the name proves that the account is in them,
  // without which the two failed searches below would mean nothing.
  std::ifstream in(file);
  std::string kept(std::istreambuf_iterator<char>(in), {});
  EXPECT_NE(kept.find("Mika.Hale"), std::string::npos);
  EXPECT_EQ(kept.find("jingle"), std::string::npos);
  EXPECT_EQ(kept.find("0123456789abcdef"), std::string::npos);
  std::filesystem::remove_all(folder);
}

TEST_F(GameServerTest, DisconnectsInvalidClientsAndServesTheOthers) {
  GameServer server;
  std::atomic<int> ended = 0;
  SocketLoop loop;
  // Declared after the loop, so that the connections are destroyed before the loop they use.
  std::vector<std::unique_ptr<TcpConnection>> lines;
  for (const char* nonsense :
       {"GET / HTTP/1.1\r\n\r\n", "\x01\x01", "\x08\x01garbage and more of it, more than was told"}) {
    // `line` refers to an element of the vector, which moves when the vector grows. The callback
    // therefore captures the connection behind the pointer, which stays in place.
    auto& line = lines.emplace_back(std::make_unique<TcpConnection>(loop));
    line->Open("127.0.0.1", server.Port(), 5,
               {.opened =
                    [&line = *line, text = std::string(nonsense)] {
                      for (int i = 0; i < 10000; ++i) line.Send(text);
                    },
                .closed = [&](const std::string&) { ++ended; }});
  }
  EXPECT_TRUE(WaitUntil([&] { return ended == 3; }));
  // An ordinary client must still be served after the three bad ones.
  Connect(server);
  EXPECT_FALSE(Guest().empty());
}

TEST_F(GameServerTest, SendsDotsAndNewsToTheClient) {
  constexpr auto letters = REDPOINT::REDPOINT_NOTE;
  Client::Instance().SetServerTime(1'700'000'000);
  GameServer server;
  Enter(server);
  // Lights the dot on the server only; the client learns of it by asking below.
  server.Do([&] { Server::Dots::Light(server, server.Players().at(0)->usersn, REDPOINT::REDPOINT_NOTE); });
  auto& dots = RedDotManager::Instance();
  auto& news = DynamicActivityMgr::Instance();
  auto asked = [&] { return server.Received<CS_PacketRedPointReq>().size(); };
  dots.GetAllRedPoint();
  news.StartMsgRefresh();
  ASSERT_TRUE(WaitUntil([&] { return dots.IsRedDot(letters) && news.GetUnRedMsgNum() == 1; }));
  const auto kinds = asked();
  dots.GetAllRedPoint();  // sends nothing, so soon after the previous request
  // Hidden on the client first, so that the dot can only be lit again by the server's answer.
  dots.HideRedDot(letters);
  dots.RedDotReq(letters, true);
  EXPECT_TRUE(WaitUntil([&] { return dots.IsRedDot(letters); }));
  // One request more, not two: RedDotReq reached the server, while the repeated GetAllRedPoint
  // sent nothing.
  EXPECT_EQ(asked(), kinds + 1);

  const auto system = MessageType::MessageType_System;
  news.SendRedReq(system, 1);
  news.SendDynamicListReq();
  // The unread number is read only after the refresh event, when the answer to the new list
  // request has been taken in.
  bool again = false;
  EventSubscription listening(MH_DyMsg, MA_Refresh, [&](Args) { again = true; });
  EXPECT_TRUE(WaitUntil([&] { return again; }));
  EXPECT_EQ(news.GetUnRedMsgNum(), 0);
}

TEST_F(GameServerTest, PlayersOnTheSquareAreNotifiedOfDepartures) {
  GameServer server;
  auto& client = Client::Instance();
  // Uses the nick as the device as well, so Juno and Milo get accounts of their own.
  auto create = [&](const char* nick) {
    Enter(server, nick);
    Ask<CS_PacketCreateCharRes, CS_PacketCreateCharReq>([&](auto& request) {
      request.nick = nick;
      request.gender = GENDER::GENDER_FEMALE;
      request.defaultavatar = {20400, 20762};
    });
    Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>();
  };
  create("Juno");
  // Client holds one connection at a time. This reference keeps Juno's alive while a new one takes
  // its place for Milo, so that both are on the server together.
  Ref<TCPClient> first = client.tcpClient;
  client.tcpClient = new TCPClient;
  create("Milo");
  std::string left;
  MessageSubscription listening(
      Client::Dispatcher(), CS_PacketLeaveUserRes::kFamily, CS_PacketLeaveUserRes::kMessage,
      [&](const Bytes& stream) { left += Message::Read<CS_PacketLeaveUserRes>(stream)->nick; });
  // Closes Juno's link without a farewell. The notice then arrives over Milo's connection, the
  // only one still open.
  first->Close();
  EXPECT_TRUE(WaitUntil([&] { return left == "Juno"; }));
  DestroyNow(first.get());
}

TEST_F(GameServerTest, TheVoiceLinkOpensWithATicketAndAnswersProbes) {
  GameServer server;
  Enter(server);
  auto relay = Ask<CS_PacketRoomGetUdpAddrRes, CS_PacketRoomGetUdpAddrReq>();
  ASSERT_EQ(relay->ip, "127.0.0.1");
  int number = 0;
  server.Do([&] { number = server.Players().at(0)->usersn; });

  // The callback for received bytes runs on another thread than the test, so `heard` is used under
  // this lock.
  std::mutex mutex;
  std::string heard, errors;
  UDPClient voice;
  voice.StartReceive(
      relay->ip, relay->port,
      [&](const Bytes& bytes, int) {
        std::scoped_lock lock(mutex);
        heard += bytes + "|";
      },
      [&](const std::string& error) { errors += error; });
  // A greeting consists of the player's number as four raw bytes, in the machine's own byte order,
  // and the ticket after them.
  auto tell = [&](UDPClient& from, int id) {
    const Bytes bytes(Bytes(reinterpret_cast<const char*>(&id), 4) + *relay->ticket);
    from.Send(bytes, static_cast<int>(bytes.size()));
  };
  auto hears = [&](const std::string& expected) {
    return WaitUntil([&] {
      std::scoped_lock lock(mutex);
      return heard == expected;
    });
  };
  // Neither this greeting nor the probe sent before the right one may be answered. The comparison
  // with "\1|" covers the whole of what was heard, so an earlier reply would make it fail.
  tell(voice, number + 1);  // another player's number: no answer
  voice.Send(Bytes("a probe of 12"), 12);
  tell(voice, number);
  EXPECT_TRUE(hears("\1|"));
  // The text has 13 characters but only 12 are sent, so the echo ends in "a probe of 1".
  voice.Send(Bytes("a probe of 12"), 12);
  EXPECT_TRUE(hears("\1|a probe of 1|"));

  // `errors` has no lock, so it is read only after receiving has stopped.
  voice.StopReceive();
  EXPECT_EQ(errors, "");
}

TEST_F(GameServerTest, AVoiceLinkNeedsTheTicketOfItsConnection) {
  GameServer server;
  Enter(server);
  int number = 0;
  server.Do([&] { number = server.Players().at(0)->usersn; });
  auto relay = Ask<CS_PacketRoomGetUdpAddrRes, CS_PacketRoomGetUdpAddrReq>();
  // Sends a greeting with Ada-like simplicity from a new socket: the same player number each time,
  // but the ticket that is passed in.
  auto listen = [&](UDPClient& client, const Bytes& ticket, std::atomic<int>& heard) {
    const Bytes knock(Bytes(reinterpret_cast<const char*>(&number), 4) + ticket);
    client.StartReceive("127.0.0.1", relay->port, [&](const Bytes&, int) { ++heard; }, [](auto&) {});
    client.Send(knock, static_cast<int>(knock.size()));
  };
  std::atomic<int> heard = 0, stolen = 0;
  UDPClient voice, again, thief;
  listen(voice, *relay->ticket, heard);
  ASSERT_TRUE(WaitUntil([&] { return heard == 1; }));

  Time::Turn(5);  // the player is silent; a client at her address connects without her ticket
  Bytes next;
  // The new ticket comes over the game connection and not over the voice link, so a socket that
  // only knows the player's number does not learn it.
  MessageSubscription listening(
      Client::Dispatcher(), CS_PacketRoomGetUdpAddrRes::kFamily, CS_PacketRoomGetUdpAddrRes::kMessage,
      [&](const Bytes& stream) { next = Message::Read<CS_PacketRoomGetUdpAddrRes>(stream)->ticket.value(); });
  listen(thief, "", stolen);
  ASSERT_TRUE(WaitUntil([&] { return !next.empty(); }));
  EXPECT_NE(next, *relay->ticket);
  // A new socket with the new ticket takes the link over, which raises `heard` to 2.
  listen(again, next, heard);
  EXPECT_TRUE(WaitUntil([&] { return heard == 2; }));
  EXPECT_EQ(stolen, 0);

  Time::Turn(5);  // a router gives the player's socket another port, and she starts to sing
  UDPClient moved;
  moved.StartReceive("127.0.0.1", relay->port, [](auto&, int) {}, [](auto&) {});
  moved.Send(Bytes(1000, 'v'), 1000);
  // `before` is a copy made when the lambda is created, so the wait ends when yet another ticket
  // arrives. Here sound from an unknown port caused it, without any greeting.
  EXPECT_TRUE(WaitUntil([&, before = next] { return next != before; }));
  for (UDPClient* client : {&voice, &again, &thief, &moved}) client->StopReceive();
  Time::UseSystemClock();
}

TEST_F(GameServerTest, CharactersHaveUniqueNamesAndWearOnlyOwnedItems) {
  GameServer server;
  Enter(server);
  auto create = [&](const char* nick) {
    return Ask<CS_PacketCreateCharRes, CS_PacketCreateCharReq>([&](auto& request) {
             request.nick = nick;
             request.gender = GENDER::GENDER_FEMALE;
             request.defaultavatar = {20400, 20762};
           })
        ->res;
  };
  // The account has entered without a character, so there is nothing a change could apply to.
  EXPECT_NE((Ask<CS_PacketModifyUserRes, CS_PacketModifyUserReq>()->res), ret_error_code::ERROR_NONE)
      << "there is nobody to change yet";
  // An empty name, blanks, colour markup, a line break and too many characters must all be
  // refused, and with the same code.
  for (auto* nick : {"", "   ", "[ff0000]Red", "a\nb", "far too long a name for a badge"})
    EXPECT_EQ(create(nick), ret_error_code::ERROR_ITEM_CHANGE_NICK_INVALID) << nick;
  EXPECT_EQ(create("Juno"), ret_error_code::ERROR_NONE);
  EXPECT_NE(create("Juno"), ret_error_code::ERROR_NONE);

  auto wear = [&](int item, bool on) {
    return Ask<CS_PacketItemEquipRes, CS_PacketItemEquipReq>([&](auto& request) {
             request.itemcode = item;
             request.inuse = on;
           })
        ->res;
  };
  auto worn = [&] {
    std::vector<int> items;
    auto self = Ask<CS_PacketUserinfoSelfRes, CS_PacketUserinfoSelfReq>()->userinfo;
    for (auto& item : self->iteminfo)
      if (item->inuse) items.push_back(item->itemcode);
    return items;
  };
  EXPECT_NE(wear(29999, true), ret_error_code::ERROR_NONE);
  // Nothing was bought in this test, so a new character has to own this item from the beginning.
  EXPECT_EQ(wear(23001, true), ret_error_code::ERROR_NONE);
  EXPECT_EQ(worn(), std::vector{23001});
  EXPECT_EQ(wear(23001, false), ret_error_code::ERROR_NONE);
  EXPECT_EQ(worn(), std::vector<int>());

  // The value set here as headurl must come back in the user list as head_url.
  server.Do([&] {
    for (auto* each : server.Players()) Server::Players::Base(server, each->usersn).headurl = "picture";
  });
  auto people = Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>()->userinfo;
  ASSERT_GE(people.size(), 12u);  // the list includes inhabitants
  EXPECT_EQ(people.back()->head_url, "picture");
  auto detail = Ask<CS_PacketUserinfoDetailRes, CS_PacketUserinfoDetailReq>(
      [&](auto& request) { request.targetsn = people.back()->usersn; });
  EXPECT_EQ(detail->baseinfo->nick, people.back()->nick);
  EXPECT_FALSE(detail->baseinfo->defaultavatar.empty());
}

TEST_F(GameServerTest, AMinutelyJobRunsAgainAfterAFailure) {
  ExpectErrors("only once");
  GameServer server;
  // Static, so that the job can count without capturing anything. It is set to 0 separately
  // because it keeps its value if the test is repeated in one process.
  static int times;
  times = 0;
  server.Do([&] {
    Server::Every(server, 60, [](GameServer&) {
      if (++times == 1) throw std::runtime_error("only once");
    });
  });
  Time::Turn(61);
  server.Do([] {});
  // The failed run was the first. After 61 seconds a job with an interval of 60 must have run once
  // more.
  EXPECT_EQ(times, 2);
  Time::UseSystemClock();
}

// A request or timer sees one time of day throughout, though the clock runs on meanwhile.
TEST(ServerClock, StandsStillDuringEachRequestAndTimer) {
  Time::Turn(0);
  GameServer server;
  Guest ada(server, "Ada");
  std::vector<int> seen;
  std::vector<double> real;
  // Reads both clocks twice and turns the time by 1000 seconds in between. The turn happens on
  // another thread, as the time stands still for the thread that serves the request, and join()
  // makes sure that it is done before the second reading.
  const auto look = [&] {
    for (int look = 0; look < 2; ++look) {
      seen.push_back(Server::Now()), real.push_back(Time::Real());
      std::thread([] { Time::Turn(1000); }).join();
    }
  };
  // The handler fills entries 0 and 1 of the lists and its timer entries 2 and 3, so each pair
  // belongs to one piece of work.
  const HandlerReplacement<CS_PacketUserlistReq> answer(server, [&](Session& player, const auto&) {
    look();
    player.After(0, [&](Session&) { look(); });
  });
  ada.Send<CS_PacketUserlistReq>();
  server.Do([] {});
  ASSERT_EQ(seen.size(), 4u);
  for (std::size_t first : {0, 2}) {
    EXPECT_EQ(seen[first], seen[first + 1]);
    EXPECT_EQ(real[first], real[first + 1]);
  }
  // Time stands still only within a piece of work: the timer must see the turns made during the
  // request.
  EXPECT_GT(seen[2], seen[0]);
  Time::UseSystemClock();
}

}  // namespace
