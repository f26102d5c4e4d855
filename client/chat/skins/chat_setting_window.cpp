/*
 * Lists the bubble skins and lets the player pick or buy one. Tapping an owned skin merely marks
 * it and stores it in skinID; the confirm button sends that choice, and a successful answer closes
 * the window. Tapping a missing skin opens a purchase box, then sends a request, and the server's
 * answer records the skin, redraws its element and selects it. Elements are found by skin id
 * through skinList, which is rebuilt at each opening.
 */
#include "client/chat/skins/chat_goods.hpp"
#include "client/config/data_manager.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "engine/base/sort.hpp"

using namespace Qm;

// Selects the player's chat bubble, and sells missing ones.
class ChatSettingWindow : public UIWindow {
 public:
  using Row = std::shared_ptr<ChatSettingInfo>;

  void OnInit() override;
  void OnOpen(Args pars) override;
  int chatSettingSort(Row a, Row b);
  void SetSkinUI(int id);
  void OnSkinClick(int id);
  void SelectSkin(int id);
  void SendSetPenReq();
  void SendBuyPenReq(int id);
  void onSetPaoPaoRes(const Bytes& ms);
  void onBuyPenRes(const Bytes& ms);

  int skinID = 0;  // chosen here, and not sent yet
  Ref<Label> tipLabel;
  std::map<int, Ref<Node>> skinList;  // by id
};

CLASS(ChatSettingWindow, UIWindow);
FIELDS(ChatSettingWindow, skinID, tipLabel, skinList);

namespace {
constexpr int kChat = 4, kYourBubble = 2295;
constexpr int kBubble = static_cast<int>(PENBG_TYPE::TYPE_QIPAO), kFirstVipBadge = 150;
constexpr const char* kReport = "shopchatskin";
const std::string kView = "Mask/Background/Container/Scroll View";
}  // namespace

void ChatSettingWindow::OnInit() {
  SCRIPTED(ChatSettingWindow, OnInit);
  tipLabel = GetChildComponent<Label>("Mask/Background/LabelTip");
  OnTap("Mask/Background/Set_Chat_Setting", {this, &ChatSettingWindow::SendSetPenReq});
  OnTap("Mask/Background/ButtonClose", {this, [this] { UIManager::CloseWindow(Name()); }});
  Listen<CS_PacketSetPaoPaoRes>({this, &ChatSettingWindow::onSetPaoPaoRes});
  Listen<CS_PacketBuyPenRes>({this, &ChatSettingWindow::onBuyPenRes});
  // Ownership may have changed with this answer, so the labels are redrawn. SetSkinUI adds nothing
  // to skinList, which keeps this loop valid.
  Listen<CS_PacketUserinfoSelfRes>([this](const Bytes&) {  // the answer lists owned skins
    for (auto& [id, element] : skinList) SetSkinUI(id);
  });
}

void ChatSettingWindow::OnOpen(Args pars) {
  SCRIPTED(ChatSettingWindow, OnOpen, pars);
  // Elements of the previous opening go first, and at once, so that they don't take up places in
  // the grid when it is laid out below. The exchange empties skinList before the nodes are
  // destroyed.
  for (auto& [id, element] : std::exchange(skinList, {})) DestroyNow(element.get());
  std::vector<Row> rows;
  for (auto [id, row] : DataManager::Instance()._chatSettingDatas->GetUnits())
    if (row->type == kBubble) rows.push_back(row);
  Sort(rows, [this](auto& a, auto& b) { return chatSettingSort(a, b); });
  // The element in the layout serves as a template and stays hidden, so each copy has to be
  // activated.
  auto original = GetChild(kView + "/Grid/Element");
  original->SetActive(false);
  for (auto& row : rows) {
    Node* element = original->Copy();
    element->name = std::to_string(row->id);
    element->SetActive(true);
    Listener::Get(element)->SetClick({this, [this, id = row->id](Node*) { OnSkinClick(id); }});
    skinList[row->id] = element;
    SetSkinUI(row->id);
  }
  // The grid can be arranged only once the copies exist, and the view is reset after that, so that
  // it starts from the new layout.
  GetChildComponent<Grid>(kView + "/Grid")->Reposition();
  GetChildComponent<ScrollView>(kView)->ResetPosition();
  SelectSkin(ChatManager::Instance().SkinID());
}

// Puts the default skin first, then held ones, then the rest, each group by id. False sorts before
// true, hence the negations: a held skin 7 gives (true, false, 7) and a missing skin 3 gives
// (true, true, 3), so 7 comes first and the result is -1. Equal places give 0.
int ChatSettingWindow::chatSettingSort(Row a, Row b) {
  SCRIPTED(ChatSettingWindow, chatSettingSort, a, b);
  auto place = [](const Row& row) {
    return std::tuple(!row->def, !ChatManager::Instance().checkChatItemHold(row->id), row->id);
  };
  return place(a) < place(b) ? -1 : place(b) < place(a);
}

