/*
 * Registers six waits for player details and hands the dispatcher encoded answers directly, with
 * no server. The clock stands at zero until the test turns it, so expiry needs no real waiting.
 * One string gathers every callback in order, which lets a single comparison show both who was
 * told and when.
 */
#include "client/net/add_temp_msg_handle.hpp"

#include <gtest/gtest.h>

#include "client/core/timer_manager.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/account.hpp"

using namespace Qm;

TEST(AddTempMsgHandle, GivesEachRequestItsAnswerOrNoneAfterTenSeconds) {
  static constexpr int kNobody = 0;  // player number in the answer for an unknown player
  Time::Turn(0);
  Client::Instance();
  std::string told;
  auto tell = [&](const char* who) {
    return [&told, who](Value answer) {
      if (answer.IsNone()) {
        told += std::string(who) + ":none ";
        return;
      }
      auto player = Message::Read<CS_PacketUserinfoDetailRes>(answer.To<Bytes>())->baseinfo;
      told += Format("{0}:{1} ", who, player ? player->usersn : kNobody);
    };
  };
  auto arrives = [](int usersn) {
    auto answer = Message::New<CS_PacketUserinfoDetailRes>();
    if (usersn != kNobody) {
      answer->baseinfo = std::make_shared<PacketBaseInfo>();
      answer->baseinfo->usersn = usersn;
    }
    Client::Dispatcher().Dispatch(answer->id1, answer->id2, Bytes(answer->Encode()));
  };
  AddTempMsgHandle::AddUserInfoMsg(1, tell("a"));
  AddTempMsgHandle::AddUserInfoMsg(2, tell("b"));
  AddTempMsgHandle::AddUserInfoMsg(3, tell("c"));
  AddTempMsgHandle::AddUserInfoMsg(4, tell("d"))->Recover();
  AddTempMsgHandle::AddUserInfoMsg(5, tell("e"));
  AddTempMsgHandle::AddUserInfoMsg(6, tell("f"));
  // Recover withdrew the wait for 4, and the second 1 finds nobody waiting. The two answers
  // without baseinfo go to the oldest waits left, 3 and then 5, so c and e get 0 and f keeps
  // waiting.
  for (int usersn : {2, 4, 1, 1, kNobody, kNobody}) arrives(usersn);
  EXPECT_EQ(told, "b:2 a:1 c:0 e:0 ");
  Time::Turn(AddTempMsgHandle::kSeconds + 0.1);
  TimerManager::Instance().Update();
  arrives(6);
  EXPECT_EQ(told, "b:2 a:1 c:0 e:0 f:none ");
  Singletons::Clear();
  Time::UseSystemClock();
}
