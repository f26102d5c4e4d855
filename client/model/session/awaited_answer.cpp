/*
 * Follows one request until its answer arrives or, if that is lost, until the player's own record
 * shows the outcome. Ask sets a number and a start time, and End clears them on a normal answer.
 * After a loss, Hear looks for the number in the record and Settle reports the result.
 */
#include "client/model/session/awaited_answer.hpp"

#include "client/core/helper.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/net/answers.hpp"
#include "client/net/request_number.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/ui/overlay/top_ui.hpp"

using namespace Qm;

AwaitedAnswer::AwaitedAnswer(Outcome whenLost) : whenLost(std::move(whenLost)) {
  // Once lost stays lost: a later event without the flag does not undo it.
  Listen(MH_Reconnect, MA_Refresh, [this](Args news) { isLost |= news.Get<bool>(1, false); });
  Listen(MH_RESET, MA_RESET, [this](Args) { Forget(); });  // the account may change
  Listen<CS_PacketUserinfoSelfRes>([this](const Bytes& record) { Hear(record); });
}

void AwaitedAnswer::Say(bool isGranted) {
  if (isGranted)
    TopUI::Instance().ShowTip(Helper::GetLanguage("went_through"));
  else
    Helper::CheckServerErrorCode(ret_error_code::ERROR_OPERATE_FAILED);
}

bool AwaitedAnswer::MayStillCome() const {
  constexpr double kPatience = 8;
  // After 5 seconds an answer is still expected; after 9 only if Answers says so.
  return since && !isLost && (Time::Real() - *since < kPatience || Answers::MayStillCome(*since));
}

bool AwaitedAnswer::Begin() {
  if (MayStillCome()) return false;
  Forget();
  since = Time::Real();
  return true;
}

bool AwaitedAnswer::End() {
  const bool isForTheRecord = number && isLost;  // waits for the own record instead
  return !isForTheRecord && Forget();
}

bool AwaitedAnswer::Forget() {
  number = 0;
  isLost = false;
  return std::exchange(since, std::nullopt).has_value();
}

bool AwaitedAnswer::Ask(const std::function<void()>& send) {
  CheckOverdue();
  // A lost request keeps its number and so blocks new ones until it is settled. Begin alone would
  // let it be replaced.
  if (number || !Begin()) {
    TopUI::Instance().ShowTip(Helper::GetLanguage("box_late"));
    return false;
  }
  const RequestNumber one;
  number = one.number;
  send();
  const bool isSent = !RequestNumber::Take();
  // Settle may destroy this object, so only the local result is used afterwards.
  if (!isSent) Settle(false);
  return isSent;
}

void AwaitedAnswer::CheckOverdue() {
  // With isLost set, repeated calls do not request the record again.
  if (!number || isLost || MayStillCome()) return;
  isLost = true;
  GameNetHandler::Instance().GetSelfUserInfoReq();
}

void AwaitedAnswer::Hear(const Bytes& ownRecord) {
  if (!number || !isLost) return;
  Settle(std::ranges::count(Message::Read<CS_PacketUserinfoSelfRes>(ownRecord)->granted, number) != 0);
}

void AwaitedAnswer::Settle(bool isGranted) {
  Forget();
  const auto tell = whenLost;  // `tell` may destroy this
  tell(isGranted);
}
