#pragma once
#include "client/net/ears.hpp"
#include "client/protocol/messages/media.hpp"

// Sends the player's comments on uploads and live singing. A refused or lost comment becomes a draft again.
class Comments : public Singleton<Comments>, public Ears {
 public:
  Comments();
  static std::string DraftOf(std::uint64_t media);  // key in Drafts; `media` 0: a song in a room
  // False if disconnected: the text stays in its input field.
  bool Send(const std::string& words, const std::function<void(Qm::CS_PacketEvaluateMediaReq&)>& fill);
};
