// Players' pets: their hunger, levels, stages and names.
#include "server/pets/pets.hpp"

#include "client/config/rows/guilds.hpp"
#include "client/protocol/messages/pets.hpp"
#include "server/core/checks.hpp"
#include "server/pets/pets_kept.hpp"
#include "server/player/levels.hpp"
#include "server/player/listener.hpp"
#include "server/rooms/rooms.hpp"
#include "server/shop/till.hpp"
#include "server/tasks/deeds.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr int kFull = 100, kFirstFullness = 60, kEatenInARound = 10;
constexpr int kFood = 324, kGoldSkill = 1, kExperienceSkill = 2;
constexpr std::size_t kLongestName = 12;
constexpr double kAfterTheAnswer = 0.2;  // seconds

auto& PetsOf(GameServer& server, int usersn) { return server.store.Get<Kept::Pets>(usersn).pets; }

const PetDetail& DetailOf(GameServer& server, int code) {
  auto& rows = server.Rows<PetDetail>("petinfo");
  auto row = std::ranges::find(rows, code, &PetDetail::itemcode);
  Require(row != rows.end(), ERROR_OPERATE_FAILED);
  return *row;
}

// The last digit of a pet's code is its stage: 1203 at stage 5 gives 1200 + 5 = 1205. Stages
// therefore have to stay below 10.
int CodeOfStage(const PetInfo& pet, int stage) { return pet.itemcode / 10 * 10 + stage; }
// Depends on the highest stage reached, not on the one shown, so a pet that wears an earlier look
// keeps its level limit.
int HighestLevel(GameServer& server, const PetInfo& pet) {
  return DetailOf(server, CodeOfStage(pet, pet.maxevol)).maxlevel;
}

// An id is the pet's place in the list, counted from 1, as Pets::Give assigns it. Removing or
// reordering pets would make ids point to other pets.
PetInfo& RequirePet(Session& player, std::uint32_t id) {
  auto& pets = PetsOf(player.server, player.usersn);
  Require(id >= 1 && id <= pets.size(), ERROR_OPERATE_FAILED);
  return *pets[id - 1];
}

// Equip leaves at most one pet equipped, so the first match is the only one. Null if no pet is
// taken along.
PetInfo* ActivePet(GameServer& server, int usersn) {
  for (auto& pet : PetsOf(server, usersn))
    if (pet->equiped) return pet.get();
  return nullptr;
}

// Copies the pet to its owner's public record.
void Publish(GameServer& server, int usersn) {
  const PetInfo* pet = ActivePet(server, usersn);
  // The record holds a copy, so later changes to the pet stay invisible there until the next
  // Publish.
  Players::Base(server, usersn).petinfo = pet ? Message::Copy(*pet) : nullptr;
}

void ShowToOthers(Session& player) {
  Publish(player.server, player.usersn);
  Raise(player, LooksChanged{});
}

void SendPets(Session& player) {
  player.Send<CS_PacketPetInfoRes>([&](auto& list) { list.petinfo = PetsOf(player.server, player.usersn); });
}

// Adds points to a pet's level. At the stage's highest level, they only fill the bar.
void GainExperience(GameServer& server, PetInfo& pet, int points) {
  // The sizes start with level 1 at index 0.
  auto& sizes = server.Rows<int>("petlevellist");
  AddPoints(pet.level, pet.exp, points, HighestLevel(server, pet),
            [&](int level) { return sizes.at(static_cast<std::size_t>(level - 1)); });
}

void List(Session& player, const CS_PacketPetInfoReq&) { SendPets(player); }

void Feed(Session& player, const CS_PacketPetFeedReq& request, CS_PacketPetFeedRes& answer) {
  answer.petuid = request.petuid;
  answer.itemcode = request.itemcode;
  auto& pet = RequirePet(player, request.petuid);
  const auto food = player.server.catalogue.Item(request.itemcode);
  Require(food && food->subType == kFood && request.itemcnt == 1, ERROR_PET_FEED_NOITEM);
  // Tested before Bag::Take, so that a full pet costs no food.
  Require(pet.feed < kFull, ERROR_PET_FEED_FULL);
  Bag::Take(player, request.itemcode, 1, ERROR_PET_FEED_NOITEM);
  // Fullness stops at 100: 95 and a food worth 20 give 100.
  answer.feed = pet.feed = std::min(pet.feed + food->value, kFull);
  // Looked up only now, because Bag::Take removes an item when its last piece goes. Null then
  // means that 0 are left.
  auto* left = Bag::Find(player.server, player.usersn, request.itemcode);
  answer.itemcnt = left ? left->itemcnt : 0;
  if (pet.equiped) ShowToOthers(player);
}

void Equip(Session& player, const CS_PacketPetEquipReq& request, CS_PacketPetEquipRes& answer) {
  answer.petuid = request.petuid;
  answer.equip = request.equip;
  auto& pet = RequirePet(player, request.petuid);
  // Taking off all pets first keeps the rule that at most one is equipped. A request to take off a
  // pet leaves none.
  for (auto& each : PetsOf(player.server, player.usersn)) each->equiped = false;
  pet.equiped = request.equip;
  ShowToOthers(player);
}

