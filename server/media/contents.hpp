#pragma once
#include "server/media/uploads_kept.hpp"

namespace Server::Uploads {

// Whether a file is what its upload says, and light enough for every game that will fetch it. Takes its time,
// so it is not for the game's own thread. Throws Refused.
void CheckContent(const Kept::Upload& upload, std::string_view bytes);

}  // namespace Server::Uploads
