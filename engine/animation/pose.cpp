/*
 * Samples clip tracks into slots, one for each node and property, and writes the results to the
 * nodes. A slot keeps the rest value that the node had when a clip first bound it, and Begin
 * returns to that value. Callers then use Begin, one or more Add calls and Write, in this order. A
 * weighted Add moves the value gathered so far towards its clip, so the order of the Add calls
 * changes the result. StartFade and AddSaved let an earlier pose take part as if it were a clip.
 */
#include "engine/animation/pose.hpp"

#include "engine/animation/fadeable.hpp"
#include "engine/graphics/camera.hpp"

namespace {

using Kind = AnimationClip::Kind;

Vector4 ToVector(const Quaternion& q) { return {q.x, q.y, q.z, q.w}; }
// The quaternion constructor takes w first, while the vectors store it last.
Quaternion ToQuaternion(const Vector4& v) { return {v.w, v.x, v.y, v.z}; }

Vector4 Read(Node& node, Kind kind) {
  switch (kind) {
    case Kind::Position:
      return {node.LocalPosition(), 0};
    case Kind::Rotation:
      return ToVector(node.LocalRotation());
    case Kind::Scale:
      return {node.LocalScale(), 0};
    case Kind::Alpha: {
      const auto faded = node.Get<Fadeable>();
      // A node without a Fadeable counts as opaque.
      return Vector4(faded ? faded->GetAlpha() : 1);
    }
    case Kind::FieldOfView:
      break;
  }
  const auto camera = node.Get<Camera>();
  return Vector4(camera ? camera->fieldOfView : 0);
}

void Set(Node& node, Kind kind, const Vector4& v) {
  switch (kind) {
    case Kind::Position:
      return node.SetLocalPosition(Vector3(v));
    case Kind::Rotation:
      return node.SetLocalRotation(glm::normalize(ToQuaternion(v)));
    case Kind::Scale:
      return node.SetLocalScale(Vector3(v));
    case Kind::Alpha:
      if (const auto faded = node.Get<Fadeable>()) faded->SetAlpha(v.x);
      return;
    case Kind::FieldOfView:
      break;
  }
  if (const auto camera = node.Get<Camera>()) camera->fieldOfView = v.x;
}

// Linear interpolation of two keys; rotations take the shorter way.
Vector4 Between(const Vector4& a, const Vector4& b, float t, Kind kind) {
  // This is the usual formula with `b` negated: -b is the same rotation, but lies on the nearer
  // side of `a`.
  if (kind == Kind::Rotation && glm::dot(a, b) < 0) return glm::normalize(a - (b + a) * t);
  return kind == Kind::Rotation ? glm::normalize(a + (b - a) * t) : a + (b - a) * t;
}

// Needs at least one key and ascending times. Before the first key and after the last one the
// value is held. With keys at 0 and 0.2, time 0.05 finds `next` at index 1 and gives t = 0.25. As
// upper_bound skips times equal to `time`, the divisor is above zero even where two keys share a
// time.
Vector4 At(const AnimationClip::Track& track, float time) {
  auto next = std::upper_bound(track.times.begin(), track.times.end(), time);
  if (next == track.times.begin()) return track.values.front();
  if (next == track.times.end()) return track.values.back();
  auto i = static_cast<std::size_t>(next - track.times.begin());
  float t = (time - track.times[i - 1]) / (track.times[i] - track.times[i - 1]);
  return Between(track.values[i - 1], track.values[i], t, track.kind);
}

}  // namespace

void Pose::SetRoot(Node* node) {
  // Returning early keeps the rest values; reading them again from nodes already animated would
  // take a moving pose for rest.
  if (root == node) return;
  root = node;
  slots.clear();
  bindings.clear();
}

const std::vector<int>& Pose::Bind(const std::shared_ptr<AnimationClip>& clip) {
  Binding& binding = bindings[clip.get()];
  // A binding is built again if its clip has died or its number of tracks has changed.
  if (!binding.clip.expired() && binding.slots.size() == clip->tracks.size()) return binding.slots;
  binding = {clip, {}};
  for (auto& track : clip->tracks) {
    Node* node = track.path.empty() ? root : root->Find(track.path).get();
    int place = -1;
    if (node) {
      // Clips that move the same property of a node share its slot, which is what lets them blend.
      for (std::size_t i = 0; i < slots.size() && place < 0; ++i)
        if (slots[i].node == Ref<Node>(node) && slots[i].kind == track.kind) place = static_cast<int>(i);
      if (place < 0) {
        place = static_cast<int>(slots.size());
        Vector4 rest = Read(*node, track.kind);
        slots.push_back({.node = node, .kind = track.kind, .rest = rest, .value = rest, .kept = rest});
      }
    }
    binding.slots.push_back(place);
  }
  return binding.slots;
}

