/*
 * Answers clients' requests to list, adopt, call back, carry and rename babies, and keeps each
 * carrier's public record in step. A couple's Kept::Nursery lists the ids of its babies, while
 * Kept::Baby holds the baby itself; there coupleid and usersn name its couple and its carrier,
 * with 0 for none. When a carrier leaves or the server restarts, repeated checks wait for the
 * player and then bring the baby home. DetachFromCouple moves a nursery's contents into the
 * records of its babies and parents, and CallBabyBack later restores them from there to a new
 * couple.
 */
#include "server/babies/babies.hpp"

#include <ranges>

#include "client/protocol/messages/babies.hpp"
#include "engine/base/random.hpp"
#include "server/core/chance.hpp"
#include "server/core/checks.hpp"
#include "server/core/every.hpp"
#include "server/player/news.hpp"
#include "server/player/prices.hpp"
#include "server/rooms/social/movement.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using enum GENDER;

namespace {

// kMostToCallBack limits the list of both partners together: if the first partner has two babies
// waiting, none of the second's are listed.
constexpr std::size_t kMostBabies = 2, kMostToCallBack = 2, kLongestName = 12;
// kGrown is the stage that the first baby must reach before the couple may adopt a second.
// kAtFirst is what feed, happy and activity start with, out of Babies::kFull.
constexpr int kGrown = 3, kAtFirst = 60;
constexpr int kToReconnect = 120;  // seconds that clients have after a restart of the server

bool IsMarried(const Kept::Couple& couple) { return couple.status == COUPLE_STATUS::COUPLE_STATUS_MARRIAGE; }

// Returns babies of earlier couples, who can be called back, each partner's latest first.
std::vector<std::shared_ptr<BabyInfo>> BabiesToCallBack(GameServer& server, int couple) {
  std::vector<std::shared_ptr<BabyInfo>> waiting;
  // DetachFromCouple appends to these lists, so walking them backwards meets the latest separation
  // first. If the same two players are a couple again, a baby of theirs is in both lists, hence
  // the check for duplicates. A baby with a coupleid lives with a couple now and cannot be called
  // back.
  for (int partner : Couples::Get(server, couple).partners)
    for (int id : server.store.Get<Kept::Parent>(partner).babies | std::views::reverse)
      if (auto& baby = server.store.Get<Kept::Baby>(id).info;
          !baby->coupleid && !std::ranges::count(waiting, baby) && waiting.size() < kMostToCallBack)
        waiting.push_back(baby);
  return waiting;
}

struct ServerStart {
  int at = 0;
};

// True while a player carries the baby, also while that player may reconnect.
bool IsOutWithSomebody(GameServer& server, const BabyInfo& baby) {
  // The last condition lets carriers count as present for 120 seconds after the start, whether or
  // not they are known to have just left. With a start at 1000, it holds up to 1119.
  return baby.usersn && (server.FindPlayer(baby.usersn) || Players::HasJustLeft(server, baby.usersn) ||
                         Now() < server.notes.Of<ServerStart>().at + kToReconnect);
}

void BringHome(GameServer& server, BabyInfo& baby) {
  // The carrier is cleared before Publish, which copies whichever baby still names that player. In
  // the other order the public record would keep the baby. Does nothing for a baby that is already
  // at home.
  if (const int with = std::exchange(baby.usersn, 0)) Babies::Publish(server, with);
}

// Brings a baby home, and notifies the partner, once the player who carries it has not returned in time.
void AwaitCarrier(GameServer& server, int id) {
  constexpr double kBetweenChecks = 5;
  auto& baby = *server.store.Get<Kept::Baby>(id).info;
  const int carrier = baby.usersn;
  // Ends the series of checks when the baby is home or its carrier is back; AwaitLeaver starts a
  // new one when the carrier leaves again. If two series run for one baby, the first to bring it
  // home ends the other here.
  if (!carrier || server.FindPlayer(carrier)) return;
  if (IsOutWithSomebody(server, baby))
    return server.After(kBetweenChecks, [&server, id] { AwaitCarrier(server, id); });
  // Clears baby.usersn, which is why the carrier's number was copied above: the news and the
  // search for the partner still need it.
  BringHome(server, baby);
  Tell<CS_PacketBabyOutRes>(server, Couples::PartnerOf(server, carrier), [&](auto& news) {
    news.babyid = id;
    news.usersn = carrier;
  });
}

void AwaitLeaver(Session& player) {
  auto& server = player.server;
  // AwaitCarrier gives up as soon as it finds the carrier on the server, so it is scheduled rather
  // than called from within the leaving. The task keeps the baby's id and looks the baby up again
  // when it runs.
  for (auto& baby : Babies::Of(server, Couples::Of(server, player.usersn)))
    if (baby->usersn == player.usersn)
      server.After(0, [&server, id = baby->id] { AwaitCarrier(server, id); });
}

void AwaitCarriersAfterRestart(GameServer& server) {
  // Must be set before the first check. With the time still at 0, the period for reconnecting
  // would seem long over, and babies would be brought home before their carriers had a chance to
  // return.
  server.notes.Of<ServerStart>().at = Now();
  ForEachRecord<Kept::Baby>(server, AwaitCarrier);
}

void ListBabies(Session& player, const CS_PacketBabyInfoReq&, CS_PacketBabyInfoRes& answer) {
  auto& server = player.server;
  const int couple = Couples::Of(server, player.usersn);
  // A player without a partner gets an empty answer, not an error.
  if (!couple) return;
  // The list shares the stored babies, so one that is brought home in the loop below also appears
  // at home in this answer.
  answer.babyinfo = Babies::Of(server, couple);
  for (auto& baby : answer.babyinfo)
    if (!IsOutWithSomebody(server, *baby)) BringHome(server, *baby);
  // Listed even if the couple cannot call a baby back yet; CallBabyBack checks marriage and the
  // empty nursery itself.
  answer.babyinfo_callback = BabiesToCallBack(server, couple);
  // Has to come before the clothes are copied into the answer, or garments from earlier couples
  // would be absent from it.
  Babies::MoveClothesToNursery(server, couple);
  auto& nursery = server.store.Get<Kept::Nursery>(couple);
  answer.itemcode = nursery.things;
  answer.itemcnt = nursery.counts;
  answer.babyavatar = nursery.clothes;
  answer.taskcomplete_price = server.catalogue.Value("BABY_TASK_SPEEDUP");
}

std::vector<int> DefaultLooks(GameServer& server, GENDER gender) {
  std::vector<int> looks;
  // Builds keys such as BABY_BOY_HAIR. The order of the parts is the order of the codes in
  // defaultavatar.
  for (auto* part : {"HAIR", "FACE", "BODY"})
    looks.push_back(
        server.catalogue.Value(Format("BABY_{0}_{1}", gender == GENDER_MALE ? "BOY" : "GIRL", part)));
  return looks;
}

std::string PickDefaultName(GameServer& server, GENDER gender) {
  const std::string all =
      server.catalogue.Text(gender == GENDER_MALE ? "server_baby_boy" : "server_baby_girl");
  // The catalogue keeps all names of a gender in one text: "A|B|C" gives three names to pick from.
  const auto names = Split(all, '|');
  return std::string(PickRandom(names));
}

void Adopt(Session& player, const CS_PacketBabyAdoptReq& request, CS_PacketBabyAdoptRes& answer) {
  answer.gender = request.gender;
  auto& server = player.server;
  auto& couple = Couples::RequireCouple(player, ERROR_BABY_ADOPT_NOLEVEL);
  Require(IsMarried(couple) && couple.level >= server.catalogue.Value("ADOPT_LEVEL"),
          ERROR_BABY_ADOPT_NOLEVEL);
  // GENDER_NONE asks for a random gender. That works for a first baby only, as the second must be
  // of the other gender than the first, and a random one could not promise it.
  const bool isAnyGender = request.gender == GENDER_NONE;
  Require(isAnyGender || request.gender == GENDER_MALE || request.gender == GENDER_FEMALE,
          ERROR_OPERATE_FAILED);
  const int number = Couples::Of(server, player.usersn);
  const auto babies = Babies::Of(server, number);
  Require(babies.size() < kMostBabies, ERROR_BABY_ADOPT_FULL);
  if (!babies.empty()) {
    // At most one baby is here at this point, so babies[0] is the only one to compare with.
    Require(babies[0]->evol >= kGrown, ERROR_BABY_ADOPT_TOOYOUNG);
    Require(!isAnyGender && request.gender != babies[0]->gender, ERROR_BABY_ADOPT_SAMEGENDER);
  }
  if (!isAnyGender)  // a random gender is free
    Wallet::Pay(player, MONEYTYPE::MCASH, server.catalogue.Value("ADOPT_MCASH"), ERROR_BABY_ADOPT_NOMONEY);

  auto info = std::make_shared<BabyInfo>();
  // `last` is the id given most recently. Ids only count up, so records that still mention a baby
  // of a parted couple never meet a new one with the same id.
  info->id = ++server.store.Get<Kept::Babies>().last;
  info->coupleid = number;
  info->gender = !isAnyGender ? request.gender : Random(0, 2) ? GENDER_MALE : GENDER_FEMALE;
  info->name = PickDefaultName(server, info->gender);
  // Makes the first renaming free, since the parents did not choose this name; Rename clears it.
  info->firstname = true;
  info->evol = info->level = 1;
  info->feed = info->happy = info->activity = kAtFirst;
  info->defaultavatar = DefaultLooks(server, info->gender);
  // Both entries are needed: the record holds the baby, and the nursery's list makes it the
  // couple's. Babies::Of and RequireBaby find babies through that list only.
  server.store.Get<Kept::Baby>(info->id).info = info;
  server.store.Get<Kept::Nursery>(number).babies.push_back(info->id);
  answer.babyinfo = info;
  Babies::TellPartner(player, answer);
  Babies::AddNewsForPartner(player, MessageType::MessageType_BabyAdopt);
}

void CallBabyBack(Session& player, const CS_PacketBabyCallbackReq& request,
                  CS_PacketBabyCallbackRes& answer) {
  answer.babyid = request.babyid;
  auto& server = player.server;
  Require(IsMarried(Couples::RequireCouple(player, ERROR_BABY_CALLBACK_NOT_MARRIAGE)),
          ERROR_BABY_CALLBACK_NOT_MARRIAGE);
  const int number = Couples::Of(server, player.usersn);
  auto& nursery = server.store.Get<Kept::Nursery>(number);
  // The nursery's things, counts and tasks are overwritten below with those the baby brings, so
  // another baby's would be lost.
  Require(nursery.babies.empty(), ERROR_BABY_CALLBACK_FULL);
  const auto waiting = BabiesToCallBack(server, number);
  const auto found = std::ranges::find(waiting, request.babyid, &BabyInfo::id);
  Require(found != waiting.end(), ERROR_BABY_CALLBACK_NOT_AVAILABLE);
  BabyInfo& baby = **found;
  // The price is a sum for each level plus one for the stage, which is free at stage 1; stage 3
  // reads BABY_GETBACK_COST_STAR2. A baby of level 12 at stage 3, with 10 for a level and 500 for
  // the stage, costs 12 * 10 + 500 = 620.
  const int forStage =
      baby.evol == 1 ? 0 : server.catalogue.Value(Format("BABY_GETBACK_COST_STAR{0}", baby.evol - 1));
  Wallet::Pay(player, MONEYTYPE::MCASH,
              baby.level * server.catalogue.Value("BABY_GETBACK_COST_LEVEL") + forStage,
              ERROR_BABY_CALLBACK_NOMONEY);
  // From here on BabiesToCallBack passes over the baby, so the other parent from the earlier
  // couple can no longer call it back.
  baby.coupleid = number;
  nursery.babies.push_back(baby.id);
  auto& kept = server.store.Get<Kept::Baby>(baby.id);
  // Moved, not copied: DetachFromCouple appends tasks to the baby's record, and any left there
  // would come back twice after the next separation.
  nursery.things = std::exchange(kept.things, {});
  nursery.counts = std::exchange(kept.counts, {});
  nursery.tasks = std::exchange(kept.tasks, {});
  Babies::RestoreWornClothes(player, baby);
  Babies::TellPartner(player, answer);
  Babies::AddNewsForPartner(player, MessageType::MessageType_BabyAdopt);
  Babies::TellOfChange(server, number);  // the clothes have changed
}

void TakeOutOrBringHome(Session& player, const CS_PacketBabyOutReq& request, CS_PacketBabyOutRes& answer) {
  answer.babyid = request.babyid;
  answer.out = request.out;
  answer.usersn = player.usersn;
  auto& server = player.server;
  auto& baby = Babies::RequireBaby(player, request.babyid);
  if (request.out) {
    // Also clears a carrier whose time to reconnect is over, so that the baby is really free when
    // this returns.
    Babies::RequireAtHome(player, baby);
    for (auto& other : Babies::Of(server, baby.coupleid))
      if (other->usersn == player.usersn) other->usersn = 0;  // a player carries one baby at a time
    // Set before Publish, which finds the baby by its carrier. A baby put down in the loop above
    // needs no Publish of its own, as this one rewrites the same player's record.
    baby.usersn = player.usersn;
    Babies::Publish(server, player.usersn);
  } else {
    // Only the carrier can bring a baby home; the partner is refused.
    Require(baby.usersn == player.usersn, ERROR_BABY_OUT_NOTWITHYOU);
    BringHome(server, baby);
  }
  Babies::TellPartner(player, answer);
}

void Rename(Session& player, const CS_PacketBabyRenameReq& request, CS_PacketBabyRenameRes& answer) {
  const std::string name(Trim(request.name));
  answer.babyid = request.babyid;
  answer.name = name;
  answer.usersn = player.usersn;
  auto& baby = Babies::RequireBaby(player, request.babyid);
  Require(IsAllowedName(name, kLongestName), ERROR_ITEM_CHANGE_NICK_INVALID);
  // Comes before `firstname` is touched, so that a repeated request does not use up the free
  // renaming either.
  if (baby.name == name) return;  // a repeated request is free
  const int cost =
      std::exchange(baby.firstname, false) ? 0 : player.server.catalogue.Value("BABY_RENAME_PRICE");
  Prices::RequireShown(request.price, cost);
  if (cost) Wallet::Pay(player, MONEYTYPE::MCASH, cost, ERROR_BABY_RENAME_NOMONEY);
  baby.name = name;
  // The public record holds a copy with the old name. The carrier may be the partner, so the
  // record to update is that of baby.usersn, not the player's.
  if (baby.usersn) Babies::Publish(player.server, baby.usersn);
  Babies::TellPartner(player, answer);
}

// Raises the activity of the baby that a player has along. Returns by how much.
int RaiseActivity(GameServer& server, int usersn, const char* energy) {
  const int couple = Couples::Of(server, usersn);
  for (auto& baby : Babies::Of(server, couple)) {
    const int before = baby->activity;
    if (baby->usersn != usersn || before >= Babies::kFull) continue;
    // The gain stops at the maximum, and what is returned is the real gain: activity 95 with an
    // energy of 10 becomes 100, and 5 is returned. A player without a couple, without a baby along
    // or with a full one gets 0.
    baby->activity = std::min(before + server.catalogue.Value(energy), Babies::kFull);
    Babies::TellOfChange(server, couple);
    return baby->activity - before;
  }
  return 0;
}

void EarnActivityByDancing(GameServer& server, PacketRecord& record) {
  record.babyactivity = RaiseActivity(server, record.usersn, "GAME_BB_ENERGY");
}

void EarnActivityInSocialRoom(Session& player, const EarnedInSocialRoom& stay) {
  stay.gain.babyactivity = RaiseActivity(player.server, player.usersn, "LEISURE_ROOM_BB_ENERGY");
}

const Handlers kBabies{Answer(ListBabies),
                       Answer(Adopt),
                       Answer(CallBabyBack),
                       Answer(TakeOutOrBringHome),
                       Answer(Rename),
                       When(EarnActivityInSocialRoom),
                       OnPlayerLeaving(AwaitLeaver),
                       OnServerStart(AwaitCarriersAfterRestart)};
const RoomListener kDancing{{.earns = EarnActivityByDancing}};

}  // namespace

