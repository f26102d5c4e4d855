/*
 * Shows a letter that brings goods or asks the player to pay for some, and carries out the
 * player's choice. The answer to reading the letter is stored in readRes, and its type decides
 * which of two areas is shown. The buttons for taking, paying and refusing send their requests
 * through awaited, and the three answers meet in Settle. Success there removes the letter and
 * closes the window; a failure leaves both in place.
 */
#include "client/core/texts.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/prices.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/social/mail/letter_windows.hpp"
#include "client/ui/overlay/top_ui.hpp"

using namespace Qm;

CLASS(EmailGiftWindow, ReadingWindow);
FIELDS(EmailGiftWindow, needDiamondsNum, needGoldNum, diamonds, gold, DoubleCost, OneCost);

namespace {

constexpr int kMail = 6, kAskToBuyFor = 2076, kGiftIsPaid = 2214, kYouSaidNo = 2216, kPayingNeedsLevel = 2252,
              kAnsweredAlready = 9060;
constexpr int kSlots = 5, kNoLimit = -1, kSet = 2;
constexpr const char *kGiftArea = "EmailContent/RewardNomalContainer",
                     *kRequestArea = "EmailContent/RewardPrayContainer";

// The no-limit mark is -1 and must not be multiplied: three times unlimited would become -3 and be
// shown as a number. Times(7, 3) is 21, and Times(-1, 3) stays -1.
std::int64_t Times(std::int64_t one, std::int64_t other) {
  return one == kNoLimit || other == kNoLimit ? kNoLimit : one * other;
}

std::vector<BagData> GoodsOf(const PacketNoteInfoLite& note) {
  std::vector<BagData> goods;
  for (auto [id, count, isItem] : AttachmentsOf(note)) {
    // An attachment that is not an item is looked up as a shop entry and turned into the item sold
    // there. An entry with Times 7, attached twice, becomes 14 of its item. If the shop has no
    // such entry, the id and count are used as they are.
    auto entry = isItem ? nullptr : ShopDataManager::Instance().GetItem(id);
    goods.push_back(entry ? BagData{entry->ID, Times(entry->Times, count)} : BagData{id, count});
  }
  return goods;
}

// Replaces sets by their parts that suit the player.
std::vector<BagData> UnpackSets(const std::vector<BagData>& goods) {
  auto& items = ItemDataManager::Instance();
  std::vector<BagData> parts;
  for (auto& good : goods) {
    auto item = items.GetItem(good.ID);
    if (item->Type != kSet) parts.push_back(good);
    if (item->Type != kSet) continue;
    // Parts and their amounts are paired by index up to the shorter list. Two sets holding three
    // of a part give six of it. A part that is itself a set is not unpacked further.
    for (std::size_t i = 0; i < std::min(item->SubItems.size(), item->SubItemNums.size()); ++i) {
      const Gender gender = items.GetItem(item->SubItems[i])->Gender;
      if (gender == Gender::Both || gender == RoleManager::Instance().SelfData()->Gender)
        parts.push_back({item->SubItems[i], Times(good.Number, item->SubItemNums[i])});
    }
  }
  return parts;
}

}  // namespace

void EmailGiftWindow::OnInit() {
  SCRIPTED(EmailGiftWindow, OnInit);
  Listen<CS_PacketNoteFetchRes>({this, &EmailGiftWindow::onEmailRewardSavRes});
  Listen<CS_PacketItemShopRefuseRes>({this, &EmailGiftWindow::onEmailRewardRefuseRes});
  Listen<CS_PacketItemShopSendRes>({this, &EmailGiftWindow::onEmailSendRes});
  Listen<CS_PacketNoteReadRes>({this, &EmailGiftWindow::onEmailReadRes});
  OnTap(Path("btnClose"), {this, &EmailGiftWindow::OnClickCloseEmailText});  // even if no text arrives
}

void EmailGiftWindow::OnOpen(Args pars) {
  SCRIPTED(EmailGiftWindow, OnOpen, pars);
  TopUI::Instance().Show({TopName::Riches, TopName::Tip});
  ReadingWindow::OnOpen(pars);
}

void EmailGiftWindow::OnClose() {
  SCRIPTED(EmailGiftWindow, OnClose);
  // The mailbox passes a callback that drops its rows and requests the letters again, so the list
  // follows what happened here.
  if (callback) callback(true);
}

// Showing the letter

