#pragma once
#include "server/media/uploads_kept.hpp"

namespace Server::Uploads {

// Checks that a picture or recording is what its upload says, and light enough for the clients that will
// fetch it. Slow: not for the game thread. Throws Refused.
void CheckContent(const Kept::Upload& upload, std::string_view bytes);

}  // namespace Server::Uploads
