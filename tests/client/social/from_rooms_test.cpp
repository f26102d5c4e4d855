// Tests that pages and rooms lead to each other, and back.
#include "client/model/friends/social_system_mgr.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/camera_control.hpp"
#include "server/rooms/rooms.hpp"
#include "tests/client/held_server_messages.hpp"
#include "tests/client/rooms/in_room.hpp"

namespace {
const std::string kActions = "SocialSystemMenu/Actions/", kBack = "PersonalWindow/Mask/TopLeft/Return";

struct PageAndRoom : InRoom {
  Guest ada{server, "Ada"};

  void OpenAdasRoom() {
    // Sets no password, unlike the rooms that Create makes in the tests below.
    ada.Ask<Qm::CS_PacketRoomCreateRes, Qm::CS_PacketRoomCreateReq>([](auto& request) {
      request.roomname = "Ada's";
      request.roomkind = Qm::ROOMKIND::ROOMKIND_NORMAL;
      request.gamemode = static_cast<Qm::GAMEMODE>(3);
      request.musicid = 20021;
      request.musicdiff = request.stage = request.wutai = 1;
    });
  }
};
}  // namespace

TEST_F(PageAndRoom, AStartingRoundClosesAnOpenProfile) {
  Create({.password = "1234"});
  Join(ada, "1234");
  Seconds(2);
  // Aims 0.8 above the role's origin, so that the tap lands on the body and not at the feet. The
  // point is then projected through the main camera to a place on the screen.
  const Vector3 chest = room().GetRole(ada.usersn)->node->Position() + Vector3(0, 0.8f, 0);
  Tap(Vector2(CameraControl::Instance->MainCamera()->WorldToScreen(chest)));
  Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_00");
  Seconds(1);
  Shot("page_in_room");
  Tap(kBack);
  WaitForRoom();
  Seconds(1);
  Shot("room_again");

  // Opens the profile again and taps one of its actions, so that the round starts with these
  // windows still up.
  SocialSystemMgr::Ins().GoLookPlayer(ada.usersn);
  Tap(kActions + "blackit");
  // Ada has to be ready before the start request goes out.
  ada.Send<Qm::CS_PacketRoomReadyReq>([](auto& request) { request.ready = true; });
  Client::Send<Qm::CS_PacketGameStartReq>();
  WaitFor("TaiguDanceWindow");
  Seconds(2);
  Shot("round");
  for (auto* window : {"PersonalWindow", "SocialSystemMenu", "RoleBoardWindow", "MessageBoxWindow"})
    EXPECT_FALSE(Sees(window)) << window;
  // Closing the windows is not enough: the main camera must also be on again for the round.
  EXPECT_TRUE(CameraControl::Instance->MainCamera()->IsActive());
}

TEST_F(PageAndRoom, AWhisperWindowDoesNotOpenDuringARound) {
  Create({.password = "1234"});
  Join(ada, "1234");
  ada.Send<Qm::CS_PacketRoomReadyReq>([](auto& request) { request.ready = true; });
  // Waits until the client itself shows Ada as ready, so the start request does not run ahead of
  // her sign.
  Until("her sign", [&] { return room().PlayerReady(ada.usersn); });
  {
    // late lives only for this block. The start request and the whisper both happen during its
    // life, and the wait for the round comes after it has ended.
    HeldServerMessages late(*this);
    Client::Send<Qm::CS_PacketGameStartReq>();
    SocialSystemMgr::Ins().PrivateChatPlayer(ada.usersn);
  }
  WaitFor("TaiguDanceWindow");
  Seconds(1);
  EXPECT_FALSE(Sees("ChatWindow"));
}

TEST_F(PageAndRoom, ATapFollowsNoPlayerWhoseProfileJustAppeared) {
  Guest ben(server, "Ben");
  SocialSystemMgr::Ins().GoLookPlayer(ada.usersn);
  // Keeps the button's place on the screen, because the finger will go down on Ada's page and come
  // up at the same point on Ben's.
  const Vector2 place = PointOf(WaitFor(kActions + "addfriend"));
  Seconds(1);
  Touch(TouchPhase::Began, place);
  SocialSystemMgr::Ins().GoLookPlayer(ben.usersn);
  // The finger may lift only once Ben's name is showing. Otherwise the tap would end on Ada's page
  // and prove nothing about his.
  Until("his page", [&] { return Text("SocialSystemMenu/Card/Plate/Line/Name") == "Ben"; });
  Touch(TouchPhase::Ended, place);
  Seconds(0.5);
  EXPECT_FALSE(SocialSystemMgr::Ins().IsFriend(ben.usersn));
}

TEST_F(PageAndRoom, AProfileLeadsToAWhisperAndIntoThePlayersRoom) {
  OpenAdasRoom();
  SocialSystemMgr::Ins().GoLookPlayer(ada.usersn);
  Tap(kActions + "addfriend");
  // This button stands for an existing friendship, so tapping it relies on the request before it
  // having worked. The return of addfriend below shows that the removal worked too.
  Tap(kActions + "delfriend");
  Tap("MessageBoxWindow/Mask/Background/OK");
  WaitFor(kActions + "addfriend");
  Tap(kActions + "privatechat");
  WaitFor("ChatWindow");
  Seconds(1);
  Shot("whisper");
  // Closes the chat before going back to the profile's actions.
  Qm::UIManager::CloseWindow("ChatWindow");
  Tap(kActions + "followit");
  WaitForRoom();
  Seconds(1);
  Shot("joined");
  EXPECT_FALSE(Sees("SocialSystemMenu"));
  EXPECT_TRUE(CameraControl::Instance->MainCamera()->IsActive());
}

// Juno first arrives on the new channel's square. Her position there must not apply in the room.
TEST_F(PageAndRoom, FollowingAPlayerToAnotherChannelResetsThePosition) {
  // Moves Ada one channel up on Juno's own game server, for example to 3 if Juno is on 2. This
  // comes before Ada opens her room and Juno follows.
  server.Do([&] {
    auto &guest = *server.FindPlayer(ada.usersn), &juno = *server.FindPlayer(usersn);
    guest.gameServer = juno.gameServer;
    guest.channel = juno.channel + 1;
  });
  OpenAdasRoom();
  SocialSystemMgr::Ins().GoLookPlayer(ada.usersn);
  Tap(kActions + "followit");
  WaitForRoom();
  Seconds(2);
  Shot("beside_her");
  server.Do([&] {
    auto& room = *Server::Rooms::FindByPlayer(server, usersn);
    const auto& slot = *room.slots[room.SlotOf(usersn)];
    // Reads the position the server keeps for Juno's slot. Coordinates carried over from the
    // square would differ from the default.
    EXPECT_EQ(Vector2(slot.posx, slot.posz), Vector2());
  });
}