void EmailGiftWindow::onEmailReadRes(const Bytes& ms) {
  SCRIPTED(EmailGiftWindow, onEmailReadRes, ms);
  // Must come first, since it fills readRes, which everything below reads. If it returns false,
  // the answer is ignored and the window stays as it is.
  if (!StoreAnswer(ms)) return;
  if (!Helper::CheckServerErrorCode(readRes->res)) return OnClickCloseEmailText(nullptr);
  FillEmailReward();
}

// Every other type is handled as a gift, with just the button for taking it.
bool EmailGiftWindow::IsGiftRequest() const { return readRes->noteinfo->type == NOTE_TYPE::NOTE_TYPE_TAKE; }

void EmailGiftWindow::FillEmailReward() {
  SCRIPTED(EmailGiftWindow, FillEmailReward);
  FillEmailText();
  GetChild(Path(kGiftArea))->SetActive(!IsGiftRequest());
  GetChild(Path(kRequestArea))->SetActive(IsGiftRequest());
  // Comes before the slots are filled, and only for requests, where the player is the one to pay.
  if (IsGiftRequest()) CaculateCost();
  FillAskForItem(GetChild(Path(IsGiftRequest() ? kRequestArea : kGiftArea)));
}

void EmailGiftWindow::FillEmailText() {
  SCRIPTED(EmailGiftWindow, FillEmailText);
  const std::string &nick = readRes->noteinfo->sendernick, gift = Path(kGiftArea),
                    request = Path(kRequestArea);
  // Without a sender's name the whole line is hidden, not just left blank.
  GetChild(Path("EmailContent/Send"))->SetActive(!nick.empty());
  GetChildComponent<Label>(Path("EmailContent/Send/sendTo/name"))->SetText(nick);
  ShowLetterText(Format("{0}/Content/contentlab", IsGiftRequest() ? kRequestArea : kGiftArea));
  OneCost = GetChild(request + "/OneCost");
  DoubleCost = GetChild(request + "/Cost");
  gold = GetChild(request + "/OneCost/gold");
  diamonds = GetChild(request + "/OneCost/gem");
  OnTap(gift + "/btnOk", {this, &EmailGiftWindow::OnClickSave});
  OnTap(request + "/btnAccept", {this, &EmailGiftWindow::OnClickAccept});
  OnTap(request + "/btnRefuse", {this, &EmailGiftWindow::OnClickRefuse});
  OnTap(request + "/btnGoto", {this, &EmailGiftWindow::OnClickGoto});
}

void EmailGiftWindow::FillAskForItem(Node* area) {
  SCRIPTED(EmailGiftWindow, FillAskForItem, area);
  const auto goods = UnpackSets(GoodsOf(*readRes->noteinfo));
  // Goes through all five slots so that unused ones are hidden: with two goods, Item1 and Item2
  // are shown and the other three are not. Goods past the fifth get no slot.
  for (std::size_t i = 0; i < kSlots; ++i) {
    Node* slot = area->Need(Format("Item{0}", i + 1));
    slot->SetActive(i < goods.size());
    if (i >= goods.size()) continue;
    const auto [id, count] = goods[i];
    const bool isTimed = ItemCell::ThingOf(id)->BagType == static_cast<unsigned>(BagType::TIME);
    FillEmailItemInfo(slot, id);
    // For timed items the count means days, so 30 goes through the days text, while 30 of another
    // item is shown as "30". An unlimited count is shown as lasting for ever, whatever the kind of
    // item.
    slot->Need("LabNum")->Need<Label>()->SetText(isTimed || count == kNoLimit ? GetShowText(count)
                                                                              : std::to_string(count));
  }
}

std::string EmailGiftWindow::GetShowText(std::int64_t num) {
  SCRIPTED(EmailGiftWindow, GetShowText, num);
  return num == kNoLimit ? Helper::GetLanguage(Texts::kForEver)
                         : Format(Helper::GetLanguage(Texts::kForDays), num);
}

void EmailGiftWindow::CaculateCost() { SCRIPTED(EmailGiftWindow, CaculateCost); }
void EmailGiftWindow::FillEmailItemInfo(Node* rewardGo, int id) {
  SCRIPTED(EmailGiftWindow, FillEmailItemInfo, rewardGo, id);
}

void EmailGiftWindow::OnClickCloseEmailText(Node* go) {
  SCRIPTED(EmailGiftWindow, OnClickCloseEmailText, go);
  UIManager::ReturnOpenWindow();
}

void EmailGiftWindow::OnClickGoto(Node* go) {
  SCRIPTED(EmailGiftWindow, OnClickGoto, go);
  SocialSystemMgr::Ins().GoLookPlayer(readRes->noteinfo->sendersn);
}

