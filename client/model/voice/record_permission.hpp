#pragma once
#include "client/net/ears.hpp"
#include "engine/base/routine.hpp"

class AudioClip;

// Tests if the game may record. Some phones refuse silently, so it records for a moment: only zeros mean no.
class RecordPermission : public Singleton<RecordPermission>, public Ears {
 public:
  enum class AuthType { OK, NO, UNKnown };
  static constexpr int SamplingRate = 8000;
  static constexpr float maxtime = 0.3f;

  RecordPermission();

  // `meth`, which may be none, runs if recording is allowed; otherwise the player is told. Calls during a
  // test are ignored.
  void Auth(MethodCallback1 meth);
  void reTestAuth(MethodCallback1 meth);  // ignores the last result, except during singing
  void AppFocus(Args args);
  static void TellMicrophoneRefused();

  AuthType _authType = AuthType::UNKnown;
  bool focus = true, _mutex = false;  // `_mutex`: a test runs

 private:
  Routine RecordBegin(MethodCallback1 meth);
  Routine RecordWatch();
  void RecordEnd(MethodCallback1 meth);

  Held<AudioClip> clip;
};
