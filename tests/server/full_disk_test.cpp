/*
 * Makes the server's writes fail while its database is open, then lets them succeed again, and
 * watches the answers over raw connections. Accounts and sign-ins that the test depends on are
 * prepared before the failure. The same three requests are sent during and after it, so the later
 * answers show that the refused attempts left nothing behind.
 */
#include "tests/server/full_disk.hpp"

#include <gtest/gtest.h>

#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "engine/device/device.hpp"
#include "server/core/results.hpp"
#include "tests/errors.hpp"
#include "tests/server/raw_connection.hpp"

namespace {

using namespace Qm;
using namespace Server;
using enum ret_error_code;

TEST(FullDiskTest, RequestsAreRefusedAndNothingIsSaved) {
  ExpectErrors("disk I/O error");
  const std::string file = Device::persistentPath + "/server.db";
  GameServer server({.database = file});
  RawConnection player(server.Port()), newcomer(server.Port());
  player.EnterAsGuest();
  player.number = 1000;
  const auto guest = newcomer.Ask<CS_PacketLoginRegisterRes, CS_PacketLoginAutoRegisterReq>(
      [](auto& request) { request.mac = "the other's device"; });
  RawConnection(server.Port())
      .SignIn(guest->username, guest->passwd);  // a later sign-in then has nothing to save
  const auto learn = [&] {
    return player
        .Ask<CS_PacketIntroUpdateRes, CS_PacketIntroUpdateReq>([](auto& request) { request.intro = 1000; })
        ->res;
  };
  // Signs in on a new connection each time. The sign-in itself must work on the full disk, so that
  // only entering the game is refused.
  const auto enter = [&] {
    RawConnection guests(server.Port());
    guests.SignIn(guest->username, guest->passwd);
    const auto result =
        guests.Ask<CS_PacketEnterGameRes, CS_PacketEnterGameReq>([](auto& request) { request.gsid = 1; })
            ->res;
    if (result == kNothingIsKept) EXPECT_FALSE(guests.Hear<CS_PacketLoginPingRes>()) << "nobody is half in";
    return result;
  };
  const auto join = [&] {  // registers an account, which takes the server a while
    return newcomer
        .Ask<CS_PacketLoginRegisterRes, CS_PacketLoginRegisterReq>(
            [](auto& request) { request.username = "mika.hale", request.passwd = "jingle-jangle"; })
        ->res;
  };
  {
    // In write-ahead mode SQLite writes changes to this log first, so blocking it alone makes
    // every commit fail. The end of the scope lifts the block.
    const FullDisk full(file + "-wal");
    for (auto result : {learn(), enter(), join()}) EXPECT_EQ(result, kNothingIsKept);
    EXPECT_EQ(player.answered, player.number);
    // The answer to this request has no result field, so a notice reports the failure.
    player.SendRequest<CS_PacketHideInviteSettingReq>(
        [](auto& request) { request.accept_invite_hide = false; });
    const auto notice = player.Hear<CS_PacketSystemNoticeRes>();
    EXPECT_TRUE(notice && !notice->notice.empty());
  }
  // The refused change must not linger in the server's memory either, so 1000 is missing until
  // learn() succeeds below.
  const auto learned = player.Ask<CS_PacketIntroInfoRes, CS_PacketIntroInfoReq>()->introlist;
  EXPECT_FALSE(std::ranges::count(learned, 1000));
  for (auto result : {learn(), join()}) EXPECT_EQ(result, ERROR_NONE);
  // The guest never created a character, so this is the normal answer and no failure to save.
  EXPECT_EQ(enter(), ERROR_ENTERGAME_NO_CHAR);
}

}  // namespace