// Taking, paying, refusing

void EmailGiftWindow::DeleteAndClose() {
  // Removed before the window closes, so the manager no longer has the letter when the mailbox
  // takes over.
  EmailManager::Ins().RemovePacketNoteByIdandType(emailId, readRes->noteinfo->type);
  UIManager::ReturnOpenWindow();
}

// The common end of taking, paying and refusing. End is called first, so the wait is over even
// when the server reports an error. If End returns false, nothing else happens and the error code
// is not even checked. True means the letter is gone and the window is closing.
bool EmailGiftWindow::Settle(ret_error_code result, int tip) {
  if (!awaited.End() || !Helper::CheckServerErrorCode(result)) return false;
  DeleteAndClose();
  TopUI::Instance().ShowTip(tip);
  return true;
}

void EmailGiftWindow::OnClickSave(Node* go) {
  SCRIPTED(EmailGiftWindow, OnClickSave, go);
  awaited.Ask([this] { EmailManager::Ins().RequestSaveEmailReward(emailId); });
}

void EmailGiftWindow::onEmailRewardSavRes(const Bytes& ms) {
  SCRIPTED(EmailGiftWindow, onEmailRewardSavRes, ms);
  // Copied before Settle, which closes the window; the calls below still need the letter's
  // contents.
  const auto letter = readRes;
  if (!Settle(Message::Read<CS_PacketNoteFetchRes>(ms)->res, Texts::kRewardIsYours)) return;
  PetManager::Instance().openPetResolve(GoodsOf(*letter->noteinfo));
  AliCollection::consumeForItems(Helper::GetLanguage(kMail), letter->noteinfo->pid, letter->noteinfo->pidcnt);
}

bool EmailGiftWindow::IsUnansweredRequest() {
  // Has a side effect: for a letter already marked as read it also shows a tip saying so. For a
  // gift that is not marked it returns false without a tip.
  if (readRes->noteinfo->readflag) TopUI::Instance().ShowTip(kAnsweredAlready);
  return !readRes->noteinfo->readflag && IsGiftRequest();
}

void EmailGiftWindow::OnClickAccept(Node* go) {
  SCRIPTED(EmailGiftWindow, OnClickAccept, go);
  if (!IsUnansweredRequest()) return;
  const int level = Helper::GetGlobalConfig("PAY_OTHERS_NEED_LEVEL");
  // The level is checked before the price, and the player is asked last. If the config says 10,
  // level 9 gets the tip and level 10 goes on. Nothing is sent to the server until ReturnCallBack
  // gets a yes.
  if (RoleManager::Instance().SelfData()->Level < level)
    return TopUI::Instance().ShowTip(Format(Helper::GetLanguage(kPayingNeedsLevel), level));
  if (!Prices::CanPay(needDiamondsNum, needGoldNum)) return;
  UIManager::OpenWindow("MessageHintWindow",
                        {Format(Helper::GetLanguage(kAskToBuyFor), readRes->noteinfo->sendernick),
                         OnBoolChange(this, &EmailGiftWindow::ReturnCallBack), needDiamondsNum, needGoldNum});
}

void EmailGiftWindow::ReturnCallBack(bool b) {
  SCRIPTED(EmailGiftWindow, ReturnCallBack, b);
  // On a no, nothing is sent and the request can still be answered later.
  if (b) awaited.Ask([this] { EmailManager::Ins().RequestAcceptPayEmail(readRes->noteinfo); });
}

void EmailGiftWindow::onEmailSendRes(const Bytes& ms) {
  SCRIPTED(EmailGiftWindow, onEmailSendRes, ms);
  // Runs only once the payment has been settled, not for a failed answer.
  if (Settle(Message::Read<CS_PacketItemShopSendRes>(ms)->res, kGiftIsPaid))
    AliCollection::Instance().Pop("emailtuhao");
}

void EmailGiftWindow::OnClickRefuse(Node* go) {
  SCRIPTED(EmailGiftWindow, OnClickRefuse, go);
  // Refusing costs nothing, so the checks of level and price and the question are left out.
  if (IsUnansweredRequest()) awaited.Ask([this] { EmailManager::Ins().RequestRefusePayEmail(emailId); });
}

void EmailGiftWindow::onEmailRewardRefuseRes(const Bytes& ms) {
  SCRIPTED(EmailGiftWindow, onEmailRewardRefuseRes, ms);
  // The result is not needed, as nothing follows a refusal beyond what Settle does.
  Settle(Message::Read<CS_PacketItemShopRefuseRes>(ms)->res, kYouSaidNo);
}
