/*
 * Plays wedding ceremonies in the client against a test server and checks what a player would
 * notice: how long they last, which windows are open, whether the avatars are hidden, and whether
 * camera and music come back. The first two tests open the windows directly in a garden scene with
 * a made-up partner. The others go through a real garden room, where guests without a client of
 * their own send the other players' requests. Each test reads the open march window as the sign
 * that a ceremony is running, and its disappearance as the end.
 */
#include "client/chat/boards/waiting_room_chat_bubble.hpp"
#include "client/couples/wedding/wedding_march_window.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "server/couples/couples.hpp"
#include "tests/client/playing.hpp"
#include "tools/live/wedding_day.hpp"

namespace {

using namespace Qm;

// Tests of the ceremony. EnterGarden needs no room, and simulates the partner.
struct Ceremony : Playing {
  void EnterGarden(const std::string& scene) {
    UIManager::OpenWindow("EmptyWindow");
    SceneManager::Instance().ChangeScene(scene);
    Until("the garden", [&] {
      return SceneManager::Instance().Current() == scene && !SceneManager::Instance().startLoad &&
             SceneManager::Instance().CurrentController();
    });
    Frames(3);
    // Slot 0 takes the player's own veil and slot 1 the partner's. The partner's name contains
    // {1}, which would be taken for a placeholder if the name ever served as a format string.
    Lua(R"(
      local manager = LoversTreeMgr.Instance
      local other = RoleData.CreateFormGender(Gender.Girl, RoleManager.Instance:GetDefaultItems(Gender.Girl))
      other.ID, other.Name = 77, 'Mika {1}'
      manager:CacheWeddingVeil(0, manager:GetWeddingVeil(RoleManager.Instance:SelfData()))
      manager:CacheWeddingVeil(1, manager:GetWeddingVeil(other)))");
    // The pose is stored only after the scene has loaded and a few frames have passed, so it is
    // the garden's own and not that of the previous scene.
    auto& couple = LoversTreeMgr::Ins();
    couple.campos = camera().node->Position();
    couple.camrotation = camera().node->Rotation();
  }
  static CameraControl& camera() { return *CameraControl::Instance; }
  static AudioSource& song() { return *SoundController::Instance->MusicAudioAccompany(); }
  static WeddingMarchWindow* MarchWindow() { return UIManager::GetWindow<WeddingMarchWindow>(); }
};

// Set PICTURES=folder to save a picture of each moment.
TEST_F(Ceremony, PlaysFromTheCountdownToTheFireworks) {
  for (const char* scene : {"wutai_010", "wutai_011"}) {
    EnterGarden(scene);
    UIManager::OpenWindow("WeddingBeginAnim");
    Seconds(1.5);
    EXPECT_EQ(Text("WeddingBeginAnim/Container/LabelTip"), "The wedding begins in 4");
    Until("the ceremony", [] { return MarchWindow() != nullptr; });
    // The line being shown is no longer in the queue, hence the + 1. With 10 lines queued, rows is
    // 11 and the first picture gets number 11 - 11 + 1 = 1; once 9 are queued, left is 10 and the
    // next is number 2.
    const std::size_t rows = MarchWindow()->_npctalk.size() + 1;
    const double begin = Time::Real();
    EXPECT_TRUE(song().IsPlaying());
    for (std::size_t left = rows; MarchWindow();
         left = MarchWindow() ? MarchWindow()->_npctalk.size() + 1 : 0) {
      Seconds(2.5);
      Shot(Format("{0}_{1}", scene, rows - left + 1));
      // The last line has no successor, so the closing of the window must end the wait too. It is
      // tested first because the queue can't be read without a window.
      Until("the next moment", [&] { return !MarchWindow() || MarchWindow()->_npctalk.size() + 1 < left; });
    }
    EXPECT_NEAR(Time::Real() - begin, 72, 2);
    EXPECT_FALSE(song().IsPlaying());
  }
}

TEST_F(Ceremony, RestoresCameraAndMusicWhenClosedAtAnyTime) {
  EnterGarden("wutai_010");
  const auto place = camera().node->Position();
  const float view = camera().MainCamera()->fieldOfView;
  // All three times are shorter than the ceremony's 72 seconds, so it is always the other window
  // that ends it. Place and view are read once, before the loop, so a small drift in one round
  // would also show in the next.
  for (double seconds : {0.0, 9.0, 60.0}) {
    UIManager::OpenWindow("WeddingMarchWindow");
    // This reference must turn false once the window is gone, which shows that the role was
    // destroyed with it.
    const Ref<Role> groom = MarchWindow()->_male;
    Seconds(seconds);
    UIManager::OpenWindow("EmptyWindow");
    Frames(2);
    EXPECT_FALSE(MarchWindow());
    EXPECT_FALSE(groom);
    EXPECT_EQ(camera().node->Position(), place);
    EXPECT_EQ(camera().MainCamera()->fieldOfView, view);
    EXPECT_FALSE(song().IsPlaying() || song().loop);
    Until("music", [] { return SoundController::Instance->BgAudio()->IsPlaying(); });
  }
}

// Juno marries Ada, who has no client.
TEST_F(Ceremony, ContinuesWhenThePartnerLeavesOrTheClientReconnects) {
  Guest ada(server, "Ada");
  auto enter = [&] {
    ada.Send<CS_PacketRoomEtnerReq>(
        [](auto& request) { request.roomno = Room::CurrentRoom()->RoomInfo->roomno; });
  };
  // Looks the role up anew on each call, and gives null while that player is out of the room.
  auto avatar = [](int id) { return Room::CurrentRoom()->GetRole(id); };
  WeddingDay::Engage(*this, ada.usersn);
  WeddingDay::OpenGarden(*this);
  enter();
  WeddingDay::Begin(*this);
  EXPECT_FALSE(avatar(usersn)->node->Active() || avatar(ada.usersn)->node->Active());

  // Goes through the dispatcher as encoded bytes, like a message from the network. Its message box
  // must stay away during the ceremony and appear only after the reward window has been confirmed.
  auto invitation = Message::New<CS_PacketGuildInviteRes>();
  invitation->res = ret_error_code::ERROR_GUILD_INVITE_NOTICE;
  invitation->sourcenick = "Ben";
  Client::Dispatcher().Dispatch(invitation->kFamily, invitation->kMessage, Bytes(invitation->Encode()));
  ada.Send<CS_PacketRoomLeaveReq>();
  Until("one who has left", [&] { return !avatar(ada.usersn); });
  enter();
  Until("her return", [&] { return avatar(ada.usersn) != nullptr; });
  EXPECT_FALSE(avatar(ada.usersn)->node->Active());
  // Counted before the lines are cut, so that only an entry made afterwards ends the wait.
  const std::size_t entered = server.Received<CS_PacketRoomEtnerReq>().size();
  server.CutLines();
  Until("the way back", [&] { return server.Received<CS_PacketRoomEtnerReq>().size() > entered; });
  Seconds(2);
  EXPECT_TRUE(MarchWindow());
  EXPECT_FALSE(Sees("MessageBoxWindow"));
  EXPECT_FALSE(avatar(usersn)->node->Active() || avatar(ada.usersn)->node->Active());

  Until("the end", [this] { return Sees("WeddingWaitingWindow"); }, 90);
  EXPECT_TRUE(avatar(usersn)->node->IsActive() && avatar(ada.usersn)->node->IsActive());
  Tap("CommonRewardWindow/Board/Ok");
  WaitFor("MessageBoxWindow");
  // Exactly one request, even though the client reconnected in the middle of the ceremony.
  EXPECT_EQ(server.Received<CS_PacketRoomWeddingStaffRewardReq>().size(), 1u);
  ada.Send<CS_PacketChatRoomReq>([](auto& line) { line.content = "To us!"; });
  Until("her words over her head", [&] {
    const auto window = UIManager::GetWindow<WaitingRoomChatBubble>();
    return window && window->_ChatBubbleList.contains(ada.usersn) &&
           window->_ChatBubbleList[ada.usersn]->_isShow;
  });
  Shot("a_toast");
}

// A wedding of other players: Ada marries Ben.
struct OtherCeremony : Ceremony {
  // The guests are declared below but are already constructed when this body runs. Couple, money
  // and channel must be set before Ada asks for the garden.
  OtherCeremony() {
    server.Do([&] {
      const int couple = Server::Couples::Join(server, ada.usersn, ben.usersn, "Ours");
      Server::Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
      Server::Wallet::Give(server, ada.usersn, MONEYTYPE::GCASH, 5000);
      for (Guest* each : {&ada, &ben}) {
        auto &guest = *server.FindPlayer(each->usersn), &juno = *server.FindPlayer(usersn);
        guest.gameServer = juno.gameServer;
        guest.channel = juno.channel;
      }
    });
    auto garden = ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>(
        [](auto& request) { request.roomkind = ROOMKIND::ROOMKIND_WEDDING; });
    // Keeps a copy of the room number, so each test can use it to send the player in after the
    // reply is gone.
    enter = [number = garden->roominfo->roomno](auto& request) { request.roomno = number; };
    ben.Send<CS_PacketRoomEtnerReq>(enter);
  }
  Guest ada{server, "Ada"}, ben{server, "Ben"};
  std::function<void(CS_PacketRoomEtnerReq&)> enter;
};

TEST_F(OtherCeremony, ShowsTheHelpersNameAsSpeaker) {
  Client::Send<CS_PacketRoomEtnerReq>(enter);
  WaitFor("WeddingWaitingWindow");
  Client::Send<CS_PacketRoomWeddingStaffReq>([&](auto& request) {
    request.usersn = usersn;
    request.staff = WEDDING_STAFF::STAFF_MC;
  });
  // The player and Ada use separate connections, so nothing orders their requests; the pause lets
  // the helper's post be settled before the start.
  Seconds(2);
  ada.Send<CS_PacketCoupleStartWeddingReq>();
  WaitFor("WeddingMarchWindow/Mask/Bottom/NPC");
  EXPECT_EQ(Text("WeddingMarchWindow/Mask/Bottom/NPC/Labeltitle"), "Juno");
  EXPECT_FALSE(Room::CurrentRoom()->GetMyRole()->node->Active());
  Until("the end", [this] { return Sees("WeddingWaitingWindow"); }, 90);
  EXPECT_TRUE(Room::CurrentRoom()->GetMyRole()->node->IsActive());
  EXPECT_TRUE(server.Received<CS_PacketRoomWeddingStaffRewardReq>().empty());
}

TEST_F(OtherCeremony, CanBeJoinedLateAndEndsOnTime) {
  const double begin = Time::Real();
  ada.Send<CS_PacketCoupleStartWeddingReq>();
  Seconds(30);
  Client::Send<CS_PacketRoomEtnerReq>(enter);
  Until("the ceremony", [] { return MarchWindow() != nullptr; });
  Seconds(2);
  Shot("late");
  EXPECT_FALSE(Sees("WeddingWaitingWindow"));
  Until("the end", [this] { return Sees("WeddingWaitingWindow"); }, 90);
  // Measured from Ada's request, so it includes the lead-in before the march window. A ceremony
  // begun afresh for the latecomer at 30 seconds would last beyond 100 and miss the range of 74 to
  // 80.
  EXPECT_NEAR(Time::Real() - begin, 77, 3);
  Seconds(3);
  EXPECT_TRUE(Sees("WeddingWaitingWindow")) << "once is enough";
}

TEST_F(Ceremony, CanBeRehearsedAlone) {
  Guest ada(server, "Ada");
  WeddingDay::Engage(*this, ada.usersn);
  WeddingDay::OpenGarden(*this);
  const auto view = camera().node->Position();
  Tap("WeddingWaitingWindow/Container/BottomRight/Grid/Rehearse");
  Tap("WeddingWindow/Panel/Waiting/TopLeft/Information/Button");
  Shot("rehearsal");
  Tap("WeddingWindow/Panel/Waiting/TopLeft/Information/Button");
  Tap("WeddingWindow/Panel/Waiting/BottonRight/Background/Buttons/Begin");
  // The panel is hidden while the rehearsal plays, and its return ends the loop. It must already
  // be out of sight after the tap on Begin, or no picture would be taken.
  for (int moment = 1; !Sees("WeddingWindow/Panel/Waiting"); ++moment) {
    Seconds(3);
    Shot(Format("rehearsal_{0}", moment));
    EXPECT_LT(moment, 30);
  }
  Tap("WeddingWindow/Panel/Waiting/TopLeft/Return");
  Tap("MessageBoxWindow/Mask/Background/OK");
  WaitFor("WeddingWaitingWindow/Container/BottomRight/Begin");
  Seconds(1);
  Shot("after_the_rehearsal");
  EXPECT_LT(glm::distance(camera().node->Position(), view), 0.01f);
  EXPECT_FALSE(song().IsPlaying());
}

}  // namespace
