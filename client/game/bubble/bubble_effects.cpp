// The pools of the bubble mode, and its feedback to touches: effects and grade labels.
#include "client/core/prefab_manager.hpp"
#include "client/game/bubble/bubble_dance_controller.hpp"
#include "client/game/bubble/bubble_dance_recorder.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/scene/effect_target.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/widgets/widgets.hpp"

namespace {

enum EffectId { kPress = 25, kTapHit = 126, kHoldHit = 127, kHold = 128, kSlidePoint = 129, kTrail = 132 };
// kForGood goes to effects without a timer: HidePressEffect ends the press effect,
// EndLongMoveEffect the trail.
constexpr float kForGood = 0, kBrief = 0.3f, kLonger = 0.4f;  // seconds

template <class T>
T TakeFirst(std::vector<T>& list) {
  // The list must not be empty; the callers check this first. Taking from the front while objects
  // are returned at the back hands out the one that has rested longest.
  T first = std::move(list.front());
  list.erase(list.begin());
  return first;
}

void RecycleEffect(const Ref<EffectTarget>& effect, BubbleDanceController::Effects& pool) {
  // Null is expected here: EndLongMoveEffect passes it for a touch that has no trail.
  if (!effect) return;
  effect->HideEffect();
  pool.push_back(effect);
}

void RecycleOldestEffect(BubbleDanceController::Effects& showing, BubbleDanceController::Effects& pool) {
  // The timers do not say which effect they are for. Effects of one list are ended in the order in
  // which they were shown, so the front one is taken.
  if (!showing.empty()) RecycleEffect(TakeFirst(showing), pool);
}

}  // namespace

// Fills the pools for an ordinary chart, so that nothing is created during the music.
void BubbleDanceController::OnAwake() {
  SCRIPTED(BubbleDanceController, OnAwake);
  constexpr int kTaps = 10, kLongNotes = 4, kLegs = 20, kFingers = 8, kGrades = 20;
  if (!m_IsTest) m_RecordPosObj = PrefabManager::CreateEmptyObject("RecordPosObj", node);
  m_EffectCamera = TopUI::Instance().Camera()->GetCamera();

  // Tops a pool up to the count, so objects already in it are not doubled. The count is no limit:
  // TakeFromPool makes another copy when a pool is empty.
  auto objects = [&](Objects& pool, const Ref<Node>& original, int count) {
    while (std::ssize(pool) < count) pool.push_back(MakeHiddenCopy(original));
  };
  objects(m_NoteObjects, shortNotePfb, kTaps);
  objects(m_NoteJudgeObjects, shortNoteJudgePfb, kTaps);
  objects(m_FingerObjects, guildFingerPfb, kTaps);
  objects(m_HoldNoteObjects, holdNotePfb, kLongNotes);
  objects(m_HoldJudgeObjects, holdJudgePfb, kLongNotes);
  objects(m_HoldBarObjects, holdBarPfb, kLongNotes);
  objects(m_LongNoteObjects, longNotePfb, kLongNotes);
  objects(m_LongEndObjects, longEndPfb, kLongNotes);
  objects(m_LongJudgeObjects, longJudgePfb, kLongNotes);
  objects(m_LongStartObjects, longStartPfb, kLongNotes);
  objects(m_LongLineObjects, longLinePfb, kLegs);
  objects(m_LongPointObjects, longPointPfb, kLegs);
  objects(m_ScoreObjects, scorePfb, kGrades);

  auto effects = [&](Effects& pool, int id, int count) {
    while (std::ssize(pool) < count) pool.push_back(MakeEffect(id));
  };
  effects(m_PressEffecs, kPress, kFingers);
  effects(m_ShortHitEffecs, kTapHit, kTaps);
  effects(m_HoldHitEffecs, kHoldHit, kLongNotes);
  effects(m_HoldEffecs, kHold, kTaps);
  effects(m_LongPointEffecs, kSlidePoint, kTaps);
  effects(m_LongMoveEffecs, kTrail, kLongNotes);
}

// Objects

Node* BubbleDanceController::MakeHiddenCopy(const Ref<Node>& original) {
  Node* object = PrefabManager::Instantiate(original.get(), node);
  object->SetActive(false);
  return object;
}

