// The wish pool: each player may have one open wish, which others can pay. Inhabitants take part.
#include "server/wishes/wishes.hpp"

#include "client/protocol/messages/mail.hpp"
#include "client/protocol/strangers.hpp"
#include "engine/base/calendar.hpp"
#include "engine/data/json.hpp"
#include "server/core/checks.hpp"
#include "server/core/damaged_record.hpp"
#include "server/core/days.hpp"
#include "server/core/every.hpp"
#include "server/core/results.hpp"
#include "server/couples/couples.hpp"
#include "server/guilds/guilds.hpp"
#include "server/player/open_list.hpp"
#include "server/player/portrait.hpp"
#include "server/player/relations.hpp"
#include "server/shop/gifts.hpp"
#include "server/tasks/deeds.hpp"
#include "server/town/inhabitants.hpp"
#include "server/wishes/wishes_kept.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

using Wish = std::shared_ptr<WishInfo>;
// Counted from `lastsec`, paid or not; AddWish removes older wishes when it adds one.
constexpr int kKeptFor = 7 * kDay;
constexpr double kLooksEvery = 20;  // seconds
constexpr std::size_t kMostGoods = 5, kMostOwn = 10;
constexpr std::size_t kMostListed = 30;  // per list: all go out in one message, and voice wishes are long

std::vector<Wish>& Pool(GameServer& server) { return server.store.Get<Kept::WishPool>(1).wishes; }

// `lastsec` in the pool is the moment from which the wish counts. Zero or less here means that its
// time is over.
int SecondsLeft(GameServer& server, const WishInfo& wish) {
  return wish.lastsec + server.catalogue.Value("WISH_LAST_TIME") - Now();
}

// A wish closes when someone pays for it or when its time runs out, and can stay in the pool
// either way.
bool IsOpen(GameServer& server, const WishInfo& wish) {
  return !wish.payersn && SecondsLeft(server, wish) > 0;
}

Wish Find(GameServer& server, int id) {
  const auto found = std::ranges::find(Pool(server), id, &WishInfo::id);
  return found == Pool(server).end() ? nullptr : *found;
}

// Returns a wish for clients: with the owner's current data, and its age in `lastsec`.
Wish InfoFor(Session& reader, const WishInfo& kept) {
  auto& server = reader.server;
  // Works on a copy, since `lastsec` changes below from a moment to an age: for a wish that lasts
  // 3600 seconds and was made 600 seconds ago, clients get `lastsec` 600 and `remainsec` 3000.
  auto wish = std::make_shared<WishInfo>(kept);
  FillPlayerFields(*wish, Players::Base(server, kept.usersn));
  wish->lastsec = Now() - kept.lastsec;
  const int left = SecondsLeft(server, kept);
  wish->remainsec = left > 0 ? left : -1;
  wish->online = server.FindPlayer(kept.usersn) && !Relations::HasBlocked(server, kept.usersn, reader.usersn);
  return wish;
}

// Returns the first kMostListed wishes, but few per IP address while there are others.
std::vector<Wish> LimitPerAddress(GameServer& server, const std::vector<Wish>& all) {
  constexpr int kOfAnAddress = 10;
  std::map<std::string, int> from;
  // If 40 wishes from one address come before 10 from others, `first` gets 10 and 10, and 10 of
  // the remaining 30 fill it up to 30.
  std::vector<Wish> first, rest;
  for (auto& wish : all) {
    if (first.size() == kMostListed) return first;
    (++from[server.accounts.LastAddressOf(wish->usersn)] <= kOfAnAddress ? first : rest).push_back(wish);
  }
  rest.resize(std::min(rest.size(), kMostListed - first.size()));
  first.insert(first.end(), rest.begin(), rest.end());
  return first;
}

std::vector<Wish> Select(Session& reader, const std::function<bool(const WishInfo&)>& fits) {
  auto& server = reader.server;
  // A copy of the list of pointers, so that filtering and sorting leave the pool in its order.
  auto chosen = Pool(server);
  std::erase_if(chosen, [&](auto& wish) { return !fits(*wish); });
  // Open wishes with `top` come first, then the newest; the id decides between equal times. A wish
  // loses the advantage of `top` as soon as it closes.
  std::ranges::sort(chosen, std::greater{}, [&](auto& wish) {
    return std::tuple(wish->top && IsOpen(server, *wish), wish->lastsec, wish->id);
  });
  std::vector<Wish> shown;
  // The limit comes before InfoFor, so at most 30 wishes are copied. One with a damaged record is
  // left out, and the others still appear.
  for (auto& wish : LimitPerAddress(server, chosen))
    SkipIfDamaged(server, [&] { shown.push_back(InfoFor(reader, *wish)); });
  return shown;
}

// The page of wishes that a client has open: it gets updates, like other open lists.

