#pragma once

// Two clocks that belong together, such as a song's and the game's. One of them may tremble, or be late for a
// moment; what counts is what lies between them all through a second, once it can be heard.
class Slip {
 public:
  double Lasting(double apart);  // often: the seconds between them now. Gives those that stay, or 0

 private:
  double since = 0, least = 0;
};
