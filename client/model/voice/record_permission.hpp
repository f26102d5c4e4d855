#pragma once
#include "client/net/ears.hpp"
#include "engine/base/routine.hpp"

class AudioClip;

// Whether the game may record. Some phones refuse in silence, so it listens for a moment: anything but zeros
// is a yes.
class RecordPermission : public Singleton<RecordPermission>, public Ears {
 public:
  enum class AuthType { OK, NO, UNKnown };
  static constexpr int SamplingRate = 8000;
  static constexpr float maxtime = 0.3f;

  RecordPermission();

  // The action, which may be none, runs when recording is allowed; otherwise the player is told. One that
  // comes while a test runs is dropped.
  void Auth(MethodCallback1 meth);
  void reTestAuth(MethodCallback1 meth);  // whatever the last test said
  void AppFocus(Args args);
  static void TellRefused();

  AuthType _authType = AuthType::UNKnown;
  bool focus = true, _mutex = false;  // the latter: a test runs

 private:
  Routine RecordBegin(MethodCallback1 meth);
  Routine RecordWatch();
  void RecordEnd(MethodCallback1 meth);

  Held<AudioClip> clip;
};