// Resets depth and angle and switches the object on. Position and size stay as the last use left
// them, so the caller has to set them.
Node* BubbleDanceController::TakeFromPool(Objects& pool, const Ref<Node>& original, int depth) {
  Node* object = pool.empty() ? MakeHiddenCopy(original) : &*TakeFirst(pool);
  object->Need<Widget>()->SetDepth(depth);
  object->SetLocalAngles(Vector3(0));
  object->SetActive(true);
  return object;
}

void BubbleDanceController::ReturnToPool(Objects& pool, const Ref<Node>& object) {
  if (!object) return;
  // A tween still running would go on changing the object after its next user has taken it.
  Tween::Stop(object.get());
  object->SetActive(false);
  // There is no check for duplicates. An object returned twice would be handed to two users at
  // once, which is why the callers drop their reference when they return it.
  pool.push_back(object);
}

// Effects

EffectTarget* BubbleDanceController::MakeEffect(int id) {
  auto* effect = Widget::AddChild(&*effectLayer)->Add<EffectTarget>();
  effect->m_AwakeShow = false;
  effect->setEffectId(id);
  return effect;
}

// The id matters only when the pool is empty; otherwise the effect keeps the id it was made with,
// so each pool must hold a single kind. The place is set with SetPosition, unlike the local
// positions of the notes.
EffectTarget* BubbleDanceController::ShowEffect(Effects& pool, int id, float seconds, Vector3 place) {
  EffectTarget* effect = pool.empty() ? MakeEffect(id) : &*TakeFirst(pool);
  effect->node->SetPosition(place);
  effect->ShowEffect(seconds);
  return effect;
}

Vector3 BubbleDanceController::WorldPointAt(float x, float y) const {
  // Takes x and y from the screen point through the effect camera, but z from this controller's
  // node, so that the effect lies at the controller's depth.
  return Vector3(Vector2(m_EffectCamera->ScreenToWorld({x, y, 0})), node->Position().z);
}

void BubbleDanceController::ShowPressEffect(int touchid, float x, float y) {
  // Looking up a new touch creates an empty entry, and the reference lets the else branch fill it.
  // A touch that already has an effect just moves it.
  if (auto& effect = m_ShowingEffect[touchid])
    effect->node->SetPosition(WorldPointAt(x, y));
  else
    effect = ShowEffect(m_PressEffecs, kPress, kForGood, WorldPointAt(x, y));
}

void BubbleDanceController::HidePressEffect(int touchid) {
  // Removes the entry and yields its effect in one step. A touch without an entry gives an empty
  // result, and nothing happens.
  if (auto entry = m_ShowingEffect.extract(touchid)) RecycleEffect(entry.mapped(), m_PressEffecs);
}

void BubbleDanceController::PlayPopSound() {
  constexpr unsigned kPopSound = 2032;
  SoundController::Instance->PlaySoundEffect(kPopSound);
}

void BubbleDanceController::PlayShortNoteEffect(float x, float y, float z) {
  SCRIPTED(BubbleDanceController, PlayShortNoteEffect, x, y, z);
  PlayPopSound();
  m_ShortHitEffecsUsed.push_back(ShowEffect(m_ShortHitEffecs, kTapHit, kBrief, {x, y, z}));
  // The method is called by its name as text, so this string must match the spelling of
  // EndShorNoteEffect exactly; renaming one means renaming the other.
  CallLater("EndShorNoteEffect", kBrief);
}

void BubbleDanceController::PlayHoldHitEffect(float x, float y, float z) {
  SCRIPTED(BubbleDanceController, PlayHoldHitEffect, x, y, z);
  m_HoldHitEffecsUsed.push_back(ShowEffect(m_HoldHitEffecs, kHoldHit, kLonger, {x, y, z}));
  CallLater("EndHoldHitEffect", kBrief);
}

void BubbleDanceController::PlayHoldEffect(float x, float y, float z) {
  SCRIPTED(BubbleDanceController, PlayHoldEffect, x, y, z);
  // Lines divided by lines per second give seconds, so the effect lasts kFading lines at whatever
  // tempo the song has.
  const float seconds = kFading / m_LinePerSecond;
  m_HoldEffecsUsed.push_back(ShowEffect(m_HoldEffecs, kHold, seconds, {x, y, z}));
  CallLater("EndHoldEffect", seconds);
}

