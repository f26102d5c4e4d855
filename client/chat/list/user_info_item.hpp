#pragma once
// Players as rows of the chat window.
#include "client/world/avatar/user_info.hpp"
#include "engine/widgets/widgets.hpp"

namespace ChatInfo {

// A partner of a private conversation: a button with "LabelName", "ButtonDel", "Checkmark" and "SpriteRed".
class UserInfoItem : public Object {
 public:
  explicit UserInfoItem(Node* root);
  void SetData(int sn, MethodCallback2 selfun, MethodCallback2 delfun, bool chosen);  // callbacks get `sn`
  int usersn() const { return root && root->IsActive() ? _usersn : 0; }
  void setState(bool chosen);
  void setRedIcon();
  void setOnline(bool isOnline);
  void OnToggleSelect();
  void OnDelButtonClick();

  Ref<Node> root;
  int _usersn = 0;
  Ref<Label> nameLabel;
  Ref<Button> selectButton, delButton;
  Ref<Widget> lightbg, red;
  MethodCallback2 btnSelCallBack, btnDelCallBack;
  bool state = false, online = true;
};

}  // namespace ChatInfo

// A player to be invited, for scripts.
class ChatInviteUserInfo : public UserInfo {
 public:
  void SetData(std::shared_ptr<RoleData> data) override;
  void SetSeparatorState(bool visible);
  void OnClick() override;

  Ref<Label> nameLabel, levelLabel;
  Ref<Sprite> separator;
  Ref<Image> headTexture;
  CallbackList<std::uint32_t> onClick;
};
