/*
 * Moves, animates, dresses and labels a baby's model. `Update` sends it after its owner or,
 * without one, along a walk computed from the server's clock; static and stopped babies and those
 * playing a clip are skipped. `PlayAnimation` takes the baby out of that movement by setting
 * `m_IsAnimation`, and `BeginIdle` hands it back when the clip is over. Clothes and effects are
 * kept by name in `_Parts`, so that whatever was attached under a name can be destroyed together.
 * Blinking runs apart from all this, in a chain of two routines.
 */
#include "client/world/avatar/baby.hpp"

#include <random>

#include "client/core/prefab_manager.hpp"
#include "client/net/client.hpp"
#include "client/resources/resource_loader.hpp"
#include "client/world/avatar/baby_name_board.hpp"
#include "client/world/avatar/bones.hpp"
#include "client/world/avatar/name_board_controller.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/base/random.hpp"

CLASS(Baby, Companion);
FIELDS(Baby, m_Owner, m_TargetPos, m_Animator, m_Speed, m_IsRun, m_RunDir, m_Pos, babyData, mShowName,
       mNamePosition, mNameBoard, mBodyBones, mBody, m_isStop, m_isStatic, m_IsAnimation, m_isPlaying,
       m_Position, m_Rotation, mFace, mPlayExpression, mExpressions, idletime, BLINK_QUATER_TIME,
       BLINK_LOOP_TIME);
MAY_BE_NONE(Baby, m_Owner);
MAY_BE_NONE(Baby, Follow, role);
MAY_BE_NONE(Baby, CheckExpression, expression);

namespace {

constexpr int kStages = 3, kHiddenLayer = 31, kFeedSound = 2075;
constexpr float kThere = 0.01f, kOutOfReach = 8;  // beyond `kOutOfReach` the baby teleports
constexpr float kHurry = 3;                       // units a second per unit of distance
constexpr float kShortest = 1, kLongest = 5;      // seconds for which a baby idles or runs
constexpr float kFadeSeconds = 0.15f, kFeedSeconds = 2;
constexpr float kSpeeds[] = {0.1f, 0.2f, 0.3f};
constexpr const char *kEffects = "Effect/fx_p/fx_3d/", *kFaces = "models/babies/faces/";
constexpr double kWander = 600;                       // seconds after which the path restarts
constexpr double kByClock = -1;                       // marks `idletime` during `Begin`
const Vector3 kAtTheSide(0.2f * Baby::kScale, 0, 0);  // on the right: pets go on the left

// Anything outside 1 to 3 counts as stage 1, so an `evol` of 5 loads the first body, and the
// result minus one is a valid index into `kSpeeds`.
int GrowthStageOf(int evol) { return evol >= 1 && evol <= kStages ? evol : 1; }
std::string Body(int evol) { return Format("Avatar/Baby_body_{0}", GrowthStageOf(evol)); }

// A random walk, but the same in every client: seeded by the baby and the server's clock.
struct Wandering {
  bool runs = false;
  Vector3 place, way{0};
  double left = 0;  // seconds until the next run or rest

  Wandering(int baby, float speed) {
    const auto& client = Client::Instance();
    // The local clock supplies the fraction, so that the walk advances within a server second. At
    // server time 1207 and local time 83.25, `now` is 1207.25: 7.25 seconds into period 2.
    const double now = client.ServerTime() + std::fmod(Time::Real(), 1);  // ServerTime is integral
    const double wanders = std::fmod(now, kWander);
    std::seed_seq seed{baby, static_cast<int>(now / kWander)};
    std::minstd_rand chance(seed);
    // Scaled by hand because standard distributions may give different numbers in different
    // libraries, while `seed_seq` and `minstd_rand` are specified exactly.
    auto between = [&](float from, float to) {
      return from + (to - from) * static_cast<float>(chance() - chance.min()) /
                        static_cast<float>(chance.max() - chance.min());
    };
    place = Vector3(between(-1, 1), 0, between(-1, 1));  // keeps two babies apart
    // Replays the period from its start, a rest first, until a phase outlasts the present. If
    // `wanders` is 4 and the phases last 3 and 2 seconds, the baby has been running for 1 second
    // and `left` is 1. Phases last at least a second, so 600 rounds are the limit.
    for (double time = 0;; runs = !runs) {
      const double lasts = between(kShortest, kLongest);
      if (runs) way = Vector3(between(-1, 1), 0, between(-1, 1)) * Baby::kScale - place;
      // The last run counts only up to the present, so `place` is where the baby is now. Time, not
      // the target, ends a run: it may stop short of the point or go past it.
      if (runs) place += Normalized(way) * speed * static_cast<float>(std::min(lasts, wanders - time));
      if ((time += lasts) <= wanders) continue;
      left = time - wanders;
      return;
    }
  }
};

}  // namespace

