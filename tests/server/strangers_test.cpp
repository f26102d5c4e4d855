// Tests an hour of server time, in which strangers attack while four friends dance.
#include <gtest/gtest.h>

#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/rounds.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/voice.hpp"
#include "engine/http/http.hpp"
#include "server/guilds/guilds.hpp"
#include "server/http/media_service.hpp"
#include "server/media/uploads.hpp"
#include "server/rooms/rooms.hpp"
#include "tests/server/raw_connection.hpp"

namespace {

using namespace Qm;
using enum ret_error_code;

constexpr const char* kPassword = "their password";
constexpr int kRose = 25001;

// Creates the character, then looks its number up by name on the server, without checking the
// reply. So a stranger who comes back to an account that already has this character still gets its
// number.
int CreateCharacter(GameServer& server, RawConnection& line, const std::string& nick) {
  line.Ask<CS_PacketCreateCharRes, CS_PacketCreateCharReq>([&](auto& request) {
    request.nick = nick;
    request.gender = GENDER::GENDER_FEMALE;
    request.defaultavatar = {20403, 20762};
  });
  int usersn = 0;
  server.Do([&] { usersn = Server::Players::Find(server, nick); });
  return usersn;
}

// A player with a connection of its own. Construction registers the account, signs in, enters the
// game and creates the character, in that order and waiting for each reply, so a finished Friend
// can act at once.
struct Friend {
  Friend(GameServer& server, const std::string& nick) : nick(nick), line(server.Port()) {
    line.Ask<CS_PacketLoginRegisterRes, CS_PacketLoginRegisterReq>(
        [&](auto& request) { request.username = nick, request.passwd = kPassword; });
    Enter(line);
    usersn = CreateCharacter(server, line, nick);
    // Inhabitants have higher numbers than players. If the name were taken by one, the lookup
    // would return that inhabitant, and the test would go on with the wrong player.
    EXPECT_LT(usersn, 100'000) << nick << " is an inhabitant's name";
  }
  void Enter(RawConnection& line) {
    EXPECT_EQ(line.SignIn(nick, kPassword), ERROR_NONE);
    line.Ask<CS_PacketEnterGameRes, CS_PacketEnterGameReq>([](auto& request) { request.gsid = 1; });
  }
  template <class Request>
  void Do(std::function<void(Request&)> fill = nullptr) {  // returns when the request is handled
    line.SendRequest<Request>(fill);
    // The requests of one line are handled in order, so the reply to this ping shows that the
    // request before it is done. That spares Do from knowing which reply, if any, belongs to
    // Request.
    line.Ask<CS_PacketLoginPingRes, CS_PacketLoginPingReq>();
  }
  const std::string nick;
  RawConnection line;
  int usersn = 0;
};

// Attackers. Each has its own address, and as many connections and accounts as the server allows.
class Strangers {
 public:
  Strangers(GameServer& server, std::vector<int> targets, int guild, int photo, int room)
      : server(server), targets(std::move(targets)), guild(guild), photo(photo), room(room) {
    for (int i = 0; i < kStrangers; ++i)
      threads.emplace_back([this, address = Format("127.0.0.{0}", 2 + i)] { RepeatAttacks(address); });
  }
  ~Strangers() {
    isOver = true;
    // A thread may be waiting for a reply; cutting the lines ends that wait with an exception. One
    // cut is not enough, as a thread can open another line before it sees isOver, so this repeats
    // until the last one has left its loop.
    for (; running > 0; std::this_thread::yield()) server.CutLines();
    for (auto& thread : threads) thread.join();
  }
  // Counts finished turns of all threads together, for PlayAnHour to wait on. A turn that ends in
  // an exception does not count; one that stops early because the address has enough accounts
  // does.
  std::atomic<int> deeds = 0;

 private:
  static constexpr int kStrangers = 4;

