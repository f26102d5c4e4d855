// The list of game servers, and entering and leaving them.
#include "engine/data/json.hpp"
#include "server/core/results.hpp"
#include "server/player/channels.hpp"
#include "server/player/players.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

enum Status { Repairs, Quiet, Busy, Full, NotYetOpen };  // numbered as clients expect

// `name` and `tips` are keys of catalogue texts, which List looks up, and not the texts
// themselves.
struct World {
  int id;
  const char *name, *tips;
  Status status;
  bool isNew;
};
constexpr World kWorlds[] = {
    {1, "server_world_lantern", "server_world_lantern_tip", Quiet, false},
    {2, "server_world_copper", "server_world_copper_tip", Busy, false},
    {3, "server_world_harbour", "server_world_harbour_tip", Quiet, true},
    {4, "server_world_marigold", "server_world_marigold_tip", Quiet, true},
    {5, "server_world_drum", "server_world_drum_tip", Full, false},
    {6, "server_world_ferry", "server_world_ferry_tip", Repairs, false},
    {7, "server_world_saffron", "server_world_saffron_tip", NotYetOpen, false},
    {8, "server_world_tin", "server_world_tin_tip", Quiet, false},
};

// The client strips all spaces from the list, except no-break spaces.
std::string WithNoBreakSpaces(const std::string& text) { return Replace(text, " ", "\u00a0"); }

// Returns null for an unknown id, which Enter must check because the id comes from the client. The
// pointer leads into the constant table, so it stays valid.
const World* FindWorld(int id) {
  auto found =
      std::find_if(std::begin(kWorlds), std::end(kWorlds), [&](auto& world) { return world.id == id; });
  return found == std::end(kWorlds) ? nullptr : found;
}

// Fills two lists that differ: `gsid` leaves out worlds under repair, while the JSON text in
// `serverlist` describes each world of the table.
void List(Session& session, const CS_PacketGsListReq&, CS_PacketGsListRes& answer) {
  Json::Array list;
  for (auto& world : kWorlds) {
    if (world.status != Repairs) answer.gsid.push_back(world.id);
    // The table holds a fixed status, so lack of room is looked up here: world 1 is listed as
    // Quiet (1), but as Full (3) while it has no free channel.
    const Status status = Channels::FindFreeChannel(session.server, world.id) ? world.status : Full;
    list.push_back(Json::Object({{"serverid", world.id},
                                 {"servername", WithNoBreakSpaces(session.server.catalogue.Text(world.name))},
                                 {"tips", WithNoBreakSpaces(session.server.catalogue.Text(world.tips))},
                                 {"serverstatus", static_cast<int>(status)},
                                 {"isnew", world.isNew}}));
  }
  // Taken before the list is moved into the object below, after which its size could not be relied
  // on.
  int count = static_cast<int>(list.size());
  answer.serverlist = Bytes(Json::Object({{"servercnt", count}, {"list", std::move(list)}}).Write());
}

// Refusals come first, before the session or its records change. After that the session enters the
// world, the visit is noted, the answer goes out, and the channel is entered last, so the client
// has its result before anything that entering the channel sends.
void Enter(Session& session, const CS_PacketEnterGameReq& request) {
  auto answer = [&](ret_error_code result) {
    session.Send<CS_PacketEnterGameRes>(
        [&](auto& answer) { answer.res = result, answer.gsid = request.gsid; });
  };
  auto& server = session.server;
  auto* world = FindWorld(request.gsid);
  if (!session.usersn || !world || world->status == Repairs || world->status == NotYetOpen)
    return answer(ERROR_OPERATE_FAILED);
  const int channel = Channels::PickStartChannel(session, world->id);
  // Channel 0 means that none could be picked, and is answered like a world marked Full.
  if (world->status == Full || !channel) return answer(kServerFull);

  const bool hasAvatar = Players::Exists(server, session.usersn);
  if (hasAvatar) {  // reads records that are needed after entering: if damaged, refuses now
    Players::Info(server, session.usersn);
    session.My<Kept::Granted>();
  }
  server.Enter(session, world->id);
  // Keeps the visited worlds without duplicates, latest first: with 3, 1, 2 stored, entering 1
  // gives 1, 3, 2.
  auto& visited = session.My<Kept::Login>().servers;
  std::erase(visited, world->id);
  visited.insert(visited.begin(), world->id);
  // ERROR_ENTERGAME_NO_CHAR is no refusal here: the session has entered the world and goes on into
  // the channel, though it has no character yet.
  answer(hasAvatar ? ERROR_NONE : ERROR_ENTERGAME_NO_CHAR);
  Channels::Enter(session, channel);
}

void Leave(Session& session, const CS_PacketLeaveGameReq&, CS_PacketLeaveGameRes&) {
  session.server.Leave(session);
}

const Handlers kWorldHandlers{Answer(List), On<CS_PacketEnterGameReq>(Enter), Answer(Leave)};

}  // namespace

}  // namespace Server
