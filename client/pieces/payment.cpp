#include "client/pieces/payment.hpp"

#include "client/core/prefab_manager.hpp"
#include "client/model/babies/baby_manager.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/net/answers.hpp"
#include "client/net/asking.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/babies.hpp"

namespace {
constexpr double kPatience = 8, kSilence = 1.5;                // seconds
constexpr auto kUnsure = static_cast<Qm::ret_error_code>(-1);  // no server says it
}  // namespace

std::int64_t Payment::Owned(int code) const {
  if (whom == kBabies) return BabyManager::Instance().GetBabyAvatar(code) ? 1 : 0;
  auto& bag = BagDataManager::Instance();
  return bag.GetBagItem(code).Number + bag.GetBagFragmentItem(code).Number;
}

void Payment::Await(UIWindow& window) {
  busy = PrefabManager::Load("UI/boxes/paying", window.Root.get());
  busy->SetActive(false);
  window.Listen(MH_Reconnect, MA_Refresh, [this](Args news) { isLost |= news.Get<bool>(1, false); });
  window.Listen(MH_RoleInfo, MA_Refresh, [this](Args) { WatchPurse(); });
  window.Listen<Qm::CS_PacketUserinfoSelfRes>([this](const Bytes&) { Hear(kSelf); });
  window.Listen<Qm::CS_PacketBabyInfoRes>([this](const Bytes&) { Hear(kBabies); });
  window.RepeatAction(1, [this](int) { AskWhenLate(); });
}

void Payment::Hear(For whose) {
  if (before && whose == whom && !question) Settle(Judge(Qm::ret_error_code::ERROR_OPERATE_FAILED));
}

void Payment::Settle(Qm::ret_error_code result) {
  if (!before || !isLost) return;
  if (Answers::MayStillCome(begunAt)) return;  // this record was asked for before the purchase
  mayStillCome = result != Qm::ret_error_code::ERROR_NONE;
  const auto answer = makeUp.at(whom);
  answer(result);
}

bool Payment::Begin(Money price, const std::vector<int>& goods, For whom) {
  if (before) return false;
  this->whom = whom;
  this->price = price;
  before = purse = Purse();
  spentBefore = SpentInAll();
  ownedBefore.clear();
  for (int code : goods) {
    const auto type = static_cast<Qm::BIGTYPE>(ItemDataManager::Instance().GetItem(code)->Type);
    if (type != Qm::BIGTYPE::BIGTYPE_AVPET && type != Qm::BIGTYPE::BIGTYPE_GCASH)
      ownedBefore[code] = Owned(code);
  }
  hasPaid = isLost = mayStillCome = false;
  asksAt = Time::Real() + kPatience;
  busy->SetActive(true);
  busy->Need("Late")->SetActive(false);
  begunAt = Time::Real();
  return true;
}

bool Payment::End() {
  busy->SetActive(false);
  return std::exchange(before, std::nullopt) || std::exchange(mayStillCome, false);
}

Payment::Money Payment::Purse() const {  // what it holds of the money that pays
  const auto self = RoleManager::Instance().SelfData();
  return {price.gold ? self->Gold : 0, price.diamonds ? self->Diamond : 0};
}

// Rises with each payment, also when as much comes in.
Payment::Money Payment::SpentInAll() const {
  const auto self = RoleManager::Instance().SelfData();
  return {price.gold ? self->GoldSpent : 0, price.diamonds ? self->DiamondsSpent : 0};
}

// Other money comes and goes meanwhile, but seldom the very price.
void Payment::WatchPurse() {
  if (!before) return;
  const Money now = Purse(), spent{now.gold + price.gold, now.diamonds + price.diamonds};
  hasPaid |= spent == purse || spent == *before;
  purse = now;
}

// All goods come at once, or none. Of a gift or of gold, only the money tells.
Qm::ret_error_code Payment::Judge(Qm::ret_error_code refusal) {
  WatchPurse();
  const Money spent = SpentInAll();
  hasPaid |= spent == Money{spentBefore.gold + price.gold, spentBefore.diamonds + price.diamonds};
  const bool isServed =
      std::ranges::any_of(ownedBefore, [this](auto& thing) { return Owned(thing.first) > thing.second; });
  if (ownedBefore.empty() ? hasPaid : isServed) return Qm::ret_error_code::ERROR_NONE;
  const bool hasMoved = purse != before || spent != spentBefore;
  return ownedBefore.empty() && hasMoved ? kUnsure : refusal;
}

void Payment::AskWhenLate() {
  if (!before) return;
  const bool isSaid = busy->Parent()->Find("Late") != nullptr;  // by what the window asked when it opened
  busy->Need("Late")->SetActive(!isSaid && Time::Real() > begunAt + kSilence);
  if (Time::Real() < asksAt) return;
  asksAt = Time::Real() + kPatience;
  isLost = true;
  const Asking asking;
  Client::Instance().ping();  // its answer comes before the record, and after all that is older
  if (question) return question();
  if (whom == kBabies) return BabyManager::GetBabyInfo();
  GameNetHandler::Instance().GetSelfUserInfoReq();
}

void Purchase::Ask(const ShopItem& entry, int count) {
  const bool isGold = entry.CostType == CostType::Gold;
  const int price = entry.Cost * count;
  if (!Begin({isGold ? price : 0, isGold ? 0 : price}, {entry.ID})) return;
  const Asking asking;  // the payment says itself when the answer is late
  shopID = entry.ShopID;
  ShopDataManager::Buy(shopID, count);
}

bool Purchase::IsGranted(const Bytes& stream) {
  const auto answer = Message::Read<Qm::CS_PacketItemShopBuyRes>(stream);
  if (answer->shopbatch && answer->shopbatch->shopid != std::vector{shopID}) return false;
  if (!End()) return false;
  if (!answer->shopbatch) return Helper::CheckServerErrorCode(answer->res);  // made up: nobody else says it
  return answer->res == Qm::ret_error_code::ERROR_NONE;
}
