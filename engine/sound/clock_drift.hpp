#pragma once

// Detects drift between two clocks, such as a song's and the game's. Ignores jitter and short delays: only an
// audible gap that lasts for a second counts.
class ClockDrift {
 public:
  double LastingGap(double apart);  // call often with the gap in seconds; returns a lasting one, or 0

 private:
  double since = 0, least = 0;
};
