#pragma once
#include "client/protocol/records/friends.hpp"
#include "client/protocol/records/players.hpp"
#include "client/ui/lists/table_view.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

// A row of a long list that shows a player of the channel, or a friend.
class PlayerCell : public TableView::ElementBase {
 public:
  void setObject(Node* go) override;
  void update() override;
  void SetSelect(bool b);
  Maybe<Node> GetChild(std::string path);
  template <class T>
  Maybe<T> GetChildComponent(std::string path) {
    Node* child = GetChild(std::move(path));
    return child ? child->Get<T>() : nullptr;
  }
  void ShowPlayer(std::shared_ptr<Qm::UserListInfo> info);  // face, name and level
  void ShowFriend(std::shared_ptr<Qm::FriendInfo> info);
  int Usersn() const { return _isFriend ? _friendInfo->usersn : _userInfo->usersn; }

  Ref<Sprite> _background;
  Ref<Image> _icon;
  Ref<Label> _name, _level;
  Held<Qm::UserListInfo> _userInfo;
  Held<Qm::FriendInfo> _friendInfo;
  bool _isFriend = false;
};