struct PlayersPage {
  int owner = 0;
};

// The three lists are limited separately, and a wish can be in more than one. Only the reader's
// own list includes closed wishes.
void FillPool(Session& reader, CS_PacketItemWishInfoRes& pool) {
  auto& server = reader.server;
  pool.wishinfo = Select(reader, [&](auto& wish) {
    return IsOpen(server, wish) && !Relations::HasBlocked(server, reader.usersn, wish.usersn);
  });
  pool.wishfriendinfo = Select(reader, [&](auto& wish) {
    return IsOpen(server, wish) && Relations::Follows(server, reader.usersn, wish.usersn);
  });
  pool.wishmyinfo = Select(reader, [&](auto& wish) { return wish.usersn == reader.usersn; });
}

void FillPage(Session& reader, int owner, CS_PacketItemWishInfobySNReqRes& page) {
  page.othersn = owner;
  page.wishinfo = Select(reader, [&](auto& wish) { return wish.usersn == owner; });
}

// Open pool lists are refreshed whoever the owner is, but a page only if it shows this owner. The
// lists are filled when the limited job runs, so they carry the state of that moment.
void UpdateOpenLists(GameServer& server, int owner) {
  constexpr double kBetweenNews = 2;
  for (Session* player : server.Players()) {
    if (player->notes.Of<OpenList<Kept::WishPool>>().MayBeOpen())
      player->RunRateLimited("wishes", kBetweenNews, [](Session& reader) {
        reader.Send<CS_PacketItemWishInfoRes>([&](auto& pool) { FillPool(reader, pool); });
      });
    if (player->notes.Of<OpenList<PlayersPage>>().MayBeOpen() &&
        player->notes.Of<PlayersPage>().owner == owner)
      player->RunRateLimited("page of wishes", kBetweenNews, [owner](Session& reader) {
        reader.Send<CS_PacketItemWishInfobySNReqRes>([&](auto& page) { FillPage(reader, owner, page); });
      });
  }
}

// Makes room before adding, so the result refers to a wish that is in the pool. Callers may change
// it further: `top` and the earlier `lastsec` of inhabitants are set that way.
WishInfo& AddWish(GameServer& server, int usersn, const ShopBatch& goods, const std::string& title) {
  auto& pool = server.store.Get<Kept::WishPool>(1);
  std::erase_if(pool.wishes, [](auto& wish) { return wish->lastsec + kKeptFor < Now(); });
  // New wishes are appended, so the first match is the one this player added earliest, open or
  // not. With 10 kept, it goes and the new one makes 10 again.
  if (std::cmp_greater_equal(std::ranges::count(pool.wishes, usersn, &WishInfo::usersn), kMostOwn))
    pool.wishes.erase(std::ranges::find(pool.wishes, usersn, &WishInfo::usersn));
  auto& wish = *pool.wishes.emplace_back(std::make_shared<WishInfo>());
  // The counter only grows, so an old id in a request does not hit a newer wish.
  wish.id = ++pool.lastID;
  wish.usersn = usersn;
  wish.title = title;
  wish.lastsec = Now();
  wish.shopbatch = std::make_shared<ShopBatch>(goods);
  return wish;
}

// The inhabitants

bool HasBirthdaySoon(GameServer& server, int usersn) {
  constexpr int kSoon = 7, kYear = 365;  // days
  auto dayOfYear = [](std::int64_t seconds) { return Date::Utc(seconds * 1000).dayOfYear; };
  // Adding a year before the remainder handles the turn of the year: on day 362, a birthday on day
  // 3 gives (3 - 362 + 365) % 365 = 6, which is soon. One that was yesterday gives 364.
  return (dayOfYear(Players::Base(server, usersn).birthday) - dayOfYear(Now()) + kYear) % kYear <= kSoon;
}

