// Room events as chat messages. Names are formatted by Room::ChatName, except a kicked player's.
#include "client/model/chat/chat_manager.hpp"
#include "client/model/chat/chat_text.hpp"
#include "client/model/chat/chat_texts.hpp"
#include "client/model/rooms/room.hpp"
#include "client/ui/overlay/top_ui.hpp"

namespace {

constexpr int kShownTheDoor = 449, kStruckSong = 450, kSkippedSong = 451, kMadeHost = 454, kIsHostNow = 455,
              kSongIsSkipped = 459, kHasComeIn = 4116, kHasLeft = 4117, kHostIsAsked = 8033,
              kWaitingForHost = 8035, kHostWaits = 8037, kTeamsNotEven = 8039;
// Goes in front of arrivals, departures and room tips; the other notices start without it.
constexpr const char* kNewsMark = "[:(104)]";

// A value that holds no string counts as empty text, so an unexpected argument leaves a gap in the
// notice.
std::string TextOf(const Value& value) { return value.Is<std::string>() ? value.To<std::string>() : ""; }

// The two colours are arguments 0 and 1, so the names in a form start at {2}. A form for one name
// simply has no {3}.
std::string FormatColored(std::string_view form, const std::string& first, const std::string& second = "") {
  return Format(form, ChatManager::NICKCOLOR, ChatManager::SYSCOLOR, first, second);
}

// The language text goes in as argument {3}, not as the form, so placeholders do not belong in it.
// For "Ann" the result is the mark, then "Ann" in the nick colour, then the text in the system
// colour.
std::string Passing(const Value& name, int how) {
  return kNewsMark + FormatColored("[{0}]{2}[-][{1}]{3}[-]", TextOf(name), Helper::GetLanguage(how));
}

// None if there is no current room or it holds no data for the player. Callers then drop the whole
// notice.
std::optional<std::string> NameInRoom(int usersn) {
  const auto player = Room::CurrentRoom() ? Room::CurrentRoom()->GetRoleData(usersn) : nullptr;
  return player ? std::optional(Room::ChatName(usersn, player->nick, false)) : std::nullopt;
}

// The host is looked up when the notice is made, so a change of host before that already counts.
// None without a room or its RoomInfo, too.
std::optional<std::string> NameOfMaster() {
  const auto& room = Room::CurrentRoom();
  return room && room->RoomInfo ? NameInRoom(room->RoomInfo->mastersn) : std::nullopt;
}

}  // namespace

// All handlers share one signature, so a new room event needs just a row here and a method that
// takes Args.
void ChatManager::ListenToRoom() {
  const std::pair<MsgAction, void (ChatManager::*)(Args)> handlers[] = {
      {MA_EnterRoom, &ChatManager::PlayerEnterRoom},
      {MA_LeaveRoom, &ChatManager::PlayerLeaveRoom},
      {MA_DeleteSong, &ChatManager::MasterDeleteSong},
      {MA_SkipSong, &ChatManager::PlayerSkipSong},
      {MA_KickOut, &ChatManager::MasterKickPlayer},
      {MA_ChangeMaster, &ChatManager::ChangeMaser},
      {MA_RoomTip, &ChatManager::RoomTip},
      {MA_WaitRoomMasterStart20s, &ChatManager::WaitRoomMasterStart20s},
      {MA_WaitRoomMasterStart10s, &ChatManager::WaitRoomMasterStart10s},
      {MA_WaitRoomMasterStart, &ChatManager::WaitRoomMasterStart},
      {MA_RoomMasterNotStart, &ChatManager::RoomMasterNotStart},
      {MA_TeamNotOk, &ChatManager::TeamNotOk}};
  for (auto [action, handler] : handlers) Listen(MH_Chat, action, {this, handler});
}

// The text is shown with its mark-up, so callers must clean whatever players wrote before they put
// it in.
void ChatManager::Notice(std::string content) {
  Announce(ChatMessage::CreateOtherMsg(std::move(content), ChatChannel::Room, 0, 0));
}

void ChatManager::PlayerEnterRoom(Args pars) {
  SCRIPTED(ChatManager, PlayerEnterRoom, pars);
  if (pars.size()) Notice(Passing(pars[0], kHasComeIn));
}

