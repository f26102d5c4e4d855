#pragma once
#include "client/net/frames.hpp"

// What the game server says. It answers in the order of the requests, so once a ping is answered, no answer
// to an earlier request will come.
struct Answers {
  static double LastHeard();  // when anything came, by Time::Real

  // Whether an answer to what was asked then, by Time::Real, is still on its way. While that is unknown, a
  // ping finds it out.
  static bool MayStillCome(double asked);

  // What the channel tells.
  static void NoteSent(Frames::Ids message);
  static void NoteHeard(Frames::Ids message);
  static void Forget();  // a new line brings no old answers
};
