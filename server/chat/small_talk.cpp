// Lets inhabitants talk: greetings and remarks on the square, a few lines in rooms, and answers to players,
// also at home and in the guild. They never answer each other. Every fourth remark is a system line with
// advice.
#include "client/protocol/messages/chat.hpp"
#include "server/chat/answers.hpp"
#include "server/chat/crier.hpp"
#include "server/chat/talk.hpp"
#include "server/core/chance.hpp"
#include "server/core/damaged_record.hpp"
#include "server/rooms/regulars.hpp"
#include "server/rooms/rooms.hpp"
#include "server/social/rankings.hpp"
#include "server/town/inhabitants.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;

namespace {

// All in seconds. kGreetsAfter serves twice in Greet: as the delay before a greeting and as the
// silence that one starts on the square.
constexpr double kTyping = 2.5, kGreetsAfter = 4, kQuietOnSquare = 20, kRemarkEvery = 100, kQuietInRoom = 15;
constexpr int kRoundsToAdvice = 4;

// A true answer from MayTalk also starts the next silence, so callers ask it last, once a speaker
// is found; otherwise a failed attempt would silence the others. For example, MayTalk(20) at
// second 100 returns true, and then each call before second 120 returns false without prolonging
// the silence.
struct TalkPause {
  double quietUntil = 0;
  bool MayTalk(double thenQuiet) {
    if (Time::Real() < quietUntil) return false;
    quietUntil = Time::Real() + thenQuiet;
    return true;
  }
};
// One for the whole server. The inherited pause is shared by greetings and remarks on the square,
// and `remarks` is true while a chain of timers for remarks is running.
struct TownTalk : TalkPause {
  bool remarks = false;
  int rounds = 0;
  HeardSentences heard;
};
struct GreetingState {
  bool already = false;
};

// Fills in `targetsn` only for requests that have such a member, which is decided at compile time.
// With `to` at 0 nobody is addressed, and the sentence is picked with an empty nick.
template <class Request>
void Say(Session& me, double seconds, const std::string& topic, int to = 0) {
  me.Ask<Request>(seconds, [&](Request& request) {
    request.content = PickSentence(me.server, me.server.notes.Of<TownTalk>().heard, topic,
                                   to ? Players::Base(me.server, to).nick : "");
    if constexpr (requires { request.targetsn; }) request.targetsn = to;
  });
}

// Returns null if nobody fits. Empty places in `people` are skipped, so a room's sessions can be
// passed as they are.
Session* AnyInhabitant(const std::vector<Session*>& people, const std::function<bool(Session&)>& fits) {
  std::vector<Session*> found;
  for (Session* each : people)
    if (each && each->isInhabitant && fits(*each)) found.push_back(each);
  return found.empty() ? nullptr : PickRandom(found);
}

Session* AnyResident(GameServer& server) {
  return AnyInhabitant(Inhabitants::All(server),
                       [](Session& each) { return Inhabitants::IsFree(each) && Square::Has(each); });
}

void Remark(GameServer& server) {
  TownTalk& town = server.notes.Of<TownTalk>();
  // The counter starts at 0 and also advances when nobody may talk, so turns 0, 4 and 8 bring
  // advice and turns 1 to 3 a remark. Advice neither needs a free inhabitant nor heeds the pause.
  if (town.rounds++ % kRoundsToAdvice == 0)
    Crier::Announce(server, PickSentence(server, town.heard, "server_talk_advice"));
  else if (Session* me = AnyResident(server); me && town.MayTalk(kQuietOnSquare))
    Say<CS_PacketChatLobbyReq>(*me, 0, "server_talk_remark");
}

void RemarkRegularly(GameServer& server) {  // stops without players
  // Cleared when only inhabitants are left, which ends the chain of timers; the next player whom
  // Greet sees for the first time starts a new one.
  bool& remarks = server.notes.Of<TownTalk>().remarks;
  remarks = !std::ranges::all_of(server.Players(), &Session::isInhabitant);
  if (!remarks) return;
  // Scheduled rather than called: an exception from a direct call would skip the next line, and
  // the chain would end with `remarks` still true, so that Greet could not restart it.
  server.After(0, [&server] { Remark(server); });
  server.After(kRemarkEvery, [&server] { RemarkRegularly(server); });
}

void Greet(Session& visitor, const Square::Arrived&) {
  GameServer& server = visitor.server;
  // The visitor is marked even if nobody greets in the end, so whoever arrives during a silence is
  // not greeted at a later arrival either. Inhabitants return before the mark.
  if (visitor.isInhabitant || std::exchange(visitor.notes.Of<GreetingState>().already, true)) return;
  TownTalk& town = server.notes.Of<TownTalk>();
  // The exchange lets only one chain run, however many visitors arrive. Its first turn comes after
  // 100 seconds.
  if (!std::exchange(town.remarks, true)) server.After(kRemarkEvery, [&server] { RemarkRegularly(server); });
  if (Session* me = AnyResident(server); me && town.MayTalk(kGreetsAfter))
    Say<CS_PacketChatLobbyReq>(*me, kGreetsAfter, "server_talk_greeting", visitor.usersn);
}

// The real player who wrote `line`; null for inhabitants and refusals.
template <class Line>
Session* SpeakerOf(GameServer& server, const Line& line) {
  Session* speaker = server.FindPlayer(line.sourcesn);
  return line.res == ret_error_code::ERROR_CHAT_NOTICE && speaker && !speaker->isInhabitant ? speaker
                                                                                            : nullptr;
}

void AnswerWhisper(Session& me, const CS_PacketChatPrivateRes& line) {
  Session* speaker = SpeakerOf(me.server, line);
  // The limit is kept by the inhabitant for each sender, so several players can whisper to the
  // same one and each gets an answer. Lines in quick succession get one answer per 2.5 seconds.
  if (!speaker || !me.IsWithinRateLimit(Format("whisper {0}", line.sourcesn), 1, kTyping)) return;
  me.Ask<CS_PacketChatPrivateReq>(kTyping, [&](auto& request) {
    request.targetsn = line.sourcesn;
    request.content = AnswerTo(*speaker, me, line.content, line.type);
  });
}

struct ChatPartner {  // per player
  int usersn = 0;     // the inhabitant who answered most recently
};

// An inhabitant answers: the one named in the line, else the speaker's last partner, else a random one. If
// other players listen, only a named one does, or sometimes any in a room.
template <class Request, class Line>
void AnswerLine(GameServer& server, const Line& line, std::vector<Session*> there,
                TalkPause* inCompany = nullptr) {
  Session* speaker = SpeakerOf(server, line);
  if (!speaker) return;
  // Drops whoever the speaker has blocked. This affects inhabitants as possible partners, but also
  // players, who then no longer count as company below.
  std::erase_if(there, [&](Session* each) { return !each || !Talk::CanReach(each->usersn, *speaker); });
  auto& partner = speaker->notes.Of<ChatPartner>().usersn;
  Session* me = AnyInhabitant(there, [&](Session& each) {
    bool isNamed = false;
    // If a record is damaged, `isNamed` stays false and the search goes on with the next
    // inhabitant.
    SkipIfDamaged(server,
                  [&] { isNamed = MentionsName(line.content, Players::Base(server, each.usersn).nick); });
    return isNamed;
  });
  const bool isAlone =
      std::ranges::none_of(there, [&](Session* each) { return each != speaker && !each->isInhabitant; });
  // Without `inCompany`, as on the square, in guilds and in houses, unnamed inhabitants stay
  // silent in company. In a room, the pause is used up only here, so talks with a lone player or
  // with a named inhabitant neither wait for it nor start it.
  if (!me && !isAlone && !(inCompany && inCompany->MayTalk(kQuietInRoom))) return;
  if (!me) me = AnyInhabitant(there, [&](Session& each) { return each.usersn == partner; });
  if (!me) me = AnyInhabitant(there, [](Session&) { return true; });
  if (!me || !speaker->IsWithinRateLimit("an answer", 1, kTyping)) return;  // each listener asks: answer once
  partner = me->usersn;
  // The answer is composed now but sent after the typing time. The speaker may have left by then,
  // so the callback keeps the number and not the session.
  auto request = Message::New<Request>();
  request->content = AnswerTo(*speaker, *me, line.content, line.type);
  me->After(kTyping, [request, to = speaker->usersn](Session& me) {
    // Set just before sending, not when the answer is composed, since an inhabitant may have
    // answers to different players waiting at once.
    if (std::is_same_v<Request, CS_PacketChatLobbyReq>) me.notes.Of<AnsweredPlayer>().usersn = to;
    me.Ask(0, *request);
  });
}

void AnswerOnSquare(Session& me, const CS_PacketChatLobbyRes& line) {
  const Session* speaker = me.server.FindPlayer(line.sourcesn);
  auto there = me.server.Players();
  // Keeps free inhabitants on the square, and of the players only those in the speaker's place,
  // since others must not count as company.
  std::erase_if(there, [&](Session* each) {
    return each->isInhabitant ? !Square::Has(*each) || !Inhabitants::IsFree(*each)
                              : !speaker || Place::Of(*each) != Place::Of(*speaker);
  });
  AnswerLine<CS_PacketChatLobbyReq>(me.server, line, there);
}

// Answers in the chat of a guild or a house. Inhabitants who are in a round do not answer.
template <class Listens, class Request, class Line>
void AnswerInGroup(Session& me, const Line& line) {
  std::vector<int> players;
  // The handlers of this event fill `players` through the reference it holds. Members who are
  // offline have no session and drop out below.
  Raise(me, Listens{players});
  std::vector<Session*> there;
  // Players stay in the list even during a round, because they still count as company.
  for (int usersn : players)
    if (Session* one = me.server.FindPlayer(usersn))
      if (Room* room = Rooms::Of(*one); !one->isInhabitant || !room || room->IsWaiting())
        there.push_back(one);
  AnswerLine<Request>(me.server, line, there);
}

// Declines an invitation when too busy.
void DeclineInvitation(Session& me, const InvitedToRoom& invitation) {
  constexpr int kOnceIn = 60;  // seconds
  if (!me.isInhabitant || Inhabitants::Has(me.server, invitation.by)) return;
  // Decided in a later step, from a copy of the invitation, so that an inhabitant whom the
  // invitation has meanwhile set on the way makes no excuse.
  me.After(0, [invitation](Session& me) {
    if (!Inhabitants::IsFree(me) && !Regulars::IsOnTheWay(me, invitation.room) &&
        me.IsWithinRateLimit(Format("excuse to {0}", invitation.by), 1, kOnceIn))
      Say<CS_PacketChatPrivateReq>(me, kTyping, "server_talk_busy", invitation.by);
  });
}

// Shares the room's pause with AnswerInRoom, so a remark also holds back answers in company. The
// pause runs from the decision, not from the spoken line: praise delayed by 12 seconds leaves only
// 3 of the 15 seconds quiet after it.
void RemarkInRoom(Room& room, double seconds, const std::string& topic, int to, Session* me = nullptr) {
  if (!me) me = AnyInhabitant(room.sessions, [](Session&) { return true; });
  if (me && room.notes.Of<TalkPause>().MayTalk(kQuietInRoom))
    Say<CS_PacketChatRoomReq>(*me, seconds, topic, to);
}

bool HasPlayers(Room& room) {
  return std::ranges::any_of(room.sessions, [](Session* each) { return each && !each->isInhabitant; });
}

// A player is welcomed by any inhabitant in the room, while an inhabitant who enters speaks for
// itself, and only if a player is there to read it.
void WelcomeInRoom(Room& room, Session& who) {
  if (!who.isInhabitant)
    RemarkInRoom(room, kGreetsAfter, "server_talk_welcome", who.usersn);
  else if (HasPlayers(room))
    RemarkInRoom(room, kTyping, "server_talk_joins", 0, &who);
}

// Lets an inhabitant praise the round; in karaoke, only one who has not sung.
void PraiseRound(Room& room, std::vector<std::shared_ptr<PacketRecord>>& records) {
  constexpr double kResultShows = 12;
  const bool isSung = Rankings::IsKaraokeRoom(room);
  // A record with the inhabitant's number means that it sang.
  Session* me = AnyInhabitant(room.sessions, [&](Session& each) {
    return !isSung || !std::ranges::count(records, each.usersn, [](auto& record) { return record->usersn; });
  });
  // `me` must be checked here: RemarkInRoom takes null as leave to pick anyone, and would let a
  // singer praise the song if all inhabitants had sung.
  if (me && HasPlayers(room))
    RemarkInRoom(room, kResultShows, isSung ? "server_talk_song" : "server_talk_round", 0, me);
}

void AnswerInRoom(Session& me, const CS_PacketChatRoomRes& line) {
  if (Room* room = Rooms::Of(me))
    AnswerLine<CS_PacketChatRoomReq>(me.server, line, room->sessions, &room->notes.Of<TalkPause>());
}

const Handlers kSmallTalk{
    When(Greet),
    When(DeclineInvitation),
    OnInhabitantMessage(AnswerWhisper),
    OnInhabitantMessage(AnswerInRoom),
    OnInhabitantMessage(AnswerOnSquare),
    OnInhabitantMessage(AnswerInGroup<GuildListeners, CS_PacketChatGuildReq, CS_PacketChatGuildRes>),
    OnInhabitantMessage(AnswerInGroup<HouseListeners, CS_PacketBabyRoomTalkReq, CS_PacketBabyRoomTalkRes>)};
const RoomListener kRoomTalk{{.entered = WelcomeInRoom, .roundEnds = PraiseRound}};

}  // namespace

}  // namespace Server
