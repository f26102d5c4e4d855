// The festival's present: each player may take one every few hours.
#include "client/protocol/messages/item_use.hpp"
#include "client/protocol/messages/offers.hpp"
#include "server/core/days.hpp"
#include "server/player/players.hpp"
#include "server/tasks/holiday_kept.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

int SecondsLeft(Session& player) {
  // A reference into the player's saved record, not a copy.
  int& nextAt = player.My<Kept::HolidayPresent>().nextAt;
  LimitDeadline(nextAt, player.server.catalogue.Value("HOLIDAY_GIFT_CD"));
  // With nextAt at 1000, a player asking at 940 gets 60; from 1000 on the result is 0, never
  // negative.
  return std::max(nextAt - Now(), 0);
}

void DescribeHolidayPresent(Session& player, const CS_PacketHolidayRewardInfoReq&,
                            CS_PacketHolidayRewardInfoRes& answer) {
  answer.sec = SecondsLeft(player);
}

void TakePresent(Session& player, const CS_PacketHolidayRewardGetReq& request, CS_PacketItemUseRes& answer) {
  answer.id2 = request.id2;  // uses the answer message of item uses, for lack of its own
  auto& values = player.server.catalogue;
  // Both checks come before any change, so a refused request neither restarts the wait nor gives
  // an item.
  Require(values.Value("HOLIDAY_EXERCISE_OPEN"), ERROR_HOLIDAY_CLOSE);
  Require(!SecondsLeft(player), ERROR_HOLIDAY_CD);
  // Starts the wait before the present is given: taken at 1000 with a wait of 7200 seconds, the
  // next one is due at 8200.
  player.My<Kept::HolidayPresent>().nextAt = Now() + values.Value("HOLIDAY_GIFT_CD");
  answer.itemcode = values.Value("HOLIDAY_GIFT_ID");
  answer.gotcode = {answer.itemcode};
  answer.gotcnt = {1};
  Bag::Reward(player.server, player.usersn, answer.itemcode, 1);
}

const Handlers kHoliday{Answer(DescribeHolidayPresent), Answer(TakePresent)};

}  // namespace

}  // namespace Server
