#pragma once
#include <map>

#include "client/model/chat/chat_message.hpp"
#include "engine/base/held.hpp"
#include "engine/objects/node.hpp"

namespace ChatInfo {

class ChatItemManagerBase;

// One message in a list. It is measured with its template, and gets widgets only near the view.
class ChatItemBase : public Object {
 public:
  explicit ChatItemBase(ChatItemManagerBase* manager);
  virtual void PreCalcDimension() = 0;  // sets `height`
  virtual void SetUI() = 0;             // fills `root`
  virtual void Show(bool t);
  virtual void SetRootEmpty();

  int GetSlot() const { return chatInfo->idx; }
  bool IsVisible() const { return bShow; }
  bool RootNotNull() const { return static_cast<bool>(root); }
  void SetData(ChatMessage::Ptr info, Node* original);
  void AddToBorad(Node* content, int top);
  void InitUI();
  void OnceSetUI();  // fills `root` once
  void Refresh();    // call after the content changed
  void Destroy();

  Ref<ChatItemManagerBase> chatItemManager;
  int height = 300;
  Held<ChatMessage> chatInfo;
  Ref<Node> root, lineTemplate, parent;
  int h = 0;  // offset from the content's top
  bool bShow = false, onceSetUI = false;
};

// Creates one item per message, and recycles the widgets of hidden items.
class ChatItemManagerBase : public Object {
 public:
  using Item = std::shared_ptr<ChatItemBase>;
  virtual Item CreateChatItem(ChatMessage::Ptr chat) = 0;
  virtual void DestroyChatItem(int slot);
  virtual void SetVisibleChatItem(bool show, int slot);
  virtual Node* GetInstantiate(ChatItemBase* item);

  std::map<int, Item> chatItemList;  // by the message's number
  std::vector<int> hidelist;         // hidden items still with widgets

 protected:
  template <class Kind>
  Item ItemOf(const ChatMessage::Ptr& chat, const Ref<Node>& original) {
    if (const auto known = chatItemList.find(chat->idx); known != chatItemList.end()) return known->second;
    return AddItem(std::make_shared<Kind>(this), chat, original.get());
  }

 private:
  Item AddItem(Item item, const ChatMessage::Ptr& chat, Node* original);
  std::size_t sweepAt = 0;
};

}  // namespace ChatInfo
