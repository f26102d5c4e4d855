#pragma once
#include <map>

#include "client/model/chat/chat_message.hpp"
#include "client/ui/ui_window.hpp"
#include "client/world/scene/floating_words.hpp"
#include "engine/base/held.hpp"

class Camera;
class ChatCellBgs;
class Role;

// An avatar's last message, shown beside its head for some seconds.
class ChatBubble : public Object {
 public:
  explicit ChatBubble(Node* root);
  void BindRole(Role* role);
  void setData(ChatMessage::Ptr chatmsg, int maxwidth, bool right);  // `right` is ignored
  void Show(bool s);
  void UpdateMousePos();
  void Update(float t);
  void Destroy();
  void FindPlace(FreePlaces& places);
  std::optional<Rect> Face() const;  // the head's place in bubble space
  std::vector<float> neighbours;     // x positions of other heads, in bubble space

  float _useTime = 0, _lifeTime = 4;
  bool _isShow = false;
  bool _curtype = true;  // true: opens to the right
  Ref<Node> _root, _mousebone;
  Held<ChatMessage> _chat;
  Ref<ChatCellBgs> _bg;
  Ref<Label> _lab;
  Ref<Widget> _soundleft, _soundright;
  Ref<Role> _role;
  Ref<Camera> _cam;

 private:
  float Fill();  // fills in text; returns width
  bool FitsOnScreen(float width, bool right) const, CoversNeighbour(float width, bool right) const;
  float LineStartX(bool right) const;  // x offset from the middle to a line's start
  std::optional<Vector2> PointNearHead(Vector3 fromBone, const Node& space) const;
  Ref<Widget> cover;             // sized like the skin; names avoid it
  std::optional<Vector2> way;    // offset from beside the head to a free place
  std::optional<Vector3> aside;  // current offset along `way`
};

// The chat bubbles of a room or a house. The window opens with the first avatar and closes with the last.
class WaitingRoomChatBubble : public UIWindow {
 public:
  static void ShowBubble(Role* role);
  static void HideBubble(Role* role);
  void AddRoleChat(Role* role);
  void DelRoleChat(Role* role);

  void OnInit() override;
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;
  void onChatRoomRes(const Bytes& ms);
  void onChatCoupleHouseRes(const Bytes& ms);

  std::map<int, std::shared_ptr<ChatBubble>> _ChatBubbleList;  // by player

 private:
  void ShowMessage(const ChatMessage::Ptr& line);
  void ArrangeBubbles();
  FreePlaces places;
};
