/*
 * Keeps couples as records in the store and handles the requests and events that change them.
 * Kept::Love leads from a player to the couple's number, 0 for none, and the couple's record leads
 * back to both partners. Handlers find the record, change it, and then call Publish, which renews
 * the short description in both partners' base data and drops the ranking, or SendInfo, which
 * sends the full description to partners who are online. Join sets up the links on both sides and
 * Separate undoes them, leaving an emptied record under the old number.
 */
#include "server/couples/couples.hpp"

#include "client/protocol/messages/couples.hpp"
#include "server/babies/babies.hpp"
#include "server/core/checks.hpp"
#include "server/core/damaged_record.hpp"
#include "server/couples/house.hpp"
#include "server/couples/weddings.hpp"
#include "server/player/levels.hpp"
#include "server/rooms/social/movement.hpp"
#include "server/shop/presents.hpp"
#include "server/shop/till.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using enum COUPLE_STATUS;

namespace {

constexpr int kRing = 907;
constexpr std::size_t kLongestName = 16, kLongestNotice = 60;

// The members of CoupleInfo for one partner.
using C = CoupleInfo;
// Pointers to members let one loop fill both halves of CoupleInfo, instead of the same code
// written once per side.
struct PartnerFields {
  int C::* sn;
  std::string C::* nick;
  int C::* level;
  int C::* icon;
  std::string C::* url;
  std::string C::* md5;
  GENDER C::* gender;
  std::vector<int> C::* looks;
  std::vector<int> C::* worn;
  int C::* pet;
  int C::* skin;
};
// Has the order in which Join stores the partners: index 0 is the male side, index 1 the female.
// Changing one order without the other would swap the partners' data.
const PartnerFields kSides[] = {
    {&C::malesn, &C::malenick, &C::malelevel, &C::maleicon, &C::maleurl, &C::malemd5, &C::malegender,
     &C::maledefaultavatar, &C::maleitemcode, &C::malepetid, &C::maledefaultskin},
    {&C::femalesn, &C::femalenick, &C::femalelevel, &C::femaleicon, &C::femaleurl, &C::femalemd5,
     &C::femalegender, &C::femaledefaultavatar, &C::femaleitemcode, &C::femalepetid, &C::femaledefaultskin}};

// Makes the part of the description that is kept in the partners' base data, or null for a couple
// without partners. It leaves out the rank, so Publish can call it without having the ranking
// sorted again at each change.
std::shared_ptr<CoupleInfo> ShortInfo(GameServer& server, int number) {
  auto& couple = Couples::Get(server, number);
  if (couple.partners.empty()) return nullptr;
  auto info = std::make_shared<CoupleInfo>();
  info->coupleid = number;
  for (std::size_t i = 0; i < std::size(kSides); ++i) {
    auto& base = Players::Base(server, couple.partners[i]);
    auto& side = kSides[i];
    (*info).*side.sn = base.usersn;
    (*info).*side.nick = base.nick;
    (*info).*side.gender = base.gender;
  }
  info->name = couple.name;
  info->couplestatus = couple.status;
  info->closelevel = couple.level;
  info->ringcode = couple.ring;
  return info;
}

void DescribeCouple(Session& player, const CS_PacketCoupleInfoReq& request, CS_PacketCoupleInfoRes& answer) {
  answer.coupleinfo = Couples::Info(player.server, request.coupleid);
}

// Leaves unchanged members alone: the partner may just have set them.
void Modify(Session& player, const CS_PacketCoupleModifyReq& request, CS_PacketCoupleModifyRes& answer) {
  auto& couple = Couples::RequireCouple(player, ERROR_COUPLE_MODIFY_NOSTATUS);
  // The answer starts from the stored values, so members that the request leaves alone go back as
  // they are now.
  answer.name = couple.name;
  answer.notice = couple.notice;
  answer.ring = couple.ring;
  // All three members are checked before the first is changed, so a refused request leaves the
  // couple as it was.
  Require(request.samename || IsAllowedName(request.name, kLongestName), ERROR_COUPLE_MODIFY_FAILED);
  if (!request.samenotice) RequireReadable(request.notice, kLongestNotice);
  // Before the wedding, a ring is chosen by proposing with it.
  Require(request.samering || request.ring == couple.ring ||
              (couple.status == COUPLE_STATUS_MARRIAGE && std::ranges::count(couple.rings, request.ring)),
          ERROR_COUPLE_MODIFY_NORING);
  if (!request.samename) answer.name = couple.name = request.name;
  if (!request.samenotice) answer.notice = couple.notice = request.notice;
  if (!request.samering) answer.ring = couple.ring = request.ring;
  // Name and ring are part of the short description, so both partners' copies have to be renewed.
  Couples::Publish(player.server, Couples::Of(player.server, player.usersn));
  Babies::TellPartner(player, answer);
}

void BuyRing(Session& player, const CS_PacketCoupleBuyRingReq& request, CS_PacketCoupleBuyRingRes& answer) {
  answer.itemcode = request.itemcode;
  auto& couple = Couples::RequireCouple(player, ERROR_COUPLE_BUYRING_FAILED);
  const auto ring = player.server.catalogue.Item(request.itemcode);
  const auto offer = player.server.catalogue.OfferOf(request.itemcode);
  // The item must exist, be of the ring subtype and be on offer, since the price comes from the
  // offer.
  Require(ring && ring->subType == kRing && offer, ERROR_COUPLE_BUYRING_FAILED);
  // Comes before the payment, so that a ring the couple already has costs nothing.
  Require(!std::ranges::count(couple.rings, request.itemcode), ERROR_COUPLE_BUYRING_ALREADY);
  // A batch of one, so that the till prices the ring as it does other purchases.
  ShopBatch one;
  one.shopid = {offer->shopID};
  one.buycnt = {1};
  Till::Pay(player, Till::PriceFor(player, &one, ERROR_COUPLE_BUYRING_FAILED), ERROR_COUPLE_BUYRING_NOMONEY);
  couple.rings.push_back(request.itemcode);
  // The ring's value counts towards the couple's blessings. Neither these nor the rings owned are
  // in the short description or decide the ranking, so SendInfo is enough here.
  couple.blessed += ring->value;
  Couples::SendInfo(player.server, Couples::Of(player.server, player.usersn));
}

void AddClosenessForPresent(Session& giver, const PresentGiven& present) {
  // Presents to others than the partner add nothing.
  if (present.target == Couples::PartnerOf(giver.server, giver.usersn))
    Couples::Grow(giver.server, Couples::Of(giver.server, giver.usersn), present.closeness);
}

void AddClosenessForDance(Room& room, std::vector<std::shared_ptr<PacketRecord>>& records) {
  const int closeness = room.server.catalogue.Value("DANCE_CLOSE_PER_GAME");
  std::map<int, PacketRecord*> seen;  // first record of each couple
  for (auto& record : records)
    SkipIfDamaged(room.server, [&] {
      const int couple =
          record->score ? Couples::Of(room.server, record->usersn) : 0;  // 0: none, or no dance
      // The couple grows only when both have danced. The first partner's record is put into `seen`
      // and nothing else happens; for the second, emplace finds the couple there, so both records
      // get the closeness and the couple grows once. A partner with score 0 counts as absent.
      if (!couple || seen.emplace(couple, record.get()).second) return;
      seen[couple]->closeexp = record->closeexp = closeness;
      Couples::Grow(room.server, couple, closeness);
    });
}

void AddClosenessInSocialRoom(Session& player, const EarnedInSocialRoom& stay) {
  Session* partner = player.server.FindPlayer(Couples::PartnerOf(player.server, player.usersn));
  // Being online is not enough: both must be in the same room.
  if (!partner || Rooms::Of(*partner) != Rooms::Of(player)) return;
  stay.gain.coupleexp = player.server.catalogue.Value("LEISURE_ROOM_LOVERS_EXP");
  Couples::Grow(player.server, Couples::Of(player.server, player.usersn), stay.gain.coupleexp);
}

void PublishNewLooks(Session& player, const LooksChanged&) {
  SkipIfDamaged(player.server, [&] {  // a damaged couple must not stop players from dressing
    const int couple = Couples::Of(player.server, player.usersn);
    if (!couple) return;
    Couples::Publish(player.server, couple);
    Couples::SendInfo(player.server, couple);
  });
}

struct OnlineNoticeState {  // per session
  bool isDone = false;
};

// Tells the partner that the player is online: once, not after each round or lost connection.
void TellPartner(Session& player, const Square::Arrived&) {
  // The mark is set even if the next line returns, so a player who had only just left is not
  // announced later in this session either.
  if (std::exchange(player.notes.Of<OnlineNoticeState>().isDone, true)) return;
  if (Players::HasJustLeft(player.server, player.usersn)) return;
  if (const int partner = Couples::PartnerOf(player.server, player.usersn))
    Tell<CS_PacketCoupleOnlineReq>(player.server, partner);
}

const Handlers kCouples{When(TellPartner),    Answer(DescribeCouple),       Answer(Modify),
                        Answer(BuyRing),      When(AddClosenessForPresent), When(AddClosenessInSocialRoom),
                        When(PublishNewLooks)};
const RoomListener kRoundsTogether{{.roundEnds = AddClosenessForDance}};

}  // namespace

