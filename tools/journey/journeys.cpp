#include "tools/journey/journeys.hpp"

#include "tools/journey/guest.hpp"

void PlayTheGame(Player& player) {
  player.WaitFor("LaunchWindow");
  player.Seconds(0.5);
  player.Shot("launch");

  player.WaitFor("LoginWindow");
  player.Seconds(0.5);
  player.Shot("sign_in");
  SignInAsGuest(player);

  MakeAnAvatar(player);
  WalkAboutTown(player);
  OpenARoom(player);
  DanceARound(player, 3);
}