std::vector<std::shared_ptr<BabyInfo>> Babies::Of(GameServer& server, int couple) {
  std::vector<std::shared_ptr<BabyInfo>> babies;
  // Number 0 stands for no couple, so callers may pass the result of Couples::Of unchecked. Babies
  // come in the order in which they joined the couple, and the pointers are to the stored babies,
  // so changes through them are kept.
  if (!couple) return babies;
  for (int id : server.store.Get<Kept::Nursery>(couple).babies)
    babies.push_back(server.store.Get<Kept::Baby>(id).info);
  return babies;
}

// Separates the babies from a couple that parts. Tasks stay with their baby, charms with the youngest.
void Babies::DetachFromCouple(GameServer& server, int couple) {
  // The couple must still have its partners when this is called: they receive the babies here and
  // are notified at the end.
  auto& partners = Couples::Get(server, couple).partners;
  auto& nursery = server.store.Get<Kept::Nursery>(couple);
  for (auto& baby : Of(server, couple)) {
    BringHome(server, *baby);
    baby->coupleid = 0;
    for (int partner : partners) {
      auto& before = server.store.Get<Kept::Parent>(partner).babies;
      // Erasing first moves a known baby to the end instead of listing it twice, as would happen
      // to one that was called back and is now separated again.
      std::erase(before, baby->id);
      before.push_back(baby->id);
    }
    auto& kept = server.store.Get<Kept::Baby>(baby->id);
    // Only tasks this baby is on are kept. Untaken ones have babyid 0, match no baby and vanish
    // with the nursery.
    std::ranges::copy_if(nursery.tasks, std::back_inserter(kept.tasks),
                         [&](auto& task) { return task->babyid == baby->id; });
    if (baby->id != nursery.babies.back()) continue;
    kept.things = nursery.things;
    kept.counts = nursery.counts;
  }
  // Reads the nursery's clothes and leaves them listed there, so it has to run before the nursery
  // is emptied.
  ReturnClothesToOwners(server, couple);
  nursery = {};
  TellOfChange(server, couple);
}

