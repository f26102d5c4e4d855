#pragma once
// The rounds that players share, as the library and the personal page list them.
#include "client/protocol/messages/media.hpp"
#include "server/core/game_server.hpp"

namespace Server::Recordings {

// One page. The end is an empty one.
void Fill(Session& reader, const Qm::CS_PacketGetMediaInfoReq& request, Qm::CS_PacketGetMediaInfoRes& answer);

}  // namespace Server::Recordings
