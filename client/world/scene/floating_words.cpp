/*
 * Arranges rectangles over the scene so that words do not cover each other. After Clear sets the
 * edge, places are taken one by one, and each later search avoids them, so the order of calls
 * decides who gets the better place. Claim takes a place itself, while OffsetToFreePlace only
 * proposes a move and the caller must take the result. FloatingWords supplies the measured
 * rectangles and the fading.
 */
#include "client/world/scene/floating_words.hpp"

#include "engine/base/time.hpp"

CLASS(FloatingWords, LuaBehaviour);
CLASS(WordCover, Component);

namespace {

constexpr float kApart = 3;       // gap between words; larger ones crowd out signs in narrow windows
constexpr float kCalm = 4;        // free margin that a new place needs, so that names do not flicker
constexpr float kUpwards = 0.7f;  // weight of moving up: there a name is still over the head

Rect GrownRect(const Rect& rect, float by) {
  return {rect.x - by, rect.y - by, rect.width + 2 * by, rect.height + 2 * by};
}
// With y pointing up, 10 upwards costs 7, as much as 7 sideways or downwards.
float WeightedLength(Vector2 way) { return std::hypot(way.x, way.y > 0 ? way.y * kUpwards : way.y); }

}  // namespace

// Also drops the kept-clear and banned places, so set those after this call.
void FreePlaces::Clear(const Rect& within) {
  edge = within;
  taken.clear();
  keptClear.reset();
  banned.clear();
}

bool FreePlaces::DoOverlap(const Rect& one, const Rect& other) {
  // The comparisons are strict: rectangles that only touch do not overlap.
  return one.x < other.x + other.width && other.x < one.x + one.width && one.y < other.y + other.height &&
         other.y < one.y + one.height;
}

Rect FreePlaces::Moved(const Rect& rect, Vector2 way) {
  return {rect.x + way.x, rect.y + way.y, rect.width, rect.height};
}
Rect FreePlaces::BoundingRect(const Rect& one, const Rect& other) {
  const float x = std::min(one.x, other.x), y = std::min(one.y, other.y);
  return {x, y, std::max(one.x + one.width, other.x + other.width) - x,
          std::max(one.y + one.height, other.y + other.height) - y};
}

// The place must lie wholly inside the edge. The count is capped because first() must not get more
// than the span holds, and the default is SIZE_MAX. The kept-clear area is left to the callers,
// since words may stay in it but not move into it.
bool FreePlaces::IsFree(const Rect& place, std::size_t others) const {
  return place.x >= edge.x && place.y >= edge.y && place.x + place.width <= edge.x + edge.width &&
         place.y + place.height <= edge.y + edge.height &&
         std::ranges::none_of(std::span(taken).first(std::min(others, taken.size())),
                              [&](auto& other) { return DoOverlap(place, other); }) &&
         std::ranges::none_of(banned, [&](auto& other) { return DoOverlap(place, other); });
}

Vector2 FreePlaces::OffsetInside(const Rect& place) const {
  if (!edge.Contains(place.Center())) return Vector2(0);
  auto way = [](float start, float size, float first, float room) {
    // Pushes forward by what sticks out at the start and back by what sticks out at the end. In a
    // room from 0 to 100, a size of 20 starting at -5 gives 5, and starting at 90 gives -10.
    return std::max(first - start, 0.0f) - std::max(start + size - first - room, 0.0f);
  };
  return {way(place.x, place.width, edge.x, edge.width), way(place.y, place.height, edge.y, edge.height)};
}

bool FreePlaces::Claim(const Rect& place, bool again, std::size_t others) {
  // The margin serves only the test; the place is taken without it.
  const bool isFree = IsFree(again ? place : GrownRect(place, kCalm), others) && !IsKeptClear(place);
  if (isFree) Take(place);
  return isFree;
}

std::optional<Vector2> FreePlaces::OffsetToFreePlace(const Rect& wish, float farthest,
                                                     std::optional<Vector2> last) {
  constexpr Vector2 kStays(0);
  constexpr float kNear = 16, kBetter = 8;  // move only for a clear gain
  // Words that already stood at their wish stay without the margin; others need it before they
  // return there.
  if (IsFree(last == kStays ? wish : GrownRect(wish, kCalm))) return kStays;
  std::optional<Vector2> best;
  if (last && IsFree(Moved(wish, *last)) && !IsKeptClear(Moved(wish, *last))) {
    if (WeightedLength(*last) <= kNear) return last;
    // The old place becomes the one to beat: if it costs 30, another must cost less than 22.
    best = last, farthest = WeightedLength(*last) - kBetter;
  }

  // The nearest free place touches the edge or a taken place.
  const Rect reach = GrownRect(wish, farthest / kUpwards);
  // The reach is divided by the upward weight because a cost of 21 leads 30 upwards. If it misses
  // the edge altogether, no new place can be inside.
  if (!DoOverlap(reach, edge)) return best;
  near.clear();
  std::ranges::copy_if(taken, std::back_inserter(near), [&](auto& other) { return DoOverlap(reach, other); });
  // Candidate steps for each axis: stay, or align with either side of the edge.
  across.assign({0, edge.x - wish.x, edge.x + edge.width - wish.x - wish.width});
  along.assign({0, edge.y - wish.y, edge.y + edge.height - wish.y - wish.height});
  for (auto& other : near) {
    // Steps that put the words just before or behind a neighbour. For a wish at 10 of width 20 and
    // a neighbour at 25 of width 30, they are -8 and 48, each leaving the gap of 3.
    across.push_back(other.x - wish.x - wish.width - kApart);
    across.push_back(other.x + other.width - wish.x + kApart);
    along.push_back(other.y - wish.y - wish.height - kApart);
    along.push_back(other.y + other.height - wish.y + kApart);
  }
  for (float x : across)
    for (float y : along) {
      const float effort = WeightedLength({x, y});
      // The limit shrinks with each find, so a later candidate must be strictly cheaper, and
      // costly ones skip the overlap tests.
      if (effort >= farthest) continue;
      // Testing the neighbours first rejects candidates early; IsFree is still needed for the edge
      // and the banned places.
      if (std::ranges::any_of(near,
                              [place = Moved(wish, {x, y})](auto& other) { return DoOverlap(place, other); }))
        continue;
      if (IsFree(Moved(wish, {x, y})) && !IsKeptClear(Moved(wish, {x, y})))
        farthest = effort, best = Vector2(x, y);
    }
  return best;
}

Rect FloatingWords::PlaceOf(const Widget& part) const {
  Rect place = part.LocalRect();
  // Climbs from the part up to and including this component's node, applying each scale and then
  // the position. Scales must be positive, as DoOverlap cannot handle negative sizes.
  for (const Node* step = part.node; step && step != node->Parent(); step = step->Parent()) {
    const Vector3 at = step->LocalPosition(), scale = step->LocalScale();
    place = {at.x + place.x * scale.x, at.y + place.y * scale.y, place.width * scale.x,
             place.height * scale.y};
  }
  return place;
}

float FloatingWords::FadedAlpha(float alpha, bool isShown) {
  constexpr float kFadesPerSecond = 6;
  // Fading in from 0 takes a sixth of a second.
  return isShown ? Clamp01(alpha + Time::Frame() * kFadesPerSecond) : 0;
}
