// Actions of members in their guild: duties, its name, notice and badges, its size, contributions and gifts.
#include "client/config/rows/shops.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "engine/base/random.hpp"
#include "server/core/chance.hpp"
#include "server/core/checks.hpp"
#include "server/core/days.hpp"
#include "server/core/names.hpp"
#include "server/guilds/guilds.hpp"
#include "server/player/prices.hpp"
#include "server/shop/till.hpp"
#include "server/tasks/deeds.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using enum GUILD_OPER;
using enum GUILD_UPDATE_TYPE;

namespace {

constexpr int kCharter = 100033, kGuildGoods = 3;  // an item code, and a row type in "exchangeshop"

template <class Row>
const Row& RequireRow(GameServer& server, const char* table, int Row::* key, int id,
                      ret_error_code otherwise) {
  // Must be a reference: the method returns a row of this table, and a row of a local copy would
  // be gone by then.
  auto& rows = server.Rows<Row>(table);
  auto row = std::ranges::find(rows, id, key);
  Require(row != rows.end(), otherwise);
  return *row;
}

// Only the deputy can become head; the old head becomes deputy.
void ChangeDuty(Session& player, const CS_PacketGuildAppointMentReq& request,
                CS_PacketGuildAppointMentRes& answer) {
  auto& server = player.server;
  auto place = Guilds::RequireMember(player, ERROR_GUILD_APPOINTMENT_NO_DUTY);
  auto* member = Guilds::Member(place.guild, request.targetsn);
  Require(member, ERROR_GUILD_APPOINTMENT_NOT_MEMBER);
  // The present duties are filled in before the checks, so a repeated request is answered with
  // what holds now.
  answer.targetsn = request.targetsn;
  answer.targetduty = member->duty;
  answer.myduty = place.me.duty;
  if (request.duty == member->duty) return;  // a repeated request
  const bool isUp = request.duty > member->duty;
  const bool handsOver =
      request.duty == Guilds::kHead && place.me.duty == Guilds::kHead && member->duty == Guilds::kDeputy;
  // Both the member's old and new duty must be below the player's own. With duty 3 and the right
  // to promote, a player can raise a member from 1 to 2, but not to 3, and cannot change anybody
  // of duty 3, which includes the player. Handing over the head's duty is the one exception for
  // the new duty.
  Require((isUp ? place.rights.Promotion : place.rights.Demotion) && member->duty < place.me.duty &&
              (handsOver || request.duty < place.me.duty),
          ERROR_GUILD_APPOINTMENT_NO_DUTY);
  auto* row = Guilds::Rights(server, request.duty);
  Require(row, ERROR_GUILD_APPOINTMENT_FAILED);
  // A handover skips the count because the old head still holds the duty at this point. If one
  // head is allowed, the count would be 1, and 1 < 1 would refuse every handover.
  Require(handsOver || Guilds::CountWithDuty(place.guild, request.duty) < row->maxuser,
          ERROR_GUILD_APPOINTMENT_FULL);
  answer.targetduty = member->duty = request.duty;
  if (handsOver) place.me.duty = Guilds::kDeputy;
  answer.myduty = place.me.duty;
  GuildOperLog more;
  more.duty = request.duty;
  Guilds::AddToLog(place.guild, server, request.targetsn,
                   isUp ? GUILD_OPER_APPOINTMENT_UP : GUILD_OPER_APPOINTMENT_DOWN, more);
  Guilds::Tell(server, request.targetsn, GUILD_UPDATE_APPOINTMENT);
  Guilds::TellOfApplicants(server, place.guild);  // rights may have changed
  Guilds::RefreshGuildPages(server, place.guild, player.usersn);
}

void SetNotice(Session& player, const CS_PacketGuildSettingReq& request, CS_PacketGuildSettingRes&) {
  auto place = Guilds::RequireMember(player, ERROR_GUILD_MODIFY_NO_DUTY);
  Require(place.rights.notice, ERROR_GUILD_MODIFY_NO_DUTY);
  RequireReadable(request.notice, Guilds::kLongestNotice);
  place.guild.notice = request.notice;
  Guilds::RefreshGuildPages(player.server, place.guild);  // also for the sender, who may have left the form
}

void SetNeedsApproval(Session& player, const CS_PacketGuildModifyNeedAcpReq& request,
                      CS_PacketGuildModifyNeedAcpRes& answer) {
  answer.needacp = request.needacp;
  auto place = Guilds::RequireMember(player, ERROR_GUILD_MODIFY_NO_DUTY);
  Require(place.rights.nochecked, ERROR_GUILD_MODIFY_NO_DUTY);
  place.guild.needacp = request.needacp;
  // The new setting is stored first, so that applicants who are already waiting meet it at once.
  Guilds::AutoAcceptApplicants(player.server, Guilds::Of(player.server, player.usersn));
  Guilds::RefreshGuildPages(player.server, place.guild);
}

void Rename(Session& player, const CS_PacketGuildModifyNameReq& request,
            CS_PacketGuildModifyNameRes& answer) {
  auto& store = player.server.store;
  auto place = Guilds::RequireMember(player, ERROR_GUILD_MODIFY_NO_DUTY);
  const int number = Guilds::Of(player.server, player.usersn);
  const std::string name(Trim(request.name));
  // Holds the old name until the change is done.
  answer.name = place.guild.name;
  Require(place.rights.rename, ERROR_GUILD_MODIFY_NO_DUTY);
  Require(IsAllowedName(name, Guilds::kLongestName) && name != place.guild.name,
          ERROR_GUILD_MODIFY_INVALID_PARA);
  const int owner = Names::FindOwner<Kept::Guild>(store, name);
  // The guild's present name was refused above, so finding this guild as the owner means that the
  // lookup matched a different spelling of its own name. That is allowed.
  Require(!owner || owner == number, ERROR_GUILD_MODIFY_NAME_EXISTS);
  // The charter is used or bought only after all checks of the name, so a refused name costs
  // nothing.
  Till::UseOrBuy(player, kCharter, 1, ERROR_GUILD_MODIFY_NO_MONEY, request.price);
  Names::Change<Kept::Guild>(store, place.guild.name, name, number);
  answer.name = name;
  Raise(player, LooksChanged{});
  Guilds::TellAll(player.server, place.guild, GUILD_UPDATE_RENAME, player.usersn);
}

// Badge codes: 1000 * kind + level. A guild has at most one badge of each kind.

void AnnounceBadge(Session& player, const Kept::Guild& guild) {
  Raise(player, LooksChanged{});
  Guilds::TellAll(player.server, guild, GUILD_UPDATE_ICON, player.usersn);
}

void WearBadge(Session& player, const CS_PacketGuildModifyIconReq& request,
               CS_PacketGuildModifyIconRes& answer) {
  answer.icon = request.icon;
  auto place = Guilds::RequireMember(player, ERROR_GUILD_MODIFY_NO_DUTY);
  Require(place.rights.changeicon, ERROR_GUILD_MODIFY_NO_DUTY);
  // Only a badge that the guild has unlocked can be worn; UnlockBadge is what adds them.
  Require(std::ranges::count(place.guild.badges, request.icon), ERROR_GUILD_MODIFY_INVALID_PARA);
  place.guild.icon = request.icon;
  GuildOperLog more;
  more.icon = request.icon;
  Guilds::AddToLog(place.guild, player.server, player.usersn, GUILD_OPER_CHANGE_ICON, more);
  AnnounceBadge(player, place.guild);
}

// The kind decides what is counted: 2003 / 1000 is 2, so this badge looks at the guild's dances.
// An unknown kind has no progress and gives 0.
int BadgeProgressOf(const Kept::Guild& guild, int badge) {
  const int kind = badge / 1000;
  return kind == 1 ? guild.level : kind == 2 ? guild.dances : kind == 3 ? guild.songs : 0;
}

void TellBadgeProgress(Session& player, const CS_PacketGuildIconProcessReq& request,
                       CS_PacketGuildIconProcessRes& answer) {
  answer.guildicon = request.guildicon;
  // A player without a guild is not refused; the progress in the answer just stays unset.
  if (auto* guild = Guilds::Find(player.server, Guilds::Of(player.server, player.usersn)))
    answer.process = BadgeProgressOf(*guild, request.guildicon);
}

void UnlockBadge(Session& player, const CS_PacketGuildIconReq& request, CS_PacketGuildIconRes& answer) {
  const int badge = answer.guildicon = request.guildicon;
  auto place = Guilds::RequireMember(player, ERROR_GUILD_OPEN_ICON_NODUTY);
  auto& guild = place.guild;
  Require(place.rights.changeicon, ERROR_GUILD_OPEN_ICON_NODUTY);
  auto& row =
      RequireRow(player.server, "guildbadge", &GuildBadge::id, badge, ERROR_GUILD_MODIFY_INVALID_PARA);
  auto former = std::ranges::find(guild.badges, badge / 1000, [](int each) { return each / 1000; });
  // Levels are unlocked one by one. For badge 2003, a guild without a badge of kind 2 must first
  // take 2 * 1000 + 1 = 2001, while a guild with 2002 gets 2003 as the next. Any other badge, also
  // one it already has, is refused below.
  const int next = former == guild.badges.end() ? badge / 1000 * 1000 + 1 : *former + 1;
  Require(badge == next, ERROR_GUILD_MODIFY_INVALID_PARA);
  Require(BadgeProgressOf(guild, badge) >= row.condition, ERROR_GUILD_BUYICON_NOCONDITION);
  // Where this code subtracts points itself, here and in Enlarge and BuyForPoints, it asks
  // MayCharge first; payments through Wallet and Till are made without this call.
  Require(player.server.MayCharge(player), ERROR_SHOP_BUY_UNKNOWN);
  Require(guild.points >= row.cost, ERROR_GUILD_BUYICON_NOPOINT);
  guild.points -= row.cost;
  // The former level goes before the new one is added: this keeps one badge of each kind, and
  // push_back could invalidate the iterator.
  if (former != guild.badges.end()) guild.badges.erase(former);
  guild.badges.push_back(badge);
  // A guild that wears the former level moves up with it, from 2002 to 2003 for example. One that
  // wears 1004 keeps it, and since its looks stay the same, nothing is announced.
  const bool isWorn = guild.icon / 1000 == badge / 1000;
  if (isWorn) guild.icon = badge;
  GuildOperLog more;
  more.icon = badge;
  Guilds::AddToLog(guild, player.server, player.usersn, GUILD_OPER_UPDATE_ICON, more);
  if (isWorn) AnnounceBadge(player, guild);
  Guilds::RefreshGuildPages(player.server, guild, player.usersn);
}

void Enlarge(Session& player, const CS_PacketGuildEnlargeReq& request, CS_PacketGuildEnlargeRes&) {
  auto& catalogue = player.server.catalogue;
  auto place = Guilds::RequireMember(player, ERROR_GUILD_ENLARGE_NO_DUTY);
  auto& guild = place.guild;
  Require(place.rights.Enlarge, ERROR_GUILD_ENLARGE_NO_DUTY);
  // Read with Divisor and not Value because the number of enlargements is found by dividing by it.
  const int step = catalogue.Divisor("FAMILY_EXPAND_NUM");
  auto& levels = player.server.Rows<GuildLevellist>("guildlevellist");
  const auto level = std::min(static_cast<std::size_t>(guild.level), levels.size());  // levels may be removed
  // The room after the step must fit the level's limit. A guild of level 12 with only 10 rows in
  // the table is measured by row 10.
  Require(guild.room + step <= levels.at(level - 1).maxuser, ERROR_GUILD_ENLARGE_LIMIT);
  // Earlier enlargements are worked out from the room and not stored. With 30 places at level 1,
  // steps of 10 and a room of 50, two were bought; at a cost of 100 and a growth of 50, the next
  // one costs 100 + 2 * 50 = 200.
  const int bought = (guild.room - levels.at(0).maxuser) / step;
  const int cost = catalogue.Value("GUILD_EXPAND_COST") + bought * catalogue.Value("GUILD_EXPAND_GROW");
  Prices::RequireShown(request.price, cost);
  Require(player.server.MayCharge(player), ERROR_SHOP_BUY_UNKNOWN);
  Require(guild.points >= cost, ERROR_GUILD_ENLARGE_NO_MONEY);
  guild.points -= cost;
  guild.room += step;
  // Needs the larger room to be set already, since applicants may have been waiting for a place.
  Guilds::AutoAcceptApplicants(player.server, Guilds::Of(player.server, player.usersn));
  Guilds::RefreshGuildPages(player.server, guild, player.usersn);
}

// Contributions and gifts

void Contribute(Session& player, const CS_PacketGuildContributeReq& request, CS_PacketGuildContributeRes&) {
  auto place = Guilds::RequireMember(player, ERROR_GUILD_CONTRIBUTE_FAILED);
  auto& mine = player.My<Kept::Membership>();
  const auto& row = RequireRow(player.server, "contributereturn", &ContributeReturn::id, request.contributeid,
                               ERROR_GUILD_CONTRIBUTE_FAILED);
  // The count belongs to one day and starts again with the first contribution of the next.
  if (SetToToday(mine.givenDay)) mine.givenTimes = 0;
  Require(mine.givenTimes++ < player.server.catalogue.Value("GUILD_GIFTS_A_DAY"),
          ERROR_GUILD_CONTRIBUTE_NO_TIMES);
  const bool isGold = row.moneytype == MONEYTYPE::GCASH;
  Wallet::Pay(player, row.moneytype, row.cash, ERROR_GUILD_CONRIBUTE_NO_MONEY);
  // The guild's experience and the player's own contribution are separate values of the row and
  // can differ.
  Guilds::AddContribution(player.server, player.usersn, row.guildexp, row.playercontribute);
  GuildOperLog more;
  more.cash = row.cash;
  Guilds::AddToLog(place.guild, player.server, player.usersn,
                   isGold ? GUILD_OPER_CONTRIBUTE_GCASH : GUILD_OPER_CONTRIBUTE_MCASH, more);
}

// Returns the best gift for the guild's level and the player's contribution level.
const GuildGift& GiftFor(Session& player, const Kept::Guild& guild) {
  // Gift 1 is the fallback if no row fits. A row counts only if both levels are reached: one that
  // asks for guild level 3 and player level 2 is passed over for a player of level 1. The highest
  // gift wins, so the order of the rows does not matter.
  int best = 1;
  for (auto& gift : player.server.Rows<GuildGiftOpen>("guildgiftopen"))
    if (gift.guild_level <= guild.level &&
        gift.player_contributellevel <= player.My<Kept::Membership>().level)
      best = std::max(best, gift.gift_level);
  return RequireRow(player.server, "guildgift", &GuildGift::id, best, ERROR_GUILD_SIGN_FAILED);
}

// Returns the indexes of the guaranteed items, and of random others up to `choseNum`.
std::vector<std::size_t> PickGiftItems(const GuildGift& gift) {
  // Both lists hold indexes, which the caller uses for the item codes and for the smallest and
  // largest counts alike. With one guaranteed item among four and a choseNum of 2, one random item
  // is added. Guaranteed items are all returned, even if they exceed choseNum.
  std::vector<std::size_t> certain, others;
  for (std::size_t i = 0; i < gift.dataid.size(); ++i) (gift.always.at(i) ? certain : others).push_back(i);
  while (std::ssize(certain) < gift.choseNum && !others.empty()) certain.push_back(TakeRandom(others));
  return certain;
}

void ClaimDailyGift(Session& player, const CS_PacketGuildSignReq&, CS_PacketGuildSignRes& answer) {
  auto place = Guilds::RequireMember(player, ERROR_GUILD_SIGN_FAILED);
  // Checks and marks the day in one step: the first claim sets it to today, and a second one finds
  // it set and is refused.
  Require(SetToToday(player.My<Kept::Membership>().signedDay), ERROR_GUILD_SIGN_ALREADY);
  const int points = player.server.catalogue.Value("GUILD_SIGN_POINTS");
  // The points are added before the gift is chosen, so a level they raise already counts for
  // today's gift.
  Guilds::AddContribution(player.server, player.usersn, points, points);
  const auto& gift = GiftFor(player, place.guild);
  for (std::size_t thing : PickGiftItems(gift)) {
    // The upper end of Random is excluded, hence the 1: a range from 2 to 4 calls Random(2, 5) and
    // gives 2, 3 or 4.
    const int count = Random(gift.min_.at(thing), gift.max_.at(thing) + 1);
    Bag::Reward(player.server, player.usersn, gift.dataid[thing], count);
    answer.itemcode.push_back(gift.dataid[thing]);
    answer.itemcnt.push_back(count);
  }
}

void BuyForPoints(Session& player, const CS_PacketGuildExchangeReq& request,
                  CS_PacketGuildExchangeRes& answer) {
  answer.id = request.id;
  Guilds::RequireMember(player, ERROR_GUILD_EXCHANGE_NOLEVEL);
  const auto& row = RequireRow(player.server, "exchangeshop", &ExchangeShopInfo::shopid, request.id,
                               ERROR_GUILD_EXCHANGE_NOLEVEL);
  // The table also holds goods of other types, so a valid id alone is not enough: the row must be
  // guild goods and on sale.
  Require(row.type == kGuildGoods && row.sale, ERROR_GUILD_EXCHANGE_NOLEVEL);
  Require(!Till::OwnsOrExpects(player.server, player.usersn, row.cid), ERROR_SHOP_BUY_ZHEKOU_FOREVER);
  auto& mine = player.My<Kept::Membership>();
  Require(player.server.MayCharge(player), ERROR_SHOP_BUY_UNKNOWN);
  // The price is paid from the member's own points, whereas badges and enlargements use those of
  // the guild.
  Require(mine.points >= row.fragcnt, ERROR_GUILD_EXCHANGE_NOPOINT);
  mine.points -= row.fragcnt;
  Bag::Give(player.server, player.usersn, row.cid, row.cnt, ERROR_GUILD_EXCHANGE_NOBAG);
}

const Handlers kAffairs{Answer(ChangeDuty),     Answer(SetNotice),         Answer(SetNeedsApproval),
                        Answer(Rename),         Answer(WearBadge),         Answer(Enlarge),
                        Answer(UnlockBadge),    Answer(TellBadgeProgress), Answer(Contribute),
                        Answer(ClaimDailyGift), Answer(BuyForPoints)};

}  // namespace

}  // namespace Server
