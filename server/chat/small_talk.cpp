// What inhabitants say: a greeting on the square, a word now and then, a few in rooms, and an answer to a
// whisper. They never answer each other. Between their remarks the town has a piece of advice.
#include "client/protocol/messages/chat.hpp"
#include "server/chat/crier.hpp"
#include "server/core/chance.hpp"
#include "server/rooms/regulars.hpp"
#include "server/rooms/rooms.hpp"
#include "server/social/rankings.hpp"
#include "server/town/inhabitants.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr double kTyping = 2.5, kGreetsAfter = 4, kQuietOnSquare = 20, kRemarkEvery = 100, kQuietInRoom = 15;
constexpr int kRoundsToAdvice = 4;

struct Talkative {
  double quietUntil = 0;
  bool MayTalk(double thenQuiet) {
    if (Time::Real() < quietUntil) return false;
    quietUntil = Time::Real() + thenQuiet;
    return true;
  }
};
struct Town : Talkative {
  bool remarks = false;
  int rounds = 0;
  std::map<std::string, std::size_t> said;  // by topic
};
struct Greeted {
  bool already = false;
};

// A topic's sentences stand in one text, parted by "|", and take turns.
std::string Sentence(GameServer& server, const std::string& topic, const std::string& nick = "") {
  const std::string all = server.catalogue.Text(topic, "{0}");
  const auto sentences = Split(all, '|');
  return Format(sentences[server.notes.Of<Town>().said[topic]++ % sentences.size()], nick);
}

template <class Request>
void Say(Session& me, double seconds, const std::string& topic, int to = 0) {
  me.Ask<Request>(seconds, [&](Request& request) {
    request.content = Sentence(me.server, topic, to ? Players::Base(me.server, to).nick : "");
    if constexpr (requires { request.targetsn; }) request.targetsn = to;
  });
}

Session* Whoever(const std::vector<Session*>& people, bool (*fits)(Session&)) {
  std::vector<Session*> found;
  for (Session* each : people)
    if (each && each->isInhabitant && fits(*each)) found.push_back(each);
  return found.empty() ? nullptr : AnyOf(found);
}

Session* Resident(GameServer& server) {
  return Whoever(Inhabitants::All(server),
                 [](Session& each) { return Inhabitants::IsFree(each) && Square::Has(each); });
}

bool IsInhabitant(GameServer& server, int usersn) {
  Session* who = server.FindPlayer(usersn);
  return who && who->isInhabitant;
}

void Remark(GameServer& server) {
  Town& town = server.notes.Of<Town>();
  if (town.rounds++ % kRoundsToAdvice == 0)
    Crier::Announce(server, Sentence(server, "server_talk_advice"));
  else if (Session* me = Resident(server); me && town.MayTalk(kQuietOnSquare))
    Say<CS_PacketChatLobbyReq>(*me, 0, "server_talk_remark");
}

void Chat(GameServer& server) {  // while a person is there
  bool& remarks = server.notes.Of<Town>().remarks;
  remarks = !std::ranges::all_of(server.Players(), &Session::isInhabitant);
  if (!remarks) return;
  server.After(0, [&server] { Remark(server); });
  server.After(kRemarkEvery, [&server] { Chat(server); });
}

void Greet(Session& visitor, const Square::Arrived&) {
  GameServer& server = visitor.server;
  if (visitor.isInhabitant || std::exchange(visitor.notes.Of<Greeted>().already, true)) return;
  Town& town = server.notes.Of<Town>();
  if (!std::exchange(town.remarks, true)) server.After(kRemarkEvery, [&server] { Chat(server); });
  if (Session* me = Resident(server); me && town.MayTalk(kGreetsAfter))
    Say<CS_PacketChatLobbyReq>(*me, kGreetsAfter, "server_talk_greeting", visitor.usersn);
}

void AnswerWhisper(Session& me, const CS_PacketChatPrivateRes& line) {
  if (line.res != ret_error_code::ERROR_CHAT_NOTICE || IsInhabitant(me.server, line.sourcesn)) return;
  if (me.Allows(Format("whisper {0}", line.sourcesn), 1, kTyping))
    Say<CS_PacketChatPrivateReq>(me, kTyping, line.type ? "server_talk_voice" : "server_talk_whisper",
                                 line.sourcesn);
}

void Excuse(Session& me, const Invited& invitation) {
  constexpr int kOnceIn = 60;  // seconds
  if (me.isInhabitant && !Inhabitants::IsFree(me) && !Regulars::IsOnTheWay(me, invitation.room) &&
      !IsInhabitant(me.server, invitation.by) &&
      me.Allows(Format("excuse to {0}", invitation.by), 1, kOnceIn))
    Say<CS_PacketChatPrivateReq>(me, kTyping, "server_talk_busy", invitation.by);
}

void SayInRoom(Room& room, double seconds, const std::string& topic, int to, Session* me = nullptr) {
  if (!me) me = Whoever(room.sessions, [](Session&) { return true; });
  if (me && room.notes.Of<Talkative>().MayTalk(kQuietInRoom))
    Say<CS_PacketChatRoomReq>(*me, seconds, topic, to);
}

bool HasPlayers(Room& room) {
  return std::ranges::any_of(room.sessions, [](Session* each) { return each && !each->isInhabitant; });
}

void Entered(Room& room, Session& who) {
  if (!who.isInhabitant)
    SayInRoom(room, kGreetsAfter, "server_talk_welcome", who.usersn);
  else if (HasPlayers(room))
    SayInRoom(room, kTyping, "server_talk_joins", 0, &who);
}

void RoundEnds(Room& room, std::vector<std::shared_ptr<PacketRecord>>&) {
  constexpr double kResultShows = 12;
  const char* topic = Rankings::IsSung(room) ? "server_talk_song" : "server_talk_round";
  if (HasPlayers(room)) SayInRoom(room, kResultShows, topic, 0);
}

void AnswerInRoom(Session& me, const CS_PacketChatRoomRes& line) {
  Room* room = Rooms::Of(me);
  if (room && line.res == ret_error_code::ERROR_CHAT_NOTICE && !IsInhabitant(me.server, line.sourcesn))
    SayInRoom(*room, kTyping, "server_talk_agrees", line.sourcesn);
}

const Handlers kSmallTalk{When(Greet), When(Excuse), Hears(AnswerWhisper), Hears(AnswerInRoom)};
const RoomListener kRoomTalk{{.entered = Entered, .roundEnds = RoundEnds}};

}  // namespace

}  // namespace Server
