#pragma once
#include "client/ui/child_window.hpp"

class Label;
class Sprite;

// One entry of a room's queue of songs.
class RoomSongItem : public ChildWindow {
 public:
  explicit RoomSongItem(Node* root);
  void SetData(int index, int player, int song);                    // `index` counts from 1
  void SetData(int index, int player, std::string nick, int song);  // for a player who may not be in the room
  void OnClickDelete(Node* object);

  Ref<Sprite> _bg;
  Ref<Label> _index, _singer, _singerSelf, _name;
  Ref<Node> _delete, _next;
  int _usersn = 0, _songid = 0;
};
