#pragma once
#include "client/protocol/messages/shop.hpp"
#include "server/core/game_server.hpp"

namespace Server::Wishes {

// Marks the wish that a gift names as fulfilled. Refuses unless it is open, and the gift is just what it
// asks.
void Fulfil(Session& giver, const Qm::CS_PacketItemShopSendReq& gift);

}  // namespace Server::Wishes
