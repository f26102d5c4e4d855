/*
 * Draws one queued song and sends the request to remove it. The short SetData looks up the
 * singer's name in the room and hands over to the long one, which also stores the player and song
 * numbers that OnClickDelete sends later. The delete button and the singing mark depend on the
 * row's position, the viewer and the room's state.
 */
#include "client/rooms/waiting/room_song_item.hpp"

#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/music_manager.hpp"
#include "engine/widgets/list_rows.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(RoomSongItem, ChildWindow);
CONSTRUCTOR(RoomSongItem, Node*);
FIELDS(RoomSongItem, _bg, _index, _singer, _singerSelf, _name, _delete, _next, _usersn, _songid);

RoomSongItem::RoomSongItem(Node* root) : ChildWindow(root) {
  _bg = root->Get<Sprite>();
  _index = GetChildComponent<Label>("LabelIndex");
  _singer = GetChildComponent<Label>("LabelName");
  _singerSelf = GetChildComponent<Label>("LabelSelfName");
  _name = GetChildComponent<Label>("Clip/LabelSong");
  _delete = GetChild("ButtonDelete");
  _next = GetChild("Singing");
  OnTap("ButtonDelete", {this, &RoomSongItem::OnClickDelete});
}

void RoomSongItem::SetData(int index, int player, int song) {
  SCRIPTED(RoomSongItem, SetData, index, player, song);
  // Written before the lookup, so the number is right even if the player is not found.
  _index->SetText(std::to_string(index));
  auto singer = Room::CurrentRoom() ? Room::CurrentRoom()->GetRoleData(player) : nullptr;
  if (!singer) return LogInfo(Format("Can't find the player:{0} in the room", player));
  SetData(index, player, singer->nick, song);
}

void RoomSongItem::SetData(int index, int player, std::string nick, int song) {
  SCRIPTED(RoomSongItem, SetData, index, player, nick, song);
  auto room = Room::CurrentRoom();
  if (!room) return;
  _usersn = player;
  _songid = song;
  const int self = RoleManager::Instance().UID();
  // The first song counts as being sung as soon as the room stops waiting, and can then no longer
  // be deleted, even by its singer or the master.
  const bool isBeingSung = index == 1 && room->RoomInfo->state != Qm::FIELD_STATE::FIELD_STATE_WAIT;
  const bool mayDelete = (player == self || room->RoomInfo->mastersn == self) && !isBeingSung;
  auto data = MusicManager::Instance().GetSingSongData(song);
  _index->SetText(std::to_string(index));
  _singer->SetText(nick);
  _singerSelf->SetText(nick);
  _singerSelf->node->SetActive(player == self);
  _name->SetText(data ? data->Name() : "");
  _delete->SetActive(mayDelete);
  // In row 1 the mark takes the place of the button; the two never show together.
  _next->SetActive(!mayDelete && index == 1);
  _bg->SetSprite(player == self ? "pic_log_0" : "pic_log_2");
}

void RoomSongItem::OnClickDelete(Node* object) {
  SCRIPTED(RoomSongItem, OnClickDelete, object);
  auto room = Room::CurrentRoom();
  if (!room) return;
  ListRows::Rest(&*m_Root);
  // A KTV request names the player and whether that is the viewer; other rooms get the player and
  // the song.
  if (room->RoomInfo->roomkind == Qm::ROOMKIND::ROOMKIND_KTV)
    Room::DeleteSongReq(_usersn, _usersn == RoleManager::Instance().UID());
  else
    Room::AnchorDeleteSongReq(_usersn, _songid);
}