void Pose::Begin() {
  for (auto& slot : slots) {
    slot.value = slot.rest;
    slot.touched = false;
  }
}

// With full weight the clip replaces the value. Otherwise it blends: if one clip left 10, adding
// 20 with weight 0.25 gives 12.5.
void Pose::Add(const std::shared_ptr<AnimationClip>& clip, float time, float weight) {
  auto& places = Bind(clip);
  // The flags of earlier clips are cleared because here they must tell which slots this clip
  // moves.
  if (weight < 1)  // nodes that this clip does not move fade to rest
    for (auto& slot : slots) slot.touched = false;
  for (std::size_t i = 0; i < places.size(); ++i) {
    if (places[i] < 0) continue;
    Slot& slot = slots[static_cast<std::size_t>(places[i])];
    Vector4 value = At(clip->tracks[i], time);
    if (weight < 1)
      Blend(slot, value, weight);
    else
      slot.value = value;
    slot.touched = true;
  }
  if (weight < 1)
    for (auto& slot : slots)
      if (!slot.touched) Blend(slot, slot.rest, weight);
}

void Pose::StartFade() {
  for (auto& slot : slots) {
    // The old angle belongs to an earlier pair of clips, so the new fade has to choose its axis
    // afresh.
    slot.kept = slot.value;
    slot.halfAngle = 0;
  }
}

void Pose::AddSaved() {
  for (auto& slot : slots) {
    slot.value = slot.kept;
    slot.touched = true;
  }
}

// Rotates the shorter way. Beyond 90 degrees it keeps the axis, so that the direction never flips, even after
// a full turn.
void Pose::Blend(Slot& slot, const Vector4& to, float weight) {
  constexpr float kNothing = 1e-5f, kKeepsAxis = glm::quarter_pi<float>();
  // The dot product of two unit quaternions is the cosine of half the angle between them, so both
  // limits stand for a turn of 90 degrees. The absolute value is needed because q and -q are the
  // same rotation.
  const bool isSmallTurn = std::abs(slot.halfAngle) < kKeepsAxis &&
                           std::abs(glm::dot(slot.value, to)) > glm::one_over_root_two<float>();
  if (slot.kind != Kind::Rotation || isSmallTurn) {  // the usual case, and far cheaper to compute
    slot.value = Between(slot.value, to, weight, slot.kind);
    slot.halfAngle = 0;
    return;
  }
  // `turn` is relative to `from`, so that from * turn gives `to`.
  const Quaternion from = ToQuaternion(slot.value), turn = glm::conjugate(from) * ToQuaternion(to);
  const Vector3 axis(turn.x, turn.y, turn.z);
  if (std::abs(slot.halfAngle) < kKeepsAxis) {
    const float sine = glm::length(axis);
    // A turn too small to have a direction gets a zero axis instead of a division by almost zero.
    slot.axis = sine > kNothing ? axis / sine : Vector3(0);
    slot.halfAngle = 0;
  }
  const float halfAngle = std::atan2(glm::dot(axis, slot.axis), turn.w);
  // Half angles that differ by pi describe the same rotation, so this takes the one nearest to the
  // previous frame. With 1.5 before and -1.6 now, the difference of -3.1 becomes about 0.04, and
  // the angle goes on to 1.54 instead of jumping back.
  slot.halfAngle += std::remainder(halfAngle - slot.halfAngle, glm::pi<float>());
  auto around = [&](float half) { return Quaternion(std::cos(half), slot.axis * std::sin(half)); };
  // What the turn about the kept axis does not cover is blended separately, so weight 1 still
  // arrives at `to`.
  const Quaternion rest = glm::conjugate(around(slot.halfAngle)) * turn;
  slot.value =
      ToVector(from * around(slot.halfAngle * weight) * glm::slerp(Quaternion(1, 0, 0, 0), rest, weight));
}

void Pose::Write(bool all) {
  for (auto& slot : slots)
    if (all || slot.touched)
      if (Node* node = slot.node.get()) Set(*node, slot.kind, slot.value);
}

void Pose::RaiseEvents(Node& root, const AnimationClip& clip, float from, float to) {
  // As the range is open below and closed above, steps that share a bound raise an event once: one
  // at 0.5 belongs to (0.4, 0.5], not to (0.5, 0.6].
  for (auto& event : clip.events)
    if (event.time > from && event.time <= to) root.Tell(event.method);
}