// Adds wishes of inhabitants if few are open. Takes inhabitants and goods in turn, for variety.
void LetInhabitantsWish(GameServer& server) {
  constexpr int kWishers = 5, kFirstPresent = 25003, kPresents = 6;
  std::vector<int> presents;  // shop ids; an operator may have removed some
  for (int code = kFirstPresent; code < kFirstPresent + kPresents; ++code)
    if (const auto offer = server.catalogue.OfferOf(code)) presents.push_back(offer->shopID);
  if (presents.empty()) return;
  const std::string sentences = server.catalogue.Text("server_wishes");
  const auto titles = Split(sentences, '|');
  auto& people = Inhabitants::All(server);
  auto hasWished = [&](const Session* one) {
    return std::ranges::any_of(
        Pool(server), [&](auto& wish) { return wish->usersn == one->usersn && IsOpen(server, *wish); });
  };
  auto wishers = std::ranges::count_if(people, hasWished);
  // Read once, before AddWish raises it, so the loop meets each inhabitant at most once.
  const std::size_t first = server.store.Get<Kept::WishPool>(1).lastID;
  for (std::size_t turn = first; wishers < kWishers && turn < first + people.size(); ++turn) {
    const Session* wisher = people[turn % people.size()];
    if (hasWished(wisher)) continue;
    ShopBatch goods;
    // One to three different goods: turn 7 with 6 presents takes 2, at index 1 and 2.
    for (std::size_t good = 0; good < std::min(turn % 3 + 1, presents.size()); ++good) {
      goods.shopid.push_back(presents[(turn + good) % presents.size()]);
      goods.buycnt.push_back(1);
    }
    SkipIfDamaged(server, [&] {
      const bool isForBirthday = HasBirthdaySoon(server, wisher->usersn);
      auto& wish = AddWish(server, wisher->usersn, goods,
                           isForBirthday ? server.catalogue.Text("server_wish_birthday")
                                         : std::string(titles[turn % titles.size()]));
      // Gives the wishes different ages: if none was open, the first is 5 hours old and the fifth
      // 1 hour. `wishers` grows only here, so a wish skipped for a damaged record does not count.
      wish.lastsec -= (kWishers - wishers++) * kHour;
    });
  }
}

// True if friends, guild members or the partner, who could grant the wish, are online.
bool HasFriendsInTown(GameServer& server, int usersn) {
  // `guild` is tested below because two players without a guild would otherwise pass as members of
  // the same one.
  const int partner = Couples::PartnerOf(server, usersn), guild = Guilds::Of(server, usersn);
  return std::ranges::any_of(server.Players(), [&](Session* one) {
    return !one->isInhabitant && one->usersn != usersn &&
           (one->usersn == partner || (guild && Guilds::Of(server, one->usersn) == guild) ||
            Relations::Follows(server, one->usersn, usersn) ||
            Relations::Follows(server, usersn, one->usersn));
  });
}

// Once a day, an inhabitant pays for a player's cheap wish, unless friends may still do so.
void LetInhabitantGrant(GameServer& server, const WishInfo& wish) {
  constexpr int kModestGold = 2500, kLeftToFriends = kHour;
  const auto bill = Gifts::AffordableBill(server, *wish.shopbatch, kModestGold);
  // Kept under the wisher's number, so the limit of one a day is per player, whichever inhabitant
  // pays.
  auto& patronage = server.store.Get<Kept::Patronage>(wish.usersn);
  if (!bill || patronage.day == DayOf(Now()) ||
      (Now() < wish.lastsec + kLeftToFriends && HasFriendsInTown(server, wish.usersn)))
    return;
  // Noted before the request, so a gift that is refused uses up the day as well.
  patronage.day = DayOf(Now());
  auto& people = Inhabitants::All(server);
  // The id picks the patron: wish 23 among 10 inhabitants goes to index 3. The patron first gets
  // the gold of the bill and then asks to send the gift, naming the wish.
  Session& patron = *people[static_cast<std::size_t>(wish.id) % people.size()];
  Wallet::Give(server, patron.usersn, MONEYTYPE::GCASH, bill->gold);
  patron.Ask<CS_PacketItemShopSendReq>(0, [&](auto& request) {
    request.targetsn = wish.usersn;
    request.shopbatch = wish.shopbatch;
    request.wishid = wish.id;
  });
}

void GrantWishes(GameServer& server) {
  constexpr int kToNotice = 10;
  for (auto& wish : Pool(server)) {
    LimitDeadline(wish->lastsec, 0);
    const bool isOurs = std::ranges::count(Inhabitants::All(server), wish->usersn, &Session::usersn);
    // Each grant is a job of its own, apart from this loop over the pool. The job's shared pointer
    // keeps the wish alive even if it is removed meanwhile.
    if (!isOurs && IsOpen(server, *wish) && Now() >= wish->lastsec + kToNotice)
      server.After(0, [&server, wish] { LetInhabitantGrant(server, *wish); });
  }
}

// Old versions stored unknown fields from requests: they make the lists too long to send.
void RemoveUnknownFields(GameServer& server) {
  const StrictReading strict({.keepsUnknown = false});
  for (auto& wish : Pool(server)) wish = Message::Copy(*wish);
}

// The requests

// True for voice messages, in JSON. Clients fetch them from the media service only.
bool IsVoiceMessage(const std::string& title) {
  constexpr std::size_t kMostBytes = 512;
  if (!title.starts_with('{') || !IsPlainText(title, kMostBytes)) return false;
  // Text that only begins like JSON is not an error here: MakeWish then checks it as ordinary
  // words.
  try {
    const auto voice = Json::Parse(title);
    return voice["url"] && voice["md5"] && voice["time"];
  } catch (const std::exception&) {
    return false;
  }
}