  void RepeatAttacks(const std::string& address) {
    constexpr std::size_t kLines = 120;
    // Keeps old connections open, so that each stranger occupies many at a time. The loop trims
    // them to 120 before a turn opens two more, so there are at most 122.
    std::deque<RawConnection> held;
    for (int turn = 0; !isOver; ++turn) {
      while (held.size() > kLines) held.pop_front();
      try {
        Guess(held.emplace_back(server.Port(), address.c_str()), turn);
        SendSpam(held.emplace_back(server.Port(), address.c_str()), address, turn);
        ++deeds;
      } catch (const std::runtime_error&) {  // the server has disconnected the stranger
      }
    }
    --running;
  }
  static void Guess(RawConnection& line, int turn) {
    line.SendRequest<CS_PacketLoginRegisterReq>([&](auto& request) {
      request.username = Format("stranger.{0}", turn);
      request.passwd = kPassword;
    });
    for (auto* name : {"Ada", "Ben", "Cleo", "Dora", "Gus"})
      line.SendRequest<CS_PacketLoginLoginReq>(
          [&](auto& request) { request.username = name, request.passwd = "?"; });
  }
  void SendSpam(RawConnection& line, const std::string& address, int turn) {
    constexpr int kAccounts = 40;
    // Forty devices for each address, used in rotation: turn 41 comes back as device 1, with the
    // account and the name it had on turn 1.
    const auto result = line.EnterAsGuest(1, Format("the device {0} of {1}", turn % kAccounts, address));
    if (result != ERROR_NONE && result != ERROR_ENTERGAME_NO_CHAR) return;  // the address has enough accounts
    const int usersn = CreateCharacter(server, line, Format("S{0}{1}", address.back(), turn % kAccounts));
    auto rose = std::make_shared<ShopBatch>();
    rose->shopid = {kRose * 10 + 1};
    rose->buycnt = {1};
    for (int target : targets) {
      line.SendRequest<CS_PacketChatPrivateReq>(
          [&](auto& request) { request.targetsn = target, request.content = "Buy gold"; }, 10);
      line.SendRequest<CS_PacketItemShopTakeReq>(
          [&](auto& request) { request.targetsn = target, request.shopbatch = rose; });
      line.SendRequest<CS_PacketCoupleConfessionReq>(
          [&](auto& request) { request.targetsn = target, request.content = "Buy gold"; });
      line.SendRequest<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = target; });
      line.SendRequest<CS_PacketUserinfoDetailReq>([&](auto& request) { request.targetsn = target; }, 10);
    }
    line.SendRequest<CS_PacketGuildAppReq>([&](auto& request) { request.guildid = guild; });
    line.SendRequest<CS_PacketEvaluateMediaReq>(
        [&](auto& request) {
          request.type = EVALUATE_TYPE::EVALUATE_COMMENT;
          request.media_type = MEDIA_TYPE::MEDIA_PHOTO;
          request.mediaid = static_cast<std::uint64_t>(photo);
          request.content = "Buy gold";
        },
        20);
    line.SendRequest<CS_PacketRoomEtnerReq>([&](auto& request) { request.roomno = room; }, 10);
    line.SendRequest<CS_PacketRoomGetUdpAddrReq>(nullptr, 10);
    auto place = line.Ask<CS_PacketGetPhpSvrInfoRes, CS_PacketGetPhpSvrInfoReq>();
    auto scrambled = [](int value) {
      return MediaForm::Scrambled(std::to_string(value), MediaForm::kUsualKey);
    };
    auto form = HttpRequest::Post(Format("http://{0}:{1}/{2}", place->ip, place->port, place->phpname),
                                  {{"usersn", scrambled(usersn)},
                                   {"type", scrambled(static_cast<int>(MEDIA_TYPE::MEDIA_PHOTO))},
                                   {"name", "gold"},
                                   {"goals", scrambled(0)},
                                   {"gamemode", scrambled(0)}});
    form.file = {
        .field = "upfile", .name = "gold.jpg", .type = "image/jpeg", .bytes = std::string(9999, 'g')};
    HttpStream(form).ReadAll();
    line.SendRequest<CS_PacketRoomCreateReq>([](auto& request) { request.roomname = "Buy gold"; });
    // Many of the requests above were sent without waiting. This ping is answered after them, so a
    // turn that gets this far counts as a deed only when the server has worked through all of it.
    line.Ask<CS_PacketLoginPingRes, CS_PacketLoginPingReq>();
  }

