// The daily sign-in: one reward a day, from a list that restarts at its end.
#include "client/config/rows/events.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "server/core/days.hpp"
#include "server/player/players.hpp"
#include "server/tasks/deeds.hpp"
#include "server/tasks/tasks_kept.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;

namespace {

bool HasSignedToday(Session& player) { return player.My<Kept::SignIns>().lastDay == DayOf(Now()); }

Kept::SignIns& CurrentSheet(Session& player) {
  auto& sheet = player.My<Kept::SignIns>();
  // The restart waits for a day that is not yet signed. With 30 rows, the count stays 30 for the
  // rest of the day of the last reward, and becomes 0 on the first look afterwards.
  if (!HasSignedToday(player) && sheet.count >= std::ssize(player.server.Rows<SignInfo>("dailysign")))
    sheet.count = 0;
  return sheet;
}

void DescribeSignIns(Session& player, const CS_PacketSignInfoReq&, CS_PacketSignInfoRes& answer) {
  answer.signday = CurrentSheet(player).count;
  answer.signed_today = HasSignedToday(player);
}

void SignIn(Session& player, const CS_PacketSignGetReq&, CS_PacketSignGetRes&) {
  auto& server = player.server;
  Require(!HasSignedToday(player), ret_error_code::ERROR_QUEST_GET_ALREADY);
  // Must run before `lastDay` is set below: once today counts as signed, a full sheet no longer
  // restarts.
  auto& sheet = CurrentSheet(player);
  auto& rows = server.Rows<SignInfo>("dailysign");
  // The count is raised before the search, so a fresh sheet at 0 takes the row with id 1.
  const auto row = std::ranges::find(rows, ++sheet.count, &SignInfo::id);
  Require(row != rows.end(), ret_error_code::ERROR_OPERATE_FAILED);
  sheet.lastDay = DayOf(Now());
  auto& base = Players::Base(server, player.usersn);
  // A row with count 2, ratio 3 and VIP level 4 gives 6 items from VIP 4 on, and 2 below.
  Bag::Reward(server, player.usersn,
              base.gender == GENDER::GENDER_MALE ? row->male_rewardid : row->female_rewardid,
              row->cnt > 0 && base.vip >= row->viplevel ? row->cnt * row->ratio : row->cnt);
  Dots::Clear(server, player.usersn, REDPOINT::REDPOINT_SIGN);
  Deeds::Count(server, player.usersn, Deed::SignIn);
}

template <class Occasion>
void LightDotUnlessSigned(Session& player, const Occasion&) {
  if (!player.isInhabitant && !HasSignedToday(player))
    Dots::Light(player.server, player.usersn, REDPOINT::REDPOINT_SIGN);
}

// New days are handled as well as arrivals, so that a player who stays online past midnight gets
// the dot too.
const Handlers kSignIn{Answer(DescribeSignIns), Answer(SignIn), When<Square::Arrived>(LightDotUnlessSigned),
                       When<NewDay>(LightDotUnlessSigned)};

}  // namespace

}  // namespace Server
