/*
 * Takes a new player from the sign-in through making an avatar into the town and the hall, with
 * the game server and the update server running inside the test. Then it breaks the line, which
 * the client must mend by itself, and kicks the player out, which must lead back to the sign-in.
 * The client can start only once both servers are up, and must be stopped at the end.
 */
#include "tests/client/world/town.hpp"
#include "client/app/application.hpp"
#include "client/config/client_configs.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "engine/device/device.hpp"
#include "engine/widgets/input_field.hpp"
#include "server/core/game_server.hpp"
#include "server/http/update_service.hpp"
#include "server/player/guide.hpp"
#include "tools/journey/journeys.hpp"

namespace {

// Tries what the page must refuse, then empties the fields and goes back to the Hair tab, so that
// MakeAnAvatar finds a blank form.
void TryInvalidChoices(Player& player) {
  const std::string page = "CreateRoleWindow/Right/Page/";
  player.WaitFor(page + "Things/View/Grid/Choice2");
  player.Tap(page + "Colours/Swatch7");
  player.Tap(page + "Boy");
  player.Seconds(0.5);
  EXPECT_FALSE(player.Sees(page + "Colours/Swatch7/Check"));
  player.Tap(page + "Girl");
  EXPECT_TRUE(player.Sees(page + "Colours/Swatch7/Check")) << "a look at the boy leaves her as she was";
  const auto writesIn = [&](const std::string& field) {
    return player.WaitFor(page + field)->Get<InputField>()->HasFocus();
  };
  player.Tap(page + "Done");
  EXPECT_TRUE(writesIn("Name"));
  player.Shot("no_name");
  // The emoji must be left out of the name, so "Sol" remains.
  player.Type(page + "Name", "Sol\U0001F600");
  EXPECT_EQ(player.Text(page + "Name"), "Sol");
  for (auto* tab : {"Legs", "Shoes", "Face", "About"}) {
    player.Tap(page + tab);
    player.Seconds(0.3);
    player.Shot(tab);
  }
  // Each number is possible alone, but 31 February 2001 is no date. Done must put the cursor back
  // into the day.
  for (auto [field, number] : {std::pair("Day", "31"), std::pair("Month", "2"), std::pair("Year", "2001")})
    player.Type(page + "AboutMe/" + field, number);
  player.Tap(page + "Done");
  player.Seconds(2);
  EXPECT_TRUE(writesIn("AboutMe/Day"));
  player.Shot("no_birthday");
  for (auto* field : {"AboutMe/Day", "AboutMe/Month", "AboutMe/Year", "Name"})
    player.WaitFor(page + field)->Get<InputField>()->SetValue("");
  player.Tap(page + "Hair");
}

}  // namespace

TEST(TownJourney, ANewPlayerMakesAnAvatarAndExploresTheTown) {
  GameServer server({.tables = "build/content/server/tables"});
  server.Do([&] { server.notes.Of<Server::NoviceGuiding>().isOn = false; });
  HttpServer updates;
  ServeUpdates(updates, "build/content/server", server.Port());
  Application::Start({.package = "build/content/package.zip",
                      .home = Device::persistentPath,
                      .draws = !PicturesFolder().empty()});
  Player player(PicturesFolder());
  player.Until("the scripts", [] { return LuaManager::Exists() && LuaManager::Instance().IsRunning(); });
  // Points the client at the test's own update server before it signs in.
  ClientConfigs::Instance().gateways = ClientConfigs::Instance().gateways2 = updates.Url() + "gateway.txt";
  player.WaitFor("LoginWindow");
  player.Tap("LoginWindow/Board/Guest");
  player.WaitFor("CreateRoleWindow/Right/Page/Things/View/Grid/Choice2");
  player.Tap("CreateRoleWindow/TopLeft/Back");
  player.Tap("LoginWindow/Board/Guest");
  TryInvalidChoices(player);
  MakeAnAvatar(player);
  // Exactly one request shows that the refused attempts did not reach the server.
  EXPECT_EQ(server.Received<Qm::CS_PacketCreateCharReq>().size(), 1u);
  WalkAboutTown(player);
  EnterTheHall(player);
  player.Tap("HallWindow/TopLeft/Back");
  player.WaitFor("CommunityWindow");

  const auto looks = server.Received<Qm::CS_PacketUserlistReq>().size();
  server.CutLines();
  // A new request for the list of users shows that the client has entered the town again, so the
  // number from before the cut is compared.
  player.Until("the way back into town",
               [&] { return server.Received<Qm::CS_PacketUserlistReq>().size() > looks; });
  player.Seconds(1);
  player.Shot("line_is_back");

  server.Do([&] { server.Kick(*server.Players().front()); });
  player.Tap("MessageBoxWindow2/Mask/Background/OKOne");
  player.WaitFor("LoginWindow");
  player.Shot("back_at_the_sign_in");
  player.Tap("LoginWindow/Welcome/Continue");
  player.Until("the town", [&] { return !player.Sees("LoginWindow") && player.Sees("CommunityWindow"); });
  player.Seconds(2);
  player.Shot("back_in_town");
  Application::Stop();
}
