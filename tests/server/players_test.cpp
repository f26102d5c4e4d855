#include <gtest/gtest.h>

#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/mail.hpp"
#include "tests/server/guest.hpp"

using namespace Qm;
using namespace Server;
using enum ret_error_code;

TEST(ServerPlayers, AnInhabitantFollowsBackAfterAWhile) {
  Time::Turn(0);
  GameServer server;
  Guest ada(server, "Ada");
  int mika = ada.Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>()->userinfo.at(0)->usersn;
  auto follow = [&] {
    return ada
        .Ask<CS_PacketFriendAddRes, CS_PacketFriendAddReq>([&](auto& request) { request.usersn = mika; })
        ->res;
  };
  EXPECT_EQ(follow(), ERROR_NONE);
  EXPECT_EQ(follow(), ERROR_SOCIAL_FRIEND_ALREADY);
  EXPECT_TRUE(ada.Heard<CS_PacketFriendAddNoticeRes>().empty());
  Time::Turn(3.1);
  EXPECT_EQ(ada.Heard<CS_PacketFriendAddNoticeRes>().at(0)->nick, "Mika");
}

TEST(ServerPlayers, ARefusalTakesEverythingBackAndTheRestOutlastsTheServer) {
  const std::string file = (std::filesystem::temp_directory_path() / Format("store_{0}", getpid())).string();
  int usersn = 0;
  {
    GameServer server({.accounts = file});
    Guest ada(server, "Ada");
    usersn = ada.usersn;
    for (auto counts :
         {std::vector{2, 0}, std::vector{2, 1}}) {  // the first letter fails at its second thing
      PacketNoteInfoLite head;
      head.pid = {100004, 100051};
      head.pidcnt = counts;
      server.Do([&] { Mail::Send(server, usersn, head, "For you"); });
    }
    auto fetch = [&](int id) {
      return ada
          .Ask<CS_PacketNoteFetchRes, CS_PacketNoteFetchReq>([&](auto& request) { request.noteid = id; })
          ->res;
    };
    EXPECT_EQ(fetch(1), ERROR_OPERATE_FAILED);
    EXPECT_TRUE(ada.Heard<CS_PacketUpdateBagRes>().empty());
    EXPECT_EQ(fetch(2), ERROR_NONE);
    EXPECT_EQ(fetch(2), ERROR_NOTE_FETCH_NOMAIL);
  }
  GameServer server({.accounts = file});
  server.Do([&] {
    EXPECT_EQ(Bag::Find(server, usersn, 100004)->itemcnt, 2);
    EXPECT_EQ(server.store.Get<Kept::Mailbox>(usersn).letters.size(), 1u);
  });
  for (auto suffix : {"", "-wal", "-shm"}) std::filesystem::remove(file + suffix);
}