std::string Baby::PathOf(int evol) {
  SCRIPTED_STATIC(Baby, PathOf, evol);
  return Body(evol) + ".prefab";
}

// Returns null if the prefab does not load; `data` and `parent` must not be null. `Add` comes
// before the fields are filled, and the controller below needs the animator that `Wake` fetches.
Maybe<Baby> Baby::CreateBaby(std::shared_ptr<BabyData> data, Node* parent, bool isstatic) {
  SCRIPTED_STATIC(Baby, CreateBaby, data, parent, isstatic);
  Node* body = PrefabManager::Load(Body(data->evol), parent);
  if (!body) return nullptr;
  body->SetLayerOfTree(parent->layer);
  Baby* baby = body->Add<Baby>();
  baby->babyData = std::make_shared<BabyData>(data);
  baby->mBody = body;
  baby->m_isStatic = isstatic;
  baby->mBodyBones = body->Get<Bones>();
  baby->mNamePosition = baby->mBodyBones->GetBone("Name");
  const int stage = GrowthStageOf(data->evol);
  // A male of stage 2 gets "b_baby_lv02". An `evol` out of range gets the "g" controller of stage
  // 1, whatever the gender.
  const bool isBoy = stage == data->evol && data->gender == Qm::GENDER::GENDER_MALE;
  baby->m_Animator->SetController(Assets::Load<AnimationController>(
      Format("Motion/Pet/{0}_baby_lv0{1}.controller", isBoy ? "b" : "g", stage)));
  // `at` throws if the data has fewer than `kPlaces` parts.
  for (int site = 0; site < BabyData::kPlaces; ++site)
    baby->ChangePart(site, baby->babyData->mParts.at(static_cast<std::size_t>(site)));
  // For stage 3 this is 0.3 * 2.5 = 0.75 units a second.
  baby->m_Speed = kSpeeds[stage - 1] * kScale;
  return baby;
}

void Baby::Wake() {
  Companion::Wake();
  m_Animator = node->Get<Animator>();
  m_Pos = kAtTheSide;
}

void Baby::Start() {
  // The jump is left out while the owner's player holds a position in the social room.
  if (m_Owner && (!m_Owner->player || m_Owner->player->pos == Qm::SOCIAL_ROOM_POS::POS_NONE)) JumpToOwner();
  if (!m_IsAnimation && m_Animator->State() != "lvup") Begin(false);  // unless a window has started a clip
}

void Baby::OnDestroy() {
  Companion::OnDestroy();
  if (!mNameBoard) return;
  // Goes through `ShowName` so that `mShowName` is cleared and scripts hear of it before the board
  // is destroyed.
  ShowName(false, false);
  Destroy(mNameBoard->node);
}

// Movement

void Baby::Play(const std::string& state) {
  // Callers may ask for the same state in every frame; fading again would restart the clip.
  if (m_Animator->State() != state) m_Animator->CrossFade(state, kFadeSeconds);
}

// `RandomRun` and `BeginIdle` can be replaced by scripts. The C++ versions leave the mark in
// `idletime` alone, so if it is still there afterwards, the clock stays in charge and the former
// time is put back. Any other value is a script's own deadline, which `Wander` then respects.
bool Baby::Begin(bool run) {
  idletime = kByClock;
  run ? RandomRun() : BeginIdle();
  const bool isByClock = idletime == kByClock;
  if (isByClock) idletime = wanderIdleTime;
  return isByClock;
}

