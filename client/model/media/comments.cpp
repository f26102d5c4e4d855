/*
 * Sends comments on media and settles their drafts. Send leaves the words with Drafts under one
 * fixed key, and the listener set up in the constructor reports success or failure under the same
 * key.
 */
#include "client/model/media/comments.hpp"

#include "client/net/client.hpp"
#include "client/ui/drafts.hpp"

using namespace Qm;

static const std::string kWay = "comments";

Comments::Comments() {
  Listen<CS_PacketEvaluateMediaRes>([](const Bytes& stream) {
    const auto answer = Message::Read<CS_PacketEvaluateMediaRes>(stream);
    const bool isOthers = answer->res == ret_error_code::ERROR_EVALUATE_MEDIA_NOTICE;
    // A notice does not answer the player's own comment, so it must not settle the waiting draft.
    if (answer->type == EVALUATE_TYPE::EVALUATE_COMMENT && !isOthers)
      Drafts::Instance().Answer(kWay, answer->res == ret_error_code::ERROR_NONE);
  });
}

std::string Comments::DraftOf(std::uint64_t media) { return Format("comment {0}", media); }

bool Comments::Send(const std::string& words, const std::function<void(CS_PacketEvaluateMediaReq&)>& fill) {
  std::uint64_t media = 0;
  const bool isSent = Client::Send<CS_PacketEvaluateMediaReq>([&](auto& request) {
    request.type = EVALUATE_TYPE::EVALUATE_COMMENT;
    request.content = words;
    fill(request);
    // `fill` sets the media id, so it can be read only afterwards; the draft's name needs it.
    media = request.mediaid;
  });
  if (isSent) Drafts::Instance().Await(kWay, DraftOf(media), words);
  return isSent;
}
