/*
 * Fills and drives two kinds of player rows. A conversation row is filled by SetData, which stores
 * the player's number and the callbacks; taps then mark the row as chosen or ask before deleting,
 * and pass that number on. The invitation row adds a name, level and portrait to what its base
 * class stores, and hands the player's ID to its listeners when tapped.
 */
#include "client/chat/list/user_info_item.hpp"

#include "client/model/chat/chat_manager.hpp"
#include "client/model/chat/chat_text.hpp"
#include "client/ui/boxes/box.hpp"
#include "engine/widgets/list_rows.hpp"

using ChatInfo::UserInfoItem;

RECORD(UserInfoItem);
CONSTRUCTOR(UserInfoItem, Node*);
FIELDS(UserInfoItem, root, _usersn, nameLabel, selectButton, delButton, lightbg, red, btnSelCallBack,
       btnDelCallBack, state, online);
METHODS(UserInfoItem, usersn);
CLASS(ChatInviteUserInfo, UserInfo);
FIELDS(ChatInviteUserInfo, nameLabel, levelLabel, separator, headTexture, onClick);

UserInfoItem::UserInfoItem(Node* root)
    : root(root),
      nameLabel(Helper::GetElement<Label>(root, "LabelName")),
      selectButton(root->Get<Button>()),
      delButton(Helper::GetElement<Button>(root, "ButtonDel")),
      lightbg(Helper::GetElement<Widget>(root, "Checkmark")),
      red(Helper::GetElement<Widget>(root, "SpriteRed")) {
  selectButton->onClick.Set({this, &UserInfoItem::OnToggleSelect});
  delButton->onClick.Set({this, &UserInfoItem::OnDelButtonClick});
}

// Can be called again to reuse the row for another player. The number has to be stored before
// setState runs, because setState goes on to setRedIcon, which looks up unread messages by
// _usersn.
void UserInfoItem::SetData(int sn, MethodCallback2 selfun, MethodCallback2 delfun, bool chosen) {
  SCRIPTED(UserInfoItem, SetData, sn, selfun, delfun, chosen);
  _usersn = sn;
  ListRows::Name(&*root, std::to_string(sn));
  btnSelCallBack = std::move(selfun);
  btnDelCallBack = std::move(delfun);
  nameLabel->SetText(ChatManager::Instance().SummaryOf(sn)->name);
  setState(chosen);
}

// Changes this row alone and runs no callback, so whoever owns the rows must clear the previously
// chosen one. The delete button can be reached only while the row is chosen.
void UserInfoItem::setState(bool chosen) {
  SCRIPTED(UserInfoItem, setState, chosen);
  state = chosen;
  lightbg->SetAlpha(chosen ? 1 : 0);
  delButton->node->SetActive(chosen);
  setRedIcon();
}

// Reads the unread state afresh at each call and does not follow later changes, so it must be
// called again when messages arrive or are read.
void UserInfoItem::setRedIcon() {
  SCRIPTED(UserInfoItem, setRedIcon);
  red->SetAlpha(ChatManager::Instance().IsChatUnRead(ChatChannel::Private, _usersn) ? 1 : 0);
}

void UserInfoItem::setOnline(bool isOnline) {
  SCRIPTED(UserInfoItem, setOnline, isOnline);
  online = isOnline;
}

// Tapping a chosen row does nothing, so a tap can't unselect it and the callback isn't repeated.
void UserInfoItem::OnToggleSelect() {
  SCRIPTED(UserInfoItem, OnToggleSelect);
  if (state) return;
  setState(true);
  MethodCallback2{btnSelCallBack}(_usersn);  // a copy: the callback may refill this row
}

void UserInfoItem::OnDelButtonClick() {
  SCRIPTED(UserInfoItem, OnDelButtonClick);
  // The number and the callback are copied into the answer, so a row refilled while the box is
  // open still deletes the conversation that was asked about.
  Box::Ask(nameLabel->Text(), "chat_delete_whispers", [sn = _usersn, del = btnDelCallBack] { del(sn); },
           {"delete"});
}

void ChatInviteUserInfo::SetData(std::shared_ptr<RoleData> data) {
  SCRIPTED(ChatInviteUserInfo, SetData, data);
  constexpr int kAnyFace = 2;
  UserInfo::SetData(data);
  nameLabel->SetText(ChatText::Nick(data->Name));
  levelLabel->SetText(std::to_string(data->Level));
  RoleData::GetHeadIcon(data->ID, headTexture.get(), kAnyFace, "", "");
}

void ChatInviteUserInfo::SetSeparatorState(bool visible) {
  SCRIPTED(ChatInviteUserInfo, SetSeparatorState, visible);
  separator->node->SetActive(visible);
}

// Before SetData has supplied a player there is no ID to pass on, and the tap is ignored.
void ChatInviteUserInfo::OnClick() {
  SCRIPTED(ChatInviteUserInfo, OnClick);
  if (mData) onClick.Run(StepName("click"), static_cast<std::uint32_t>(mData->ID));
}
