#pragma once
#include "client/core/callbacks.hpp"
#include "engine/base/held.hpp"

class Room;

// The round on the screen, live or a playback.
class ShownRound : public Object {
 public:
  static Held<Room> GetRoom();
  static int Self();                                 // whose view is shown
  static void EndPlayback(MethodCallback1 arrived);  // back to the square
  static void EndLesson();                           // if the playback was one
  static void TellSaved();
};
