#pragma once
#include "client/protocol/messages/shop.hpp"
#include "server/core/game_server.hpp"

namespace Server::Wishes {

// Marks the gift's wish as fulfilled. Refuses if the wish is not open, or asks for other goods.
void MarkFulfilled(Session& giver, const Qm::CS_PacketItemShopSendReq& gift);

}  // namespace Server::Wishes
