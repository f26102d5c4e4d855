// The ranking of couples.
#include "client/protocol/messages/quests.hpp"
#include "server/core/damaged_record.hpp"
#include "server/core/days.hpp"
#include "server/couples/couples.hpp"
#include "server/social/rankings.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr std::size_t kMostShown = 50;

// The couples by closeness, sorted on demand after a change.
struct SortedCouples {
  // Without a value, the order is out of date and the next CouplesByCloseness builds it anew.
  std::optional<std::vector<int>> couples;
};

std::shared_ptr<PacketRankInfo> RankingRow(GameServer& server, int number, int place) {
  // Info returns null for a couple without partners. The ranking holds none of those, so the
  // result is used unchecked.
  auto couple = Couples::Info(server, number);
  auto line = std::make_shared<PacketRankInfo>();
  line->rank = place;
  line->usersn = couple->malesn;
  line->nick = couple->malenick;
  line->level = couple->malelevel;
  line->icon = couple->maleicon;
  line->url = couple->maleurl;
  line->urlmd5 = couple->malemd5;
  line->gender = couple->malegender;
  line->couplesn = couple->femalesn;
  line->couplenick = couple->femalenick;
  line->couplelevel = couple->femalelevel;
  line->coupleicon = couple->femaleicon;
  line->coupleurl = couple->femaleurl;
  line->coupleurlmd5 = couple->femalemd5;
  line->couplegender = couple->femalegender;
  line->coupleid = number;
  line->couplename = couple->name;
  line->couple_status = couple->couplestatus;
  // Days count from 1: anything below kDay gives 1, and exactly kDay gives 2.
  line->coupleday = couple->couplesec / kDay + 1;
  line->closelevel = couple->closelevel;
  line->closelexp = couple->closeexp;
  return line;
}

// Lists the closest couples, then the player's own if it is not among them.
void List(Session& player, const Rankings::ListRequested& asked) {
  if (asked.type != RANK_TYPE::RANK_TYPE_COUPLE) return;
  auto& server = player.server;
  // Refers to the kept ranking itself, so nothing called in the loop below may forget it.
  const auto& couples = Couples::CouplesByCloseness(server);
  const int own = Couples::Of(server, player.usersn);
  asked.answer.myrank = own ? Couples::RankOf(server, own) : 0;
  // Runs through the whole list because the own couple may stand anywhere. At index 70 it becomes
  // the 51st row, with rank 71.
  for (std::size_t i = 0; i < couples.size(); ++i)
    if (i < kMostShown || couples[i] == own)
      SkipIfDamaged(server, [&] {
        asked.answer.rankinfo.push_back(RankingRow(server, couples[i], static_cast<int>(i) + 1));
      });
}

const Handlers kClosest{When(List)};

}  // namespace

// Ends the life of the vector that CouplesByCloseness returned, so callers must not hold on to
// that reference across a change.
void Couples::ForgetRanking(GameServer& server) { server.notes.Of<SortedCouples>().couples = std::nullopt; }

const std::vector<int>& Couples::CouplesByCloseness(GameServer& server) {
  auto& known = server.notes.Of<SortedCouples>().couples;
  if (known) return *known;
  auto& couples = known.emplace(server.store.Numbers<Kept::Couple>());
  // Also leaves out the emptied records of separated couples.
  std::erase_if(couples, [&](int couple) {
    bool isThere = false;  // a damaged record gets no place
    SkipIfDamaged(server, [&] { isThere = !Get(server, couple).partners.empty(); });
    return !isThere;
  });
  std::ranges::stable_sort(couples, std::greater(), [&](int number) {
    auto& couple = Get(server, number);
    // The level decides first: level 3 with closeness 10 stands before level 2 with 900.
    return std::pair(couple.level, couple.closeness);
  });
  return couples;
}

// Places count from 1; 0 means that the couple is not ranked.
int Couples::RankOf(GameServer& server, int couple) {
  auto& couples = CouplesByCloseness(server);
  const auto place = std::ranges::find(couples, couple) - couples.begin();
  return place == std::ssize(couples) ? 0 : static_cast<int>(place) + 1;
}

}  // namespace Server
