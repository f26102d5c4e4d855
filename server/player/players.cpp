// A player's record, and its values that are sent to the client.
#include "server/player/players.hpp"

#include "client/protocol/messages/account.hpp"
#include "server/core/days.hpp"
#include "server/core/names.hpp"
#include "server/player/listener.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr int kStartGold = 2000, kStartDiamonds = 100;
// The starting bag: two sets of clothes, a dress, shoes, a cap; and on loan, to try out, a ride and wings.
// Permanent items here must not be prizes.
constexpr int kStartBag[] = {20420, 20446, 20700, 20764, 20846, 20880, 21125, 20003};
constexpr int kLent[] = {23001, 21026}, kLentSeconds = 7 * kDay;

// Entries stay after a return, so HasJustLeft tells how long ago the last leaving was, not whether
// the player is offline.
struct LeavingTimes {  // by player
  std::map<int, int> at;
};
void NoteLeaving(Session& player) { player.server.notes.Of<LeavingTimes>().at[player.usersn] = Now(); }

const Handlers kPlayers{OnPlayerLeaving(NoteLeaving),
                        OnServerStart(Names::ReserveLookalikes<Kept::Character>)};

}  // namespace

bool Players::HasJustLeft(GameServer& server, int usersn) {
  constexpr int kAwaited = 120;  // seconds
  auto& at = server.notes.Of<LeavingTimes>().at;
  // The test by `contains` comes first because `at[usersn]` would add an entry for a player
  // without one. A leaving at 1000 counts up to 1119 and no longer at 1120.
  return at.contains(usersn) && Now() - at[usersn] < kAwaited;
}

// Replaces any character that the record already has and does not test the nick, so callers check
// both first, as Create does.
PacketBaseInfo& Players::Make(Session& player, const std::string& nick) {
  auto& base = *(player.My<Kept::Character>().base = std::make_shared<PacketBaseInfo>());
  base.usersn = player.usersn;
  base.nick = nick;
  base.charmlevel = base.popularlevel = base.consumelevel = 1;
  base.gcash = kStartGold;
  base.mcash = kStartDiamonds;
  base.tili = player.server.catalogue.Value("MAX_HEART");
  base.buildsec = static_cast<std::uint32_t>(Now());
  // Returns a reference to the item itself, which stays in place when the bag's vector grows.
  auto put = [&](int code) -> auto& {
    auto& item = *player.My<Kept::Bag>().items.emplace_back(std::make_shared<PacketItemInfo>());
    item.itemcode = code;
    item.itemcnt = 1;
    return item;
  };
  for (int code : kStartBag) put(code);
  for (int code : kLent) {
    auto& lent = put(code);
    lent.in_intime = true;
    lent.expireddate = static_cast<std::uint32_t>(Now() + kLentSeconds);
  }
  // Registers the nick with Names, where Find looks up its owner.
  Names::Reserve<Kept::Character>(player.server.store, nick, player.usersn);
  return base;
}

// A record counts as a player only once Make has given it a base.
bool Players::Exists(GameServer& server, int usersn) {
  return server.store.Get<Kept::Character>(usersn).base != nullptr;
}

int Players::Find(GameServer& server, const std::string& nick) {
  return Names::FindOwner<Kept::Character>(server.store, nick);
}

// Returns the stored record, not a copy: changes to it last, and what is meant for others must go
// through Info.
PacketBaseInfo& Players::Base(GameServer& server, int usersn) {
  Require(Exists(server, usersn), ERROR_OPERATE_FAILED);
  return *server.store.Get<Kept::Character>(usersn).base;
}

std::shared_ptr<PacketUserInfo> Players::Info(GameServer& server, int usersn) {
  auto info = std::make_shared<PacketUserInfo>();
  // Copied, because the money is cleared below, which must not reach the stored record.
  info->baseinfo = Message::Copy(Base(server, usersn));
  // Money is private.
  info->baseinfo->gcash = info->baseinfo->mcash = info->baseinfo->lottery = 0;
  // Others see only what is worn; SendOwnInfo replaces this list by the whole bag.
  for (auto& item : Bag::Worn(server, usersn)) info->iteminfo.push_back(Message::Copy(*item));
  const Readings::Pause aside(server.catalogue.readings);
  // Comes last, so that the listeners get the info with its base and items filled in.
  PlayerListener::Call(&PlayerHooks::isShown, server, usersn, *info);
  return info;
}

void Players::CountRound(GameServer& server, int usersn) {
  ++server.store.Get<Kept::Character>(usersn).rounds;
  SendPlayerValues(server, usersn);
}

// Fills in all members: the client reads each from every push.
void Players::SendPlayerValues(GameServer& server, int usersn) {
  Session* player = server.FindPlayer(usersn);
  // For an offline player there is nothing to do: the values are read afresh from the records at
  // the next sending.
  if (!player) return;
  const Readings::Pause aside(server.catalogue.readings);
  auto& base = Base(server, usersn);
  auto& character = player->My<Kept::Character>();
  auto push = Message::New<CS_PacketUpdateInfoRes>();
  auto& values = *(push->updateinfo = std::make_shared<PacketUpdateInfo>());
  values.gcash = base.gcash;
  values.mcash = base.mcash;
  values.dcash = character.partyCoins;
  values.wcash = character.wcash;
  values.level = base.level;
  values.exp = base.exp;
  values.charmlevel = base.charmlevel;
  values.charmexp = base.charmexp;
  values.popularlevel = base.popularlevel;
  values.popularexp = base.popularexp;
  values.consumelevel = base.consumelevel;
  values.consumeexp = base.consumeexp;
  // Counting first adds the hearts that have grown, so `nexttili` is read after it.
  values.tili = Hearts::Count(server, usersn);
  values.tilinextsec = base.nexttili;
  values.lottery = base.lottery;
  // The record keeps refusals but the message acceptance, so both are negated, as in
  // SetRefusedLetters.
  values.acceptbill = !character.refusesBills;
  values.acceptconfess = !character.refusesLoveLetters;
  values.viplevel = base.vip;
  values.closelevel = character.closeLevel;
  values.gameround = character.rounds;
  values.roomtopcode = base.roomtopcode;
  values.roomtopsec = base.roomtopsec;
  values.defaultskin = base.defaultskin;
  player->SendReplacingEarlier(*push);
}

}  // namespace Server