void ChatManager::PlayerLeaveRoom(Args pars) {
  SCRIPTED(ChatManager, PlayerLeaveRoom, pars);
  if (pars.size()) Notice(Passing(pars[0], kHasLeft));
}

// This event brings the owner's player number instead of a name. Both names come from the room,
// and if either is not found there is no notice.
void ChatManager::MasterDeleteSong(Args pars) {
  SCRIPTED(ChatManager, MasterDeleteSong, pars);
  if (!pars.size()) return;
  const auto master = NameOfMaster(), owner = NameInRoom(pars.Get<int>(0));
  if (master && owner) Notice(FormatColored(Helper::GetLanguage(kStruckSong), *master, *owner));
}

// The skip is told twice: as a coloured chat line and as a tip. The tip's form gets no colours, so
// its name is {0}, not {2}.
void ChatManager::PlayerSkipSong(Args pars) {
  SCRIPTED(ChatManager, PlayerSkipSong, pars);
  if (!pars.size()) return;
  Notice(FormatColored(Helper::GetLanguage(kSkippedSong), TextOf(pars[0])));
  TopUI::Instance().ShowTip(Format(Helper::GetLanguage(kSongIsSkipped), TextOf(pars[0])));
}

void ChatManager::MasterKickPlayer(Args pars) {
  SCRIPTED(ChatManager, MasterKickPlayer, pars);
  if (pars.size() < 2) return;
  // Two arguments, or a third that is 0, mean that no host is named. Then (false, "Bo", 7) names
  // player 7, (false, "Bo") the current host, and (true, "Bo") the system.
  const int host = pars.size() > 2 ? pars.Get<int>(2) : 0;
  const auto kicker = pars.Get<bool>(0) ? Helper::GetLanguage(Texts::kSystem)
                      : host            ? NameInRoom(host)
                                        : NameOfMaster();
  if (kicker)
    Notice(FormatColored(Helper::GetLanguage(kShownTheDoor), *kicker,
                         ChatText::Nick(TextOf(pars[1]))));  // pars[1] is a plain nick
}

// The number of names picks the text: one is the new host alone, two fill a text with both names,
// in the order of the arguments. Without arguments nothing is said.
void ChatManager::ChangeMaser(Args pars) {
  SCRIPTED(ChatManager, ChangeMaser, pars);
  if (pars.size() == 1) Notice(FormatColored(Helper::GetLanguage(kIsHostNow), TextOf(pars[0])));
  if (pars.size() > 1)
    Notice(FormatColored(Helper::GetLanguage(kMadeHost), TextOf(pars[0]), TextOf(pars[1])));
}

void ChatManager::RoomTip(Args pars) {
  SCRIPTED(ChatManager, RoomTip, pars);
  if (pars.size()) Notice(kNewsMark + TextOf(pars[0]));
}

// The number in the text comes from the event, not from this method's name, so the handler for 10
// seconds can share the text.
void ChatManager::WaitRoomMasterStart20s(Args pars) {
  SCRIPTED(ChatManager, WaitRoomMasterStart20s, pars);
  if (pars.size()) Notice(Format(Helper::GetLanguage(kHostIsAsked), pars.Get<int>(0)));
}

void ChatManager::WaitRoomMasterStart10s(Args pars) {
  SCRIPTED(ChatManager, WaitRoomMasterStart10s, pars);
  if (pars.size()) Notice(Format(Helper::GetLanguage(kHostIsAsked), pars.Get<int>(0)));
}

void ChatManager::WaitRoomMasterStart(Args pars) {
  SCRIPTED(ChatManager, WaitRoomMasterStart, pars);
  Notice(Helper::GetLanguage(kWaitingForHost));
}

void ChatManager::RoomMasterNotStart(Args pars) {
  SCRIPTED(ChatManager, RoomMasterNotStart, pars);
  Notice(Helper::GetLanguage(kHostWaits));
}

void ChatManager::TeamNotOk(Args pars) {
  SCRIPTED(ChatManager, TeamNotOk, pars);
  Notice(Helper::GetLanguage(kTeamsNotEven));
}