  GameServer& server;
  const std::vector<int> targets;
  const int guild, photo, room;
  std::atomic<bool> isOver = false;
  // Starts at the full number instead of being raised by each thread, so that the destructor
  // cannot find zero while a thread has yet to start.
  std::atomic<int> running = kStrangers;
  std::vector<std::thread> threads;
};

// Four friends dance, and send presents to Gus, who is offline. Returns the scores, and what each player
// has afterwards.
std::string PlayAnHour(bool withStrangers) {
  Time::Turn(0);
  GameServer server;
  HttpServer web;
  ServeMedia(web, server, testing::TempDir() + "strangers");
  std::deque<Friend> dancers;
  for (auto* nick : {"Ada", "Ben", "Cleo", "Dora"}) dancers.emplace_back(server, nick);
  auto gus = std::make_unique<Friend>(server, "Gus");
  int guild = 0, photo = 0;
  // Runs while Gus is still in the game, because FindPlayer has to return his session for the
  // photo. He leaves after this, so that what the friends send later reaches him offline.
  server.Do([&] {
    guild = Server::Guilds::Found(server, gus->usersn, "Ours", "");
    Kept::Upload upload;
    upload.type = static_cast<int>(MEDIA_TYPE::MEDIA_PHOTO);
    upload.name = "photo";
    photo = Server::Uploads::AddBundled(*server.FindPlayer(gus->usersn), upload);
  });
  std::vector<int> targets{gus->usersn};
  for (auto& dancer : dancers) {
    targets.push_back(dancer.usersn);
    gus->Do<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = dancer.usersn; });
  }
  gus->Do<CS_PacketLeaveGameReq>();
  Friend& ada = dancers[0];
  const int room = ada.line
                       .Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([](auto& request) {
                         request.roomname = "Ours";
                         request.passwd = "sesame";
                         request.musicid = 20021;
                         request.gamemode = static_cast<GAMEMODE>(Server::kFalling);
                       })
                       ->roominfo->roomno;
  for (auto& dancer : dancers)
    if (&dancer != &ada)
      dancer.Do<CS_PacketRoomEtnerReq>(
          [&](auto& request) { request.roomno = room, request.passwd = "sesame"; });

  // Started only now, since the strangers need the finished numbers of players, guild, photo and
  // room. Being declared after the server and the dancers, it is destroyed before them, which
  // stops the threads while the server still exists.
  std::optional<Strangers> strangers;
  if (withStrangers) strangers.emplace(server, targets, guild, photo, room);
  std::string story;
  // Thirty rounds of 80 seconds of dancing and 40 of rest make 3600 seconds, the hour of the test.
  // Waiting for the strangers adds a little more time to one of the two runs.
  for (int round = 0; round < 30; ++round) {
    for (auto& dancer : dancers)
      if (&dancer != &ada) dancer.Do<CS_PacketRoomReadyReq>([](auto& request) { request.ready = true; });
    ada.line.Ask<CS_PacketGameStartRes, CS_PacketGameStartReq>();
    for (auto& dancer : dancers) dancer.Do<CS_PacketGameSyncReq>();
    for (int seconds = 0; seconds < 80; seconds += 20) {
      Time::Turn(20);
      // The number of perfect hits tells the dancers apart: from 1 for Ada up to 4 for Dora in
      // each of the four steps, which makes 4, 8, 12 and 16 in a round.
      for (std::size_t i = 0; i < dancers.size(); ++i)
        dancers[i].Do<CS_PacketGameInGameReq>([&](auto& request) {
          request.echo = std::make_shared<PacketInGameEcho>();
          request.echo->panding.assign(i + 1, PANJUNG::PERFECT);
        });
    }
    for (auto& dancer : dancers)
      dancer.line.SendRequest<CS_PacketGameEndReq>([](auto& request) { request.score = 1; });
    for (auto& dancer : dancers) {
      story += "\nThe round's result:";
      if (auto results = dancer.line.Hear<CS_PacketGameEndRes>())
        for (auto& record : results->record) story += Format(" {0}", record->score);
    }
    Time::Turn(40);
    // Without strangers this is skipped. With them, the friends' fast clock must not outrun the
    // threads: after the last round, number 29, at least 87 deeds are done.
    while (strangers && strangers->deeds < 3 * round) {  // waits until the strangers have attacked enough
      Time::Turn(0.01);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    Friend& sender = dancers[static_cast<std::size_t>(round) % dancers.size()];
    // Each dancer sends once, in rounds 0 to 3. Later rounds skip this, but only after the wait
    // above, which applies to them too.
    if (round >= std::ssize(dancers)) continue;
    sender.Do<CS_PacketChatPrivateReq>(
        [&](auto& request) { request.targetsn = gus->usersn, request.content = "Call me"; });
    sender.Do<CS_PacketCoupleConfessionReq>(
        [&](auto& request) { request.targetsn = gus->usersn, request.content = "Dance with me?"; });
    sender.Do<CS_PacketItemShopSendReq>([&](auto& request) {
      request.targetsn = gus->usersn;
      request.shopbatch = std::make_shared<ShopBatch>();
      request.shopbatch->shopid = {kRose * 10 + 1};
      request.shopbatch->buycnt = {1};
    });
    sender.Do<CS_PacketGuildAppReq>([&](auto& request) { request.guildid = guild; });
  }

  RawConnection phone(server.Port());
  gus->Enter(phone);
  // Strangers write to Gus too, in numbers that vary with the threads, so only entries from the
  // players in targets are counted. The field that holds the sender differs from list to list, so
  // it is passed as a member pointer, which std::invoke reads.
  auto fromFriends = [&](const char* what, auto& list, auto sender) {
    const auto count = std::ranges::count_if(
        list, [&](auto& one) { return std::ranges::count(targets, std::invoke(sender, *one)); });
    story += Format("\nGus has {0} {1}.", count, what);
  };
  fromFriends("words", phone.Ask<CS_PacketLeaveWordRes, CS_PacketLeaveWordReq>()->leaveword,
              &CS_PacketChatPrivateRes::sourcesn);
  fromFriends("love letters",
              phone.Ask<CS_PacketCoupleConfessListRes, CS_PacketCoupleConfessListReq>()->confessinfo,
              &ConfessInfo::usersn);
  fromFriends("presents", phone.Ask<CS_PacketNoteListRes, CS_PacketNoteListReq>()->notelist,
              &PacketNoteInfoLite::sendersn);
  fromFriends("applications", phone.Ask<CS_PacketGuildMyInfoRes, CS_PacketGuildMyInfoReq>()->appuser,
              &GuildMemberInfo::usersn);
  server.Do([&] {
    for (auto& dancer : dancers) {
      auto& base = Server::Players::Base(server, dancer.usersn);
      story += Format("\n{0} has {1} gold and {2} diamonds.", dancer.nick, base.gcash, base.mcash);
    }
  });
  return story;
}

// Scores, what has reached Gus and the dancers' money must come out the same in both runs. Each
// run builds its own server, so the friends can register under the same names again.
TEST(Strangers, AttacksDoNotAffectDancingPlayers) { EXPECT_EQ(PlayAnHour(true), PlayAnHour(false)); }

}  // namespace
