#pragma once
#include "client/core/lua_behaviour.hpp"
#include "engine/widgets/widget.hpp"

// The room for words over a scene. Whoever asks first lies where he likes, the next ones move aside, and who
// would have to go too far gets no place.
class FreePlaces {
 public:
  void Clear(const Rect& within);
  void Take(const Rect& place) { taken.push_back(place); }
  // Takes a place if it is free: for what does not move. Who had it (`again`) needs no room around it. Of
  // what is taken only the first `others` count, where the rest belongs to the same words.
  bool Claim(const Rect& place, bool again, std::size_t others = SIZE_MAX);
  std::size_t Taken() const { return taken.size(); }
  // The shortest way to a place that touches nothing. Who has one (`last`) keeps it while it is free.
  std::optional<Vector2> WayFor(const Rect& wish, float farthest, std::optional<Vector2> last);

  // The way back for a place that the edge cuts; none where not even its middle is seen.
  Vector2 Inwards(const Rect& place) const;

  static bool Meet(const Rect& one, const Rect& other);
  static Rect Moved(const Rect& rect, Vector2 way);
  static Rect Around(const Rect& one, const Rect& other);

  std::optional<Rect> keptClear;  // nothing moves into it
  std::vector<Rect> banned;       // places that the next words must not take

 private:
  bool IsFree(const Rect& place, std::size_t others = SIZE_MAX) const;
  bool IsKeptClear(const Rect& place) const { return keptClear && Meet(place, *keptClear); }
  Rect edge;
  std::vector<Rect> taken, near;
  std::vector<float> across, along;  // steps to try; kept, so that a frame allocates nothing
};

// A player's name, a baby's, a house's sign: they share one room, and choose their places in one order, in
// each frame. See NameBoards.
class FloatingWords : public LuaBehaviour {
 public:
  // Ranks: lower ones choose first. Among strangers it is who stands nearer to the player.
  static constexpr float kSigns = -1, kSelf = 0, kPartner = 1, kIntroduced = 2, kGuildMates = 3,
                         kFollowed = 4, kBabies = 5, kStrangers = 10;
  virtual float Rank(Vector3 player) = 0;
  virtual bool IsWanted() const { return IsActive(); }
  virtual void FindPlace(FreePlaces& places) = 0;
  virtual void Vanish() = 0;  // there is none for them

 protected:
  Rect PlaceOf(const Widget& part) const;  // among all words: boards lie straight, so it needs no matrices
  // Gone at once, since the place is somebody else's now; back by degrees.
  static float Faded(float alpha, bool isShown);
  std::optional<Vector2> way;  // to the place that was found, from where they belong
};

// On a widget before the scene: while it is shown, words over the scene keep out of its rectangle.
class WordCover : public Component {
 public:
  static const std::vector<WordCover*>& Shown() { return shown; }
  int speaker = 0;  // id of the avatar's object, if it is a line; other names keep away
  void OnEnable() override { shown.push_back(this); }
  void OnDisable() override { std::erase(shown, this); }

 private:
  static inline std::vector<WordCover*> shown;
};
