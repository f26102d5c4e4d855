#include "server/rooms/rewards.hpp"

#include "client/config/rows/shops.hpp"
#include "engine/base/random.hpp"
#include "server/core/chance.hpp"
#include "server/core/days.hpp"
#include "server/core/rate_limits.hpp"
#include "server/player/boxes.hpp"
#include "server/rooms/choices.hpp"
#include "server/rooms/outcome.hpp"
#include "server/rooms/rewards_kept.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;

namespace {

// Rewards by grade, from F to S, for an easy chart danced alone.
constexpr int kExperience[] = {10, 20, 30, 40, 50, 60, 75}, kGold[] = {10, 25, 40, 60, 80, 100, 130};
// Bonuses in percent.
constexpr int kForEachDifficulty = 25, kForEachRival = 10, kForWinning = 25;
constexpr int kGiftChance = 30;  // percent, for a round with a star
// Rounds that a player can dance within that many seconds; only modified clients report more.
constexpr int kMostRounds = 40, kWithin = 1800;

// Clears a record beyond the limit, so that it earns and counts for nothing.
void ClearImpossibleRecord(GameServer& server, PacketRecord& record) {
  const std::string name = Format("{0} rounds", record.usersn);
  if (WasDanced(record) && !server.notes.Of<RateLimits>().Take(name, kMostRounds, kWithin))
    record.score = record.miss = record.star_num = record.star_desc = 0;
}

// Uses up a prop that is switched on.
bool UseUpProp(Room& room, const PacketRecord& record, ITEMCODE prop) {
  Session* player = room.sessions[record.slot];
  auto* item = player ? Bag::Find(room.server, player->usersn, static_cast<int>(prop)) : nullptr;
  if (!item || !item->inuse) return false;
  Bag::Take(*player, item->itemcode, 1, ret_error_code::ERROR_OPERATE_FAILED);
  return true;
}

// Draws a gift by the table's odds, within the daily limits.
void PickGift(GameServer& server, PacketRecord& record) {
  auto& got = server.store.Get<Kept::GiftsOfTheDay>(record.usersn);
  if (SetToToday(got.day)) got.ids.clear();
  auto gifts = server.Rows<HeartGift>("heartgift");
  std::erase_if(gifts, [&](auto& gift) {
    const bool isOnOffer = gift.count && server.catalogue.Item(gift.itemcode);
    return !isOnOffer || (gift.limit && std::ranges::count(got.ids, gift.id) >= gift.limit);
  });
  if (gifts.empty() || Random(0, 100) >= kGiftChance) return;
  auto& gift = PickByOdds(gifts, &HeartGift::probability);
  if (gift.limit) got.ids.push_back(gift.id);
  Boxes::Reward(server, record.usersn, gift.itemcode, gift.count);
  record.giftid.push_back(gift.id);
}

// The chance of a gift costs hearts. Players without hearts still earn everything else.
void SpendHeartsForGift(GameServer& server, PacketRecord& record) {
  const int hearts = server.catalogue.Value("HEART_PER_GAME");
  record.miss_heartgift = !Hearts::Take(server, record.usersn, hearts);
  if (record.miss_heartgift) return;
  record.tili = -hearts;
  if (record.star_num) PickGift(server, record);
}

// Pays each part separately, so that an edited table or a damaged record costs only that part.
void Pay(GameServer& server, PacketRecord& record) {
  const int usersn = record.usersn;
  const auto part = [&](const std::function<void()>& pay) {
    RunGuarded(Format("what player {0} earns by a round", usersn), pay);
  };
  RoomListener::CallGuarded("who helps in a round", &RoomHooks::earns, server, record);
  part([&] { Players::CountRound(server, usersn); });
  part([&] { SpendHeartsForGift(server, record); });  // before a new level adds a heart
  part([&] { Wallet::Give(server, usersn, MONEYTYPE::GCASH, record.base_gcash); });
  part([&] { Experience::Give(server, usersn, record.base_exp); });
}

bool HasPeople(Room& room, const std::vector<std::shared_ptr<PacketRecord>>& records) {
  return std::ranges::any_of(records, [&](auto& record) {
    return WasDanced(*record) && !Inhabitants::Has(room.server, record->usersn);
  });
}

}  // namespace

bool WasDanced(const PacketRecord& record) { return record.score > 0 || record.miss > 0; }

void PayRewards(Room& room, const std::vector<std::shared_ptr<PacketRecord>>& records) {
  for (auto& record : records) ClearImpossibleRecord(room.server, *record);
  const bool hasPeople = HasPeople(room, records);
  for (auto& record : records) {
    if (!record->score) continue;
    const int percent = 100 + kForEachDifficulty * (room.info.diff - Choices::kEasy) +
                        kForEachRival * static_cast<int>(records.size() - 1) +
                        (OutcomeOf(room, *record, records) == Outcome::Won ? kForWinning : 0);
    using enum ITEMCODE;
    const bool isCaught =
        record->rank_panding < RANK_PANDING::RANK_B && UseUpProp(room, *record, ITEMCODE_WUDI_ID);
    const auto grade = static_cast<std::size_t>(isCaught ? RANK_PANDING::RANK_B : record->rank_panding);
    record->base_exp = kExperience[grade] * percent / 100;
    record->base_gcash = kGold[grade] * percent / 100;
    if (UseUpProp(room, *record, ITEMCODE_DOUBLE_EXP_ID)) record->base_exp *= 2;
    if (UseUpProp(room, *record, ITEMCODE_DOUBLE_GCASH_ID)) record->base_gcash *= 2;
    if (!hasPeople) continue;  // inhabitants dance all night, and would soon reach the top level
    Pay(room.server, *record);
  }
}

}  // namespace Server
