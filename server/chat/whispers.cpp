// Private messages. They are stored until read, even for online players, whose connection may be dead without
// the server knowing it yet.
#include "server/chat/chat_kept.hpp"
#include "server/chat/horns.hpp"
#include "server/chat/talk.hpp"
#include "server/core/rate_limits.hpp"
#include "server/core/results.hpp"
#include "server/player/channels.hpp"
#include "server/player/portrait.hpp"
#include "server/player/relations.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr std::ptrdiff_t kMostOfOne = 20, kMostLeft = 50;  // unread lines: from one sender, and in all

void StoreUnread(GameServer& server, int usersn, std::shared_ptr<CS_PacketChatPrivateRes> line,
                 bool isHeard) {
  auto& words = server.store.Get<Kept::LeftWords>(usersn);
  auto& lines = words.lines;
  // The number is written into the shared line, so the copy that Whisper sends afterwards carries
  // it as well.
  line->number = ++words.last;
  constexpr auto sender = &CS_PacketChatPrivateRes::sourcesn;
  // New lines are appended, so the first match is the sender's oldest. A 21st line replaces it,
  // and one sender cannot fill the whole list.
  if (std::ranges::count(lines, line->sourcesn, sender) >= kMostOfOne)
    lines.erase(std::ranges::find(lines, line->sourcesn, sender));
  lines.push_back(std::move(line));
  if (std::ssize(lines) <= kMostLeft) return;
  const auto first = Relations::PickToDrop(server, usersn, lines, sender);
  // If the new line itself is picked, an online partner still receives it directly, so it may go.
  // For an offline partner it would be lost unnoticed, so the sender gets a refusal instead.
  Require(isHeard || first != lines.end() - 1, kNoRoomThere);
  lines.erase(first);
}

// Rate-limits strangers by address, against crowds of accounts.
void LimitStrangers(Session& player, int target) {
  constexpr int kTimes = 10, kSeconds = 10;
  auto& server = player.server;
  // Players whom the target follows are exempt. Others share 10 lines in 10 seconds per target and
  // address.
  if (Relations::Follows(server, target, player.usersn)) return;
  const std::string home = server.accounts.LastAddressOf(player.usersn);
  Require(
      server.notes.Of<RateLimits>().Take(Format("whispers to {0} from {1}", target, home), kTimes, kSeconds),
      kTalksTooFast);
}

void Whisper(Session& player, const CS_PacketChatPrivateReq& request, CS_PacketChatPrivateRes& answer) {
  GameServer& server = player.server;
  Require(request.targetsn != player.usersn && Players::Exists(server, request.targetsn),
          ERROR_SOCIAL_USER_NOEXIST);
  Talk::CheckRequest(player, request, answer);
  Require(!Relations::HasBlocked(server, request.targetsn, player.usersn), ERROR_SOCIAL_BLACKLIST_EXIST);
  LimitStrangers(player, request.targetsn);
  auto line = Talk::MakeLine<CS_PacketChatPrivateRes>(player, request);
  Session* partner = server.FindPlayer(request.targetsn);
  // Stored before it is sent, so a refusal for lack of room also stops the delivery. Inhabitants
  // who are online get the line only directly.
  if (!partner || !partner->isInhabitant) StoreUnread(server, request.targetsn, line, partner != nullptr);
  // Tells the sender that the partner is offline; the line is stored all the same and waits for
  // FetchUnread.
  if (!partner) return void(answer.res = ERROR_CHAT_OFFLINE);
  partner->Send(*line);
}

// Sends unread messages, which clients request on entering a game server.
void FetchUnread(Session& player, const CS_PacketLeaveWordReq&, CS_PacketLeaveWordRes& answer) {
  auto& words = player.My<Kept::LeftWords>();
  auto& lines = words.lines;
  // A sender may have been blocked after the line was stored. Such lines are deleted for good, not
  // just left out of the answer.
  std::erase_if(
      lines, [&](auto& line) { return Relations::HasBlocked(player.server, player.usersn, line->sourcesn); });
  for (auto& line : lines) {
    if (!line->number) line->number = ++words.last;  // older versions stored no number
    // The lines stay stored after this answer, so if it gets lost the client can ask again. They
    // go when DeleteLinesFrom is called for their sender.
    answer.leaveword.push_back(Renewed(player.server, line->sourcesn, *line));
  }
  Horns::SendMissed(player);
  Raise(player, MissedMessagesRequested{});
}

void DeleteLinesFrom(Session& player, const CS_PacketLeaveWordDelReq& request) {
  std::erase_if(player.My<Kept::LeftWords>().lines,
                [&](auto& line) { return line->sourcesn == request.usersn; });
}

const Handlers kWhispers{Answer(Whisper), Answer(FetchUnread), On<CS_PacketLeaveWordDelReq>(DeleteLinesFrom)};

}  // namespace

}  // namespace Server
