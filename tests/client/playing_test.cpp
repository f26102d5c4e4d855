/*
 * Plays short scenes in the whole client, connected to a server that the test can also reach
 * directly. A test causes something on one side, by a change on the server, a request or a second
 * player called Ada, and looks for the effect on the other side. Results that cross the connection
 * arrive some frames later, so they are awaited with Until or WaitFor before anything is compared.
 * Other tests measure the layout of open windows or the memory of the scripts.
 */
#include "tests/client/playing.hpp"

#include "client/net/client.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/ui/overlay/red_dot_manager.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/scene/floating_words.hpp"
#include "engine/script/script.hpp"

using namespace Qm;

TEST_F(Playing, GoldAndMailFromTheServerReachTheClient) {
  server.Do([&] {
    Server::Wallet::Give(server, usersn, MONEYTYPE::GCASH, 500);
    Server::Mail::Send(server, usersn, {}, "For you");
  });
  // The player starts with 2000 gold, so 2500 shows that the gift of 500 arrived once.
  Until("the gold", [] { return RoleManager::Instance().SelfData()->Gold == 2500; });
  Until("the dot", [] { return RedDotManager::Instance().IsRedDot(REDPOINT::REDPOINT_NOTE); });
  Open("BagWindow");
  Seconds(2);
  Shot("bag");
}

TEST_F(Playing, ATipCoversNoTitleOrTabOfAWindow) {
  const auto boundsOf = [this](const std::string& path) {
    return WaitFor(path)->Need<Widget>()->BoundsIn(nullptr);
  };
  Open("ShopWindow");
  TopUI::Instance().ShowTip("That is in your cart already.");
  Seconds(0.5);
  Shot("tip_over_a_window");
  const Rect tip = boundsOf("/TopUI/Tips/Tip(Clone)");
  EXPECT_FALSE(FreePlaces::DoOverlap(tip, boundsOf("ShopWindow/Right/Shelves/Tabs/Clothes")));
  EXPECT_FALSE(FreePlaces::DoOverlap(tip, boundsOf("/TopUI/Riches/Riches/Gold")));
  // Finds where the printed text ends, not the label's box, which may be wider. The printed width
  // is in the label's own units and has to be scaled to match the bounds.
  const auto endOf = [&](const std::string& title) {
    const auto label = WaitFor(title)->Get<Label>();
    return boundsOf(title).x + label->PrintedSize().x * label->node->WorldScale().x;
  };
  EXPECT_GT(tip.x, endOf("ShopWindow/TopLeft/Title"));

  // Takes the first tip away, so that the bounds measured below belong to the new one.
  TopUI::Instance().HideTip();
  auto ada = std::make_shared<RoleData>();
  ada->Name = "Maximiliane W.";
  Open("PersonalWindow", {ada});
  TopUI::Instance().ShowTip("That is in your cart already.");
  Seconds(0.5);
  Shot("tip_over_a_long_title");
  EXPECT_GT(boundsOf("/TopUI/Tips/Tip(Clone)").x, endOf("PersonalWindow/Mask/TopLeft/Title"));
}

TEST_F(Playing, AWaveOnTheSquareIsSeenByOtherPlayers) {
  Guest ada(server, "Ada");
  ada.Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>();  // Ada enters the square
  Client::Send<CS_PacketRoomSnsActionReq>([](auto& request) { request.action = 1; });
  Until("the wave", [&] {
    return std::ranges::count(ada.Heard<CS_PacketRoomSnsActionRes>(), usersn,
                              &CS_PacketRoomSnsActionRes::usersn) > 0;
  });
}

TEST_F(Playing, APlayerWhoArrivesOnTheSquareStandsNearby) {
  Guest ada(server, "Ada");
  ada.Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>();
  Seconds(1);
  Shot("newcomer");
  // Measures on the ground, by x and z, so a difference in height does not count.
  const auto apart = Script::Run(Format(R"(
    local a, b = People.known[{0}].role.node:Position(), RoleManager.Instance:Self().node:Position()
    return math.sqrt((a.x - b.x) ^ 2 + (a.z - b.z) ^ 2))",
                                        ada.usersn),
                                 "test")
                         .To<double>();
  // Below the lower limit the two figures would stand inside each other; the upper one keeps them
  // near.
  EXPECT_GT(apart, 0.5);
  EXPECT_LT(apart, 5);
}

TEST_F(Playing, ScriptMemoryHardlyGrowsWhileIdle) {
  constexpr double kLooksOn = 400;
  const auto size = [] { return Lua("return collectgarbage('count')").To<double>(); };
  // Lua frees objects with finalizers only in the cycle after the one that finalizes them, hence
  // two.
  Lua("collectgarbage() collectgarbage()");
  const double before = size();
  Seconds(kLooksOn);
  // No collection is forced here, so the limit of 30 percent also has to hold garbage not yet
  // collected.
  EXPECT_LT(size(), before * 1.3);
}
