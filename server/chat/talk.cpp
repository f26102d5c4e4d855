/*
 * Decides whether a line of chat may be sent. Talk::Check goes from bans to rate limits to the
 * text, and the first failure throws, so a banned player's lines use up no allowance. A ban can
 * sit in the session's notes or in the stored record; SecondsBanned reports the longer one, and
 * leaving the server turns the first kind into the second.
 */
#include "server/chat/talk.hpp"

#include "server/chat/chat_kept.hpp"
#include "server/core/checks.hpp"
#include "server/core/damaged_record.hpp"
#include "server/core/days.hpp"
#include "server/core/rate_limits.hpp"
#include "server/core/results.hpp"
#include "server/player/relations.hpp"
#include "server/town/square.hpp"

namespace Server {

namespace {

constexpr int kText = 0, kVoice = 1, kFaces = 12;
constexpr std::size_t kMostBytes = 512;  // per line: 50 unread ones must fit into a message

// A ban for flooding. Stored only when the player leaves, since a refusal rolls back records.
struct FloodBan {
  int until = 0;
};

// Works on a copy, in which each face code becomes one letter, so that a face costs one character:
// "hi [:(7)]" is measured as "hi o", 4 characters instead of 9.
void CheckLine(std::string text, int longest) {
  Require(!Trim(text).empty(), kTextNotAllowed);
  for (int face = 1; face <= kFaces; ++face) text = Replace(std::move(text), Format("[:({0})]", face), "o");
  RequireReadable(text, static_cast<std::size_t>(longest));
}

}  // namespace

void Talk::Ban(GameServer& server, int usersn, int seconds) {
  server.store.Get<Kept::Talker>(usersn).bannedUntil = Now() + seconds;
}

int Talk::SecondsBanned(Session& player) {
  const int flooded = player.notes.Of<FloodBan>().until;
  // Bans that have run out give negative differences, which the 0 hides.
  return std::max({0, player.My<Kept::Talker>().bannedUntil - Now(), flooded - Now()});
}

void Talk::Check(Session& player, const std::string& content, int type, const char* longest) {
  auto value = [&](const std::string& name) { return player.server.catalogue.Value(name); };
  Require(!SecondsBanned(player), Qm::ret_error_code::ERROR_CHAT_BANTALK);
  if (!player.IsWithinRateLimit("chat", value("CHAT_BURST"), value("CHAT_BURST_SECONDS"))) {
    // Only lines beyond the burst limit count towards a flood, so a player who is slightly too
    // fast is refused but not banned. The ban must be set before the throw.
    if (!player.IsWithinRateLimit("flood", value("CHAT_FLOOD"), value("CHAT_FLOOD_BAN")))
      player.notes.Of<FloodBan>().until = Now() + value("CHAT_FLOOD_BAN");
    throw Refusal(kTalksTooFast);
  }
  Require(content.size() <= kMostBytes, kTextNotAllowed);
  if (type == kText) return CheckLine(content, value(longest));
  Require(type == kVoice && IsPlainText(content, kMostBytes), kTextNotAllowed);
}

void Talk::LimitByAddress(Session& player) {
  constexpr int kWithin = 30;        // seconds
  constexpr int kOfAnAddress = 200;  // enough for twenty friends who chat a lot
  auto& server = player.server;
  // Taken before the address is checked, so lines sent while the address has room count too.
  // Beyond the limit, only players without a line in the last 30 seconds get through.
  const bool isFirstOfLate = player.IsWithinRateLimit("own line", 1, kWithin);
  Require(server.notes.Of<RateLimits>().Take("lines from " + server.accounts.LastAddressOf(player.usersn),
                                             kOfAnAddress, kWithin) ||
              isFirstOfLate,
          kTalksTooFast);
}

namespace {

void StoreFloodBan(Session& player) {
  // Ban overwrites the stored time, hence the maximum: with 60 seconds of flood ban left and 600
  // stored, 600 remain.
  if (const int left = player.notes.Of<FloodBan>().until - Now(); left > 0)
    Talk::Ban(player.server, player.usersn, std::max(left, Talk::SecondsBanned(player)));
}

// Limits a stored ban, in case the clock was ahead. Not in Check, where a refusal would undo it.
void LimitBanLength(Session& player, const Square::Arrived&) {
  LimitDeadline(player.My<Kept::Talker>().bannedUntil, player.server.catalogue.Value("CHAT_FLOOD_BAN"));
}

const Handlers kTalk{OnPlayerLeaving(StoreFloodBan), When(LimitBanLength)};

}  // namespace

bool Talk::CanReach(int speaker, Session& listener) {
  // Stays false if the record is damaged, so the line is delivered.
  bool isBlocked = false;
  SkipIfDamaged(listener.server,
                [&] { isBlocked = Relations::HasBlocked(listener.server, listener.usersn, speaker); });
  return !isBlocked;
}

}  // namespace Server
