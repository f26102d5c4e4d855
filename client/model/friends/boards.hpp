#pragma once

// The board behind the player's name on the personal page: an item, of which at most one is worn.
struct Boards {
  static constexpr int kPlain = 180000;  // owned by all; stored as 0 in the record
  static inline bool needsave = false;   // wear the board right after buying it

  static int Worn();
  static void Wear(int board);  // shows it at once; restores the former board if refused
  static void Bought(int board);
};
