#pragma once
// The recordings that players share, for the library and personal pages.
#include "client/protocol/messages/media.hpp"
#include "server/core/game_server.hpp"

namespace Server::Recordings {

// Fills in a page of recordings; none past the end.
void FillPage(Session& reader, const Qm::CS_PacketGetMediaInfoReq& request,
              Qm::CS_PacketGetMediaInfoRes& answer);

}  // namespace Server::Recordings
