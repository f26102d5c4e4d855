// The making of a character, its record, what it owns and wears, and the account's small questions.
#include "server/player/players.hpp"

#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/shop.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr std::size_t kLongestNick = 12;
constexpr int kStartGold = 2000, kStartDiamonds = 100, kStartStamina = 10;
// What everybody finds in the bag: two sets of clothes, shoes, a cap, wings, a scooter.
constexpr int kStartBag[] = {20420, 20446, 20700, 20764, 20846, 20880, 21125, 21026, 20003, 23001, 23002};

void Create(Session& player, const CS_PacketCreateCharReq& request, CS_PacketCreateCharRes& answer) {
  answer.usersn = player.usersn;
  std::string nick(Trim(request.nick));
  Require(!nick.empty() && Units(nick) <= kLongestNick && nick.find_first_of("[]{}\n\r\t") == nick.npos,
          ERROR_ITEM_CHANGE_NICK_INVALID);
  Require(!player.My<Kept::Character>().base, ERROR_OPERATE_FAILED);
  for (int other : player.server.store.Numbers<Kept::Character>())
    if (auto& base = player.server.store.Get<Kept::Character>(other).base)
      Require(!SameText(base->nick, nick), ERROR_ITEM_CHANGE_NICK_ALREADY);
  auto& base = Players::Make(player, nick);
  base.gender = request.gender;
  base.icon = request.icon;
  base.defaultavatar = request.defaultavatar;
  base.defaultskin = request.skin;
  base.birthday = request.birthday;
  base.costellation = request.constellation;
  base.location = request.location;
}

void TellAboutSelf(Session& player, const CS_PacketUserinfoSelfReq&) {
  if (!player.My<Kept::Character>().base) return;
  player.Send<CS_PacketUserinfoSelfRes>([&](auto& answer) {
    answer.userinfo = std::make_shared<PacketUserInfo>();
    answer.userinfo->baseinfo = player.My<Kept::Character>().base;
    answer.userinfo->iteminfo = player.My<Kept::Bag>().items;
  });
}

void Equip(Session& player, const CS_PacketItemEquipReq& request, CS_PacketItemEquipRes& answer) {
  answer.itemcode = request.itemcode;
  answer.inuse = request.inuse;
  auto* item = Bag::Find(player.server, player.usersn, request.itemcode);
  Require(item, ERROR_OPERATE_FAILED);
  item->inuse = request.inuse;
}

void Modify(Session& player, const CS_PacketModifyUserReq& request, CS_PacketModifyUserRes&) {
  auto& base = Players::Base(player.server, player.usersn);
  base.icon = request.icon;
  base.birthday = request.birthday;
  base.costellation = request.constellation;
  base.location = request.location;
  base.sign = request.sign;
}

void ListGuides(Session& player, const CS_PacketIntroInfoReq&, CS_PacketIntroInfoRes& answer) {
  answer.introlist = player.My<Kept::Character>().guides;
}

void FinishGuide(Session& player, const CS_PacketIntroUpdateReq& request, CS_PacketIntroUpdateRes&) {
  auto& guides = player.My<Kept::Character>().guides;
  if (!std::ranges::count(guides, request.intro)) guides.push_back(request.intro);
}

void IsAnchor(Session&, const CS_PacketAmIZhuboReq&, CS_PacketAmIZhuboRes&) {}

const Handlers kPlayers{Answer(Create),     On<CS_PacketUserinfoSelfReq>(TellAboutSelf),
                        Answer(Equip),      Answer(Modify),
                        Answer(ListGuides), Answer(FinishGuide),
                        Answer(IsAnchor)};

int& Purse(GameServer& server, int usersn, MONEYTYPE money) {
  auto& base = Players::Base(server, usersn);
  auto& character = server.store.Get<Kept::Character>(usersn);
  int* purses[] = {&base.gcash, &base.mcash, &character.partyCoins, &character.wcash};
  Require(static_cast<std::size_t>(money) < std::size(purses), ERROR_OPERATE_FAILED);
  return *purses[static_cast<std::size_t>(money)];
}

void TellValues(GameServer& server, int usersn) {
  auto& character = server.store.Get<Kept::Character>(usersn);
  Tell<CS_PacketUpdateInfoRes>(server, usersn, [&](auto& push) {
    auto& values = *(push.updateinfo = std::make_shared<PacketUpdateInfo>());
    values.gcash = character.base->gcash;
    values.mcash = character.base->mcash;
    values.dcash = character.partyCoins;
    values.wcash = character.wcash;
    values.level = character.base->level;
    values.exp = character.base->exp;
    values.tili = character.base->tili;
    values.viplevel = character.base->vip;
    values.defaultskin = character.base->defaultskin;
  });
}

PacketItemInfo& Slot(GameServer& server, int usersn, int code) {
  if (auto* item = Bag::Find(server, usersn, code)) return *item;
  auto& item = *server.store.Get<Kept::Bag>(usersn).items.emplace_back(std::make_shared<PacketItemInfo>());
  item.itemcode = code;
  return item;
}

}  // namespace

PacketBaseInfo& Players::Make(Session& player, const std::string& nick) {
  auto& base = *(player.My<Kept::Character>().base = std::make_shared<PacketBaseInfo>());
  base.usersn = player.usersn;
  base.nick = nick;
  base.gcash = kStartGold;
  base.mcash = kStartDiamonds;
  base.tili = kStartStamina;
  base.buildsec = static_cast<std::uint32_t>(Time::Utc() / 1000);
  for (int code : kStartBag) Slot(player.server, player.usersn, code).itemcnt = 1;
  return base;
}

PacketBaseInfo& Players::Base(GameServer& server, int usersn) {
  auto& base = server.store.Get<Kept::Character>(usersn).base;
  Require(base != nullptr, ERROR_OPERATE_FAILED);
  return *base;
}

void Wallet::Give(GameServer& server, int usersn, MONEYTYPE money, std::int64_t amount) {
  int& purse = Purse(server, usersn, money);
  Require(amount >= 0 && amount <= INT32_MAX - purse, ERROR_OPERATE_FAILED);
  purse += static_cast<int>(amount);
  TellValues(server, usersn);
}

void Wallet::Pay(Session& player, MONEYTYPE money, std::int64_t amount, ret_error_code tooLittle) {
  int& purse = Purse(player.server, player.usersn, money);
  Require(amount >= 0 && amount <= purse, tooLittle);
  purse -= static_cast<int>(amount);
  TellValues(player.server, player.usersn);
}

PacketItemInfo* Bag::Find(GameServer& server, int usersn, int code) {
  for (auto& item : server.store.Get<Kept::Bag>(usersn).items)
    if (item->itemcode == code) return item.get();
  return nullptr;
}

void Bag::Give(GameServer& server, int usersn, int code, int count) {
  auto& item = Slot(server, usersn, code);
  Require(count > 0 && count <= INT32_MAX - item.itemcnt, ERROR_OPERATE_FAILED);
  item.itemcnt += count;
  Tell<CS_PacketUpdateBagRes>(server, usersn);
}

void Bag::Take(Session& player, int code, int count, ret_error_code tooFew) {
  auto* item = Find(player.server, player.usersn, code);
  Require(item && count > 0 && count <= item->itemcnt, tooFew);
  item->itemcnt -= count;
  std::erase_if(player.My<Kept::Bag>().items, [](auto& each) { return each->itemcnt == 0; });
  player.Send<CS_PacketUpdateBagRes>();
}

}  // namespace Server
