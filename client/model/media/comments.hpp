#pragma once
#include "client/net/ears.hpp"
#include "client/protocol/messages/media.hpp"

// The player's comments on uploads and on what is sung, on their way. One that is refused or lost is a draft
// again.
class Comments : public Singleton<Comments>, public Ears {
 public:
  Comments();
  static std::string DraftOf(std::uint64_t media);  // its line in Drafts; 0: a song in a room
  // False: there is no line, and the words are still where they were written.
  bool Send(const std::string& words, const std::function<void(Qm::CS_PacketEvaluateMediaReq&)>& fill);
};
