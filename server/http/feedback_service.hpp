#pragma once
#include "client/protocol/feedback_form.hpp"
#include "server/core/game_server.hpp"
#include "server/http/http_server.hpp"

// Takes the signed forms of customer service: questions, their pictures (kept in `folder`) and ratings. Every
// client can sign, so who asks is told by his ticket for uploads (server/media/uploads.hpp). Who answers:
// server/service/help_desk.hpp. `web` ends before `game`.
void ServeFeedback(HttpServer& web, GameServer& game, const std::string& folder,
                   const std::string& key = std::string(FeedbackForm::kUsualKey));
