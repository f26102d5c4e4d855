#pragma once
#include "client/core/lua_behaviour.hpp"

class Label;

// Makes a chat line tappable: a name in its label calls back with the player's number, and a tap beside it
// opens the chat window.
class UserNameLabelClick : public LuaBehaviour {
 public:
  static void AddListener(Node* go, Label* lab, OnIntChange fun);
  static void AddListener(Component* beside, Label* lab, OnIntChange fun);  // on the node of `beside`
  static std::string FixUserName(int id, std::string colorname);            // returns the name as a link
  static void OpenChat(Args pars = {});  // does nothing if open, or during a song
  void OnClick() override;

  Ref<Node> _root;
  OnIntChange _callback;
  Ref<Label> _lab;
};