void Baby::BeginIdle() {
  SCRIPTED(Baby, BeginIdle);
  m_IsAnimation = m_IsRun = false;
  Play("daiji_01");
  // Reached with a real time only when called from outside `Begin`, in which case the rest gets
  // its own length of 1 to 5 seconds.
  if (idletime != kByClock) idletime = Time::Real() + Random(kShortest, kLongest);
}

void Baby::Follow(Role* role) {
  SCRIPTED(Baby, Follow, role);
  m_Owner = role;
}

// Turns the baby to its default direction both when stopping and when resuming. `Update` does
// nothing while `m_isStop` is set, so the idle clip has to be started here.
void Baby::Stop(bool stop) {
  SCRIPTED(Baby, Stop, stop);
  node->SetLocalRotation(Quaternion(1, 0, 0, 0));
  m_isStop = stop;
  if (stop) Play("daiji_01");
}

void Baby::Update() {
  if (m_isStatic || m_IsAnimation || m_isStop) return;
  m_Owner ? FollowOwner() : Wander();
}

// The result is in the coordinates of the owner's parent, which is why the baby must share that
// parent. The shoes' height is taken off so that the baby stands on the floor. With an unturned
// owner of scale 1 at (10, 0.1, 5) and shoes of 0.1, `m_Pos` of (0.5, 0, 0) gives (10.5, 0, 5).
Vector3 Baby::PlaceBesideOwner() const {
  const Node& owner = *m_Owner->node;
  const Vector3 floor = owner.LocalPosition() - Vector3(0, m_Owner->mShoesHeight, 0);
  return floor + owner.LocalRotation() * (m_Pos * owner.LocalScale());
}

void Baby::JumpToOwner() {
  const Node& owner = *m_Owner->node;
  // The parent must change first, since the position and rotation set next are local to it.
  if (node->Parent() != owner.Parent()) node->SetParent(owner.Parent(), false);
  node->SetLocalPosition(m_TargetPos = PlaceBesideOwner());
  node->SetLocalRotation(owner.LocalRotation());
  if (m_IsRun) Begin(false);
}

void Baby::CheckTargetPos() {
  SCRIPTED(Baby, CheckTargetPos);
  const Vector3 place = PlaceBesideOwner();
  // Small differences are ignored, or rounding would keep a baby that has arrived running.
  if (glm::distance(place, node->LocalPosition()) <= kThere) return;
  m_TargetPos = place;
  m_IsRun = true;
  Play("run");
}

void Baby::MoveAlong(Vector3 way, float distance) {
  // Only the level part of the way turns the baby, so it stays upright on slopes. A nearly
  // vertical way has no usable heading, and the old rotation is kept.
  if (const Vector3 level(way.x, 0, way.z); glm::length(level) > kThere)
    node->SetLocalRotation(LookRotation(level));
  node->SetLocalPosition(node->LocalPosition() + Normalized(way) * distance);
}

void Baby::FollowOwner() {
  const Node& owner = *m_Owner->node;
  if (node->layer != owner.layer) node->SetLayerOfTree(owner.layer);  // the owner is hidden, or in a preview
  if (node->Parent() != owner.Parent()) return JumpToOwner();
  CheckTargetPos();
  if (!m_IsRun) return;
  const Vector3 way = m_TargetPos - node->LocalPosition();
  // The farther behind, the faster: at a distance of 2 it moves 6 units a second. At stage 3 the
  // minimum of 0.75 takes over below a distance of 0.25.
  const float distance = glm::length(way), step = std::max(m_Speed, distance * kHurry) * Time::Frame();
  // The last step is a jump too, which puts the baby exactly in place, turns it like its owner and
  // ends the run.
  if (distance - step < kThere || distance > kOutOfReach) return JumpToOwner();
  MoveAlong(way, step);
}

