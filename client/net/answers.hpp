#pragma once
#include "client/net/frames.hpp"

// Tracks the server's answers. They come in the order of requests, so after the answer to a ping, none to an
// earlier request will come.
struct Answers {
  static double LastReceivedAt();  // time of the last message, by Time::Real

  // True if a request sent at `asked`, by Time::Real, may still be answered. Sends a ping to find out, if
  // needed.
  static bool MayStillCome(double asked);

  // Called by PBChannel.
  static void OnSent(Frames::Ids message);
  static void OnReceived(Frames::Ids message);
  static void Forget();  // call for a new connection
};