int Couples::Of(GameServer& server, int usersn) { return server.store.Get<Kept::Love>(usersn).couple; }

// Returns 0 for a single player. Otherwise the record must hold two partners, as Join leaves it.
int Couples::PartnerOf(GameServer& server, int usersn) {
  const int couple = Of(server, usersn);
  if (!couple) return 0;
  auto& partners = Get(server, couple).partners;
  return partners[0] == usersn ? partners[1] : partners[0];
}

// Join also calls this with a new number and fills in the record it gets, so a number without a
// couple shows by its empty partners.
Kept::Couple& Couples::Get(GameServer& server, int couple) { return server.store.Get<Kept::Couple>(couple); }

// Returns the stored record itself, so callers change it in place. Fails with the error `single`
// if the player has no couple.
Kept::Couple& Couples::RequireCouple(Session& player, ret_error_code single) {
  const int couple = Of(player.server, player.usersn);
  Require(couple, single);
  return Get(player.server, couple);
}

// Adds to the short description what changes often or is long, such as looks, closeness and rank.
// Returns null for a couple without partners, so callers with a number from a client can pass it
// on unchecked.
std::shared_ptr<CoupleInfo> Couples::Info(GameServer& server, int number) {
  auto info = ShortInfo(server, number);
  if (!info) return nullptr;
  auto& couple = Get(server, number);
  for (std::size_t i = 0; i < std::size(kSides); ++i) {
    auto& base = Players::Base(server, couple.partners[i]);
    auto& side = kSides[i];
    (*info).*side.level = base.level;
    (*info).*side.icon = base.icon;
    (*info).*side.url = base.headurl;
    (*info).*side.md5 = base.headmd5;
    (*info).*side.looks = base.defaultavatar;
    for (auto& item : Bag::Worn(server, base.usersn)) ((*info).*side.worn).push_back(item->itemcode);
    (*info).*side.pet = base.petinfo ? base.petinfo->itemcode : 0;
    (*info).*side.skin = base.defaultskin;
  }
  info->notice = couple.notice;
  info->closeexp = couple.closeness;
  info->ringid = couple.rings;
  // Stays at 0 if the clock was set back behind the start.
  info->couplesec = std::max(Now() - couple.since, 0);
  info->babyinfo = Babies::Of(server, number);
  info->bless = couple.blessed;
  info->appmarriagesn = couple.proposer;
  info->roomkind = static_cast<ROOMKIND>(couple.gardenKind);
  info->roomtick = static_cast<unsigned>(couple.gardenUntil);
  // May sort the whole ranking, if a change has dropped it since the last use.
  info->rank = RankOf(server, number);
  return info;
}

