/*
 * Runs the cues of a tutorial: each appears, follows a path for a set time, may speak, and then
 * hides and reports its end. The settings from setCfg must be in place before beginMove, which
 * starts the movement and the voice. A second, empty node called the shadow does the moving, and
 * each Tick copies its position to the visible root. The finger adds animation rates, the talk
 * adds typed text and closing by taps.
 */
#include "client/game/tutorial/cues.hpp"

#include <numeric>

#include "client/core/prefab_manager.hpp"
#include "client/core/timer_manager.hpp"
#include "client/core/waits.hpp"
#include "client/resources/resource_loader.hpp"
#include "client/ui/widgets/moving_panels.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/animation/tween.hpp"
#include "engine/input/input.hpp"
#include "engine/sound/audio_source.hpp"
#include "engine/widgets/widgets.hpp"

namespace {

constexpr int kFingers = 8, kFirstThatStays = 4, kTalks = 4;

// Rounds to the nearest whole rate: 10 at speed 1.25 is 12.5 and becomes 13.
int RateAtSpeed(int rate, float speed) {
  return static_cast<int>(std::lround(static_cast<float>(rate) * speed));
}

void PlayVoice(const std::string& voice) {
  const std::string path = "SoundGuide/" + voice + ".mp3";
  // An empty name or an absent sound file is skipped, so the cue simply runs without a voice.
  if (voice.empty() || !Common::ResourceLoader::Exists(path)) return;
  const auto source = SoundController::Instance->UserSound();
  source->clip = Common::ResourceLoader::Load<AudioClip>(path);
  source->Play();
}

}  // namespace

CLASS(DanceMovieAction, Object);
FIELDS(DanceMovieAction, uiname);
CLASS(DanceMovieRing, DanceMovieAction);
CLASS(DanceMovieFinger, DanceMovieAction);
CLASS(DanceMovieTalk, DanceMovieAction);

// The shadow is created under the root's own parent, so local positions mean the same for both and
// can be copied unchanged.
DanceMovieAction::DanceMovieAction(DanceMovieConfigCell::UIName kind, Node* root, EndCallback callback)
    : uiname(kind),
      _root(root),
      _shadow(PrefabManager::CreateEmptyObject("shadow", root->Parent(), true)),
      _rootinitpos(root->LocalPosition()),
      _callback(std::move(callback)) {}

void DanceMovieAction::setCfg(const DanceMovieConfigCell& cfg) {
  SCRIPTED(DanceMovieAction, setCfg, cfg);
  _cfg = cfg;
}

void DanceMovieAction::setSpeed(float sp) {
  SCRIPTED(DanceMovieAction, setSpeed, sp);
  _speed = 1;  // ignores `sp`
}

void DanceMovieAction::beginMove() {
  SCRIPTED(DanceMovieAction, beginMove);
  const auto& points = _cfg.movetrace;
  for (Node* each : {_root.get(), _shadow.get()}) {
    each->SetActive(true);
    // Without a path both nodes start where the root stood at construction. Setting both keeps the
    // first Tick from making the root jump.
    each->SetLocalPosition(points.empty() ? _rootinitpos : points.front());
  }
  if (_cfg.movetype == DanceMovieConfigCell::MoveType::Line) {
    // The length of a line is the sum of its parts: 0.5, 1 and 1.5 make 3. It replaces both
    // configured times, and the finger's TinyFade reads movetime afterwards.
    _cfg.timelen = _cfg.movetime = std::reduce(_cfg.movetracetime.begin(), _cfg.movetracetime.end());
    MovePipeLine::Begin(_shadow.get(), points, _cfg.movetracetime, {this, &DanceMovieAction::ActionEndBack},
                        {this, &DanceMovieAction::Tick});
  } else {
    // Here the countdown ends the cue, not the movement: with timelen 3 and movetime 2 the cue
    // rests at its last point for a second. A single point needs no movement.
    CountDown::Begin(_root.get(), _cfg.timelen, {this, &DanceMovieAction::ActionEndBack},
                     {this, &DanceMovieAction::Tick});
    if (points.size() > 1) Tween::MoveAlong(_shadow.get(), points, _cfg.movetime);
  }
  PlayVoice(_cfg.voice);
}

void DanceMovieAction::ActionEndBack() {
  SCRIPTED(DanceMovieAction, ActionEndBack);
  Tween::Stop(_shadow.get());
  _root->SetActive(false);
  _shadow->SetActive(false);
  // Called last, so that a receiver that starts this cue again does not have it hidden afterwards.
  _callback(this);
}

void DanceMovieAction::Tick() {
  SCRIPTED(DanceMovieAction, Tick);
  _root->SetLocalPosition(_shadow->LocalPosition());
}

