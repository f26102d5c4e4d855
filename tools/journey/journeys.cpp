/*
 * Plays a first evening by tapping through the windows, and takes pictures on the way.
 * PlayFirstEvening goes from the launch to the lobby; hasStore decides which window it waits for,
 * how it signs in and whether it buys diamonds. The order matters, as each step starts from the
 * window in which the last one ended.
 */
#include "tools/journey/journeys.hpp"

#include "client/config/client_configs.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "engine/widgets/button.hpp"
#include "engine/widgets/grid.hpp"
#include "tools/journey/guest.hpp"

namespace {

void BuyDiamonds(Player& player) {
  player.Tap("TopUI/Riches/Riches/Diamond");
  player.Tap("FirstPaySurprise/Mask/Board/btn_pay");
  player.Tap("RechargeWindow/Mask/Board/RechargePanel/item_list/Grid/item_3");
  player.WaitFor("StandInStoreWindow");
  player.Seconds(0.5);
  player.Shot("store");
  player.Tap("StandInStoreWindow/Board/Pay");
  player.Tap("FirstPaySurprise/Mask/Board/btn_get");
  // Waits until the gift's window is gone, so that it does not cover the next picture.
  player.Until("the gift", [&] { return !player.Sees("FirstPaySurprise"); });
  player.Shot("paid");
  player.Tap("RechargeWindow/Mask/Board/TopLeft/btn_close");
}

void SignInByPlatform(Player& player) {
  if (sdkhelper::Instance().sdk() == "yyb") player.Tap("yybLoginWindow/mask/br/qqlogin");
  // The tests run from left to right, so WaitFor looks up the button only once Reaches has
  // succeeded. The tap comes when the server list is filled and the button enabled.
  player.Until("the sign-in", [&] {
    return player.Reaches("FirstWindow/Start") && !ClientConfigs::Instance().serverList.empty() &&
           player.WaitFor("FirstWindow/Start")->Get<Button>()->IsEnabled();
  });
  player.Tap("FirstWindow/Start");
}

}  // namespace

void PlayFirstEvening(Player& player) {
  player.WaitFor("LaunchWindow");
  player.Seconds(0.5);
  player.Shot("launch");

  const bool hasStore = sdkhelper::Instance().Issdklogin();
  player.WaitFor(hasStore ? "FirstWindow" : "LoginWindow");
  player.Seconds(0.5);
  player.Shot("sign_in");
  hasStore ? SignInByPlatform(player) : SignInAsGuest(player);

  MakeAnAvatar(player);
  if (hasStore) BuyDiamonds(player);
  WalkAboutTown(player);
  EnterTheHall(player);
  const Ref rooms = player.WaitFor("HallWindow/Page/Scroll View/Grid");
  player.Until("the rooms", [&] { return !rooms->Need<Grid>()->ChildList().empty(); });
  player.Seconds(1);
  player.Shot("lobby");
}
