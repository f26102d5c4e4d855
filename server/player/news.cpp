// A player's notifications: the dots on buttons, and the box of short news.
#include "server/player/news.hpp"

#include <ranges>

#include "client/protocol/messages/account.hpp"
#include "server/player/players.hpp"
#include "server/player/portrait.hpp"
#include "server/player/relations.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr std::size_t kMostEntries = 50;

// Inserts an entry by its time, the newest first.
MessageBoxInfo& Add(GameServer& server, int usersn, MessageType type, int at = Now()) {
  // Ids come from the highest one in the box, not from its order: an entry with an earlier time
  // can stand below others and still have the highest id. With times 30, 20 and 10, a new entry at
  // 20 goes just before the old 20.
  auto& entries = server.store.Get<Kept::News>(usersn).entries;
  int last = 0;
  for (auto& entry : entries) last = std::max(last, entry->id);
  const auto older = std::ranges::find_if(entries, [&](auto& entry) { return entry->sec <= at; });
  // The reference is to the shared entry, not to its place in the vector, so it stays valid while
  // others are inserted or erased.
  auto& entry = **entries.insert(older, std::make_shared<MessageBoxInfo>());
  entry.id = last + 1;
  entry.type = type;
  entry.sec = at;
  return entry;
}

// Players who are offline do get news: FindPlayer returns null for them.
bool IgnoresNews(GameServer& server, int usersn) {
  const Session* player = server.FindPlayer(usersn);
  return player && player->isInhabitant;
}

// Drops an earlier equal entry, and from a full box the oldest, preferably a stranger's.
void DropExcessEntry(GameServer& server, int usersn, const MessageBoxInfo& entry) {
  auto& entries = server.store.Get<Kept::News>(usersn).entries;
  std::erase_if(entries, [&](auto& one) {
    return one.get() != &entry && one->type == entry.type && one->usersn == entry.usersn &&
           one->itemcode == entry.itemcode;
  });
  if (entries.size() <= kMostEntries) return;
  // The new entry is no candidate, so a full box makes room for it.
  auto others =
      entries | std::views::reverse | std::views::filter([&](auto& one) { return one.get() != &entry; });
  std::vector<int> senders;  // oldest first
  for (auto& one : others) senders.push_back(one->usersn);
  // Sender 0, an event without a sender, ranks with the players that this one follows.
  auto isKnown = [&](int sender) { return !sender || Relations::Follows(server, usersn, sender); };
  // Copies the pointer, since erasing moves the vector's elements while comparing them with it.
  const auto first = *std::next(others.begin(),
                                static_cast<std::ptrdiff_t>(Relations::PickToDrop(server, senders, isKnown)));
  std::erase(entries, first);
}

bool HaveSameEntry(const std::shared_ptr<Kept::Occasion>& one, const std::shared_ptr<Kept::Occasion>& other) {
  return one->type == other->type && one->from == other->from;
}

// Drops the oldest occasions, but keeps one for each entry: without any, the entry could never be withdrawn.
void DropExcessOccasions(std::vector<std::shared_ptr<Kept::Occasion>>& occasions) {
  constexpr std::size_t kMost = 500;
  // The search finds one as long as two occasions share an entry. That holds here: WriteAbout has
  // removed the occasions without an entry, so at most 50 kinds are left among more than 500.
  while (occasions.size() > kMost)
    occasions.erase(std::ranges::find_if(occasions, [&](auto& one) {
      return std::ranges::count_if(occasions, [&](auto& other) { return HaveSameEntry(one, other); }) > 1;
    }));
}

auto EntryOf(Kept::News& news, const Kept::Occasion& occasion) {
  return std::ranges::find_if(news.entries, [&](auto& entry) {
    return entry->type == occasion.type && entry->usersn == occasion.from;
  });
}

void SendBox(GameServer& server, int usersn) {
  auto push = Message::New<CS_PacketMessageBoxRes>();
  push->messagebox = Renewed(server, server.store.Get<Kept::News>(usersn).entries);
  if (Session* player = server.FindPlayer(usersn)) player->SendReplacingEarlier(*push);
}

void SendRedDotState(Session& player, const CS_PacketRedPointReq& request, CS_PacketRedPointRes& answer) {
  answer.point = request.point;
  answer.bNew = std::ranges::count(player.My<Kept::News>().dots, static_cast<int>(request.point));
}

