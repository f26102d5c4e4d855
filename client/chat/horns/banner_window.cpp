/*
 * Lists the banner items, keeps the chosen one in iUseId and sends the typed text with it, either
 * for an item in the bag or after a question about the price. OnSendMsg settles shownPrice, and
 * the request carries it. The answer runs through HandleAnswer, which fills in a missing sender,
 * to OnHenFuRes, which tells the player the outcome and may close the window. The second window
 * sends nothing itself: it checks the text while the player types and keeps the accepted form in
 * m_strMsg.
 */
#include "client/core/emoji.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/pieces/payment.hpp"
#include "client/pieces/prices.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/base/calendar.hpp"

using namespace Qm;

// Sends a banner to all screens, for an item from the bag or its price. Opened with [first item, a callback
// for when a banner was sent and more items are left].
class BannerWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void InitElement();
  void UpdateUI();
  void setSelect();
  void OnSelectThisBannerItem(Node* go);
  void OnInputMsg();
  void OnSendMsg();
  void ReturnCallBack(bool b);
  void RequestSendBannerMsg();
  void OnHenFuRes(const Bytes& ms);
  void OnCloseUI();

  int iUseId = 0;
  MethodCallback1 UseCallback;
  Ref<Button> BtnSend;
  Ref<InputField> MsgInput;
  ItemDataManager::Items BannerItems;
  // The member hides the type of the same name inside the class, hence the leading :: here and in
  // InitElement.
  Ref<::Grid> Grid;
  Ref<Node> oriPfb;
  std::map<int, Ref<Node>> selectlists;  // selection marks, by item

 private:
  void HandleAnswer(const Bytes& ms);
  Payment payment;
  // Price put to the player in the last question; 0 if none was asked. It outlives the question,
  // as the request is built after the answer to it.
  int shownPrice = 0;
};

// Shows one item and takes a short text for it, which the opening script reads.
class BrocastBannerWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void FillUI();
  void OnClickInMsg();
  void OnButtonEnsure(Node* go);
  void OnButtonCacel(Node* go);

  unsigned m_uItemId = 0;
  Ref<InputField> m_msgBox;
  std::string m_strMsg;
  OnIntChange m_CallbackHandler;
};

CLASS(BannerWindow, UIWindow);
FIELDS(BannerWindow, iUseId, UseCallback, BtnSend, MsgInput, BannerItems, Grid, oriPfb, selectlists);
CLASS(BrocastBannerWindow, UIWindow);
FIELDS(BrocastBannerWindow, m_uItemId, m_msgBox, m_strMsg, m_CallbackHandler);

namespace {
constexpr int kBanner = 2204, kSendOneFor = 2207, kWriteFirst = 2208, kInLine = 2209, kSilencedUntil = 2289,
              kDateAndTime = 2290, kOnItsWay = 9185;
constexpr int kProps = 1, kBanners = 302;
// Key that pairs the report pushed while sending with the one popped after success.
constexpr const char* kReport = "sendhf";
}  // namespace

void BannerWindow::OnInit() {
  SCRIPTED(BannerWindow, OnInit);
  payment.Watch<CS_PacketChatHengfuRes>(*this, {this, &BannerWindow::HandleAnswer});
}

void BannerWindow::OnOpen(Args pars) {
  SCRIPTED(BannerWindow, OnOpen, pars);
  iUseId = pars.Get<int>(0, static_cast<int>(ItemID::NormalBanner));
  UseCallback = pars.Get<MethodCallback1>(1, nullptr);
  // UpdateUI copies oriPfb for the items in BannerItems, so InitElement has to fill both first.
  InitElement();
  UpdateUI();
}

void BannerWindow::InitElement() {
  SCRIPTED(BannerWindow, InitElement);
  BtnSend = GetChildComponent<Button>("Mask/Button/BtnSend");
  MsgInput = GetChildComponent<InputField>("Mask/Input");
  Grid = GetChildComponent<::Grid>("Mask/Board/DragabelPanel/Grid");
  oriPfb = GetChild("Mask/Board/DragabelPanel/Grid/Item");
  // The pattern stays hidden, so UpdateUI must activate its copies.
  oriPfb->SetActive(false);
  BannerItems = ItemDataManager::Instance().GetItems(kProps, kBanners);
  OnTap("Mask/Button/BtnClose", {this, &BannerWindow::OnCloseUI});
  OnTap("Mask/Button/BtnSend", {this, &BannerWindow::OnSendMsg});
  MsgInput->onChange.Set({this, &BannerWindow::OnInputMsg});
}