void BubbleDanceController::PlayLongPointEffect(float x, float y, float z) {
  SCRIPTED(BubbleDanceController, PlayLongPointEffect, x, y, z);
  m_LongPointEffecsUsed.push_back(ShowEffect(m_LongPointEffecs, kSlidePoint, kLonger, {x, y, z}));
  CallLater("EndLongPointEffect", kLonger);
}

void BubbleDanceController::PlayLongMoveEffect(int touchid, float x, float y, float z) {
  SCRIPTED(BubbleDanceController, PlayLongMoveEffect, touchid, x, y, z);
  EndLongMoveEffect(touchid);  // a cancelled touch leaves its trail behind
  // Trails are kept by touch and not in a list of used effects, since they end with their touch
  // and not in the order of their start.
  m_ShowingLongMoveEffect[touchid] = ShowEffect(m_LongMoveEffecs, kTrail, kForGood, {x, y, z});
}

void BubbleDanceController::EndShorNoteEffect() {
  SCRIPTED(BubbleDanceController, EndShorNoteEffect);
  RecycleOldestEffect(m_ShortHitEffecsUsed, m_ShortHitEffecs);
}

void BubbleDanceController::EndHoldHitEffect() {
  SCRIPTED(BubbleDanceController, EndHoldHitEffect);
  RecycleOldestEffect(m_HoldHitEffecsUsed, m_HoldHitEffecs);
}

void BubbleDanceController::EndHoldEffect() {
  SCRIPTED(BubbleDanceController, EndHoldEffect);
  RecycleOldestEffect(m_HoldEffecsUsed, m_HoldEffecs);
}

void BubbleDanceController::EndLongPointEffect() {
  SCRIPTED(BubbleDanceController, EndLongPointEffect);
  RecycleOldestEffect(m_LongPointEffecsUsed, m_LongPointEffecs);
}

void BubbleDanceController::EndLongMoveEffect(int touchid) {
  SCRIPTED(BubbleDanceController, EndLongMoveEffect, touchid);
  // Leaves null in the entry, so a repeated call finds nothing to return and the effect enters the
  // pool once.
  RecycleEffect(std::exchange(m_ShowingLongMoveEffect[touchid], nullptr), m_LongMoveEffecs);
}

// Grades

void BubbleDanceController::UpdateScoreUI(DanceScore score, float x, float y, float z) {
  SCRIPTED(BubbleDanceController, UpdateScoreUI, score, x, y, z);
  // The order must follow the values of DanceScore, which is used as the index; a value outside 0
  // to 4 makes at() throw.
  static constexpr std::array kWords{"pic_notes_miss", "pic_notes_bad", "pic_notes_cool", "pic_notes_great",
                                     "pic_notes_perfect_ju"};
  constexpr float kAbove = 100;
  constexpr int kBehindAll = -(1 << 30);  // labels never hide the next bubble
  // With another kind of recorder, or none, the cast gives null and only the label is shown. The
  // place is stored as received, without the label's shift of kAbove.
  if (auto recorder = std::dynamic_pointer_cast<BubbleDanceRecorder>(Recording()))
    recorder->AddBubbleDanceRate(m_MusicTime, static_cast<int>(score), x, y, z);

  const char* picture = kWords.at(static_cast<std::size_t>(score));
  // A higher combo puts a newer label in front of the older ones. Bubble depths go down to about
  // -5.2 million and these start near -1.07 billion, so the two ranges stay apart.
  Node* word = TakeFromPool(m_ScoreObjects, scorePfb, kBehindAll + static_cast<int>(m_ComboNum));
  m_ScoreObjectsInUse.push_back(word);
  word->Need<Sprite>()->SetSprite(picture);
  // Comes after SetSprite, because the size has to fit the new picture and not the one from the
  // label's last use.
  word->Need<Sprite>()->MakePixelPerfect();
  word->SetLocalPosition({x, y + kAbove, z});
  PlayClip(word, "ScoreBeat");
  CallLater("EndScoreUI", 1);
}

void BubbleDanceController::EndScoreUI() {
  SCRIPTED(BubbleDanceController, EndScoreUI);
  // Each label has the same delay of one second, so the oldest in use is the one that is due.
  if (!m_ScoreObjectsInUse.empty()) ReturnToPool(m_ScoreObjects, TakeFirst(m_ScoreObjectsInUse));
}
