/*
 * Checks how the client handles answers from the lobby, without any server. Each simulated message
 * is encoded and passed through the client's dispatcher, so it takes the route of a received one,
 * and the tests then read the state of the managers. Windows are noted by name in a script
 * variable that keeps growing during a test. SetUp creates GameNetHandler before the first message
 * is dispatched, and TearDown clears the singletons so that no state reaches the next test.
 */
#include <gtest/gtest.h>

#include "client/core/client_msg_dispatcher.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "tests/client/game_scripts.hpp"

namespace {

using namespace Qm;

// Simulates server messages; windows are only recorded, not opened.
class GameNetLobby : public testing::Test {
 protected:
  void SetUp() override {
    Script::Run(
        "windows = '' function Qm.UIManager.OpenWindow(name) windows = windows .. name .. ' ' return true "
        "end",
        "test");
    GameNetHandler::Instance();
  }
  void TearDown() override { Singletons::Clear(); }

  // Builds a message of type T, lets the caller fill it and dispatches its bytes under the type's
  // own family and message number. The handler has to decode it, so fields lost in encoding would
  // show up too.
  template <class T>
  static void ReceiveMessage(std::function<void(T&)> fill) {
    auto message = Message::New<T>();
    fill(*message);
    Client::Dispatcher().Dispatch(T::kFamily, T::kMessage, Bytes(message->Encode()));
  }
  static std::string OpenedWindows() { return Script::Global("windows").To<std::string>(); }

  GameScripts scripts;
};

// A channel's name is its planet's name and its place there: channel 5 on planet B, which starts
// at 4, is 5 - 4 + 1 = 2, so "B2". Channel 1 lies before the first planet and gets no name.
TEST_F(GameNetLobby, NamesChannelsByTheirPlanets) {
  auto list = [](int last, bool planets) {
    ReceiveMessage<CS_PacketChannellistRes>([&](auto& answer) {
      for (int number = 1; number <= last; ++number) {
        auto channel = std::make_shared<PacketChannelInfo>();
        channel->channelno = number;
        channel->curuser = 10;
        answer.channelinfo.push_back(channel);
      }
      for (auto [name, first, end] : {std::tuple("A", 2, 3), std::tuple("B", 4, 6)}) {
        if (!planets) break;
        auto planet = std::make_shared<PacketPlanetInfo>();
        planet->name = name;
        planet->startchannelno = first;
        planet->endchannelno = end;
        answer.planet.push_back(planet);
      }
      answer.newerchannelcnt = 2;
      answer.newerlevel = 5;
    });
  };
  auto& roles = RoleManager::Instance();
  list(8, true);
  EXPECT_EQ(roles.channelNames,
            (std::map<int, std::string>{{2, "A1"}, {3, "A2"}, {4, "B1"}, {5, "B2"}, {6, "B3"}}));
  EXPECT_EQ(roles.newerChannels, (std::vector{1, 2}));
  // Eight channels hold 10 users each, but the last planet ends at channel 6, so 6 * 10 = 60.
  EXPECT_EQ(GameNetHandler::Instance().totalchanneluser, 60)
      << "what lies behind the last planet does not count";
  // Without planets the old names must go, and all three channels count: 3 * 10 = 30.
  list(3, false);
  EXPECT_TRUE(roles.channelNames.empty());
  EXPECT_EQ(GameNetHandler::Instance().totalchanneluser, 30);
}

// The same update arrives twice. The first raises the level from 3 to 4 but leaves the gold at
// 500, which uses up the flag; the second finds the level unchanged and takes over the 900 gold.
// Both report new information, only the first a new level.
TEST_F(GameNetLobby, ReportsALevelUpOnceAndCanIgnoreOneGoldChange) {
  std::string events;
  ClientMsgDispatcher::Instance().Register(
      MH_RoleInfo, MA_RoleLevelUp, [&](Args pars) { events += Format("level {0} ", pars.Get<int>(0)); });
  ClientMsgDispatcher::Instance().Register(MH_RoleInfo, MA_GetInfo, [&](Args) { events += "info "; });
  auto self = std::make_shared<RoleData>();
  self->Level = 3;
  self->Gold = 500;
  RoleManager::Instance().SetSelfData(self);
  auto update = [](int level, int gold) {
    ReceiveMessage<CS_PacketUpdateInfoRes>([&](auto& push) {
      push.updateinfo = std::make_shared<PacketUpdateInfo>();
      push.updateinfo->level = level;
      push.updateinfo->gcash = gold;
    });
  };
  GameNetHandler::Instance().ignoreGoldChange = true;
  update(4, 900);
  EXPECT_EQ(self->Gold, 500);
  update(4, 900);
  EXPECT_EQ(self->Gold, 900);
  EXPECT_EQ(events, "level 4 info info ");
}

// The recorded names add up, so each further question appends one more "PasswordWindow ". An empty
// password asks before anything is sent, while the other two calls ask only after the server's
// refusal.
TEST_F(GameNetLobby, AsksForTheRoomsPassword) {
  const std::string asked = "PasswordWindow ";
  auto isRefused = [] {
    ReceiveMessage<CS_PacketRoomEnterRes>(
        [](auto& answer) { answer.res = ret_error_code::ERROR_ROOMENTER_PASSWORD_ERROR; });
  };
  GameNetHandler::EnterRoomReq(7, "", false, 0, 1);
  EXPECT_EQ(OpenedWindows(), asked);
  GameNetHandler::EnterRoomReq(7, "*", true, 0, 1);
  EXPECT_EQ(OpenedWindows(), asked) << "the room may expect him";
  isRefused();
  EXPECT_EQ(OpenedWindows(), asked + asked);
  // This call with four arguments does not say that the room is locked, so no question is due
  // until the server refuses.
  GameNetHandler::EnterRoomReq(7, "", 0, 1);
  isRefused();
  EXPECT_EQ(OpenedWindows(), asked + asked + asked) << "it has been locked meanwhile";
}

}  // namespace
