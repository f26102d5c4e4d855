// The player's pen and chat bubble.
#include "client/config/data_manager.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/chat_skins.hpp"

using namespace Qm;

namespace {

constexpr int kPen = static_cast<int>(PENBG_TYPE::TYPE_COLOR_PEN),
              kBubble = static_cast<int>(PENBG_TYPE::TYPE_QIPAO);

// The list is a copy, but its entries are shared, so `Use` changes the same records that other
// holders see. Without a signed-in player it is empty, and the look in use falls back to the
// default.
std::vector<std::shared_ptr<PenInfo>> Owned() {
  auto self = RoleManager::Instance().SelfData();
  return self ? self->GetPenInfo() : std::vector<std::shared_ptr<PenInfo>>();
}

bool OwnsLook(int id) { return std::ranges::count(Owned(), id, &PenInfo::itemcode); }

// The first default row of the type wins; 0 means that the table has none.
int DefaultLookOf(int type) {
  for (auto [id, row] : DataManager::Instance()._chatSettingDatas->GetUnits())
    if (row->def && row->type == type) return row->id;
  return 0;
}

int TypeOf(int id) {
  auto row = ChatManager::GetChatSettingInfoByID(id);
  return row ? row->type : 0;
}

// Pens and bubbles share one list, so an entry in use counts only if its type matches.
int LookInUse(int type) {
  for (auto& each : Owned())
    if (each->inuse && TypeOf(each->itemcode) == type) return each->itemcode;
  return DefaultLookOf(type);
}

// Marks a pen or bubble as the one in use.
void Use(int id) {
  // Also takes the previous look of that type out of use, and leaves the other type alone. If the
  // player has no entry for `id`, none of the type stays in use, and LookInUse returns the
  // default.
  for (auto& each : Owned())
    if (TypeOf(each->itemcode) == TypeOf(id)) each->inuse = each->itemcode == id;
}

}  // namespace

int ChatManager::DEFAULT_PENCIL() {
  SCRIPTED_STATIC(ChatManager, DEFAULT_PENCIL);
  return DefaultLookOf(kPen);
}

int ChatManager::DEFAULT_SKIN() {
  SCRIPTED_STATIC(ChatManager, DEFAULT_SKIN);
  return DefaultLookOf(kBubble);
}

int ChatManager::PencilID() {
  SCRIPTED(ChatManager, PencilID);
  return LookInUse(kPen);
}

int ChatManager::SkinID() {
  SCRIPTED(ChatManager, SkinID);
  return LookInUse(kBubble);
}

// Changes nothing here: the pen in use changes when onSetPenRes gets the server's consent.
void ChatManager::SetPencilID(int id) {
  SCRIPTED(ChatManager, SetPencilID, id);
  Client::Send<CS_PacketSetPenReq>([&](auto& request) { request.pencode = id; });
}

void ChatManager::SetSkinID(int id) {
  SCRIPTED(ChatManager, SetSkinID, id);
  Client::Send<CS_PacketSetPaoPaoReq>([&](auto& request) { request.paopaocode = id; });
}

Held<ChatSettingInfo> ChatManager::GetChatSettingInfoByID(int id) {
  SCRIPTED_STATIC(ChatManager, GetChatSettingInfoByID, id);
  auto& table = *DataManager::Instance()._chatSettingDatas;
  return table.ContainsKey(id) ? table.GetUnit(id) : nullptr;
}

int ChatManager::SkinOrDefault(int id) {
  auto row = GetChatSettingInfoByID(id);
  return row && row->type == kBubble ? id : DEFAULT_SKIN();
}

std::string ChatManager::TextColorOf(int id) {
  auto row = GetChatSettingInfoByID(id);
  // The colour is stored with a leading sign, which substr(1) drops: "# 2b 1322" becomes
  // "#2b1322", then "2b1322". A missing row or a blank colour gives the fallback.
  const std::string color = row ? Replace(row->color, " ", "") : "";
  return color.empty() ? "2b1322" : color.substr(1);
}

bool ChatManager::checkChatItemHold(int id) {
  SCRIPTED(ChatManager, checkChatItemHold, id);
  if (OwnsLook(id)) return true;
  auto row = GetChatSettingInfoByID(id);
  auto self = RoleManager::Instance().SelfData();
  // A look that is not owned is still available if it is a default, or if it is free and the VIP
  // level suffices: with `vip` 3 and `price` 0, level 3 may use it and level 2 may not.
  return row && (row->def || (self && self->VIPLevel >= row->vip && row->price == 0));
}

void ChatManager::onSetPenRes(const Bytes& ms) {
  SCRIPTED(ChatManager, onSetPenRes, ms);
  auto answer = Message::Read<CS_PacketSetPenRes>(ms);
  if (Helper::CheckServerErrorCode(answer->res)) Use(answer->pencode);
}

void ChatManager::onSetPaoPaoRes(const Bytes& ms) {
  SCRIPTED(ChatManager, onSetPaoPaoRes, ms);
  auto answer = Message::Read<CS_PacketSetPaoPaoRes>(ms);
  auto self = RoleManager::Instance().SelfData();
  if (!Helper::CheckServerErrorCode(answer->res) || !self) return;
  // `Use` can only mark entries in the list, so a bubble that is not there yet must be added
  // first.
  if (!OwnsLook(answer->paopaocode)) {
    auto& granted = self->PenInfo.emplace_back(std::make_shared<PenInfo>());
    granted->itemcode = answer->paopaocode;
    // Twice the limit is above maxLimitTimeItem, so the bubble counts as permanent.
    granted->remainsec = 2 * maxLimitTimeItem;
  }
  Use(answer->paopaocode);
}