Node* DanceMovieAction::ShowVariant(int count) {
  // Types count from 0 and the children's names from 1. Type 9 among 8 variants becomes 7 and
  // shows child "8"; the corrected type is kept for later use.
  _cfg.type = std::clamp(_cfg.type, 0, count - 1);
  for (int index = 0; index < count; ++index)
    _root->Need(std::to_string(index + 1))->SetActive(index == _cfg.type);
  return _root->Find(std::to_string(_cfg.type + 1));
}

// DanceMovieFinger

void DanceMovieFinger::setCfg(const DanceMovieConfigCell& cfg) {
  SCRIPTED(DanceMovieFinger, setCfg, cfg);
  _cfg = cfg;
  _root->SetActive(true);
  activespAnim = ShowVariant(kFingers)->GetInChildren<SpriteAnimation>();
  setSpeed(cfg.speed);
}

void DanceMovieFinger::setSpeed(float sp) {
  SCRIPTED(DanceMovieFinger, setSpeed, sp);
  if (!activespAnim) return;
  // Remembers each type's first rate, so speeds do not multiply: with 10 frames, speed 2 gives 20
  // and a later 1.5 gives 15, not 30. The minimum of 1 keeps TinyFade from dividing by zero.
  const int own = ownRates.try_emplace(_cfg.type, activespAnim->framesPerSecond).first->second;
  activespAnim->framesPerSecond = std::max(1, RateAtSpeed(own, _speed = sp));
}

void DanceMovieFinger::beginMove() {
  SCRIPTED(DanceMovieFinger, beginMove);
  DanceMovieAction::beginMove();
  if (_cfg.type >= kFirstThatStays && activespAnim) TinyFade();
}

void DanceMovieFinger::TinyFade() {
  SCRIPTED(DanceMovieFinger, TinyFade);
  activespAnim->Rebuild();
  const float run =
      static_cast<float>(activespAnim->Frames() - 1) / static_cast<float>(activespAnim->framesPerSecond);
  // One run of 11 frames at 10 per second lasts (11 - 1) / 10 = 1 second. With movetime 5 the
  // reverse run begins 5 - 2 = 3 seconds after the start. If two runs do not fit, the animation is
  // left alone.
  if (_cfg.movetime < 2 * run) return;
  activespAnim->PlayOnce();
  CountDown::Begin(activespAnim->node, _cfg.movetime - 2 * run,
                   [animation = activespAnim] { animation->PlayReverse(); });
}

// DanceMovieTalk

DanceMovieTalk::DanceMovieTalk(Node* root, EndCallback callback)
    : DanceMovieAction(DanceMovieConfigCell::UIName::talk, root, std::move(callback)),
      _content(root->Need("content")->Need<Label>()),
      _labeleffect(root->Need("content")->Need<Typewriter>()),
      ownRate(_labeleffect->charactersPerSecond) {
  _content->SetText("");
  _content->SetAlpha(0);
}

void DanceMovieTalk::setCfg(const DanceMovieConfigCell& cfg) {
  SCRIPTED(DanceMovieTalk, setCfg, cfg);
  _cfg = cfg;
  ShowVariant(kTalks);
  std::string text = cfg.ext;
  // The configured text holds line breaks as a backslash and an n; each pair becomes one real line
  // break.
  for (std::size_t at = 0; (at = text.find("\\n", at)) != text.npos;) text.replace(at, 2, "\n");
  _content->SetAlpha(0);
  _content->SetText(text);
  _rpt = 0;
  setSpeed(cfg.speed);
  _quickstop = _canclose = false;
  // Removes the timer of an earlier text, which could otherwise allow taps too soon for this one.
  TimerManager::Instance().DelTimer({this, &DanceMovieTalk::TimerCallBack});
  TimerManager::Instance().AddTimer(static_cast<float>(cfg.close), {this, &DanceMovieTalk::TimerCallBack});
}

void DanceMovieTalk::TimerCallBack(Args pars) {
  SCRIPTED(DanceMovieTalk, TimerCallBack, pars);
  _quickstop = true;
}

void DanceMovieTalk::setSpeed(float sp) {
  SCRIPTED(DanceMovieTalk, setSpeed, sp);
  // Scales the rate read at construction, so repeated calls do not build on each other.
  _labeleffect->charactersPerSecond = RateAtSpeed(ownRate, _speed = sp);
  _labeleffect->Restart();
}

void DanceMovieTalk::Tick() {
  SCRIPTED(DanceMovieTalk, Tick);
  DanceMovieAction::Tick();
  // The text stays transparent in the first Tick and becomes visible in the second.
  if (++_rpt > 1) _content->SetAlpha(1);
  const bool tapped =
      Input::MouseDown(0) || std::ranges::count(Input::Touches(), TouchPhase::Began, &Touch::phase);
  // Taps before the timer has run out are ignored. After that the first tap completes the text and
  // stops the voice, and the next one ends the cue.
  if (!_quickstop || !tapped) return;
  if (_canclose) return ActionEndBack();
  _labeleffect->Finish();
  SoundController::Instance->UserSound()->Stop();
  _canclose = true;
}
