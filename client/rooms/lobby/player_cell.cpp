/*
 * Fills one list row from either a channel player's record or a friend's, and remembers which kind
 * it shows so that Usersn() reads the matching one. setObject has to run first, since it finds the
 * widgets that the other methods write to.
 */
#include "client/rooms/lobby/player_cell.hpp"

#include "client/core/helper.hpp"
#include "client/model/player/role_data.hpp"
#include "engine/widgets/list_rows.hpp"

CLASS(PlayerCell, TableView::ElementBase);
FIELDS(PlayerCell, _background, _icon, _name, _level, _userInfo, _friendInfo, _isFriend);

void PlayerCell::setObject(Node* go) {
  SCRIPTED(PlayerCell, setObject, go);
  ElementBase::setObject(go);
  _background = go->GetInChildren<Sprite>();
  _icon = GetChildComponent<Image>("Icon");
  _name = GetChildComponent<Label>("LabelName");
  _level = GetChildComponent<Label>("LabelLevel");
}

void PlayerCell::update() {
  SCRIPTED(PlayerCell, update);
  // The slot is padded to three digits, so slot 7 becomes "player_007".
  root->name = Format("player_{0:000}", slot);
  ElementBase::update();
}

Maybe<Node> PlayerCell::GetChild(std::string path) {
  SCRIPTED(PlayerCell, GetChild, path);
  return Helper::GetGo(root.get(), path);
}

void PlayerCell::SetSelect(bool b) {
  SCRIPTED(PlayerCell, SetSelect, b);
  _background->SetSprite(b ? "bt_pic_familylan1" : "bt_pic_familylan2");
}

void PlayerCell::ShowPlayer(std::shared_ptr<Qm::UserListInfo> info) {
  SCRIPTED(PlayerCell, ShowPlayer, info);
  ListRows::Name(&*root, std::to_string(info->usersn));
  _userInfo = info;
  // The row may still hold a friend's record from earlier use, so this flag, not a null test,
  // tells Usersn() which record counts.
  _isFriend = false;
  RoleData::GetHeadIcon(info->usersn, _icon.get(), info->icon, info->head_url, info->head_md5);
  _name->SetText(info->nick);
  _level->SetText(Format("Lv.{0}", info->level));
  // Clears the highlight left by the row's previous content. A caller that wants the row selected
  // must call SetSelect(true) afterwards.
  SetSelect(false);
}

void PlayerCell::ShowFriend(std::shared_ptr<Qm::FriendInfo> info) {
  SCRIPTED(PlayerCell, ShowFriend, info);
  ListRows::Name(&*root, std::to_string(info->usersn));
  _friendInfo = info;
  _isFriend = true;
  RoleData::GetHeadIcon(info->usersn, _icon.get(), info->headicon, info->headiconurl, info->md5);
  _name->SetText(info->name);
  _level->SetText(Format("Lv.{0}", info->level));
  SetSelect(false);
}
