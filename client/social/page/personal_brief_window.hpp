#pragma once
#include "client/protocol/messages/account.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

// A small card of a player, where the full page would be too big. Opened with [usersn]; hidden until Lua has
// filled it (content/scripts/social/brief.lua).
class PersonalBriefWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;

  void sendMsg();
  void setShow(bool show);
  void setAttentionType();
  void AddFriend();
  void DelFriend();
  void onCloseClick(Node* game);
  void onMsgTimeOut(Args pars);
  void onUserInfoRes(const Bytes& stream);
  void onFriendRes(const Bytes& stream);

  Ref<Button> _attentionButton, _unattentionButton;
  Ref<Label> _nameLabel, _cityLabel, _birthdayLabel, _constellLabel, _nocoupleLabel, _couplenameLabel;
  Ref<Label> _levelLabel, _renqiLabel, _meiliLabel, _caifuLabel, _tipLabel;
  Ref<Image> _headIconTex;
  int _sn = 0;
  Held<Qm::CS_PacketUserinfoDetailRes> _info;

 private:
  void ShowFollowed(bool followed);
};