void Babies::TellOfChange(GameServer& server, int couple) {
  // Reaches both partners, also the one whose action caused the change; TellPartner reaches only
  // the other.
  for (int partner : Couples::Get(server, couple).partners) Tell<CS_PacketBabyUpdateRes>(server, partner);
}

void Babies::AddNewsForPartner(Session& player, MessageType news) {
  News::Write(player.server, Couples::PartnerOf(player.server, player.usersn), news, player.usersn);
}

Kept::Nursery& Babies::Nursery(Session& player) {
  Require(IsMarried(Couples::RequireCouple(player, ERROR_COUPLE_MODIFY_NOSTATUS)),
          ERROR_BABY_CALLBACK_NOT_MARRIAGE);
  const int couple = Couples::Of(player.server, player.usersn);
  // Done on every access, so handlers that get the nursery here also see garments the partners
  // brought from earlier couples.
  MoveClothesToNursery(player.server, couple);
  return player.server.store.Get<Kept::Nursery>(couple);
}

BabyInfo& Babies::RequireBaby(Session& player, int baby) {
  // The player's own nursery decides, so an id from a client cannot reach a baby of another
  // couple, nor one that merely waits to be called back.
  Require(std::ranges::count(Nursery(player).babies, baby), ERROR_OPERATE_FAILED);
  return *player.server.store.Get<Kept::Baby>(baby).info;
}

