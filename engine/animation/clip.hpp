#pragma once
#include "engine/assets/assets.hpp"
#include "engine/common.hpp"

// Movement of a tree of nodes over time, made by the builder from glTF (`.anim` files) or by hand.
class AnimationClip : public Asset {
 public:
  enum class Kind : std::uint8_t { Position, Rotation, Scale, FieldOfView };  // the last of a camera
  struct Track {
    std::string path;  // below the animated node; empty for itself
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
