#pragma once
#include "client/core/lua_behaviour.hpp"
#include "engine/widgets/widget.hpp"

// Finds places for words over a scene. The first words get the place they want; later ones move aside, or get
// none if that is too far.
class FreePlaces {
 public:
  void Clear(const Rect& within);
  void Take(const Rect& place) { taken.push_back(place); }
  // Takes `place` if it is free, for words that cannot move. If they had it before (`again`), no margin is
  // needed. Only the first `others` taken places count: the rest are the caller's own.
  bool Claim(const Rect& place, bool again, std::size_t others = SIZE_MAX);
  std::size_t Taken() const { return taken.size(); }
  // Returns the shortest way to a free place, or still `last` if that is free and not much farther.
  std::optional<Vector2> OffsetToFreePlace(const Rect& wish, float farthest, std::optional<Vector2> last);

  // Returns how to move a place that the edge cuts back inside; 0 if the place's middle is outside.
  Vector2 OffsetInside(const Rect& place) const;

  static bool DoOverlap(const Rect& one, const Rect& other);
  static Rect Moved(const Rect& rect, Vector2 way);
  static Rect BoundingRect(const Rect& one, const Rect& other);

  std::optional<Rect> keptClear;  // nothing moves into it
  std::vector<Rect> banned;       // places that the next words must not take

 private:
  bool IsFree(const Rect& place, std::size_t others = SIZE_MAX) const;
  bool IsKeptClear(const Rect& place) const { return keptClear && DoOverlap(place, *keptClear); }
  Rect edge;
  std::vector<Rect> taken, near;
  std::vector<float> across, along;  // steps to try; reused, to avoid allocations
};

// Base of the names of players and babies, and of building signs. NameBoards arranges them in each frame.
class FloatingWords : public LuaBehaviour {
 public:
  // Ranks: lower ones choose first. Strangers are ranked by distance to the player.
  static constexpr float kSigns = -1, kSelf = 0, kPartner = 1, kIntroduced = 2, kGuildMates = 3,
                         kFollowed = 4, kBabies = 5, kStrangers = 10;
  virtual float PlacementRank(Vector3 player) = 0;
  virtual bool ShouldBeShown() const { return IsActive(); }
  virtual void FindPlace(FreePlaces& places) = 0;
  virtual void Vanish() = 0;  // called when they get no place

 protected:
  Rect PlaceOf(const Widget& part) const;  // in the parent's space; boards never rotate, so no matrices
  // Returns the next alpha: fades in, but hides at once, since the place may be taken now.
  static float FadedAlpha(float alpha, bool isShown);
  std::optional<Vector2> way;  // from the wished place to the found one
};

// On a widget in front of the scene: words over the scene avoid it while it is shown.
class WordCover : public Component {
 public:
  static const std::vector<WordCover*>& Shown() { return shown; }
  int speaker = 0;  // id of the avatar's node, for a chat line; other names keep away
  void OnEnable() override { shown.push_back(this); }
  void OnDisable() override { std::erase(shown, this); }

 private:
  static inline std::vector<WordCover*> shown;
};