void Babies::RequireAtHome(Session& player, BabyInfo& baby) {
  // The order picks the error: with the player, then with the partner, then on a task. After these
  // checks usersn can only name a carrier who stayed away too long, and BringHome clears it.
  Require(baby.usersn != player.usersn, ERROR_BABY_OUT_ALREADY);
  Require(!IsOutWithSomebody(player.server, baby), ERROR_BABY_OUT_BYCOUPLE);
  Require(!IsOnTask(Nursery(player), baby.id), ERROR_BABY_TASK_TAKE_BABY_NOTAVAIL);
  BringHome(player.server, baby);
}

// Copies the baby that the player carries, if any, to the public record.
void Babies::Publish(GameServer& server, int usersn) {
  // Empties the record first and keeps a reference to it, so a player without a baby along ends
  // with none. What is stored is a copy: after changing a carried baby, call Publish again or
  // others keep seeing the old state.
  auto& along = Players::Base(server, usersn).babyinfo = nullptr;
  for (auto& baby : Of(server, Couples::Of(server, usersn)))
    if (baby->usersn == usersn) along = Message::Copy(*baby);
  // The record is updated for absent players too, but only one who is on the server can raise the
  // event.
  if (Session* player = server.FindPlayer(usersn)) Raise(*player, LooksChanged{});
}

}  // namespace Server
