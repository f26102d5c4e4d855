#pragma once
#include "client/core/callbacks.hpp"
#include "engine/base/held.hpp"

class Room;

// The round on the screen, live or a playback.
class ShownRound : public Object {
 public:
  static Held<Room> GetRoom();
  static int Self();                                 // player whose view is shown
  static void EndPlayback(MethodCallback1 arrived);  // returns to the square
  static void EndLesson();                           // ends the tutorial, if the playback was one
  static void ShowSavedNotice();
};