void Baby::RandomRun() {
  SCRIPTED(Baby, RandomRun);
  m_IsRun = true;
  Play("run");
  // Under `Begin` the direction and end of the run come from `Wandering`, so nothing random may be
  // chosen here.
  if (idletime == kByClock) return;
  // Heads for a random point up to 2.5 units from the parent's origin on each axis. The length of
  // `m_RunDir` does not matter, because `MoveAlong` normalizes it.
  m_RunDir = Vector3(Random(-1.0f, 1.0f), 0, Random(-1.0f, 1.0f)) * kScale - node->LocalPosition();
  idletime = Time::Real() + Random(kShortest, kLongest);
}

// Follows `Wandering`, unless a script has started a run or a rest, which lasts until `idletime`. After a
// delay the baby hurries to its current place.
void Baby::Wander() {
  // An `idletime` that differs from `wanderIdleTime` was not set by the clock's walk, so that
  // phase is played to its end first.
  if (idletime != wanderIdleTime && Time::Real() < idletime) {
    if (m_IsRun) MoveAlong(m_RunDir, m_Speed * Time::Frame());
    return;
  }
  const Wandering now(babyData->id, m_Speed);
  const double changes = Time::Real() + now.left;
  m_TargetPos = now.place, m_RunDir = now.way;
  const Vector3 way = m_TargetPos - node->LocalPosition();
  const float distance = glm::length(way);
  // A resting baby that is away from its place still has to run there, for instance after a
  // script's run.
  if (const bool runs = now.runs || distance > kThere; runs != m_IsRun) {
    if (!Begin(runs)) return;
    if (m_RunDir != now.way) {  // redirected by a script
      // `wanderIdleTime` is left as it was, so the test at the top now lets the script's direction
      // stand until the phase changes.
      idletime = changes;
      return;
    }
  }
  idletime = wanderIdleTime = changes;
  // Adding the distance lets a late baby catch up: at 0.75 and 2 units behind it moves 2.75 units
  // a second. `std::min` keeps it from overshooting.
  if (m_IsRun) MoveAlong(way, std::min(distance, (m_Speed + distance) * Time::Frame()));
}

// One-off clips

void Baby::PlayAnimation(std::string animation) {
  SCRIPTED(Baby, PlayAnimation, animation);
  m_IsAnimation = true;
  m_IsRun = false;
  m_Animator->Play(animation);
  // Restarting the routine keeps the end of an earlier clip from cutting this one short.
  StopRoutine("PlayingAnimation");
  StartRoutine("PlayingAnimation");
}

Routine Baby::PlayingAnimation() {
  SCRIPTED_ROUTINE(Baby, PlayingAnimation);
  // A frame passes before `Length` is read, so that the animator can take up the new clip.
  co_await NextFrame();
  co_await Seconds(m_Animator->Length());
  m_isPlaying = false;
  Begin(false);
  // Only `OnPlay` saves a position. Taking it out with `std::exchange` keeps a later clip, such as
  // eating, from moving the baby back again.
  if (m_Position == Vector3(0)) co_return;
  node->SetLocalPosition(std::exchange(m_Position, Vector3(0)));
  node->SetLocalAngles(m_Rotation);
}

void Baby::OnFeed(int feed) {
  SCRIPTED(Baby, OnFeed, feed);
  // Feeding during another clip leaves that clip running and shows just the gain on the board.
  if (!m_IsAnimation) {
    PlayAnimation("eat");
    SoundController::Instance->PlaySoundEffect(kFeedSound);
    StopRoutine("ShowFeedEffect");
    StartRoutine("ShowFeedEffect");
  }
  if (mNameBoard) mNameBoard->OnAddFeed(feed);
}

Routine Baby::ShowFeedEffect() {
  SCRIPTED_ROUTINE(Baby, ShowFeedEffect);
  // A restarted routine never reached its own removal below, so the earlier effect is cleared
  // here.
  RemovePart("Effect");
  // True for stages 1 to 3 only; others have no effect of their own.
  if (babyData->evol == GrowthStageOf(babyData->evol))
    if (Node* effect = PrefabManager::Load(Format("{0}fx_baobao_eat_{1}", kEffects, babyData->evol), node))
      AddPart("Effect", effect);
  co_await Seconds(kFeedSeconds);
  RemovePart("Effect");
}

