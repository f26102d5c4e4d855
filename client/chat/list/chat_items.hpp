#pragma once
// The item classes of the boards and of the chat window.
#include "client/chat/list/chat_item_base.hpp"
#include "client/core/callbacks.hpp"

namespace ChatInfo {

bool IsSongRunning();  // true during a song in the player's room

// A line in which a player's name opens a menu.
class ChatItemNamed : public ChatItemBase {
 public:
  using ChatItemBase::ChatItemBase;
  bool JudgeTipRight(OnIntChange fun, int sn);  // runs `fun`; during a song, shows a tip and returns false
  void onNameClick(int sn);
  // The menu's entries.
  void OnAddFriendClick(int sn);
  virtual void OnPrivateClick(int sn);
  virtual void OnGoLookClick(int sn);
  void OnFollowClick(int sn);

 protected:
  void OpenMenu(Node* touched, int sn);
};

// A line of a player or of the system's channel on a board: channel, name, then text or voice.
class ChatItemHall : public ChatItemNamed {
 public:
  using ChatItemNamed::ChatItemNamed;
  void PreCalcDimension() override;
  void SetUI() override;
  void OnNameClick(Value unused);  // for scripts that make the whole name a button
  std::string GetName();
  std::string GetContent();

  int lineheight = 22;
  bool soundbgnormal = true;  // the voice fits after the name
};

// A system message on a board, but not from the system's channel.
class ChatItemRoomOther : public ChatItemNamed {
 public:
  using ChatItemNamed::ChatItemNamed;
  void PreCalcDimension() override;
  void SetUI() override;
  std::string GetContent();
};

// A player's line in the chat window: portrait, name and bubble.
class ChatItemLeft : public ChatItemNamed {
 public:
  using ChatItemNamed::ChatItemNamed;
  void PreCalcDimension() override;
  void SetUI() override;
  void OnIconClick();
  void OnSoundClick();
  void OnPrivateClick(int sn) override;
  void OnGoLookClick(int sn) override;
};

// The player's own line in the chat window: mirrored by its template.
class ChatItemRight : public ChatItemLeft {
 public:
  using ChatItemLeft::ChatItemLeft;
};

// A system message in the chat window.
class ChatItemOther : public ChatItemNamed {
 public:
  using ChatItemNamed::ChatItemNamed;
  void PreCalcDimension() override;
  void SetUI() override;
};

// An announcement in the chat window.
class ChatItemSys : public ChatItemOther {
 public:
  using ChatItemOther::ChatItemOther;
};

}  // namespace ChatInfo
