#pragma once
// Shows a big horn's message for some seconds, over all but dialogs. Both forms are parts of the overlay.
#include "client/core/lua_behaviour.hpp"
#include "client/model/chat/chat_message.hpp"
#include "client/net/ears.hpp"
#include "engine/base/held.hpp"

class ChatCellBgs;

// A horn as one line on a plate.
class SuperHorn : public LuaBehaviour, public Ears {
 public:
  static inline Ref<SuperHorn> ins;

  void regionmsg();
  void unregionmsg();
  void onDaLaBaHengFuRes(const Bytes& ms);
  void onDaLaBaRes(Args pars);  // shows the newest line of the world's channel
  void AppReset(Args pars);
  std::string GetContent();
  Routine AutoHide();
  void SetisHide(bool hide);  // true: hides the horn, and ignores new ones
  void Start() override;
  void OnEnable() override;

  Ref<Node> _lamp;
  Ref<Label> _label;
  int _maxchatslot = 0;
  Held<ChatMessage> _curchatMessage;
  bool isHide = false;
  float _autohidetime = 5;

 private:
  void Show(ChatMessage::Ptr message);
};

// The sender's face and bubble; a tap opens the chat.
class SuperHorn2 : public LuaBehaviour, public Ears {
 public:
  static inline Ref<SuperHorn2> ins;

  void regionmsg();
  void unregionmsg();
  void onDaLaBaHengFuRes(const Bytes& ms);
  void Show(bool show);
  void onEmptyClick(Node* area);
  Routine AutoHide();
  void Start() override;
  void OnEnable() override;
  void OnDisable() override;

  Ref<Image> icon;
  Ref<Label> lv, content;
  Ref<ChatCellBgs> chatcellbgs;
  Ref<Widget> superbgclickarea;
};
