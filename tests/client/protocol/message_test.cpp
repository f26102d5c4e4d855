#include <gtest/gtest.h>

#include "client/protocol/messages/login.hpp"

using namespace Qm;

TEST(Message, LoginTravels) {
  auto request = Message::New<CS_PacketLoginLoginReq>();
  request->username = "mia";
  request->passwd = "tambourine";
  auto back = Message::Read<CS_PacketLoginLoginReq>(request->Encode());
  EXPECT_EQ(back->id2, PacketID2::LOGIN_LOGIN);
  EXPECT_EQ(back->username, "mia");
  EXPECT_EQ(back->Text(), R"(Qm.CS_PacketLoginLoginReq {id2: LOGIN_LOGIN, username: "mia", passwd: ***})");
}
