#pragma once
#include "engine/common.hpp"

class Label;
class Node;

// Tracks since when objects have been on the screen unchanged, to ignore taps aimed at earlier content.
class RecentChanges {
 public:
  // Called each frame, when the previous one is on the screen. Forgets changes before `past`.
  static void Update(double now, double past);
  // Time since which `target` is unchanged, with its texts or its list row's; infinite until shown.
  static double UnchangedSince(const Node* target);
  // True if a price on the target's panel has changed after `since`, but neither by the player nor in a list.
  static bool HasPriceChanged(const Node* target, double since);
  static inline bool (*isPrice)(const Label& label) = nullptr;  // set by the game

  static void MarkScreenNew();                       // call it when a full-screen cover has gone
  static void NoteWindowClosed(const Node* window);  // call it when a window closes by itself
  static void NoteTextChange(Label* label, std::string before);
  static void MarkNew(Node* part);                  // treats `part` as new, even if unchanged
  static void NoteSlide(Node* list, Vector3 step);  // for automatic scrolling; `step` is in world space
  // Returns how far the target's list slid, in slides that began and ended after the given times.
  static Vector3 SlideDistance(const Node* target, double endedAfter, double begunAfter = 0);
};
