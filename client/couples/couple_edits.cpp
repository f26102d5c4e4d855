/*
 * Sends changes of the couple's record and follows a motto until the server has it. SendMotto
 * remembers the old and new texts in `drafts`; answers and fresh records are compared with them
 * through LatestMotto, which decides whether to forget them or, after a reconnect, to send again.
 * Rename and WearRing send once and remember nothing.
 */
#include "client/couples/couple_edits.hpp"

#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/net/client.hpp"
#include "client/net/request_number.hpp"
#include "client/protocol/messages/couples.hpp"
#include "engine/widgets/input_field.hpp"

using namespace Qm;

namespace {

// Sends the couple's name, motto and ring, with flags for the unchanged ones.
void RequestChange(const std::function<void(CS_PacketCoupleModifyReq&)>& change) {
  const auto couple = LoversTreeMgr::Ins().coupleInfo;
  if (!couple) return;
  Client::Send<CS_PacketCoupleModifyReq>([&](auto& request) {
    request.name = couple->name;
    request.notice = couple->notice;
    request.ring = couple->ringcode;
    // Everything is marked as unchanged first; `change` then replaces one value and clears its
    // flag, so it must run after these lines.
    request.samename = request.samenotice = request.samering = true;
    change(request);
  });
}

std::int64_t RequestMotto(const std::string& words) {
  const RequestNumber one;
  RequestChange([&](auto& request) { request.notice = words, request.samenotice = false; });
  return one.number;
}

std::pair<int, int> PlayerAndCoupleIds() {
  const auto self = RoleManager::Instance().SelfData();
  return self ? std::pair(self->ID, static_cast<int>(self->CoupleID)) : std::pair(0, 0);
}

}  // namespace

CoupleEdits::CoupleEdits() {
  Listen<CS_PacketCoupleModifyRes>([this](const Bytes& stream) {
    // An answer that comes after a change of player or couple says nothing about the current
    // drafts.
    if (writtenBy != PlayerAndCoupleIds()) return;
    const auto answer = Message::Read<CS_PacketCoupleModifyRes>(stream);
    if (answer->res != ret_error_code{})
      isRefused |= RequestNumber::IsAnswered(latest);  // a refusal counts only for the latest text
    else if (LatestMotto(answer->notice) == answer->notice)
      drafts.clear();
  });
  Listen<CS_PacketCoupleInfoRes>({this, &CoupleEdits::ConfirmOrResend});
  Listen(MH_Reconnect, MA_Refresh, [this](Args news) { hasReconnected |= news.Get<bool>(1, false); });
  Listen(MH_RESET, MA_RESET, [this](Args) { hasReconnected = true; });  // the player has signed in again
}

void CoupleEdits::SendMotto(InputField& written) {
  const auto couple = LoversTreeMgr::Ins().coupleInfo;
  if (!couple) return;
  written.SetValue(Helper::ValidateText(written.Value(), false));
  // Drafts of another player or couple are dropped, or they could be taken for this couple's
  // texts.
  if (std::exchange(writtenBy, PlayerAndCoupleIds()) != PlayerAndCoupleIds()) drafts.clear();
  // With "A" on record, sending "B" and then "C" leaves A, B, A, C. LatestMotto then turns "A" or
  // "B" into "C", but returns an unknown "D", such as the partner's, as it is.
  drafts.insert(drafts.end(), {couple->notice, written.Value()});
  hasReconnected = isRefused = false;
  latest = RequestMotto(drafts.back());
}

std::string CoupleEdits::LatestMotto(const std::string& notice) const {
  return writtenBy == PlayerAndCoupleIds() && std::ranges::count(drafts, notice) ? drafts.back() : notice;
}

void CoupleEdits::Rename(const std::string& name) {
  RequestChange([&](auto& request) { request.name = name, request.samename = false; });
}

void CoupleEdits::WearRing(int ring) {
  RequestChange([&](auto& request) { request.ring = ring, request.samering = false; });
}

// Clears the drafts if the record has the latest motto; else resends it after a reconnect.
void CoupleEdits::ConfirmOrResend(const Bytes& record) {
  const auto couple = Message::Read<CS_PacketCoupleInfoRes>(record)->coupleinfo;
  if (!couple || couple->coupleid != writtenBy.second || writtenBy != PlayerAndCoupleIds()) return;
  // Also true for a text outside the drafts, so a newer motto by the partner ends the resending.
  // Empty drafts end here too, which keeps drafts.back() below valid. The exchange allows one
  // resend per reconnect.
  if (LatestMotto(couple->notice) == couple->notice)
    drafts.clear();
  else if (!isRefused && std::exchange(hasReconnected, false))
    latest = RequestMotto(drafts.back());
}
