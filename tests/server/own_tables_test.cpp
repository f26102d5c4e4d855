// Tests removed table rows: features that refer to these rows work without them.
#include "client/config/rows/guilds.hpp"
#include "server/guilds/guilds.hpp"
#include "server/player/mail.hpp"
#include "server/town/square.hpp"
#include "tests/editable_content.hpp"
#include "tests/server/guest.hpp"

TEST(OwnTables, ATownStartsWithoutAGiftCodeAndWithOneGuildLevel) {
  const std::string content = CopyContentForEdits();
  // Both tables are changed in a copy of the content, and before the server is built from that
  // copy.
  EditTable(content, "giftcode", [](auto& rows) { rows.erase(rows.begin()); });
  EditTable(content, "guildlevellist", [](auto& rows) { rows.resize(1); });
  GameServer server({.content = content});
  Guest ada(server, "Ada");
  server.Do([&] {
    Session& player = *server.FindPlayer(ada.usersn);
    Server::Raise(player, Server::Square::Arrived{});
    const auto& letters = player.My<Kept::Mailbox>().letters;
    // An ASSERT, because the next line reads the first letter and must not run on an empty
    // mailbox.
    ASSERT_EQ(letters.size(), 1u);
    EXPECT_EQ(letters[0]->text.find("gift code"), std::string::npos) << letters[0]->text;
    // The test founds no guild itself, so this one must exist from the server's start, at the one
    // level left in the table.
    constexpr int kFirstGuild = 1001;
    const auto* guild = Server::Guilds::Find(server, kFirstGuild);
    ASSERT_TRUE(guild);
    EXPECT_EQ(guild->level, 1);
  });
}
