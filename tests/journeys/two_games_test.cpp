// Tests two clients on one server: each sees the other player's actions.
#include "client/game/rhythm/dance_game.hpp"
#include "client/model/babies/baby_manager.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/house/couple_house.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/world/avatar/baby.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "server/couples/couples.hpp"
#include "tests/client/rooms/in_room.hpp"
#include "tools/journey/perfect_player.hpp"
#include "tools/live/second_game.hpp"
#include "tools/live/wedding_day.hpp"

namespace {

const std::string kButtons = "DanceWaitingWindow/Container/BottomRight/", kBoard = "SmallChatBoardRoom",
                  kLine = kBoard + "/small_chat_window/BottomLeft/Chat_Input/txt/";

// Juno's client runs in the test itself, so her objects are read directly. Remi's is a second
// game, whose state is asked for through Lua and comes back as text.
struct TwoClients : InRoom {
  SecondGame remi{*this, "Remi"};
};

TEST_F(TwoClients, ShowTheSameScoreAfterAReconnectInARound) {
  // Remi's avatar must have reached Juno's client before she can invite him.
  Until("Remi on the square", [&] { return RoleManager::Instance().GetRole(remi.usersn) != nullptr; });

  Create({.password = "sesame"});
  Client::Send<Qm::CS_PacketInviteReq>([&](auto& request) { request.targetsn = {remi.usersn}; });
  remi.Tap("RoomAcceptInviteWindow/Ensure");
  remi.Tap(kButtons + "Ready");
  remi.Type(kLine + "InputChat", "Your song, please");
  remi.Tap(kLine + "ButtonSend");
  Until("his line", [&] {
    return std::ranges::any_of(WaitFor(kBoard)->AllInChildren<Label>(), [](Label* label) {
      return label->Text().find("Your song, please") != std::string::npos;
    });
  });
  Until("that he is ready", [&] { return room().PlayerReady(remi.usersn); });

  PerfectPlayer hands;
  remi.SetDancing(true);
  Tap(kButtons + "Begin");
  // The line is cut in the middle of a round, when there is already a score to lose.
  Until("the music", [] { return room().Game && room().Game->m_MusicTime > 5; }, 60);
  const int score = room().Game->m_RoleScores[remi.usersn];
  server.Do([&] { server.FindPlayer(remi.usersn)->Close(); });  // Remi's client has to reconnect
  const std::string own = Format("return Room.CurrentRoom().Game.m_RoleScores[{0}]", remi.usersn);
  // The scores must agree at a value above the one from before the break. If it was 1200, then
  // 1200 on both sides proves nothing, but 1500 on both shows that new points arrive after the
  // reconnect.
  auto isTheSame = [&] {
    const int now = room().Game->m_RoleScores[remi.usersn];
    return now > score && remi.Lua(own) == std::to_string(now);
  };
  Until("his newest score", isTheSame, 60);
}

TEST_F(TwoClients, MarryInOneGarden) {
  WeddingDay::Engage(*this, remi.usersn);
  // Remi's client asks for his own data again, so that it learns of the engagement before the
  // garden opens.
  remi.Lua("GameNetHandler.Ins:GetSelfUserInfoReq()");
  remi.Until("the couple", "LoversTreeMgr.Ins:couplename() == 'Juno'");
  WeddingDay::OpenGarden(*this);
  remi.Tap("MessageBoxWindow/Mask/Background/OK");  // Remi joins the wedding
  remi.WaitFor("WeddingWaitingWindow");
  WeddingDay::Begin(*this);
  remi.WaitFor("WeddingMarchWindow");
}

TEST_F(TwoClients, ALoveLetterIsAnsweredOnTheOtherClient) {
  SocialSystemMgr::Ins().GoLookPlayer(remi.usersn);
  Tap("SocialSystemMenu/Actions/kissit");
  Tap("ConfessReCheckWindow/Mask/Background/OKOne");
  remi.WaitFor("RecvConfessionWindow");
  Seconds(1);  // Remi reads the love letter
  remi.Tap("RecvConfessionWindow/Mask/ButtonAgree");
  Until("Juno on his page", [&] { return Text("PersonalWindow/Mask/Page/Details/Partner/Value") == "Juno"; });
  // With Remi as her partner, Juno must no longer be offered the letter on his page.
  EXPECT_FALSE(Sees("SocialSystemMenu/Actions/kissit"));
  remi.Until("the couple", "LoversTreeMgr.Ins:couplename() == 'Juno'");
}

TEST_F(TwoClients, SeeARiderOnTheSameSideOfTheCarousel) {
  Seconds(15);
  // With the carousel long turning for Remi, a client that began it at its own start would show
  // him elsewhere.
  Restart();  // Juno enters much later than Remi
  remi.Lua("FindSeat(Qm.SOCIAL_ROOM_POS.POS_HORSE, 0).node:GetComponent('SceneSeat'):Use()");
  remi.Until("his ride", "RoleManager.Instance:Self().seat ~= nil");
  auto him = [&] { return RoleManager::Instance().GetRole(remi.usersn); };
  // An avatar on a ride hangs below the ride's node and not below RoleRoot, which tells that he
  // sits.
  Until("him on it", [&] { return him() && him()->node->Parent() != RoleManager::Instance().RoleRoot(); });
  auto there = [&](const std::string& axis) {
    return std::stof(remi.Lua("return RoleManager.Instance:Self():GetPosition()." + axis));
  };
  // The height is taken from Juno's own view, so the distance measures x and z alone.
  const Vector3 place(there("x"), him()->GetPosition().y, there("z"));
  EXPECT_LT(glm::distance(place, him()->GetPosition()), 1) << "their clocks tell whole seconds";
}

TEST_F(TwoClients, SeeTheRidesOfARoomMoveAlike) {
  Create({.kind = Qm::ROOMKIND::ROOMKIND_SNS, .password = "sesame"});
  // Remi's angle is read by the axis's name in Lua, Juno's through the member pointer, so both
  // arguments must mean the same axis.
  auto apart = [&](const std::string& ride, float Vector3::* axis, const char* name) {  // gap in degrees
    const float his = std::stof(
        remi.Lua(Format("return Room.CurrentRoom().Scene.node:Find '{0}':Angles().{1}", ride, name)));
    // The remainder folds a full turn away: 359 and 1 degrees differ by 358, which becomes -2, a
    // gap of 2.
    return std::abs(std::remainder(his - room().Scene->node->Need(ride)->Angles().*axis, 360.0f));
  };
  auto compare = [&](const char* when) {
    // Looks five times over 1.5 seconds, as rides of different speed may agree for a moment.
    for (int look = 0; look < 5; ++look) {
      EXPECT_LT(apart("muma1", &Vector3::y, "y"), 5) << when;
      EXPECT_LT(apart("swing_0", &Vector3::x, "x"), 10) << when;
      Seconds(0.3);
    }
  };
  Lua("FindSeat(Qm.SOCIAL_ROOM_POS.POS_HORSE, 3).node:GetComponent('SceneSeat'):Use()");
  Until("her ride", [] { return room().GetMyRole()->node->Parent() != RoleManager::Instance().RoleRoot(); });
  Room::SendRoomPushSwing(0);
  Seconds(7);  // until the swing has almost stopped
  for (int push = 0; push < 2; ++push) Room::SendRoomPushSwing(0);
  Seconds(2.2);  // until the swing is at its highest
  // Remi enters while the carousel turns and the swing is high, so his client has to catch up with
  // movements whose start it did not see.
  remi.Lua(Format("GameNetHandler.EnterRoomReq({0}, 'sesame')", room().RoomInfo->roomno));
  remi.WaitFor("SocialRoomWindow");
  Frames(1);
  compare("who comes later");
  Room::SendRoomPushSwing(0);
  Seconds(2.5);  // the push takes effect in the swing's next cycle
  compare("a push");
  Seconds(6);
  Lua("RoomSpots.Leave(Room.CurrentRoom())");
  Seconds(1);
  compare("as it slows down");
  Seconds(5);
  compare("at rest");
}

TEST_F(TwoClients, SeeTheBabyInTheSamePlace) {
  // Makes the couple directly in the server's records, already married, without a proposal or a
  // wedding. Both clients then have to ask for their own data to learn of it.
  server.Do([&] {
    const int couple = Server::Couples::Join(server, usersn, remi.usersn, "Next Dance");
    Server::Couples::Get(server, couple).status = Qm::COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
    Server::Couples::Grow(server, couple, 5000);
  });
  GameNetHandler::Instance().GetSelfUserInfoReq();
  remi.Lua("GameNetHandler.Ins:GetSelfUserInfoReq()");
  Until("the couple", [] { return LoversTreeMgr::Ins().coupleInfo != nullptr; });
  Client::Send<Qm::CS_PacketBabyAdoptReq>();
  Until("the baby", [] { return !BabyManager::Instance().MyBabyInfo().empty(); });
  Lua("CoupleHouse.SendEnterCoupleHouse(true)");
  WaitFor("CoupleHouseWindow");
  // Remi comes seven seconds later, when the baby in Juno's house may have moved on from where it
  // began.
  Seconds(7);
  remi.Lua("CoupleHouse.SendEnterCoupleHouse(true)");
  remi.Until("the baby", "CoupleHouse.CurrentHouse ~= nil and CoupleHouse.CurrentHouse:CurrentBaby() ~= nil");
  const std::string baby = "return CoupleHouse.CurrentHouse:CurrentBaby().node:Position().";
  // Ten looks, three seconds apart, follow the baby for half a minute. The height is Juno's in
  // both points, so only the place on the floor counts.
  for (int look = 0; look < 10; ++look) {
    Seconds(3);
    const Vector3 hers = CoupleHouse::CurrentHouse->CurrentBaby()->node->Position();
    const Vector3 his(std::stof(remi.Lua(baby + "x")), hers.y, std::stof(remi.Lua(baby + "z")));
    EXPECT_LT(glm::distance(hers, his), 0.3f) << "their clocks tell whole seconds";
  }
}

}  // namespace
