#pragma once
#include "engine/assets/assets.hpp"
#include "engine/common.hpp"

// Keyframes of a tree of nodes, in `.anim` files: built from glTF, or written by hand,
//
//   <clip length="0.2"><scale path="Board" keys="0 0.9, 0.2 1"/><alpha keys="0 0, 0.1 1"/></clip>
//
// with a time and one or three numbers in each key, for position, scale, angles and alpha.
class AnimationClip : public Asset {
 public:
  enum class Kind : std::uint8_t { Position, Rotation, Scale, FieldOfView, Alpha };
  struct Track {
    std::string path;  // from the animated node; empty for that node
    Kind kind = Kind::Position;
    std::vector<float> times;
    std::vector<Vector4> values;  // rotations as quaternions
  };
  struct Event {  // calls a method without arguments on the animated node's components
    float time;
    std::string method;
  };
  std::vector<Track> tracks;
  std::vector<Event> events;
  float length = 0, frameRate = 30;
  bool loop = false;

  static std::shared_ptr<AnimationClip> Read(std::string_view bytes);
  std::string Write() const;
};
