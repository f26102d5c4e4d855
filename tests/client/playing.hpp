#pragma once
#include <gtest/gtest.h>

#include "client/model/player/role_manager.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/device.hpp"
#include "tests/errors.hpp"
#include "tests/server/guest.hpp"
#include "tools/live/live_game.hpp"

double DelayOfTheLine();  // seconds each way

// A path through a feature, in the whole game: see LiveGame, and Player for what a finger can do.
// PICTURES=folder keeps what Shot sees.
struct Playing : testing::Test, LiveGame {
  explicit Playing(const std::string& content = Server::ServerOptions().content)
      : LiveGame({.home = Device::persistentPath,
                  .pictures = PicturesFolder(),
                  .draws = !PicturesFolder().empty(),
                  .content = content,
                  .lineDelay = DelayOfTheLine()}) {}
};
