/*
 * Plays a round for an inhabitant, from the start push to the request that ends it. A successful
 * start is answered with a sync request, and the sync result starts a wait for the music. Then
 * Performance turns the chart into timed requests, drawing judgements by chance from the
 * inhabitant's skill. ScheduleNext sends them one after another, and stops once the inhabitant has
 * no room or the round's serial has changed.
 */
#include "server/rooms/performers.hpp"

#include "client/protocol/messages/matches.hpp"
#include "engine/base/random.hpp"
#include "server/rooms/choices.hpp"
#include "server/rooms/rounds.hpp"
#include "server/rooms/skill.hpp"

namespace Server {

using namespace Qm;
using enum PANJUNG;

namespace {

constexpr int kSecond = 1000;  // a chart counts in milliseconds

// Seconds from the start signal to the music, filled by the opening and the countdown.
double SecondsToMusic(const Room& room) {
  constexpr double kCountDown = 5, kTeamOpening = 7, kClassicOpening = 1;  // classic counts down in the music
  const bool teams = room.info.teammode == kTeams || room.info.teammode == kCouples;
  const double opening = teams ? kTeamOpening : 0;
  // Drums in teams wait 7 + 5 = 12 seconds, classic in teams 7, and classic without teams 1.
  return room.Mode() == kClassic ? std::max(opening, kClassicOpening) : opening + kCountDown;
}

class Performance {
 public:
  Performance(Session& me, const ChartOutline& chart) : chart(chart) {
    // Tuned so that beginners win just over half of their first ladder fights, and practised players two
    // thirds.
    constexpr int kWeakest = 48, kRange = 42, kForm = 5, kForEachDifficulty = 4;
    // With a Skill of 0.5, a form of 2 and a chart one step above easy, this gives 48 + 21 + 2 - 4
    // = 67.
    skill = kWeakest + static_cast<int>(std::lround(kRange * Skill(me))) + Random(0, kForm) -
            kForEachDifficulty * (chart.diff - Choices::kEasy);
  }

  std::vector<Performers::TimedReport> Plan() {
    enum Kind { Note, Hold, Show };
    // Events at the same time keep their order of insertion, so a hold or show sees the combo or
    // miss left by a note it coincides with.
    std::multimap<int, Kind> events;
    for (int time : chart.notes) events.emplace(time, Note);
    for (int time : chart.holds) events.emplace(time, Hold);
    for (int time : chart.shows) events.emplace(time, Show);
    for (auto [time, kind] : events) {
      if (time >= reportsAt) Report(reportsAt, false);
      if (kind == Note) AddJudgement(time, PickJudgement());
      if (kind == Hold && combo) AddJudgement(time, PERFECT);
      if (kind == Show) AddShowTime(time);
    }
    // A last event at 60000 puts judgements still pending at 61000, and the end request at 62000.
    const int end = events.empty() ? 0 : events.rbegin()->first + kSecond;
    Report(end, false);
    AddReport<CS_PacketGameEndReq>(end + kSecond, [](auto& request) { request.score = 100; });
    // Faces are added three seconds ahead of their turn, so the list can be out of order.
    // Stability keeps a step's judgement before its combo, which has the same time.
    std::ranges::stable_sort(reports, {}, &Performers::TimedReport::first);
    return std::move(reports);
  }

 private:
  bool Chance(int percent) { return Random(0, 100) < percent; }

  PANJUNG PickJudgement() {
    const int slips = chart.mode == kClassic ? 2 : 4;  // a row of keys goes wrong more easily than a note
    // Each draw happens only if those before it failed. At skill 80 outside classic, 20 / 4 = 5%
    // are MISS, 6400 / 120 = 53% of the rest PERFECT, then 80% GREAT, and 80% of what remains
    // GOOD.
    if (Chance((100 - skill) / slips)) return MISS;
    if (Chance(skill * skill / 120)) return PERFECT;
    return Chance(skill) ? GREAT : chart.mode == kClassic || Chance(skill) ? GOOD : BAD;
  }