void BannerWindow::UpdateUI() {
  SCRIPTED(BannerWindow, UpdateUI);
  // Swaps the map for an empty one before destroying the entries, so that no mark of a dead entry
  // stays behind. The parent of a mark is taken for its entry, so selectSpr must remain a direct
  // child of it.
  for (auto& [id, mark] : std::exchange(selectlists, {})) DestroyNow(mark->Parent());
  auto& bag = BagDataManager::Instance();
  for (auto& item : BannerItems) {
    Node* entry = oriPfb->Copy();
    entry->SetActive(true);
    // Sorts owned items first.
    entry->name = Format("{0}{1}", bag.IsContainsThisItemById(item->ID) ? "a" : "b", item->ID);
    entry->Need("nameLab")->Need<Label>()->SetText(item->Name);
    entry->Need("numbg/Label")->Need<Label>()->SetText(std::to_string(bag.GetItemNum(item->ID)));
    Helper::SetCommomItemQuality(entry->Need("qualitySpr")->Need<Sprite>(), item->Quality);
    ItemPicture::Show(entry->Need("Texture")->Need<Image>(), item);
    selectlists[item->ID] = entry->Find("selectSpr");
    Listener::Get(entry)->SetClick({this, &BannerWindow::OnSelectThisBannerItem});
  }
  setSelect();
  Grid->Reposition();
}

// If iUseId is not among the listed items, no mark is lit, yet iUseId is still the item that is
// sent.
void BannerWindow::setSelect() {
  SCRIPTED(BannerWindow, setSelect);
  for (auto& [id, mark] : selectlists) mark->SetActive(id == iUseId);
}

void BannerWindow::OnSelectThisBannerItem(Node* go) {
  SCRIPTED(BannerWindow, OnSelectThisBannerItem, go);
  // Skips the letter that UpdateUI put before the item's number for sorting: "a57" and "b57" both
  // give 57. A name without a number leaves the selection as it was.
  iUseId = ToNumber<int>(go->name.substr(1)).value_or(iUseId);
  setSelect();
}

// Typing needs no work here, as the text is read from the field when it is checked and when it is
// sent.
void BannerWindow::OnInputMsg() { SCRIPTED(BannerWindow, OnInputMsg); }

void BannerWindow::OnSendMsg() {
  SCRIPTED(BannerWindow, OnSendMsg);
  // Trims for the check alone: a text of blanks is refused, but blanks around words stay in the
  // field.
  if (Trim(MsgInput->Value()).empty()) return TopUI::Instance().ShowTip(kWriteFirst);
  const auto item = ItemDataManager::Instance().GetItem(iUseId);
  const auto offer = ShopDataManager::Instance().GetItemByItemId(iUseId);
  const auto name = item ? item->Name : "";
  // Asks no price for an item that is off sale: the server refuses it.
  const bool isOwn = BagDataManager::Instance().GetItemNum(iUseId) > 0 || !offer->Sale;
  // Kept in a member rather than read again later, so the request names the price the player
  // agreed to even if the offer changes while the box is open.
  shownPrice = isOwn ? 0 : offer->Cost;
  if (isOwn) {
    AliCollection::Instance().Push(kReport,
                                   [=] { AliCollection::useItems(Helper::GetLanguage(kBanner), name, 1); });
    return RequestSendBannerMsg();
  }
  Box::Ask(kBanner,
           Format(Helper::GetLanguage(kSendOneFor), name, Prices::PriceText(offer->CostType, shownPrice)) +
               Prices::UnusedPiecesNote(*offer),
           {this, &BannerWindow::ReturnCallBack});
  // Pushed while the box is still waiting for its answer. The cost is copied, because shownPrice
  // may have changed by the time the report runs.
  AliCollection::Instance().Push(kReport, [name, cost = shownPrice] {
    AliCollection::consumeCoins(Helper::GetLanguage(kBanner), AliCollection::moneytype(MONEYTYPE::MCASH),
                                cost);
  });
}

// On a refusal nothing is sent, and the window stays open with its text.
void BannerWindow::ReturnCallBack(bool b) {
  SCRIPTED(BannerWindow, ReturnCallBack, b);
  if (b) RequestSendBannerMsg();
}

void BannerWindow::RequestSendBannerMsg() {
  SCRIPTED(BannerWindow, RequestSendBannerMsg);
  payment.Ask<CS_PacketChatHengfuReq>([&](auto& request) {
    request.itemcode = iUseId;
    // A banner cannot show faces.
    request.content = ChatManager::Instance().ValidateText(Emoji::WithoutEmoji(MsgInput->Value()));
    request.price = shownPrice;
  });
}

// Completes an answer without a sender before OnHenFuRes sees it. Otherwise the comparison of
// senders there would drop a refusal before its error code is looked at, and the player would get
// no message. OnHenFuRes takes bytes, so the completed answer is encoded again.
void BannerWindow::HandleAnswer(const Bytes& ms) {
  auto answer = Message::Read<CS_PacketChatHengfuRes>(ms);
  if (!answer->sourcesn)  // refused and simulated answers name no sender
    std::tie(answer->sourcesn, answer->itemcode) = std::pair(RoleManager::Instance().UID(), iUseId);
  OnHenFuRes(Bytes(answer->Encode()));
}

