#pragma once
#include "client/core/callbacks.hpp"

class Room;

// The round on the screen, which is a live one or a playback.
class ShownRound : public Object {
 public:
  static std::shared_ptr<Room> GetRoom();
  static int Self();                                 // through whose eyes it is seen
  static void EndPlayback(MethodCallback1 arrived);  // back to the square
  static void EndLesson();                           // a playback may have been one
  static void TellSaved();
};
