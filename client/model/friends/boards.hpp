#pragma once

// The board that stands behind the player's name on his personal page: an item, of which he wears at most
// one.
struct Boards {
  static constexpr int kPlain = 180000;  // everybody has it; the record says 0 for it
  static inline bool needsave = false;   // the board that is being bought is to be worn at once

  static int Worn();
  static void Wear(int board);  // at once; the former one comes back when the server refuses
  static void Bought(int board);
};