// Both must be single beforehand, because their links to a couple are overwritten without a look
// at them.
int Couples::Join(GameServer& server, int one, int other, const std::string& name) {
  const int number = ++server.store.Get<Kept::Couples>().last;
  auto& couple = Get(server, number);
  const bool isGirl = Players::Base(server, one).gender == GENDER::GENDER_FEMALE;
  // Puts a girl second, to fit kSides. Only the gender of `one` is looked at; the other is taken
  // to be the opposite.
  couple.partners = isGirl ? std::vector{other, one} : std::vector{one, other};
  // A name that is not allowed does not stop the couple: it gets the catalogue's name instead.
  couple.name = IsAllowedName(name, kLongestName) ? name : server.catalogue.Text("server_couple_name");
  couple.status = COUPLE_STATUS_LOVER;
  couple.level = 1;
  couple.since = Now();
  for (int partner : couple.partners) {
    auto& love = server.store.Get<Kept::Love>(partner);
    love.couple = number;
    // Starts the count of absence now, so that an older visit does not weigh on the new couple.
    love.seen = Now();
  }
  // Comes last, since it copies what was set above. Separate leaves closeLevel at 0, so the step
  // to level 1 also sends the partners their values.
  Publish(server, number);
  return number;
}

void Couples::Separate(GameServer& server, int number) {
  // These three come first, while the record still names the partners and holds the couple's data.
  Weddings::Close(server, number);
  House::Close(server, number);
  Babies::DetachFromCouple(server, number);
  auto& couple = Get(server, number);
  // Empties the record and loops over the partners of the old one, which lives until the loop ends
  // because the range is bound to its member.
  for (int partner : std::exchange(couple, {}).partners) {
    server.store.Get<Kept::Love>(partner).couple = 0;
    server.store.Get<Kept::Character>(partner).closeLevel = 0;
    // Cleared by hand, since Publish would find no partners in the emptied record.
    Players::Base(server, partner).coupleinfo = nullptr;
    Players::SendPlayerValues(server, partner);
  }
  ForgetRanking(server);
}

