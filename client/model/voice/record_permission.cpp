/*
 * Finds out whether the game may record by making a short recording and looking for a sample that
 * is not zero. Auth accepts an earlier success, and otherwise reTestAuth starts RecordBegin, which
 * waits for the device, lets RecordWatch record for a moment and has RecordEnd judge the clip.
 * `_mutex` keeps a second test from starting meanwhile. AppFocus feeds `focus`, and both waits
 * start over while the game lacks it.
 */
#include "client/model/voice/record_permission.hpp"

#include "client/core/game.hpp"
#include "client/core/helper.hpp"
#include "client/core/upstairs.hpp"
#include "client/model/chat/chat_texts.hpp"
#include "client/model/voice/mic_record.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/base/nested_names.hpp"
#include "engine/base/time.hpp"
#include "engine/sound/microphone.hpp"

CLASS(RecordPermission, LuaObjectBase);
FIELDS(RecordPermission, _authType, focus, _mutex, SamplingRate, maxtime);
METHODS(RecordPermission, TellMicrophoneRefused);
NAMES_OF(RecordPermission::AuthType, OK, NO, UNKnown);

namespace {
constexpr double kSecondsToBegin = 3;  // a device that takes longer counts as refused

void ShowMicrophoneLost() {
  constexpr float kTipSeconds = 3;
  TopUI::Instance().ShowTip(Texts::kCannotHearYou, kTipSeconds);
}
// Exists for its initializer, which installs the handler during static initialization.
const bool tells = (MicRecord::whenLost = ShowMicrophoneLost, true);
}  // namespace

RecordPermission::RecordPermission() { Listen(MH_Activity, MA_Focus, {this, &RecordPermission::AppFocus}); }

void RecordPermission::AppFocus(Args args) {
  SCRIPTED(RecordPermission, AppFocus, args);
  focus = args.Get<bool>(0);
}

void RecordPermission::TellMicrophoneRefused() { Box::Tell(Texts::kCannotHearYou); }

void RecordPermission::Auth(MethodCallback1 meth) {
  SCRIPTED(RecordPermission, Auth, meth);
  _authType == AuthType::OK ? meth() : reTestAuth(meth);
}

void RecordPermission::reTestAuth(MethodCallback1 meth) {
  SCRIPTED(RecordPermission, reTestAuth, meth);
  // No test runs during singing, so the last result counts.
  const bool isRefused =
      Microphone::Devices().empty() || (Upstairs::AreVoiceMessagesBlocked() && _authType == AuthType::NO);
  // Without a callback, a refusal is not shown to the player.
  if (isRefused) return meth ? TellMicrophoneRefused() : void();
  if (Upstairs::AreVoiceMessagesBlocked()) return meth();
  if (_mutex) return;
  // A running recording is taken as permission. A test would stop it, since RecordBegin first
  // stops the microphone.
  if (Microphone::IsRecording()) return meth();
  _mutex = true;
  Game::Instance()->Run(RecordBegin(meth));
}

Routine RecordPermission::RecordBegin(MethodCallback1 meth) {
  SCRIPTED_ROUTINE(RecordPermission, RecordBegin, meth);
  Microphone::Stop();
  clip = Microphone::Start({}, true, 1, SamplingRate);
  // Without a clip the loop is skipped, and RecordEnd later counts the missing clip as a refusal.
  for (double since = Time::Real(); clip && !Microphone::IsRecording();) {
    if (!focus) since = Time::Real();  // the phone is asking the player
    if (Time::Real() - since > kSecondsToBegin) break;
    co_await NextFrame();
  }
  co_await RecordWatch();
  RecordEnd(meth);
}

Routine RecordPermission::RecordWatch() {
  SCRIPTED_ROUTINE(RecordPermission, RecordWatch);
  // Needs 0.3 seconds in a row with focus: about 2400 samples at 8000 per second, well within the
  // clip of one second.
  for (double since = Time::Real(); Time::Real() - since < maxtime;) {
    co_await NextFrame();
    if (!focus) since = Time::Real();
  }
  Microphone::Stop();
  // Released before RecordEnd runs the callback, so that the callback's own call to reTestAuth is
  // not ignored.
  _mutex = false;
}

void RecordPermission::RecordEnd(MethodCallback1 meth) {
  SCRIPTED(RecordPermission, RecordEnd, meth);
  std::vector<float> samples(SamplingRate);
  // Taken out of the member before the callback runs, so that a test started there keeps its new
  // clip.
  const auto heard = std::exchange(clip, nullptr);
  const bool isAllowed =
      heard && heard->Read(0, samples) && std::ranges::any_of(samples, [](float s) { return s != 0; });
  _authType = isAllowed ? AuthType::OK : AuthType::NO;
  if (meth) isAllowed ? meth() : TellMicrophoneRefused();
}