  // Classic steps are reported one by one, a stumble at once, all else once a second.
  void AddJudgement(int time, PANJUNG judgement) {
    constexpr int kBetweenStumbles = 3 * kSecond, kPerfectsToShow = 5;
    const int comboToShow = chart.mode == kFalling ? 100 : 50;
    const bool isStep = chart.mode == kClassic, missed = judgement == MISS;
    // The first judgement of a batch sets when it is due: one at 2350 is reported at 3000.
    if (pending.empty()) reportsAt = (time / kSecond + 1) * kSecond;
    pending.push_back(judgement);
    combo = missed || (isStep && judgement != PERFECT) ? 0 : combo + 1;
    lastMissed = missed;
    const bool stumbles = missed && chart.mode != kFalling && time - stumbledAt > kBetweenStumbles;
    if (stumbles) stumbledAt = time;
    if (isStep || stumbles) Report(time, missed);
    // Classic reports each step from the fifth PERFECT in a row. The other modes report multiples,
    // and need the test for a combo above 0, since 0 % 50 is 0 as well.
    if (isStep ? combo >= kPerfectsToShow : combo && combo % comboToShow == 0)
      AddReport<CS_PacketSendComboReq>(time, [&](auto& request) { request.num = combo; });
  }

  void Report(int time, bool missed) {
    if (pending.empty()) return;
    AddReport<CS_PacketGameInGameReq>(time, [&](auto& request) {
      request.echo = std::make_shared<PacketInGameEcho>();
      request.echo->panding = std::exchange(pending, {});
      request.echo->ismiss = missed;
    });
  }

  void AddShowTime(int time) {
    constexpr int kFaceChance = 40, kFaces = 4;
    const bool passed = chart.mode == kClassic ? !lastMissed : Chance(skill + 10);
    AddReport<CS_PacketSendShowtimeReq>(time, [&](auto& request) {
      request.order = ++shows;
      request.isok = passed;
      request.isfinal = shows == std::ssize(chart.shows);
    });
    if (Chance(kFaceChance))
      AddReport<CS_PacketSendFaceReq>(time + 3 * kSecond,
                                      [&](auto& request) { request.faceid = Random(1, kFaces + 1); });
  }

  template <class Request>
  void AddReport(int time, std::function<void(Request&)> fill) {
    auto request = Message::New<Request>();
    fill(*request);
    reports.emplace_back(time, request);
  }

  // Only referenced, so the chart must outlive this object.
  const ChartOutline& chart;
  std::vector<Performers::TimedReport> reports;
  int skill = 0;  // percent
  std::vector<PANJUNG> pending;
  int reportsAt = 0, stumbledAt = 0, combo = 0, shows = 0;
  bool lastMissed = false;
};

void ReportLoaded(Session& me, const CS_PacketGameStartRes& push) {
  if (push.res == ret_error_code::ERROR_NONE) me.Ask<CS_PacketGameSyncReq>(0);
}

// The reports of a round. Only the next is scheduled, and none before the music: many rounds end earlier.
struct Schedule {
  std::vector<Performers::TimedReport> reports;
  double begins;
  int round;
  std::size_t next = 0;
};

void ScheduleNext(Session& me, std::shared_ptr<Schedule> plan) {
  if (plan->next == plan->reports.size()) return;
  const auto& [time, report] = plan->reports[plan->next++];
  // Counting from the fixed start keeps delays from adding up. `report` refers into the plan,
  // which the lambda shares, so it stays valid until it is sent.
  me.After(plan->begins + static_cast<double>(time) / kSecond - Time::Real(), [plan, &report](Session& me) {
    Room* room = Rooms::Of(me);
    if (!room || Rounds::Serial(*room) != plan->round) return;
    me.Ask(0, *report);
    ScheduleNext(me, plan);
  });
}

void Perform(Session& me, const CS_PacketGameSyncRes&) {
  Room* room = Rooms::Of(me);
  if (!room || !Rounds::IsRunning(*room) || !room->IsDancer(me.usersn)) return;
  const double opening = SecondsToMusic(*room);
  // The start is fixed before the wait, so a late timer does not shift the reports. The serial
  // tells whether the same round still runs.
  me.After(opening, [begins = Time::Real() + opening, round = Rounds::Serial(*room)](Session& me) {
    Room* room = Rooms::Of(me);
    if (room && Rounds::Serial(*room) == round)
      ScheduleNext(
          me, std::make_shared<Schedule>(Performers::PlanReports(me, Rounds::Chart(*room)), begins, round));
  });
}

const Handlers kPerformers{OnInhabitantMessage(ReportLoaded), OnInhabitantMessage(Perform)};

}  // namespace

std::vector<Performers::TimedReport> Performers::PlanReports(Session& inhabitant, const ChartOutline& chart) {
  return Performance(inhabitant, chart).Plan();
}

}  // namespace Server
