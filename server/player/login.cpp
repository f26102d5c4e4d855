// Accounts, the list of game servers, and the way into one of them.
#include "client/protocol/messages/login.hpp"

#include "engine/data/json.hpp"
#include "server/player/channels.hpp"
#include "server/player/players.hpp"

namespace Server {

using namespace Qm;

namespace {

// Results that only this server gives; the scripts have their texts.
constexpr auto kWrongPassword = static_cast<ret_error_code>(1);
constexpr auto kNameTaken = static_cast<ret_error_code>(5);
constexpr auto kNameNotAllowed = static_cast<ret_error_code>(6);
constexpr auto kPasswordNotAllowed = static_cast<ret_error_code>(7);

constexpr int kMostFailures = 5, kFirstChannel = 1;

struct World {
  int id;
  const char *name, *tips;
  int status;  // 0 closed for repairs, 1 quiet, 2 busy, 3 full, 4 not yet open
  bool isNew;
};
constexpr World kWorlds[] = {
    {1, "Lantern Quay", "Here the evening begins.", 1, false},
    {2, "Copper Lane", "Small rooms, loud songs.", 2, false},
    {3, "Harbour Steps", "Dance where the boats lie.", 1, true},
    {4, "Marigold Roof", "The whole town at your feet.", 1, true},
    {5, "Drum Market", "Everybody is here.", 3, false},
    {6, "Ferry Nine", "", 0, false},
    {7, "Saffron Gate", "Opens next week", 4, false},
    {8, "Tin Whistle", "For those who sing.", 1, false},
};

// The client takes every blank out of the list; these stay.
std::string WithFirmBlanks(const char* text) { return Replace(text, " ", "\u00a0"); }

const World* FindWorld(int id) {
  auto found =
      std::find_if(std::begin(kWorlds), std::end(kWorlds), [&](auto& world) { return world.id == id; });
  return found == std::end(kWorlds) ? nullptr : found;
}

struct Failures {
  int count = 0;
};

ret_error_code SignIn(Session& session, const CS_PacketLoginLoginReq& request,
                      CS_PacketLoginLoginRes& answer) {
  int usersn = session.server.accounts.Find(request.username);
  if (!session.server.accounts.Check(usersn, request.passwd)) {
    if (++session.notes.Of<Failures>().count >= kMostFailures) session.Close();
    return kWrongPassword;
  }
  auto& login = session.server.store.Get<Kept::Login>(usersn);
  auto now = Time::Utc() / 1000;
  if (login.bannedUntil > now) {
    answer.reason = login.banReason;
    answer.remainsec = static_cast<int>(login.bannedUntil - now);
    return ret_error_code::ERROR_LOGIN_BANID;
  }
  // One player, one place.
  for (Session* other : session.server.Sessions())
    if (other != &session && other->usersn == usersn) session.server.Kick(*other);
  session.usersn = usersn;
  answer.username = login.name;
  answer.gslist = login.servers;
  answer.lastgsid = answer.gslist.empty() ? kWorlds[0].id : answer.gslist[0];
  answer.time = static_cast<std::uint32_t>(now);
  answer.ontime = -1;  // nobody's play time is limited here
  return ret_error_code::ERROR_NONE;
}

const Handlers kLogin{
    On<CS_PacketLoginKeyReq>([](Session& session, const auto&) { session.ChangeKeys(); }),

    On<CS_PacketLoginRegisterReq>([](Session& session, const auto& request) {
      session.Send<CS_PacketLoginRegisterRes>([&](auto& answer) {
        if (!Accounts::IsName(request.username))
          answer.res = kNameNotAllowed;
        else if (!Accounts::IsPassword(request.passwd))
          answer.res = kPasswordNotAllowed;
        else if (!session.server.accounts.Register(request.username, request.passwd))
          answer.res = kNameTaken;
        else
          answer.username = request.username, answer.passwd = request.passwd;
      });
    }),

    // A guest: the device stands for the player, who signs in with what comes back.
    On<CS_PacketLoginAutoRegisterReq>([](Session& session, const auto& request) {
      session.Send<CS_PacketLoginRegisterRes>([&](auto& answer) {
        if (request.mac.size() < 16)
          answer.res = kNameNotAllowed;
        else
          answer.username =
              session.server.store.Get<Kept::Login>(session.server.accounts.Guest(request.mac, answer.passwd))
                  .name;
      });
    }),

    On<CS_PacketLoginLoginReq>([](Session& session, const auto& request) {
      session.Send<CS_PacketLoginLoginRes>(
          [&](auto& answer) { answer.res = SignIn(session, request, answer); });
    }),

    On<CS_PacketGsListReq>([](Session& session, const auto&) {
      session.Send<CS_PacketGsListRes>([](auto& answer) {
        Json::Array list;
        for (auto& world : kWorlds) {
          if (world.status) answer.gsid.push_back(world.id);
          list.push_back(Json::Object({{"serverid", world.id},
                                       {"servername", WithFirmBlanks(world.name)},
                                       {"tips", WithFirmBlanks(world.tips)},
                                       {"serverstatus", world.status},
                                       {"isnew", world.isNew}}));
        }
        int count = static_cast<int>(list.size());
        answer.serverlist = Bytes(Json::Object({{"servercnt", count}, {"list", std::move(list)}}).Write());
      });
    }),

    On<CS_PacketEnterGameReq>([](Session& session, const auto& request) {
      session.Send<CS_PacketEnterGameRes>([&](auto& answer) {
        answer.gsid = request.gsid;
        auto* world = FindWorld(request.gsid);
        if (!session.usersn || !world || world->status == 0 || world->status == 4) {
          answer.res = ret_error_code::ERROR_OPERATE_FAILED;
          return;
        }
        session.server.Leave(session);
        session.gameServer = request.gsid;
        auto& visited = session.My<Kept::Login>().servers;
        std::erase(visited, request.gsid);
        visited.insert(visited.begin(), request.gsid);
        if (!session.My<Kept::Character>().base) answer.res = ret_error_code::ERROR_ENTERGAME_NO_CHAR;
      });
      if (session.gameServer) EnterChannel(session, kFirstChannel);
    }),

    On<CS_PacketLeaveGameReq>([](Session& session, const auto&) {
      session.server.Leave(session);
      session.Send<CS_PacketLeaveGameRes>();
    }),

    On<CS_PacketLoginPingReq>([](Session& session, const auto&) { session.Send<CS_PacketLoginPingRes>(); }),
};

}  // namespace

}  // namespace Server
