#include "client/protocol/messages/voice.hpp"
#include "engine/objects/world.hpp"
#include "tests/client/rooms/in_room.hpp"

TEST_F(InRoom, TheRoomHearsThatTheGameIsPutAwayAndBack) {
  Create({.password = "1234"});
  for (bool away : {true, false}) {
    World::Pause(away);
    Until("the word", [&] {
      auto told = server.Received<Qm::CS_PacketHoutaiReq>();
      return !told.empty() && told.back()->houtai == away;
    });
  }
  EXPECT_EQ(server.Received<Qm::CS_PacketHoutaiReq>().size(), 2u);
}
