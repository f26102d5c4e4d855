// Accounts, the list of game servers, and the way into one of them.
#include "client/protocol/messages/login.hpp"

#include "server/channels.hpp"
#include "server/game_server.hpp"

using namespace Qm;

namespace {

// Results that only this server gives; the scripts have their texts.
constexpr auto kWrongPassword = static_cast<ret_error_code>(1);
constexpr auto kNameTaken = static_cast<ret_error_code>(5);
constexpr auto kNameNotAllowed = static_cast<ret_error_code>(6);
constexpr auto kPasswordNotAllowed = static_cast<ret_error_code>(7);

// The fifth wrong password in a session closes it.
constexpr int kMostFailures = 5, kFirstChannel = 1;

// A row of the server list. Status 0 also keeps a world out of the list of ids, and both 0 and 4
// bar the way in.
struct World {
  int id;
  const char *name, *tips;
  int status;  // 0 closed for repairs, 1 quiet, 2 busy, 3 full, 4 not yet open
  bool isNew;
};
// The first row doubles as the suggestion for accounts that have not visited a world yet.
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

// Returns null for an id that is not in the table; the id comes from the client, so callers must
// test for it.
const World* FindWorld(int id) {
  auto found =
      std::find_if(std::begin(kWorlds), std::end(kWorlds), [&](auto& world) { return world.id == id; });
  return found == std::end(kWorlds) ? nullptr : found;
}

// Returns the ids of the worlds the account has entered, the latest first, as the handler for
// entering a world stores them.
std::vector<int> Visited(const Account& account) {
  std::vector<int> ids;
  for (std::size_t i = 0; i < account.data["servers"].size(); ++i)
    ids.push_back(account.data["servers"][i].Int());
  return ids;
}

// Checks the password first, then the ban, and only then removes the account's other sessions and
// ties it to this one. A refused attempt therefore disturbs nobody who is already playing.
ret_error_code SignIn(Session& session, const CS_PacketLoginLoginReq& request,
                      CS_PacketLoginLoginRes& answer) {
  // The lines after the password check use account without testing it, so they rely on Check to
  // fail when Find has found nobody.
  Account* account = session.server.accounts.Find(request.username);
  if (!session.server.accounts.Check(account, request.passwd)) {
    // Failures are counted in the session's notes, whichever name was tried.
    int failures = session.notes["failures"].Int() + 1;
    session.notes.Set("failures", failures);
    if (failures >= kMostFailures) session.Close();
    return kWrongPassword;
  }
  // From milliseconds to seconds, the unit of bannedUntil. With now at 1000 and a ban until 1600,
  // the client is told 600 seconds; a ban that ends at this very second no longer holds.
  auto now = Time::Utc() / 1000;
  if (auto until = account->data["bannedUntil"].Int64(); until > now) {
    answer.reason = account->data["banReason"].Text();
    answer.remainsec = static_cast<int>(until - now);
    return ret_error_code::ERROR_LOGIN_BANID;
  }
  // One player, one place.
  for (Session* other : session.server.Sessions())
    if (other != &session && other->account == account) session.server.Kick(*other);
  // From here on the session counts as signed in; entering a world is refused while account is
  // null.
  session.account = account;
  answer.username = account->name;
  answer.gslist = Visited(*account);
  // The list starts with the latest world, so its first entry is the last one visited.
  answer.lastgsid = answer.gslist.empty() ? kWorlds[0].id : answer.gslist[0];
  answer.time = static_cast<std::uint32_t>(now);
  answer.ontime = -1;  // nobody's play time is limited here
  return ret_error_code::ERROR_NONE;
}

// The handlers for the time before and between games. Most fill their answer in a lambda, where a
// return ends only the filling and not the handler.
const Handlers kLogin{
    On<CS_PacketLoginKeyReq>([](Session& session, const auto&) { session.ChangeKeys(); }),

    On<CS_PacketLoginRegisterReq>([](Session& session, const auto& request) {
      // The first rule broken decides the result. The name's form and the password's form are
      // tested before Register is tried, so a refusal by Register is reported as a name already
      // taken. On success res keeps its default.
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
      // Guest writes the password straight into the answer and returns the account, whose name
      // completes what the device needs to sign in. An identifier shorter than 16 is refused
      // before an account is looked for.
      session.Send<CS_PacketLoginRegisterRes>([&](auto& answer) {
        if (request.mac.size() < 16)
          answer.res = kNameNotAllowed;
        else
          answer.username = session.server.accounts.Guest(request.mac, answer.passwd)->name;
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
          // A world closed for repairs is shown in the list but its id is left out here. With the
          // table above, gsid becomes 1, 2, 3, 4, 5, 7, 8.
          if (world.status) answer.gsid.push_back(world.id);
          list.push_back(Json::Object({{"serverid", world.id},
                                       {"servername", WithFirmBlanks(world.name)},
                                       {"tips", WithFirmBlanks(world.tips)},
                                       {"serverstatus", world.status},
                                       {"isnew", world.isNew}}));
        }
        // Counted before the list is moved into the object, as a moved array can't be relied on
        // for its size.
        int count = static_cast<int>(list.size());
        answer.serverlist = Bytes(Json::Object({{"servercnt", count}, {"list", std::move(list)}}).Write());
      });
    }),

    On<CS_PacketEnterGameReq>([](Session& session, const auto& request) {
      session.Send<CS_PacketEnterGameRes>([&](auto& answer) {
        answer.gsid = request.gsid;
        auto* world = FindWorld(request.gsid);
        // Needs a signed-in session and a world that is in the table and open.
        if (!session.account || !world || world->status == 0 || world->status == 4) {
          answer.res = ret_error_code::ERROR_OPERATE_FAILED;
          return;
        }
        // The old channel is left while gameServer still names the old world; the handler for
        // leaving a game keeps the same order.
        LeaveChannel(session);
        session.gameServer = request.gsid;
        auto& data = session.account->data;
        // The new world moves to the front and appears once: after 3, 1, 5, entering 5 stores 5,
        // 3, 1.
        Json::Array visited{request.gsid};  // the latest first
        for (int id : Visited(*session.account))
          if (id != request.gsid) visited.push_back(id);
        data.Set("servers", std::move(visited));
        session.server.accounts.Save();
        // A missing character is reported but does not undo the entry: the world is already set
        // and saved.
        if (!data["character"]) answer.res = ret_error_code::ERROR_ENTERGAME_NO_CHAR;
      });
      // Runs after the answer has been passed to Send, so the channel's own messages come behind
      // it. gameServer is 0 when no world has been entered.
      if (session.gameServer) EnterChannel(session, kFirstChannel);
    }),

    On<CS_PacketLeaveGameReq>([](Session& session, const auto&) {
      LeaveChannel(session);
      session.gameServer = 0;
      session.Send<CS_PacketLeaveGameRes>();
    }),

    On<CS_PacketLoginPingReq>([](Session& session, const auto&) { session.Send<CS_PacketLoginPingRes>(); }),
};

}  // namespace
