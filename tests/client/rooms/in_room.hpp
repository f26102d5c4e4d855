/*
 * Puts Juno into a room on the test server and offers what room tests share. Create sends the
 * request and returns once the room's window is open and her avatar exists; the other helpers
 * build on that, since they use the current room unchecked. Guests enter through Join, and
 * ReceivePush feeds the client messages that no server has sent.
 */
#pragma once
#include <regex>

#include "client/model/chat/chat_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/rounds.hpp"
#include "tests/client/playing.hpp"

// Juno as the master of a room of her own. Inhabitants come in within seconds, unless it has a password.
//
//   TEST_F(InRoom, ...) { Create({.mode = 3}); WaitForCompany();
//   Tap("DanceWaitingWindow/Container/BottomRight/Begin"); }
struct InRoom : Playing {
  struct Settings {
    Qm::ROOMKIND kind = Qm::ROOMKIND::ROOMKIND_NORMAL;
    int mode = 3, teams = 0, song = 20021, diff = 1, stage = 1;
    std::string password = "";
  };

  void Create(const Settings& settings) {
    Client::Send<Qm::CS_PacketRoomCreateReq>([&](auto& request) {
      request.roomname = "Red against blue";
      request.roomkind = settings.kind;
      request.passwd = settings.password;
      // The team mode goes into the hundreds: mode 1 with teams 1 becomes 101.
      request.gamemode = static_cast<Qm::GAMEMODE>(settings.mode + 100 * settings.teams);
      request.teammode = settings.teams;
      request.musicid = settings.song;
      request.musicdiff = settings.diff;
      request.randmusic = false;
      request.stage = request.wutai = settings.stage;
    });
    WaitForRoom();
  }
  void WaitForRoom() {
    Until("the room", [this] {
      // The windows are checked first, as CurrentRoom is dereferenced without a test for null.
      return (Sees("DanceWaitingWindow") || Sees("SocialRoomWindow")) && Room::CurrentRoom()->GetMyRole();
    });
  }
  void WaitForCompany() {
    Until("three who are ready", [] { return room().AllPlayerExistAndReady(); });
  }
  void LeaveResultsAtOnce() {  // skips the windows that follow the results
    RoleManager::Instance().isLevelUp = false;
    Lua("Winnings.Take 'RoleLevelUpWindow'");
    Lua("Qm.UIManager.GetWindow('DanceResultWindow')._gifts = {}");
    Room::LeaveRoomReq();
  }
  // Lets a guest enter Juno's room.
  void Join(Guest& guest, const std::string& password = "") {
    const int number = room().RoomInfo->roomno;
    guest.Ask<Qm::CS_PacketRoomEnterRes, Qm::CS_PacketRoomEtnerReq>([&](auto& request) {
      request.roomno = number;
      request.passwd = password;
    });
    guest.Send<Qm::CS_PacketRoomSlotlistReq>();
    // Returns only when Juno's client has the guest's avatar, so callers may dereference GetRole
    // right away.
    Until("the guest", [&] { return room().GetRole(guest.usersn) != nullptr; });
  }
  // True if any line of the room's chat is `line`, apart from its tags.
  static bool ChatShows(const std::string& line) {
    return std::ranges::any_of(ChatManager::Instance().GetChatMessageList(ChatChannel::Room, 0, 0),
                               [&](auto& each) { return RemoveTags(each->content) == line; });
  }
  bool ShowsTip(const std::string& tip) {
    const std::string path = "/TopUI/Tips/Tip(Clone)";
    return Sees(path) && RemoveTags(Text(path)) == tip;
  }
  static std::string RemoveTags(const std::string& text) {
    // The shortest match is needed: "[FF6770FF]-20[-]" becomes "-20", whereas a greedy pattern
    // would remove it all. Other text in square brackets goes too.
    return std::regex_replace(text, std::regex(R"(\[.*?\])"), "");
  }
  // Simulates a server message.
  template <class Push>
  static void ReceivePush(std::function<void(Push&)> fill = nullptr) {
    // The message is encoded and dispatched as bytes, so it is decoded like a real one. Without
    // `fill`, it keeps its defaults.
    auto push = Message::New<Push>();
    if (fill) fill(*push);
    Client::Dispatcher().Dispatch(Push::kFamily, Push::kMessage, Bytes(push->Encode()));
  }

  static Room& room() { return *Room::CurrentRoom(); }
};
