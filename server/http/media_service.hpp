#pragma once
#include "client/protocol/media_form.hpp"
#include "server/core/game_server.hpp"
#include "server/http/http_server.hpp"

// Takes, serves and deletes the files of a game server's players (server/media/uploads.hpp), all in one
// folder. `web` ends before `game`.
void ServeMedia(HttpServer& web, GameServer& game, const std::string& folder,
                const std::string& key = std::string(MediaForm::kUsualKey));
