/*
 * Runs a game server against the operator's file of bans, `kept_out.txt`, and checks who is kept
 * out. Write() replaces the whole file and moves the clock on, so a ban lasts only while its line
 * is still there. The effects are read as a client sees them, by a kick or a refused sign-in, or
 * straight from the server's notes.
 */
#include "server/player/bans.hpp"

#include <gtest/gtest.h>

#include "client/protocol/messages/account.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "server/player/players.hpp"
#include "tests/errors.hpp"
#include "tests/server/guest.hpp"
#include "tests/server/raw_connection.hpp"

namespace {

using namespace Qm;
using enum ret_error_code;

struct BansTest : testing::Test {
  BansTest() { Time::Turn(0); }
  void Write(const std::string& lines) {
    Files::Write(Device::persistentPath + "/kept_out.txt", lines);
    Time::Turn(3);
    server.Do([] {});
  }
  // The fixed `mac` must lead to the account that EnterAsGuest() got: the first test expects the
  // ban of that player's character to refuse this sign-in.
  std::shared_ptr<CS_PacketLoginLoginRes> SignIn(RawConnection& line) {
    const auto guest = line.Ask<CS_PacketLoginRegisterRes, CS_PacketLoginAutoRegisterReq>(
        [](auto& request) { request.mac = "0123456789abcdef"; });
    return line.Ask<CS_PacketLoginLoginRes, CS_PacketLoginLoginReq>(
        [&](auto& request) { request.username = guest->username, request.passwd = guest->passwd; });
  }
  GameServer server{{.database = Device::persistentPath + "/server.db"}};
};

TEST_F(BansTest, ABanByTheOperatorReachesOnlinePlayersUntilItIsRemoved) {
  RawConnection inPlay(server.Port());
  inPlay.EnterAsGuest();
  inPlay.SendRequest<CS_PacketCreateCharReq>([](auto& request) {
    request.nick = "Łukasz B";
    request.gender = GENDER::GENDER_MALE;
    request.defaultavatar = {20403, 20762};
  });
  ASSERT_EQ(inPlay.Hear<CS_PacketCreateCharRes>()->res, ERROR_NONE);

  // None of these lines may ban: a comment, an empty line, an unknown name, a missing date, a
  // month 13 and a date gone by. The ping shows that the player is still connected.
  Write(
      "# nobody yet\n\nNobody 2099-01-01 Why?\nŁukasz B\nŁukasz B 2099-13-01 x\nŁukasz B 2020-01-01 Long "
      "ago.\n");
  ASSERT_TRUE((inPlay.Ask<CS_PacketLoginPingRes, CS_PacketLoginPingReq>()));

  // The name has to match despite the byte order mark, the small "ł" and the doubled spaces, and
  // the reason must come back without the "\r".
  Write("\xEF\xBB\xBFłukasz b  2099-01-31  Too loud, at night.\r\n");
  EXPECT_FALSE(inPlay.Hear<CS_PacketKickRes>()) << "the line is closed, and no other has taken the place";
  RawConnection next(server.Port());
  const auto refusal = SignIn(next);
  EXPECT_EQ(refusal->res, ERROR_LOGIN_BANID);
  EXPECT_EQ(refusal->reason, "Too loud, at night.");
  EXPECT_GT(refusal->remainsec, 60 * 60 * 24 * 365);

  Write("");
  EXPECT_EQ(SignIn(next)->res, ERROR_NONE);
}

TEST_F(BansTest, NamesWithAHashAreBannedOnlyInBrackets) {
  Guest anna(server, "#Anna"), peggy(server, "Peggy");
  const auto isOut = [&](Guest& who) {
    bool is = false;
    server.Do([&] { is = server.notes.Of<Server::Bans>().players.contains(who.usersn); });
    return is;
  };
  Write("#Anna 2099-01-31 Let in again.\n#Peggy 2099-01-31 Likewise.\n");
  EXPECT_FALSE(isOut(anna) || isOut(peggy)) << "both are comments";
  // Brackets make the "#" part of the name instead of the start of a comment.
  Write("[#Anna] 2099-01-31 Too loud.\n[peggy]  2099-01-31\n");
  EXPECT_TRUE(isOut(anna) && isOut(peggy));
}

}  // namespace
