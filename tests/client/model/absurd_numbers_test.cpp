// Sums of extreme server values must not overflow.
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "tests/client/playing.hpp"

// Starts at the limits of int, where one more step would wrap: INT_MAX plus 1 would turn negative.
// The sums must stop at the limit instead.
TEST_F(Playing, SumsOfHugeNumbersDoNotOverflow) {
  RoleData purse;
  purse.Gold = INT_MAX;
  purse.Diamond = INT_MIN;
  purse.AddGold(1);
  purse.ReduceDiamond(1);
  EXPECT_EQ(purse.Gold, INT_MAX);
  EXPECT_EQ(purse.Diamond, INT_MIN);

  auto& guilds = GuildManager::Instance();
  guilds.SelfGuildInfoDetail = std::make_shared<Qm::GuildInfoDetail>();
  guilds.SelfGuildInfoDetail->maxuser = INT_MAX;
  guilds.SelfGuildInfoDetail->point_canuse = INT_MIN;
  EXPECT_GT(guilds.EnlargePrice(INT_MAX), 0);
  Qm::CS_PacketGuildEnlargeRes enlarged;
  // Hands the encoded answer directly to the handler. The points must stay negative, not wrap to a
  // positive balance.
  guilds.onGuildEnlargeRes(Bytes(enlarged.Encode()));
  EXPECT_EQ(guilds.MyGuild().maxuser, INT_MAX);
  EXPECT_LT(guilds.MyGuild().point_canuse, 0);
}