void Evolve(Session& player, const CS_PacketPetEvolReq& request, CS_PacketPetEvolRes& answer) {
  answer.petuid = request.petuid;
  auto& pet = RequirePet(player, request.petuid);
  auto& costs = player.server.Rows<PetStarUp>("petstarup");
  // The row is chosen by the stage reached so far, so it is the price of leaving that stage. A
  // stage without a row cannot evolve.
  auto cost = std::ranges::find(costs, pet.maxevol, &PetStarUp::evol);
  Require(cost != costs.end(), ERROR_OPERATE_FAILED);
  Require(player.server.MayCharge(player), ERROR_SHOP_BUY_UNKNOWN);  // needed here if the cost is only items
  Require(pet.level >= HighestLevel(player.server, pet), ERROR_PET_EVOL_NOLEVEL);
  Require(pet.feed > 0, ERROR_PET_HUNGRY);
  for (auto [code, count] :
       {std::pair(cost->itemcode1, cost->itemcnt1), std::pair(cost->itemcode2, cost->itemcnt2)})
    if (code && count) Bag::Take(player, code, count, ERROR_PET_NOEVOL_ITEM);
  Wallet::Pay(player, MONEYTYPE::GCASH, cost->gcash, ERROR_SHOP_BUY_NO_MONEY);
  Wallet::Pay(player, MONEYTYPE::MCASH, cost->mcash, ERROR_SHOP_BUY_NO_MONEY);
  // Only the highest stage rises, and with it the level limit. The pet's look and code stay until
  // ChangeLooks picks the new stage.
  answer.evol = ++pet.maxevol;
  Publish(player.server, player.usersn);
}

void ChangeLooks(Session& player, const CS_PacketPetChangeEvolReq& request,
                 CS_PacketPetChangeEvolRes& answer) {
  answer.petuid = request.petuid;
  auto& pet = RequirePet(player, request.petuid);
  Require(request.evol >= 1 && request.evol <= pet.maxevol, ERROR_PET_EVOL_NOLEVEL);
  answer.evol = pet.curevol = request.evol;
  // The code has to follow the stage, because DetailOf finds a pet's row by it. A change of looks
  // thus also decides which row's skill EarnInRound uses.
  answer.itemcode = pet.itemcode = CodeOfStage(pet, request.evol);
  if (pet.equiped) ShowToOthers(player);
}

void Rename(Session& player, const CS_PacketPetRenameReq& request, CS_PacketPetRenameRes& answer) {
  answer.petuid = request.petuid;
  // A negative id turns into a very large one, which RequirePet refuses.
  auto& pet = RequirePet(player, static_cast<std::uint32_t>(request.petuid));
  const std::string name(Trim(request.name));
  Require(IsAllowedName(name, kLongestName), ERROR_ITEM_CHANGE_NICK_INVALID);
  answer.name = pet.name = name;
  Publish(player.server, player.usersn);
}

const Handlers kPets{On<CS_PacketPetInfoReq>(List), Answer(Feed),  Answer(Equip), Answer(Evolve),
                     Answer(ChangeLooks),           Answer(Rename)};
// Bag code reaches Pets::Give through this hook when an item of the pet type is given.
const PlayerListener kNewPets{{.getsPet = Pets::Give}};
const RoomListener kDancing{{.earns = Pets::EarnInRound}};

}  // namespace

void Pets::Give(GameServer& server, int usersn, int code, int count) {
  auto& row = DetailOf(server, code);
  auto& pets = PetsOf(server, usersn);
  // A count below 1 is treated as one piece.
  int spare = std::clamp(count, 1, Till::kMostPieces);
  // Pets are of one kind if their rows share a type, whatever their stages. An evolved pet
  // therefore still counts as owned.
  if (std::ranges::none_of(pets,
                           [&](auto& pet) { return DetailOf(server, pet->itemcode).type == row.type; })) {
    auto& pet = *pets.emplace_back(std::make_shared<PetInfo>());
    // Set after the pet was appended, so the id equals its place, as RequirePet expects.
    pet.id = static_cast<std::uint32_t>(pets.size());
    pet.itemcode = code;
    pet.level = 1;
    pet.curevol = pet.maxevol = code % 10;
    pet.feed = kFirstFullness;
    --spare;
    Deeds::Count(server, usersn, Deed::GetPet, 1);
    // Sent after the answer, or the client would show the pet as a second one.
    if (Session* player = server.FindPlayer(usersn)) player->After(kAfterTheAnswer, SendPets);
  }
  // Three pieces of a new kind give the pet and 2 * `num` of the item `retcode`; if the kind is
  // owned, 3 * `num`. Bag::Reward mails them if the bag is full.
  if (spare) Bag::Reward(server, usersn, row.retcode, row.num * spare);
}

void Pets::EarnInRound(GameServer& server, PacketRecord& record) {
  PetInfo* pet = ActivePet(server, record.usersn);
  // A pet with fullness 0 brings no bonus and learns nothing until it is fed.
  if (!pet || pet->feed <= 0) return;
  auto& row = DetailOf(server, pet->itemcode);
  // Level 1 has the basic value. With 500 basic and 100 per level, level 3 has 700, which is 7%
  // for the gold skill: 1000 gold become 1070.
  const int skill = row.skillbasic + row.skilllvup * (pet->level - 1);
  constexpr int kWhole = 10000;  // the gold skill is in hundredths of a percent
  // Taken before the skills are applied, so a pet does not learn from the experience it adds
  // itself.
  record.petexp = record.base_exp;
  if (row.skill == kGoldSkill) record.base_gcash += record.base_gcash * skill / kWhole;
  if (row.skill == kExperienceSkill) record.base_exp += skill;
  GainExperience(server, *pet, record.petexp);
  pet->feed = std::max(pet->feed - kEatenInARound, 0);
  // Level and fullness may have changed, and the public record is only a copy.
  Publish(server, record.usersn);
  if (Session* player = server.FindPlayer(record.usersn)) SendPets(*player);
}

}  // namespace Server
