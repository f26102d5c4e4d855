/*
 * Tests how players in one room share a scooter. The fixture seats Ada, Ben and Cleo together and
 * equips Ada's ride; the tests then send requests as one guest and check the result code or what
 * the others have heard. A ride starts either from the passenger's side with AskToRide or as an
 * answer to an invitation with Accept, and both name Ada as the driver.
 */
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "tests/server/rooms/hall.hpp"

using namespace Qm;
using enum ret_error_code;

namespace {

// Ada has a scooter with one seat to spare.
struct Rides : Hall {
  Rides() {
    Create(ada);
    Enter(ben);
    Enter(cleo);
    // The item goes into Ada's bag on the server first, so that her request to equip it finds it
    // there.
    server.Do([&] { Server::Bag::Give(server, ada.usersn, 23001, 1); });
    SendRequest<CS_PacketItemEquipReq>(ada,
                                       [](auto& request) { request.itemcode = 23001, request.inuse = true; });
  }
  ret_error_code AskToRide(Guest& guest) {
    return guest
        .Ask<CS_PacketHideAppRes, CS_PacketHideAppReq>([&](auto& request) { request.driversn = ada.usersn; })
        ->res;
  }
  ret_error_code Accept(Guest& guest) {
    auto fill = [&](auto& request) { request.driversn = ada.usersn, request.agree = true; };
    return guest.Ask<CS_PacketInviteHideResponsRes, CS_PacketInviteHideResponsReq>(fill)->res;
  }
};

}  // namespace

TEST_F(Rides, HaveLimitedSeatsAndEndWhenOneLeaves) {
  EXPECT_EQ(AskToRide(ben), ERROR_NONE);
  EXPECT_EQ(AskToRide(cleo), ERROR_HIDE_APP_FULL);
  // Ben frees the seat by moving to the audience, so the same request from Cleo now succeeds.
  SendRequest<CS_PacketEnterAudienceSlotReq>(ben);
  EXPECT_EQ(AskToRide(cleo), ERROR_NONE);
  Leave(ada);
  for (auto& slot : Slots(cleo)) EXPECT_EQ(slot->driversn, 0);
}

TEST_F(Rides, ADriverCanRestrictRidesToInvitedPlayers) {
  SendRequest<CS_PacketHideInviteSettingReq>(ada, [](auto& request) { request.need_invite_tohide = true; });
  EXPECT_EQ(AskToRide(ben), ERROR_HIDE_APP_REJECT);
  // Ada is online, yet accepting without an invitation from her gives the offline code.
  EXPECT_EQ(Accept(ben), ERROR_INVITE_HIDE_RES_OFFLINE);
  SendRequest<CS_PacketInviteHidemeReq>(ada, [&](auto& request) { request.walkersn = ben.usersn; });
  EXPECT_EQ(Accept(ben), ERROR_NONE);
  // The passenger is listed in the driver's slot, and Ada, who created the room, sits in slot 0.
  EXPECT_EQ(Slots(ben)[0]->passengersn, std::vector{ben.usersn});
}

TEST_F(Rides, AnInvitedPassengerMayAlsoAskToRide) {
  SendRequest<CS_PacketHideInviteSettingReq>(ada, [](auto& request) { request.need_invite_tohide = true; });
  SendRequest<CS_PacketInviteHidemeReq>(ada, [&](auto& request) { request.walkersn = ben.usersn; });
  EXPECT_EQ(AskToRide(cleo), ERROR_HIDE_APP_REJECT);
  EXPECT_EQ(AskToRide(ben), ERROR_NONE);
  EXPECT_TRUE(ada.Heard<CS_PacketInviteHideResponsRes>().empty()) << "he has not said no";
}

TEST_F(Rides, AcceptingOneDriverDeclinesTheOthersInvitation) {
  server.Do([&] { Server::Bag::Give(server, cleo.usersn, 23001, 1); });
  SendRequest<CS_PacketItemEquipReq>(cleo,
                                     [](auto& request) { request.itemcode = 23001, request.inuse = true; });
  for (Guest* driver : {&cleo, &ada})
    SendRequest<CS_PacketInviteHidemeReq>(*driver, [&](auto& request) { request.walkersn = ben.usersn; });
  // Heard hands out each message once, so this call clears Cleo's earlier answers and the count
  // below covers only what Ben's acceptance causes.
  cleo.Heard<CS_PacketInviteHideResponsRes>();
  EXPECT_EQ(Accept(ben), ERROR_NONE);
  const auto answers = cleo.Heard<CS_PacketInviteHideResponsRes>();
  ASSERT_EQ(answers.size(), 1);
  EXPECT_FALSE(answers[0]->agree);
  EXPECT_EQ(answers[0]->walkersn, ben.usersn);
}

TEST_F(Rides, ADisconnectedDriverTakesNoPassengers) {
  Disconnect(ada);
  EXPECT_EQ(AskToRide(ben), ERROR_HIDE_APP_OFFLINE);
}

TEST_F(Rides, RideSettingsAreRememberedAndHugsBlockBoarding) {
  SendRequest<CS_PacketHideInviteSettingReq>(cleo, [](auto& request) { request.accept_invite_hide = false; });
  cleo.Send<CS_PacketLeaveWordReq>();  // clients send this request after reconnecting
  auto told = cleo.Heard<CS_PacketHideInviteSettingRes>();
  // One answer comes from changing the setting, the second from the request after it, which
  // repeats the stored value.
  ASSERT_EQ(told.size(), 2u);
  EXPECT_FALSE(told.back()->accept_invite_hide);

  SendRequest<CS_PacketRoomActionReq>(
      ben, [&](auto& request) { request.itemcode = 23501, request.targetsn = cleo.usersn; });
  // The action with Cleo is still running here; ten seconds later it no longer keeps Ben from
  // boarding.
  EXPECT_EQ(AskToRide(ben), ERROR_HIDE_APP_NOT_AVAIL);
  Seconds(10);
  EXPECT_EQ(AskToRide(ben), ERROR_NONE);
}

TEST_F(Rides, FrequentStepsAreThinnedOutAndInvalidOnesDropped) {
  Slots(ben);  // requesting the slots completes Ben's entry
  for (float x : {1.0f, 2.0f, 3.0f, 4.0f, NAN, 1e9f})
    SendRequest<CS_PacketRoomWalkReq>(ben, [&](auto& request) { request.posx = x; });
  Seconds(1);
  auto steps = cleo.Heard<CS_PacketRoomWalkRes>();
  // Of six steps sent in a row Cleo hears two. The last is 4, the newest valid position, so the
  // NAN and 1e9 sent after it neither reach her nor replace it.
  ASSERT_EQ(steps.size(), 2u);
  EXPECT_EQ(steps.back()->posx, 4);
}
