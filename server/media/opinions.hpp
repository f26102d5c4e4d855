#pragma once
// Shared uploads as others see them, with players' opinions.
#include "client/protocol/messages/media.hpp"
#include "server/media/opinions_kept.hpp"
#include "server/media/uploads.hpp"

namespace Server {

struct UploadEvaluated {  // raised for a player who praises, plays ... an upload
  int id;
  Qm::EVALUATE_TYPE type;
};

namespace Opinions {

// Returns an upload's entry for lists.
std::shared_ptr<Qm::MEDIA_INFO> Entry(Session& reader, int id);
bool IsShared(GameServer& server, std::uint64_t id);  // true if it exists and is visible to all players

}  // namespace Opinions
}  // namespace Server