// The goods, the title and earlier wishes are checked before money is taken, and the pool changes
// only after the payments.
void MakeWish(Session& player, const CS_PacketItemWishReq& request, CS_PacketItemWishRes&) {
  auto& server = player.server;
  const auto bill = Till::Price(server, request.shopbatch.get(), ERROR_WISH_NO_ITEM);
  // Comparing with a set refuses repeated goods: ids 5, 5 give a set of size 1 for a list of 2.
  Require(bill.goods.size() <= kMostGoods && Till::CanGoIntoBag(server, bill) &&
              std::set(request.shopbatch->shopid.begin(), request.shopbatch->shopid.end()).size() ==
                  request.shopbatch->shopid.size(),
          ERROR_WISH_NO_ITEM);
  if (!IsVoiceMessage(request.title)) RequireReadable(request.title, Gifts::kLongestWords);
  for (auto& line : bill.goods)
    Require(!Till::OwnsOrExpects(server, player.usersn, line.code), ERROR_SHOP_BUY_ZHEKOU_FOREVER);
  for (auto& wish : Pool(server))
    Require(wish->usersn != player.usersn || !IsOpen(server, *wish), ERROR_WISH_CD);
  Wallet::Pay(player, MONEYTYPE::GCASH, server.catalogue.Value("WISH_COST_COIN"), ERROR_WISH_NO_MONEY);
  if (request.top)
    Wallet::Pay(player, MONEYTYPE::MCASH, server.catalogue.Value("WISH_TOP_COST"), ERROR_WISH_NO_MONEY);
  // Only the player's own wish can be replaced; an `oldwishid` that matches nothing changes
  // nothing.
  std::erase_if(Pool(server),
                [&](auto& wish) { return wish->id == request.oldwishid && wish->usersn == player.usersn; });
  auto& wish = AddWish(server, player.usersn, *request.shopbatch, request.title);
  wish.top = request.top;
  Deeds::Count(server, player.usersn, Deed::Wish, 1);
  UpdateOpenLists(server, player.usersn);
}

void List(Session& player, const CS_PacketItemWishInfoReq&, CS_PacketItemWishInfoRes& answer) {
  LetInhabitantsWish(player.server);
  FillPool(player, answer);
  player.notes.Of<OpenList<Kept::WishPool>>().NoteRequest();
}

void ListPlayersWishes(Session& player, const CS_PacketItemWishInfobySNReqReq& request,
                       CS_PacketItemWishInfobySNReqRes& answer) {
  LetInhabitantsWish(player.server);
  FillPage(player, request.othersn, answer);
  // UpdateOpenLists compares this owner. One is remembered per client, so a new request replaces
  // the last.
  player.notes.Of<PlayersPage>().owner = request.othersn;
  player.notes.Of<OpenList<PlayersPage>>().NoteRequest();
}

void Delete(Session& player, const CS_PacketItemWishDelReq& request, CS_PacketItemWishDelRes& answer) {
  answer.id = request.id;
  // Nothing erased means that the wish is gone or belongs to someone else; both get the same
  // refusal.
  Require(std::erase_if(Pool(player.server),
                        [&](auto& wish) { return wish->id == request.id && wish->usersn == player.usersn; }),
          kWishGone);
  UpdateOpenLists(player.server, player.usersn);
}

const Handlers kWishes{Answer(MakeWish),
                       Answer(List),
                       Answer(ListPlayersWishes),
                       Answer(Delete),
                       OnServerStart(RemoveUnknownFields),
                       OnServerStart([](GameServer& server) { Every(server, kLooksEvery, GrantWishes); })};

}  // namespace

void Wishes::MarkFulfilled(Session& giver, const CS_PacketItemShopSendReq& gift) {
  const auto wish = Find(giver.server, gift.wishid);
  // Checked on its own first, because a paid wish is not open either and would otherwise be
  // refused as unknown.
  Require(!wish || !wish->payersn, ERROR_SHOP_SEND_WISH_ALREADY);
  Require(wish && IsOpen(giver.server, *wish) && wish->usersn == gift.targetsn &&
              wish->shopbatch->shopid == gift.shopbatch->shopid &&
              wish->shopbatch->buycnt == gift.shopbatch->buycnt,
          ERROR_SHOP_SEND_UNKNOWN);  // deleted or replaced by its owner
  // Closes the wish, since IsOpen tests `payersn`; it stays in the pool, where its owner can still
  // see it.
  wish->payersn = giver.usersn;
  wish->payernick = Players::Base(giver.server, giver.usersn).nick;
  wish->paysec = Now();
  UpdateOpenLists(giver.server, wish->usersn);
  Deeds::Count(giver.server, giver.usersn, Deed::FulfilWish, 1);
}

}  // namespace Server
