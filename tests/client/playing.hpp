#pragma once
#include <gtest/gtest.h>

#include "client/model/player/role_manager.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/device.hpp"
#include "tests/errors.hpp"
#include "tests/server/guest.hpp"
#include "tools/live/live_game.hpp"

double ConnectionDelay();  // simulated latency each way, in seconds

// Tests a feature in the whole client: see LiveGame, and Player for input. PICTURES=folder saves the pictures
// of Shot.
struct Playing : testing::Test, LiveGame {
  explicit Playing(const std::string& content = Server::ServerOptions().content)
      : LiveGame({.home = Device::persistentPath,
                  .pictures = PicturesFolder(),
                  .draws = !PicturesFolder().empty(),
                  .content = content,
                  .lineDelay = ConnectionDelay()}) {}
};
