#pragma once
#include "client/protocol/feedback_form.hpp"
#include "server/core/game_server.hpp"
#include "server/http/http_server.hpp"

// Handles the signed forms of customer service: questions, their pictures (stored in `folder`) and ratings.
// All clients sign alike, so the upload ticket (server/media/uploads.hpp) identifies players. Answers:
// server/service/help_desk.hpp. `web` must end before `game`.
void ServeFeedback(HttpServer& web, GameServer& game, const std::string& folder,
                   const std::string& key = std::string(FeedbackForm::kUsualKey));