void ChatSettingWindow::SetSkinUI(int id) {
  SCRIPTED(ChatSettingWindow, SetSkinUI, id);
  // Answers can name a skin that has no element here. Without this check, the lookup by [] would
  // insert an empty entry.
  if (!skinList.contains(id)) return;
  const Ref<Node> element = skinList[id];
  const auto& row = *ChatManager::GetChatSettingInfoByID(id);
  const auto holding = ChatGoods::OwnershipText(row);
  // VIP levels are shown as numbered icons counted from kFirstVipBadge: level 3 becomes
  // "[:(153)]". The VIP condition hides the price, since the skin can't be bought before it is
  // met.
  const auto terms = ChatGoods::NeedsVip(row) ? Format("[:({0})]", kFirstVipBadge + row.vip)
                                              : Format("{0} {1}", ChatGoods::CurrencySign(row), row.price);
  ChatGoods::ShowIcon(element->Need("Spritepaopao")->Need<Sprite>(), row);
  element->Need("LabelTitle")->Need<Label>()->SetText(holding.value_or(terms));
  element->Need("LabelName")
      ->Need<Label>()
      ->SetText(Format("[{1}]{0}[-]", row.name, ChatManager::TextColorOf(id)));
  element->Need("Spriteown")->SetActive(holding.has_value());
}

// Selects a usable skin at once, and offers any other for sale.
void ChatSettingWindow::OnSkinClick(int id) {
  SCRIPTED(ChatSettingWindow, OnSkinClick, id);
  auto row = ChatManager::GetChatSettingInfoByID(id);
  if (!row) return;
  if (ChatGoods::OwnershipText(*row)) return SelectSkin(id);
  // The box may be answered after the window has gone, so the window is checked again before the
  // request is sent.
  OnBoolChange answer = [self = Ref<ChatSettingWindow>(this), id](bool yes) {
    if (yes && self) self->SendBuyPenReq(id);
  };
  if (!ChatGoods::OfferPurchase(*row, answer)) return;
  // Reached only if the box was opened. The report is pushed here, where the price is at hand, and
  // popped under the same key in onBuyPenRes after a successful purchase.
  AliCollection::Instance().Push(kReport, [row] {
    AliCollection::consumeForItems(Helper::GetLanguage(kChat), AliCollection::moneytype(row->moneytype),
                                   row->price, row->name, 1);
  });
}

// Changes the display and skinID, but sends nothing. An unknown or missing skin leaves the
// previous choice in place.
void ChatSettingWindow::SelectSkin(int id) {
  SCRIPTED(ChatSettingWindow, SelectSkin, id);
  auto row = ChatManager::GetChatSettingInfoByID(id);
  if (!row || !ChatManager::Instance().checkChatItemHold(id)) return;
  skinID = id;
  // Visits the other elements too, which removes the mark from the skin chosen before.
  for (auto& [each, element] : skinList) element->Need("Spritesel")->SetActive(each == id);
  tipLabel->SetText(Format(Helper::GetLanguage(kYourBubble), row->name));
}

void ChatSettingWindow::SendSetPenReq() {
  SCRIPTED(ChatSettingWindow, SendSetPenReq);
  ChatManager::Instance().SetSkinID(skinID);
}

void ChatSettingWindow::SendBuyPenReq(int id) {
  SCRIPTED(ChatSettingWindow, SendBuyPenReq, id);
  ChatGoods::Buy(id);
}

// The chat manager shows errors.
void ChatSettingWindow::onSetPaoPaoRes(const Bytes& ms) {
  // After an error the window stays open, so the player can choose again.
  SCRIPTED(ChatSettingWindow, onSetPaoPaoRes, ms);
  if (Message::Read<CS_PacketSetPaoPaoRes>(ms)->res == ret_error_code::ERROR_NONE)
    UIManager::CloseWindow(Name());
}

void ChatSettingWindow::onBuyPenRes(const Bytes& ms) {
  SCRIPTED(ChatSettingWindow, onBuyPenRes, ms);
  auto answer = Message::Read<CS_PacketBuyPenRes>(ms);
  auto row = ChatManager::GetChatSettingInfoByID(answer->itemcode);
  // The pen cells buy through the same request, so answers for pens arrive here as well and are
  // dropped by the type check.
  if (!Helper::CheckServerErrorCode(answer->res) || !row || row->type != kBubble) return;
  // The record must come first: SetSkinUI takes the ownership text from it, and SelectSkin refuses
  // a skin that isn't held.
  ChatGoods::RecordPurchase(*row);
  SetSkinUI(row->id);
  SelectSkin(row->id);
  AliCollection::Instance().Pop(kReport);
}
