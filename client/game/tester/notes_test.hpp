#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/lua_behaviour.hpp"
#include "client/protocol/enums.hpp"

// For developers: plays any chart without a server, a room or a sign-in. While it exists, matches are tests:
// they take song, difficulty and speed from here, and send and record nothing.
class NotesTest : public LuaBehaviour {
 public:
  static inline Ref<NotesTest> Instance;
  static constexpr int kFirstSong = 20027;

  Qm::GAMEMODE gameMode = Qm::GAMEMODE::SINGLE_GAMEMODE_VOS;  // offered when the picker opens
  int musicid = kFirstSong, diff = 1, speed = 1;

  void StartGetGPS();
  void DelayFrames(int delayFrames, MethodCallback3 function, Args parameters);
  void DelayTime(float time, MethodCallback3 function, Args arguments);

  void Wake() override;
  void OnDestroy() override;
};
