// Couples in the classic mode: each step belongs to a part, which says where they stand and who dances. In
// all parts but the solo, one miss makes both stumble.
#include "client/game/classic/classic_dance_game.hpp"
#include "client/game/rhythm/dance_controller.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "client/world/avatar/dance_animator.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/effect_target.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "engine/animation/tween.hpp"

using enum Qm::TEAMIDX;

namespace {
constexpr float kMoveSeconds = 0.5f;
// A song of 150 BPM passes 150 / 120 = 1.25 to the couple dance.
constexpr float kTempoOfClips = 120;
constexpr unsigned kBoysSound = 2061, kGirlsSound = 2062;
}  // namespace

int ClassicDanceGame::GetCurrentStep() {
  SCRIPTED(ClassicDanceGame, GetCurrentStep);
  // A player's stage follows their own results, so a partner who is ahead doesn't push it on: with
  // 3 own results and 4 of the partner, the step is 3. A watcher follows whoever is furthest.
  const bool watches = IsWatching();
  std::size_t steps = 0;
  for (auto& [id, results] : playerJudgedOk)
    if (watches || id == m_MyUserSn) steps = std::max(steps, results.size());
  return static_cast<int>(steps);
}

int ClassicDanceGame::GetCurrentCouplePart() {
  SCRIPTED(ClassicDanceGame, GetCurrentCouplePart);
  const int step = GetCurrentStep();
  // The step is a count from 1, while the controller's lists start at 0. Before the first result
  // there is no entry to look up.
  return step == 0 ? kSolo : m_Controller->getCouplePart(step - 1);
}

// Results for later steps are counted when the stage reaches them.
void ClassicDanceGame::OnCoupleStepResult(int player, bool miss) {
  const int step = GetCurrentStep();
  // The first result of a new step starts it for everyone, and BeginCoupleStep already takes this
  // result into account.
  if (step != m_CurrentCoupleStep) return BeginCoupleStep(step);
  // A player behind or ahead of the stage changes nothing now.
  if (std::ssize(playerJudgedOk[player]) != step) return;
  if (m_CurrentCouplePart == kSolo) {
    if (const auto dancer = DancerOf(player)) dancer->PlayIsMissed(miss);
    return;
  }
  // Teams start a step as successful, so a hit needs no action.
  if (!miss || !m_RoleDatas.contains(player)) return;
  const auto team = m_RoleDatas[player]->mTeamIdx;
  // The exchange returns the old state. If the team has already stumbled on this step, a second
  // miss doesn't start the animation again.
  if (!std::exchange(teamJudgedOk[step - 1].try_emplace(team, true).first->second, false)) return;
  for (auto& dancer : DancersOfBothTeams())
    if (dancer.isRed == (team == TEAM_RED)) DanceCoupleStep(dancer);
}

void ClassicDanceGame::BeginCoupleStep(int step) {
  // Set first, since the part and the dances below are looked up by it.
  m_CurrentCoupleStep = step;
  if (const int part = GetCurrentCouplePart(); std::exchange(m_CurrentCouplePart, part) != part)
    ChangeCouplePart();
  if (step < 1) return;
  auto& teams = teamJudgedOk[step - 1];
  // Fills in both teams because DanceCoupleStep reads them with operator[], where an absent team
  // would come out as false, a miss.
  for (auto team : {TEAM_RED, TEAM_BLUE}) teams.try_emplace(team, true);
  // Picks up misses that arrived early. If the partner already has 5 results when the stage
  // reaches step 4, the partner's fourth one counts here.
  for (auto& [id, results] : playerJudgedOk)
    if (std::ssize(results) >= step && !results[step - 1] && m_RoleDatas.contains(id))
      teams[m_RoleDatas[id]->mTeamIdx] = false;
  for (auto& dancer : DancersOfBothTeams()) DanceCoupleStep(dancer);
}

void ClassicDanceGame::DanceCoupleStep(const Dancer& dancer) {
  const int index = m_CurrentCoupleStep - 1;
  const bool missed = !teamJudgedOk[index][dancer.isRed ? TEAM_RED : TEAM_BLUE];
  const auto moves = DancerOf(dancer.id);
  switch (m_CurrentCouplePart) {
    case kSolo:
      // A dancer whose result hasn't arrived yet is left alone; OnCoupleStepResult animates them
      // later.
      if (auto& results = playerJudgedOk[dancer.id]; index < std::ssize(results))
        moves->PlayIsMissed(!results[index]);
      break;
    case kBoysTime:
    case kGirlsTime:
      // The named gender dances, and the partner cheers or reacts to the miss.
      if (dancer.gender == (m_CurrentCouplePart == kBoysTime ? Gender::Boy : Gender::Girl))
        moves->PlayIsMissed(missed);
      else
        moves->playCheerUp(missed);
      break;
    case kCoupleDance:
      moves->PlayCoupleDance(m_Controller->getCoupleDance(index), missed,
                             static_cast<float>(m_SongData->BPM()) / kTempoOfClips);
      break;
    case kCouplePose:
      moves->PlayIsMissed(missed);
      break;
  }
}

