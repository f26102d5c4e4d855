#include <unistd.h>

#include "benchmarks/bench.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/objects/world.hpp"
#include "tools/live/live_game.hpp"

// Measures the time to open the guild window, until the end of the frame that shows a ranking of
// 1,000 guilds. Draws nothing, and the server answers at once. Returns the fastest of 10 openings.
BENCH(guilds_open, "ms") {
  const auto home = std::filesystem::temp_directory_path() / Format("guilds_bench_{0}", getpid());
  double best = 1e9;
  {
    LiveGame game({.home = home});
    Qm::CS_PacketGuildListRes list;
    for (int number = 1; number <= 1000; ++number) {
      auto& guild = *list.guildinfo.emplace_back(std::make_shared<Qm::GuildLiteInfo>());
      guild.guildid = 5000 + number;
      guild.name = Format("Guild {0}", number);
      guild.level = 1 + number % 10;
      guild.icon = 1001 + number % 3;
      guild.maxuser = 30;
      guild.curuser = number % 30;
    }
    const Bytes answer(list.Encode());
    game.server.Replace<Qm::CS_PacketGuildListReq>([](Session&, auto&) {});
    game.Seconds(1);
    for (int round = 0; round < 10; ++round) {
      auto open = [&] {
        constexpr double kFrame = 1.0 / 60;
        Qm::UIManager::OpenWindow("GuildWindow");
        World::Frame(kFrame);  // selects the window's tab
        World::Frame(kFrame);
        Client::Dispatcher().Dispatch(list.kFamily, list.kMessage, answer);
        World::Frame(kFrame);
      };
      best = std::min(best, SecondsOf(open, 1));
      game.WaitFor("GuildWindow/Mask/Bottom/AllGuildActive/Right/guild_list/Grid/guild_1");
      Qm::UIManager::ReturnOpenWindow();
      game.Frames(10);
    }
  }
  std::filesystem::remove_all(home);
  Time::UseSystemClock();
  return 1000 * best;
}
