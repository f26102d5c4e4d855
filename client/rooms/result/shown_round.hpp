#pragma once
#include "client/core/callbacks.hpp"
#include "engine/base/held.hpp"

class Room;

// The round on the screen, which is a live one or a playback.
class ShownRound : public Object {
 public:
  static Held<Room> GetRoom();
  static int Self();                                 // through whose eyes it is seen
  static void EndPlayback(MethodCallback1 arrived);  // back to the square
  static void EndLesson();                           // a playback may have been one
  static void TellSaved();
};