void Baby::OnPlay(std::string animation, int happy) {
  SCRIPTED(Baby, OnPlay, animation, happy);
  m_isPlaying = true;
  PlayAnimation(animation);
  if (mNameBoard) mNameBoard->OnAddHappy(happy);
  // Saved in time although the clip has started, because `PlayingAnimation` waits at least a frame
  // before it looks.
  m_Position = node->LocalPosition();
  m_Rotation = node->LocalAngles();
}

void Baby::AddActivity(int activity) {
  SCRIPTED(Baby, AddActivity, activity);
  if (mNameBoard) mNameBoard->OnAddActivity(activity);
}

// Clothes

void Baby::UpdateBaby(std::shared_ptr<BabyData> data) {
  SCRIPTED(Baby, UpdateBaby, data);
  // The new data is in place before any part changes, so scripts called from `ChangePart` see it.
  // Parts {5, 7} becoming {5, 9} change site 1 only. Body, controller and speed stay as
  // `CreateBaby` set them.
  const auto before = std::exchange(babyData, std::make_shared<BabyData>(data));
  for (std::size_t site = 0; site < before->mParts.size(); ++site)
    if (const int id = babyData->mParts.at(site); id != before->mParts[site])
      ChangePart(static_cast<int>(site), id);
  if (mNameBoard) mNameBoard->UpdateData();
}

void Baby::ChangePart(int site, int id) { SCRIPTED(Baby, ChangePart, site, id); }
void Baby::ChangePart(int site, Node* part) {
  SCRIPTED(Baby, ChangePart, site, part);
  const std::string name = NameOf(static_cast<BabyPart>(site));
  // `AddPart` appends, so without this the old clothes would stay on under the new ones.
  RemovePart(name);
  ModifyBones(name, part);
}

void Baby::ModifyBones(std::string name, Node* part) {
  SCRIPTED(Baby, ModifyBones, name, part);
  // What `Carry` returns is recorded, since that is what `RemovePart` must destroy later.
  AddPart(name, mBodyBones->Carry(name, part));
}

void Baby::AddPart(std::string name, Node* go) {
  SCRIPTED(Baby, AddPart, name, go);
  _Parts[name].push_back(go);
}

void Baby::RemovePart(std::string name) {
  SCRIPTED(Baby, RemovePart, name);
  // The entry leaves the map before its objects are destroyed; an unknown name does nothing.
  if (auto found = _Parts.extract(name))
    for (auto& object : found.mapped()) Destroy(object);
}
void Baby::RemovePart(BabyPart part) {
  SCRIPTED(Baby, RemovePart, part);
  RemovePart(std::string(NameOf(part)));
}

void Baby::ShowHola(bool show) {
  SCRIPTED(Baby, ShowHola, show);
  // Removed even when showing, so that repeated calls do not stack rings.
  RemovePart("Hola");
  const bool isBoy = babyData->gender == Qm::GENDER::GENDER_MALE;
  if (!show || (!isBoy && babyData->gender != Qm::GENDER::GENDER_FEMALE)) return;
  if (Node* ring = PrefabManager::Load(
          kEffects + std::string(isBoy ? "fx_b_jiaodiguanghuan" : "fx_g_jiaodiguagnhuan"), node))
    AddPart("Hola", ring);
}

// Name board

void Baby::ShowName(bool show, bool isExtra) {
  SCRIPTED(Baby, ShowName, show, isExtra);
  mShowName = show;
  if (!show) {
    if (mNameBoard) mNameBoard->setShow(false, false);
    return;
  }
  // An existing board is reused with fresh text; `isExtra` picks the controller only when a board
  // is created. Creation may fail, hence the check that follows.
  if (mNameBoard)
    mNameBoard->UpdateData();
  else
    mNameBoard =
        isExtra ? NameBoradController2::CreateNameBoard(this) : NameBoardController::CreateNameBoard(this);
  if (mNameBoard) mNameBoard->setShow(true, isExtra);
}

void Baby::LateUpdate() {
  // Done after `Update`, so that the board follows the position reached in this frame.
  // `CheckNameBoard` itself relies on the board being there.
  if (mShowName && mNameBoard) CheckNameBoard();
}

