/*
 * Sends the couple's own words and keeps them in `unanswered` until they are settled. An answer
 * usually clears them; after a new connection or a reset, `hasNewLine` makes the next record of
 * the player's couple decide instead. If that record still shows another text, Ask sends the kept
 * words again, with the name and ring of the record so that older values do not overwrite them.
 */
#include "client/couples/own_words.hpp"

#include "client/model/chat/chat_manager.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/couples.hpp"
#include "engine/widgets/input_field.hpp"

using namespace Qm;

OwnWords::OwnWords() {
  Listen<CS_PacketCoupleModifyRes>([this](const Bytes& stream) {
    if (!unanswered) return;
    const auto answer = Message::Read<CS_PacketCoupleModifyRes>(stream);
    // A successful change with another text is not the answer to this request, so waiting goes on;
    // a failure ends it.
    const bool isPartners = answer->res == ret_error_code{} && answer->notice != unanswered->text;
    if (!isPartners) unanswered.reset();
  });
  Listen<CS_PacketCoupleInfoRes>({this, &OwnWords::Compare});
  Listen(MH_Reconnect, MA_Refresh, [this](Args news) { hasNewLine |= news.Get<bool>(1, false); });
  Listen(MH_RESET, MA_RESET, [this](Args) { hasNewLine = true; });  // she signs in anew
}

void OwnWords::Send(InputField& written) {
  const auto couple = LoversTreeMgr::Ins().coupleInfo;
  if (!couple) return;
  written.SetValue(ChatManager::Instance().ValidateText(written.Value()));
  unanswered = {couple->coupleid, written.Value()};
  hasNewLine = false;
  Ask(*couple);
}

void OwnWords::Ask(const CoupleInfo& couple) {
  Client::Send<CS_PacketCoupleModifyReq>([&](auto& request) {
    request.name = couple.name;
    request.notice = unanswered->text;
    request.ring = couple.ringcode;
  });
}

// The first record on a new line tells whether they have arrived.
void OwnWords::Compare(const Bytes& record) {
  const auto couple = Message::Read<CS_PacketCoupleInfoRes>(record)->coupleinfo;
  const auto self = RoleManager::Instance().SelfData();
  if (!hasNewLine || !unanswered || !couple || !self || couple->coupleid != static_cast<int>(self->CoupleID))
    return;
  hasNewLine = false;
  if (couple->coupleid == unanswered->couple && couple->notice != unanswered->text)
    Ask(*couple);
  else
    unanswered.reset();
}
