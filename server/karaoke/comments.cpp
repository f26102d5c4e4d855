// Comments during a song, by players in the room, unless blocked by the singer; the recording keeps them.
#include "client/protocol/messages/matches.hpp"
#include "engine/base/random.hpp"
#include "server/chat/talk.hpp"
#include "server/core/chance.hpp"
#include "server/karaoke/anchors.hpp"
#include "server/player/relations.hpp"
#include "server/rooms/rooms.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

// Answers a player's comment and copies it to the others in the room. The type and time are not
// set here, so the caller must have filled them in `answer` before the call.
void Karaoke::Comment(Session& player, const CS_PacketEvaluateMediaReq& request,
                      CS_PacketEvaluateMediaRes& answer) {
  constexpr int kText = 0;
  Room* room = Rooms::Of(player);
  Require(room && Singer(*room), kNobodyListens);
  Require(!Relations::HasBlocked(player.server, Singer(*room), player.usersn),
          ERROR_MEDIA_COMMENTLIMIT_INBLACKLIST);
  const auto [pen, words] = Pens::SplitComment(player, request.content);
  Talk::Check(player, words, kText);
  answer.content = Pens::JoinComment(pen, words);
  // The others get their own message, a copy of the answer with a different `res`. It is built
  // after `answer.content` is final, so everyone sees the same text.
  auto told = Message::New<CS_PacketEvaluateMediaRes>();
  told->type = answer.type;
  told->time = answer.time;
  told->content = answer.content;
  told->res = ERROR_EVALUATE_MEDIA_NOTICE;
  for (Session* other : room->sessions)
    if (other && other != &player && Talk::CanReach(player.usersn, *other)) other->Send(*told);
}

namespace {

// Lets an inhabitant react to a rated line with a random sentence, sent as the same kind of
// request that Karaoke::Comment takes.
void CommentOnSong(Session& me, const CS_PacketGameInGameRes& push) {
  constexpr int kOneLineIn = 12;
  Room* room = Rooms::Of(me);
  // `room` is tested first because the other tests dereference it. Lines that leave the combo at 0
  // draw no comment.
  if (!room || !Karaoke::Singer(*room) || Karaoke::Singer(*room) == me.usersn || Anchors::Of(*room) ||
      !push.echo->combo || Random(0, kOneLineIn))
    return;
  const std::string all = me.server.catalogue.Text("server_song_comments");
  const auto sentences = Split(all, '|');
  me.Ask<CS_PacketEvaluateMediaReq>(0, [&](auto& request) {
    request.type = EVALUATE_TYPE::EVALUATE_COMMENT;
    request.content =
        Pens::JoinComment(Pens::ChosenPenOrBubble(me.server, me.usersn, PENBG_TYPE::TYPE_COLOR_PEN),
                          std::string(PickRandom(sentences)));
  });
}

const Handlers kComments{OnInhabitantMessage(CommentOnSong)};

}  // namespace

}  // namespace Server
