#pragma once
#include "engine/common.hpp"

class Label;
class Node;

// Since when things have been on the screen as they are, so that no finger takes one for what was there
// before.
class Unseen {
 public:
  // With each frame: the player has the picture of the last one by then. What changed before the past is
  // forgotten.
  static void Look(double now, double past);
  // Infinite when no picture has shown it yet. Its own words count, and in a list those of its row.
  static double Since(const Node* target);
  // A price in the same window has changed since then, and not by her.
  static bool CostsOther(const Node* target, double since);
  static inline bool (*isPrice)(const Label& label) = nullptr;  // what a price is, the game says

  static void Uncover();                   // the whole screen: what lay over it has left it to others
  static void Leaves(const Node* window);  // by itself: a finger may be on its way to it
  static void Wrote(Label* label, std::string before);
  static void Renew(Node* part);                // it is something else now, whatever it looks like
  static void Slide(Node* list, Vector3 step);  // by itself, as a chat to its newest line; in the world
  // How far that part's list has slid, by slides that have ended after one time and begun after another.
  static Vector3 Slid(const Node* target, double endedAfter, double begunAfter = 0);
};
