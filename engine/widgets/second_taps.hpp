#pragma once

// For who reads touches himself.
struct SecondTaps {
  // The finger taps at what has gone from there since: see interface.cpp.
  static bool MeansOther(int finger);
};