void Baby::CheckNameBoard() {
  SCRIPTED(Baby, CheckNameBoard);
  mNameBoard->UpdatePosition(
      NameBoards::PlaceOver(*mNamePosition, mNameBoard->SceneCamera(), mNameBoard->BoardCamera()));
}

void Baby::SetSelect(bool selected) {
  SCRIPTED(Baby, SetSelect, selected);
  if (mNameBoard) mNameBoard->m_Select->node->SetActive(selected);
  ShowHola(selected);
}

void Baby::ShowInTask(bool show) {
  SCRIPTED(Baby, ShowInTask, show);
  if (mNameBoard) mNameBoard->m_InTask->SetActive(show);
}

void Baby::Hide(bool hide) {
  SCRIPTED(Baby, Hide, hide);
  node->SetLayerOfTree(hide ? kHiddenLayer : 0);
  if (mNameBoard) mNameBoard->node->SetActive(!hide);
}

void Baby::SetVisible(bool visible) {
  Companion::SetVisible(visible);
  // A visible baby shows its board only if `ShowName` has asked for it.
  if (mNameBoard) mNameBoard->node->SetActive(visible && mShowName);
}

// Face

void Baby::CheckExpression(std::shared_ptr<Expression> expression) {
  SCRIPTED(Baby, CheckExpression, expression);
  // The running loop indexes `mExpressions`, so it is stopped before the list is replaced. A null
  // expression ends the blinking.
  StopExpression();
  mExpressions.clear();
  if (!expression) return;
  std::map<std::string_view, std::shared_ptr<Texture>> known;
  for (auto& name : expression->Textures) {
    // Each name is loaded once, however often it occurs: a, b, a takes two loads and three
    // entries.
    auto [entry, isNew] = known.try_emplace(name);
    if (isNew) entry->second = Assets::Load<Texture>(Format("{0}{1}.png", kFaces, name));
    mExpressions.push_back(entry->second);
  }
  // Ends the cycle on the first face, which `LoopExpression` holds longest: a, b, c becomes a, b,
  // c, a.
  if (!mExpressions.empty()) mExpressions.push_back(mExpressions.front());
  if (mFace && !mExpressions.empty()) mFace->SetMainTexture(mExpressions.front());
  PlayExpression();
}

void Baby::OnEnable() { PlayExpression(); }

void Baby::PlayExpression() {
  SCRIPTED(Baby, PlayExpression);
  // `BeginExpression` finishes once it has started the loop, so both handles must be checked to
  // avoid two blinks at once. A baby that is inactive now gets its start from `OnEnable`.
  const bool isBlinking =
      (mBeginCoroutine && !mBeginCoroutine->IsDone()) || (mLoopCoroutine && !mLoopCoroutine->IsDone());
  if (!mExpressions.empty() && !mPlayExpression && !isBlinking && IsActive())
    mBeginCoroutine = Run(BeginExpression());
}

void Baby::StopExpression() {
  SCRIPTED(Baby, StopExpression);
  for (auto* routine : {&mBeginCoroutine, &mLoopCoroutine})
    if (auto running = std::exchange(*routine, nullptr)) Routines::Stop(running);
  mPlayExpression = false;
}

Routine Baby::BeginExpression() {
  SCRIPTED_ROUTINE(Baby, BeginExpression);
  if (mFace) mFace->SetMainTexture(mExpressions.at(0));
  co_await Seconds(Random(0.0f, BLINK_LOOP_TIME));  // so that babies do not blink together
  mLoopCoroutine = Run(LoopExpression(0));
}

Routine Baby::LoopExpression(int index) {
  SCRIPTED_ROUTINE(Baby, LoopExpression, index);
  for (auto frame = static_cast<std::size_t>(index); !mExpressions.empty(); ++frame) {
    // Wrapped in every round, because the list may have changed during the wait. Frames last 0.1
    // seconds, the final one 3.
    frame %= mExpressions.size();
    if (mFace) mFace->SetMainTexture(mExpressions[frame]);
    co_await Seconds(frame + 1 == mExpressions.size() ? BLINK_LOOP_TIME : BLINK_QUATER_TIME);
  }
}