void List(Session& player, const CS_PacketMessageBoxReq&, CS_PacketMessageBoxRes& answer) {
  // Comes before the test for an empty box, because features may add entries here.
  Raise(player, NewsRequested{});
  auto& entries = player.My<Kept::News>().entries;
  if (entries.empty())
    Add(player.server, player.usersn, MessageType::MessageType_System).content =
        player.server.catalogue.Text("server_welcome");
  answer.messagebox = Renewed(player.server, entries);
}

// Reading an entry also marks the lower ids of its type: a request for 7 marks 3 and 7, but not 9,
// which may have arrived meanwhile.
void MarkRead(Session& player, const CS_PacketMessageBoxReadReq& request,
              CS_PacketMessageBoxReadRes& answer) {
  answer.messagetype = request.messagetype;
  answer.id = request.id;
  for (auto& entry : player.My<Kept::News>().entries)
    if (entry->type == request.messagetype && entry->id <= request.id) entry->readflag = true;
}

const Handlers kNews{Answer(SendRedDotState), Answer(List), Answer(MarkRead)};

}  // namespace

// Only stores the entry; unlike Tell, it pushes nothing to the client. The sender's fields and the
// item must be set before DropExcessEntry, which compares them.
void News::Write(GameServer& server, int usersn, MessageType type, int from, int item, int at) {
  if (IgnoresNews(server, usersn)) return;
  auto& entry = Add(server, usersn, type, at);
  if (from) FillPlayerFields(entry, Players::Base(server, from));
  entry.itemcode = item;
  DropExcessEntry(server, usersn, entry);
}

void News::Tell(GameServer& server, int usersn, int item, int count, const std::string& words, int at) {
  if (IgnoresNews(server, usersn)) return;
  auto& entry = Add(server, usersn, MessageType::MessageType_System, at);
  entry.itemcode = item;
  entry.itemcnt = count;
  entry.content = words;
  DropExcessEntry(server, usersn, entry);
  SendBox(server, usersn);
}

// Once an entry is read, its earlier occasions no longer count.
void News::WriteAbout(GameServer& server, int usersn, MessageType type, int from, int about) {
  if (IgnoresNews(server, usersn)) return;
  auto& news = server.store.Get<Kept::News>(usersn);
  Kept::Occasion occasion;
  occasion.type = type;
  occasion.from = from;
  occasion.about = about;
  // Looked up before Write, which replaces the entry by a new one.
  const auto before = EntryOf(news, occasion);
  const bool isUnread = before != news.entries.end() && !(*before)->readflag;
  // While the entry is unread, each `about` counts once: with 5 and 6 both noted, withdrawing 5
  // leaves the entry to 6. If it was read and 7 follows, only 7 counts, and withdrawing it removes
  // the entry.
  std::erase_if(news.occasions, [&](auto& one) {
    return one->type == type && one->from == from && (!isUnread || one->about == about);
  });
  Write(server, usersn, type, from);
  // Write may have pushed an old entry out of the full box; its occasions go with it.
  std::erase_if(news.occasions, [&](auto& one) { return EntryOf(news, *one) == news.entries.end(); });
  news.occasions.push_back(std::make_shared<Kept::Occasion>(occasion));
  DropExcessOccasions(news.occasions);
}

void News::Withdraw(GameServer& server, int usersn,
                    const std::function<bool(const Kept::Occasion&)>& isOver) {
  auto& news = server.store.Get<Kept::News>(usersn);
  // The copy still has the erased occasions, which tell what entries to look at below.
  const auto before = news.occasions;
  if (!std::erase_if(news.occasions, [&](auto& one) { return isOver(*one); })) return;
  // An entry goes only when no occasion of its type and sender is left.
  for (auto& one : before)
    if (std::ranges::none_of(news.occasions, [&](auto& other) { return HaveSameEntry(one, other); }))
      if (const auto line = EntryOf(news, *one); line != news.entries.end()) news.entries.erase(line);
  SendBox(server, usersn);
}

// Sends the dot even if it is already lit, whereas Clear sends only if there was one to remove.
void Dots::Light(GameServer& server, int usersn, REDPOINT point) {
  auto& dots = server.store.Get<Kept::News>(usersn).dots;
  if (!std::ranges::count(dots, static_cast<int>(point))) dots.push_back(static_cast<int>(point));
  Tell<CS_PacketRedPointRes>(server, usersn, [&](auto& push) { push.point = point, push.bNew = true; });
}

void Dots::Clear(GameServer& server, int usersn, REDPOINT point) {
  if (std::erase(server.store.Get<Kept::News>(usersn).dots, static_cast<int>(point)))
    Tell<CS_PacketRedPointRes>(server, usersn, [&](auto& push) { push.point = point; });
}

}  // namespace Server