void Couples::Grow(GameServer& server, int number, int closeness) {
  auto& couple = Get(server, number);
  AddPoints(couple.level, couple.closeness, closeness, server.Rows<int>("couplelevellist"));
  // Must come before SendInfo: it drops the ranking, so the rank that is sent takes the new
  // closeness into account.
  Publish(server, number);
  SendInfo(server, number);
}

// `text` is a key of the catalogue, whose entry is filled in with the nick of `from`.
void Couples::SendLetter(GameServer& server, int usersn, int from, const std::string& text) {
  PacketNoteInfoLite head;
  head.titile = server.catalogue.Text("server_couple_news");
  Mail::Send(server, usersn, head, server.catalogue.Text(text, Players::Base(server, from).nick));
}

void Couples::SendInfo(GameServer& server, int number) {
  constexpr double kMostOften = 1;  // seconds between updates
  for (int partner : Get(server, number).partners)
    if (Session* player = server.FindPlayer(partner); player && !player->isInhabitant)
      player->RunRateLimited("couple", kMostOften, [number](Session& player) {
        player.Send<CS_PacketCoupleInfoRes>(
            [&](auto& push) { push.coupleinfo = Info(player.server, number); });
      });
}

// To be called after changes to the name, status, level, closeness or chosen ring, which the
// partners' copies or the ranking depend on.
void Couples::Publish(GameServer& server, int number) {
  ForgetRanking(server);
  auto& couple = Get(server, number);
  for (int partner : couple.partners) {
    Players::Base(server, partner).coupleinfo = ShortInfo(server, number);
    // Stores the level and compares it with the former one in one step, so the values are sent
    // only when the level has changed, not at each gain of closeness.
    if (std::exchange(server.store.Get<Kept::Character>(partner).closeLevel, couple.level) != couple.level)
      Players::SendPlayerValues(server, partner);
  }
}

}  // namespace Server