void BannerWindow::OnHenFuRes(const Bytes& ms) {
  SCRIPTED(BannerWindow, OnHenFuRes, ms);
  auto answer = Message::Read<CS_PacketChatHengfuRes>(ms);
  // Has to come before payment.End(), so that a notice does not end a payment still waiting for
  // its answer.
  if (answer->res == ret_error_code::ERROR_CHAT_NOTICE) return;
  // Comes before the checks for a ban and for errors, so that a refused request ends the payment
  // too.
  const bool isOwn = payment.End();  // false if the window was reopened since the request
  if (answer->res == ret_error_code::ERROR_CHAT_BANTALK) {
    // The clock counts in milliseconds and the ban in seconds: 3600 becomes 3,600,000. The product
    // needs 64 bits, as in 32 bits it would overflow after about 24 days.
    const auto until = Date::Local(Time::Utc() + std::int64_t{answer->remainsec} * 1000)
                           .Text(Helper::GetLanguage(kDateAndTime));
    return TopUI::Instance().ShowTip(Format(Helper::GetLanguage(kSilencedUntil), until));
  }
  if (answer->sourcesn != RoleManager::Instance().SelfData()->ID ||
      !Helper::CheckServerErrorCode(answer->res))
    return;
  TopUI::BannerCount = answer->listcnt;
  // A count other than zero is shown as the banner's place in the queue; at zero a short tip is
  // enough.
  if (answer->listcnt)
    Box::Tell(kBanner, Format(Helper::GetLanguage(kInLine), answer->listcnt));
  else
    TopUI::Instance().ShowTip(kOnItsWay);
  if (BagDataManager::Instance().GetItemNum(answer->itemcode) > 0) UseCallback();
  // After a reopening the window stays, since the answer belongs to the earlier opening and the
  // player may be writing a new text.
  if (isOwn) OnCloseUI();
  AliCollection::Instance().Pop(kReport);
}

void BannerWindow::OnCloseUI() {
  SCRIPTED(BannerWindow, OnCloseUI);
  UIManager::CloseWindow(Name());
}

void BrocastBannerWindow::OnOpen(Args pars) {
  SCRIPTED(BrocastBannerWindow, OnOpen, pars);
  m_uItemId = pars.Get<unsigned>(0, static_cast<unsigned>(ItemID::NormalBanner));
  m_CallbackHandler = pars.Get<OnIntChange>(1, nullptr);
  FillUI();
}

void BrocastBannerWindow::FillUI() {
  SCRIPTED(BrocastBannerWindow, FillUI);
  OnTap("Mask/Sprite/btnEnsure", {this, &BrocastBannerWindow::OnButtonEnsure});
  OnTap("Mask/Sprite/btnCancle", {this, &BrocastBannerWindow::OnButtonCacel});
  auto item = ItemDataManager::Instance().GetItem(static_cast<int>(m_uItemId));
  ItemPicture::Show(GetChildComponent<Image>("Mask/Sprite/Item/background/Icon"), item);
  GetChildComponent<Label>("Mask/Sprite/Item/background/name")->SetText(item->Name);
  m_msgBox = GetChildComponent<InputField>("Mask/Sprite/Message/Content/Input");
  m_msgBox->onChange.Set({this, &BrocastBannerWindow::OnClickInMsg});
}

void BrocastBannerWindow::OnClickInMsg() {
  SCRIPTED(BrocastBannerWindow, OnClickInMsg);
  constexpr std::size_t kLongest = 30;
  // A text of more than 30 UTF-16 units is not taken over: m_strMsg keeps the last one that
  // fitted. A character outside the basic plane, such as many emoji, counts as two.
  if (Utf16Length(m_msgBox->Value()) > kLongest) return;
  m_strMsg = Helper::ValidateText(m_msgBox->Value(), false);
  // Puts the checked text back, so the player sees exactly what was accepted.
  m_msgBox->SetValue(m_strMsg);
}

void BrocastBannerWindow::OnButtonEnsure(Node* go) {
  SCRIPTED(BrocastBannerWindow, OnButtonEnsure, go);
  // Looks at the accepted text, not at the field. The window stays open until there is one.
  if (m_strMsg.empty()) return TopUI::Instance().ShowTip(kWriteFirst);
  UIManager::CloseWindow(Name());
}

void BrocastBannerWindow::OnButtonCacel(Node* go) {
  SCRIPTED(BrocastBannerWindow, OnButtonCacel, go);
  UIManager::CloseWindow(Name());
}
