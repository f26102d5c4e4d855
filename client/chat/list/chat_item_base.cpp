/*
 * Measures chat lines, places them and lends them widgets while they are in view. SetData measures
 * with the template, AddToBorad stores the place, and Show builds or hides the widgets. A hidden
 * item keeps its widgets and its slot goes into hidelist, where GetInstantiate looks for a donor
 * before it copies a template. SetData must come first, since the later steps use its message,
 * height and template.
 */
#include "client/chat/list/chat_item_base.hpp"

#include "client/core/prefab_manager.hpp"
#include "engine/widgets/recent_changes.hpp"

using ChatInfo::ChatItemBase, ChatInfo::ChatItemManagerBase;

RECORD(ChatItemBase);
FIELDS(ChatItemBase, chatItemManager, height, chatInfo, root, lineTemplate, parent, h, bShow, onceSetUI);
METHODS(ChatItemBase, GetSlot, IsVisible, RootNotNull);
RECORD(ChatItemManagerBase);
MAY_BE_NONE(ChatItemBase, AddToBorad, content);
FIELDS(ChatItemManagerBase, chatItemList, hidelist);

ChatItemBase::ChatItemBase(ChatItemManagerBase* manager) : chatItemManager(manager) {}

void ChatItemBase::SetData(ChatMessage::Ptr info, Node* original) {
  SCRIPTED(ChatItemBase, SetData, info, original);
  chatInfo = std::move(info);
  lineTemplate = original;
  PreCalcDimension();
}

// Without widgets this just stores the place, which InitUI applies later. Offsets grow downwards
// but y grows upwards: top 120 gives y = -120.
void ChatItemBase::AddToBorad(Node* content, int top) {
  SCRIPTED(ChatItemBase, AddToBorad, content, top);
  parent = content;
  h = top;
  if (root) root->SetLocalPosition({root->LocalPosition().x, -h, 0});
}

void ChatItemBase::InitUI() {
  SCRIPTED(ChatItemBase, InitUI);
  if (root) return;
  root = chatItemManager->GetInstantiate(this);
  if (parent && root->Parent() != parent.get()) root->SetParent(parent.get(), false);
  AddToBorad(parent.get(), h);
  root->SetActive(bShow);
  root->Need<Widget>()->SetHeight(height);
  OnceSetUI();
}

void ChatItemBase::OnceSetUI() {
  SCRIPTED(ChatItemBase, OnceSetUI);
  if (!std::exchange(onceSetUI, true)) SetUI();
}

// Measures even without widgets, so that hidden lines have the right height. The caller must
// restack the lines below, as ChatListUI::ShowNewName does.
void ChatItemBase::Refresh() {
  PreCalcDimension();
  if (!root) return;
  root->Need<Widget>()->SetHeight(height);
  SetUI();
}

void ChatItemBase::Show(bool t) {
  SCRIPTED(ChatItemBase, Show, t);
  if (std::exchange(bShow, t) == t) return;
  if (t) InitUI();
  if (!root) return;
  root->SetActive(t);
  chatItemManager->SetVisibleChatItem(t, GetSlot());
}

void ChatItemBase::SetRootEmpty() {
  SCRIPTED(ChatItemBase, SetRootEmpty);
  root = nullptr;
  onceSetUI = false;
}

void ChatItemBase::Destroy() {
  SCRIPTED(ChatItemBase, Destroy);
  if (bShow) chatItemManager->DestroyChatItem(GetSlot());
}

// Caches unused items for channel changes, up to a limit.
ChatItemManagerBase::Item ChatItemManagerBase::AddItem(Item item, const ChatMessage::Ptr& chat,
                                                       Node* original) {
  constexpr std::size_t kSpareItems = 1500;
  // Sweeps items that no list holds. Those with widgets stay, because GetInstantiate looks up the
  // slots of hidelist with at(), which throws on a missing one. If 400 items survive, the next
  // sweep comes at 1900.
  if (chatItemList.size() >= sweepAt) {
    std::erase_if(chatItemList,
                  [](auto& each) { return each.second.use_count() == 1 && !each.second->root; });
    sweepAt = chatItemList.size() + kSpareItems;
  }
  item->SetData(chat, original);
  return chatItemList[chat->idx] = std::move(item);
}

void ChatItemManagerBase::DestroyChatItem(int slot) {
  SCRIPTED(ChatItemManagerBase, DestroyChatItem, slot);
  if (chatItemList.contains(slot)) chatItemList[slot]->Show(false);
}

void ChatItemManagerBase::SetVisibleChatItem(bool show, int slot) {
  SCRIPTED(ChatItemManagerBase, SetVisibleChatItem, show, slot);
  std::erase(hidelist, slot);
  if (!show) hidelist.push_back(slot);
}

Node* ChatItemManagerBase::GetInstantiate(ChatItemBase* item) {
  SCRIPTED(ChatItemManagerBase, GetInstantiate, item);
  ChatItemBase* donor = nullptr;
  for (int slot : hidelist) {
    ChatItemBase& hidden = *chatItemList.at(slot);
    if (typeid(hidden) != typeid(*item) || !hidden.root) continue;
    // The first hidden item of the same class is the fallback; one with equal text replaces it.
    if (!donor || hidden.chatInfo->content == item->chatInfo->content) donor = &hidden;
  }
  if (!donor) return PrefabManager::Instantiate(item->lineTemplate.get());
  Node* copy = donor->root.get();
  // Also resets onceSetUI, so the donor fills its next widgets again.
  donor->SetRootEmpty();
  std::erase(hidelist, donor->GetSlot());
  RecentChanges::MarkNew(copy);  // a finger may still touch the old line
  return copy;
}