void ClassicDanceGame::ChangeCouplePart() {
  SCRIPTED(ClassicDanceGame, ChangeCouplePart);
  const int part = m_CurrentCouplePart;
  if (part == kBoysTime || part == kGirlsTime) {
    const char* banner = part == kBoysTime ? "OnBoysTime" : "OnGirlsTime";
    // Stops a banner still running from an earlier part, so that two routines don't switch it at
    // once.
    StopRoutine(banner);
    StartRoutine(banner);
    if (Stage()) PlaceSoloist(part == kBoysTime ? Gender::Boy : Gender::Girl);
  } else if (Stage() && (part == kCoupleDance || part == kCouplePose)) {
    // A dancer without a mark stays where they are. For the pose they take the mark's direction,
    // for the dance a rotation of zero.
    for (auto& dancer : DancersOfBothTeams())
      if (Node* mark = Mark(Stage()->positionsCouple, dancer.CoupleMarkIndex())) {
        Walk(dancer.role, mark);
        Turn(dancer.role, part == kCouplePose ? mark->Angles() : Vector3(0));
      }
    MoveHearts(Stage()->positionsCouple);
  }
}

// Walks around the partner, who comes the other way.
void ClassicDanceGame::WalkAroundPartner(Role* role, Node* mark, Vector3 front) {
  constexpr float kBow = 0.9f;  // the curve's middle is half as far off the line
  // The mark lies on the floor, so the figure is raised by the height of its shoes.
  const Vector3 from = role->node->Position(), to = mark->Position() + Vector3(0, role->mShoesHeight, 0);
  // The middle point lies behind the straight line as seen from the mark. From x = -1 to x = 1
  // with front along z, it is at z = -0.9.
  Tween::MoveAlong(role->node, {from, (from + to) / 2.0f - front * kBow, to}, kMoveSeconds, false)
      .With(Ease::OutQuad);
}

// Each couple has two marks: the first for the soloist, the second for the partner.
void ClassicDanceGame::PlaceSoloist(Gender soloist) {
  const Marks& marks = Stage()->positionsCoupleSingle;
  for (auto& dancer : DancersOfBothTeams()) {
    // Marks 0 and 1 belong to the red couple, 2 and 3 to the blue one.
    Node *front = Mark(marks, dancer.isRed ? 0 : 2), *aside = Mark(marks, dancer.isRed ? 1 : 3);
    if (!front || !aside || dancer.CoupleMarkIndex() < 0) continue;
    Node* figure = dancer.role->node;
    if (soloist == Gender::Girl) dancer.role->SetDirection({0, 0, 1});
    if (dancer.gender == soloist) {
      Walk(dancer.role, front);
      Turn(dancer.role, front->Angles());
      continue;
    }
    WalkAroundPartner(dancer.role, aside, front->Forward());
    // The partner should end up facing the soloist, but is still at the start of the walk. The
    // direction between the two marks is therefore added to the present position; aiming at the
    // front mark itself would give the angle from the wrong place.
    Tween::LookAt(figure, figure->Position() + front->Position() - aside->Position(), kMoveSeconds);
  }
  // The hearts go with the partners, to the second mark of each couple.
  for (auto [heart, aside] :
       {std::pair(m_EffectHeartRed, Mark(marks, 1)), std::pair(m_EffectHeartBlue, Mark(marks, 3))})
    if (heart && aside)
      Tween::Move(heart->node, aside->Position() + m_EffectHeartOffset, kMoveSeconds, false)
          .With(Ease::OutQuad);
}

Routine ClassicDanceGame::OnBoysTime() {
  SCRIPTED_ROUTINE(ClassicDanceGame, OnBoysTime);
  co_await ShowBanner(m_BoysTime, kBoysSound);
}

Routine ClassicDanceGame::OnGirlsTime() {
  SCRIPTED_ROUTINE(ClassicDanceGame, OnGirlsTime);
  co_await ShowBanner(m_GirlsTime, kGirlsSound);
}

Routine ClassicDanceGame::ShowBanner(Ref<Node> banner, unsigned sound) {
  // The dancers' half-second move is over before the banner appears.
  co_await Seconds(1);
  banner->SetActive(true);
  PlaySound(sound);
  co_await Seconds(1);
  banner->SetActive(false);
}
