#pragma once

// Sound cards ask for sound in blocks, now early, now late. This clock runs evenly through what they have
// got, so that a song's position moves smoothly between two blocks. Times are seconds.
class HeardClock {
 public:
  // A card asks for a block that begins `start` seconds into the sound.
  void Block(double now, double start, double length);
  // How much has been heard. It never goes back, and waits when no block comes.
  double At(double now);

 private:
  double anchor = 0, heard = 0, latest = 0, last = 0;
};
