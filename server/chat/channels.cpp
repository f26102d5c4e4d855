// Group chats: the lobby channel, the room, the guild and the couple's house.
#include "client/protocol/messages/chat.hpp"
#include "server/chat/talk.hpp"
#include "server/rooms/rooms.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

void SayInLobby(Session& player, const CS_PacketChatLobbyReq& request, CS_PacketChatLobbyRes& answer) {
  answer.needlevel = player.server.catalogue.Value("CHAT_LOBBY_LEVEL");
  Require(Players::Base(player.server, player.usersn).level >= answer.needlevel, ERROR_CHAT_NOLEVEL);
  Talk::CheckRequest(player, request, answer);
  Talk::LimitByAddress(player);
  const auto line = Talk::MakeLine<CS_PacketChatLobbyRes>(player, request);
  // Inhabitants are on every channel's square, but answer only in the asker's.
  const Session* asked = player.server.FindPlayer(std::exchange(player.notes.Of<AnsweredPlayer>().usersn, 0));
  // True for an inhabitant on the square who answers nobody and has no channel: the line then goes
  // to each player who is in some channel.
  const bool isEverywhere = !asked && !player.channel && Square::Has(player);
  const Place place = Place::Of(asked ? *asked : player);
  auto isNear = [&](Session& other) {
    // Inhabitants on the square hear players from any place, but not each other.
    if (other.isInhabitant) return Square::Has(other) && !player.isInhabitant;
    return isEverywhere ? other.channel != 0 : Place::Of(other) == place;
  };
  for (Session* other : player.server.Players())
    if (isNear(*other) && Talk::CanReach(player.usersn, *other)) other->SendBatched(*line);
}

void SayInRoom(Session& player, const CS_PacketChatRoomReq& request, CS_PacketChatRoomRes& answer) {
  Room* room = Rooms::Of(player);
  Require(room, kNobodyListens);
  Talk::CheckRequest(player, request, answer);
  const auto line = Talk::MakeLine<CS_PacketChatRoomRes>(player, request);
  // Entries of the room can be null, hence the test before CanReach.
  for (Session* other : room->sessions)
    if (other && Talk::CanReach(player.usersn, *other)) other->Send(*line);
}

// Collects usersns by raising an event that carries the list. Only what handlers have added by the
// time Raise returns counts; if none adds anything, the list is empty and SayInGroup refuses to
// send.
template <class Listens>
std::vector<int> Listeners(Session& player) {
  std::vector<int> players;
  Raise(player, Listens{players});
  return players;
}

// Listens selects the group, while Request and Line are the message types of its chat. The group
// is looked up before the text is checked, so someone without a group is told that nobody listens.
// Members without a session are skipped.
template <class Listens, class Request, class Line>
void SayInGroup(Session& player, const Request& request, Line& answer) {
  const auto circle = Listeners<Listens>(player);
  Require(!circle.empty(), kNobodyListens);
  Talk::CheckRequest(player, request, answer);
  const auto line = Talk::MakeLine<Line>(player, request);
  for (int usersn : circle)
    if (Session* other = player.server.FindPlayer(usersn); other && Talk::CanReach(player.usersn, *other))
      other->Send(*line);
}

void CountGuildMembers(Session& player, const CS_PacketChatGuildMemberReq&,
                       CS_PacketChatGuildMemberRes& answer) {
  // Counts members with and without a session: five members of whom two are connected give 5 and
  // 2.
  for (int usersn : Listeners<GuildListeners>(player)) {
    ++answer.totalcnt;
    if (player.server.FindPlayer(usersn)) ++answer.onlinecnt;
  }
}

const Handlers kChannels{
    Answer(SayInLobby), Answer(SayInRoom), Answer(CountGuildMembers),
    Answer(SayInGroup<GuildListeners, CS_PacketChatGuildReq, CS_PacketChatGuildRes>),
    Answer(SayInGroup<HouseListeners, CS_PacketBabyRoomTalkReq, CS_PacketBabyRoomTalkRes>)};

}  // namespace

}  // namespace Server
