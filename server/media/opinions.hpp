#pragma once
// Shared uploads as others see them, with what players say about them.
#include "client/protocol/messages/media.hpp"
#include "server/media/opinions_kept.hpp"
#include "server/media/uploads.hpp"

namespace Server {

struct Evaluated {  // raised for who has praised, commented, played ... an upload
  int id;
  Qm::EVALUATE_TYPE type;
};

namespace Opinions {

// An upload's record for the reader's lists.
std::shared_ptr<Qm::MEDIA_INFO> Entry(Session& reader, int id);
bool IsShared(GameServer& server, std::uint64_t id);  // there is such an upload, and everybody may see it

}  // namespace Opinions
}  // namespace Server
