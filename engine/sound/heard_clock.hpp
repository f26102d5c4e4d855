#pragma once

// Estimates how much sound has been heard. Sound cards request blocks with jitter; this clock smooths that,
// so that a song's position advances evenly. Times are in seconds.
class HeardClock {
 public:
  // Call it when the card requests a block that begins `start` seconds into the sound.
  void AddBlock(double now, double start, double length);
  // Seconds heard so far. Never decreases, and stops when no block is requested.
  double At(double now);

 private:
  double anchor = 0, heard = 0, latest = 0, last = 0;
};
