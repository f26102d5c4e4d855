#pragma once
#include "client/protocol/media_form.hpp"
#include "server/core/game_server.hpp"
#include "server/http/http_server.hpp"

// Accepts, serves and deletes players' uploads (server/media/uploads.hpp), all in one folder. `web` must end
// before `game`.
void ServeMedia(HttpServer& web, GameServer& game, const std::string& folder,
                const std::string& key = std::string(MediaForm::kUsualKey));
