/*
 * Sends news to all sessions and runs a saved queue of banners, shown one after the other.
 * ShowFirstBanner sends the front banner, waits while clients show it, removes it and calls itself
 * again until the queue is empty. QueueBanner starts this loop only if the queue was empty, and
 * the server's start resumes it for a saved queue. New banners must therefore go through
 * QueueBanner, as a plain push into an empty queue would start nothing. A sourcesn of 0 marks a
 * system banner, which is dropped when no real player is online.
 */
#include "server/chat/crier.hpp"

#include "client/config/rows/events.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "server/chat/chat_kept.hpp"
#include "server/chat/talk.hpp"
#include "server/player/players.hpp"
#include "server/shop/presents.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr int kMostToWaitFor = 5;  // with so many queued, system banners are skipped

void TellAll(GameServer& server, const Message& message) {
  for (Session* each : server.Players()) each->Send(message);
}

void AnnouncePresent(Session& giver, const PresentHandedOver& present) {
  constexpr int kWorthTelling = 200;  // minimum popularity of presents
  constexpr double kPause = 30;       // per player, in seconds
  GameServer& server = giver.server;
  auto& thing = *server.catalogue.Item(present.itemcode);
  // The limit is asked last, so presents below the minimum do not touch it.
  if (thing.value < kWorthTelling || !giver.IsWithinRateLimit("crier", 1, kPause)) return;
  Crier::AnnounceWithBanner(server, HENGFU_TYPE::HENGFU_SYSTEM_SENDPRESENT,
                            Players::Base(server, giver.usersn).nick,
                            Players::Base(server, present.target).nick, thing.name);
}

// The queue of banners. The first is showing. Saved, since players pay for some.
auto& BannerQueue(GameServer& server) { return server.store.Get<Kept::Banners>().line; }

// Returns how long clients show a banner (content/scripts/session/banner.lua).
double SecondsToShow(const CS_PacketChatHengfuRes& banner) {
  // Name and text count together, in UTF-16 units: 20 of them give 12 + 0.42 * 20 = 20.4 seconds.
  // From 139 on, the limit of 70 applies.
  constexpr double kWithoutWords = 12, kForALetter = 0.42, kLongest = 70;
  const auto letters = static_cast<double>(Utf16Length(banner.sourcenick + banner.content));
  return std::min(kWithoutWords + kForALetter * letters, kLongest);
}

// Neither inhabitants nor sessions without a channel count.
bool IsAnyPlayerOnline(GameServer& server) {
  return std::ranges::any_of(server.Players(),
                             [](Session* one) { return !one->isInhabitant && one->channel; });
}

// Players' banners wait until a real player is online; system banners are dropped.
void ShowFirstBanner(GameServer& server) {
  constexpr double kLooksAgain = 20;
  const bool isSeen = IsAnyPlayerOnline(server);
  if (!isSeen) std::erase_if(BannerQueue(server), [](auto& banner) { return !banner->sourcesn; });
  if (BannerQueue(server).empty()) return;
  // Looks again later rather than ending the loop. The queue is not empty here, so QueueBanner
  // would not start the loop again.
  if (!isSeen) return server.After(kLooksAgain, [&server] { ShowFirstBanner(server); });
  auto& first = *BannerQueue(server).front();
  for (Session* each : server.Players())
    if (Talk::CanReach(first.sourcesn, *each)) each->Send(first);
  // The front banner stays in the queue while it shows, so that CountBanners includes it and a new
  // banner starts no second loop.
  server.After(SecondsToShow(first), [&server] {
    // Two jobs: if the first is rolled back on a full disk, the same banner shows again.
    server.After(0, [&server] { BannerQueue(server).erase(BannerQueue(server).begin()); });
    server.After(0, [&server] { ShowFirstBanner(server); });
  });
}

const Handlers kCrier{When(AnnouncePresent), OnServerStart(ShowFirstBanner)};

}  // namespace

int Crier::CountBanners(GameServer& server) { return static_cast<int>(BannerQueue(server).size()); }

std::vector<int> Crier::WaitingBannerSenders(GameServer& server) {
  std::vector<int> senders;
  for (auto& banner : BannerQueue(server)) senders.push_back(banner->sourcesn);
  // Drops the sender of the banner now showing; erasing from an empty list would be undefined.
  if (!senders.empty()) senders.erase(senders.begin());
  return senders;
}

int Crier::QueueBanner(GameServer& server, std::shared_ptr<CS_PacketChatHengfuRes> banner) {
  const int ahead = CountBanners(server);
  BannerQueue(server).push_back(std::move(banner));
  // Only for an empty queue: a second loop beside a running one would send banners too early and
  // remove them twice as fast.
  if (!ahead) server.After(0, [&server] { ShowFirstBanner(server); });  // after answering the sender
  return ahead;
}

void Crier::Announce(GameServer& server, const std::string& text) {
  const auto push = Message::New<CS_PacketSystemGonggaoRes>();
  push->str = text;
  TellAll(server, *push);
}

void Crier::AnnounceWithBanner(GameServer& server, HENGFU_TYPE kind, const std::string& first,
                               const std::string& second, const std::string& third) {
  auto& rows = server.Rows<BannerInfo>("banner");
  const auto row = std::ranges::find(rows, kind, &BannerInfo::type);
  // Without a row there is no text, so neither the chat line nor the banner goes out.
  if (row == rows.end()) return LogError("The table of banners has no row for " + NameOf(kind));
  const auto banner = Message::New<CS_PacketChatHengfuRes>();
  banner->res = ret_error_code::ERROR_CHAT_NOTICE;
  banner->type = kind;
  banner->content = Format(row->content, first, second, third);
  Announce(server, banner->content);
  // The chat line has gone out by now in any case. With five banners in the queue, the one showing
  // included, only the banner is left out.
  if (CountBanners(server) < kMostToWaitFor) QueueBanner(server, banner);
}

}  // namespace Server
