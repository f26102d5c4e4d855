#pragma once
#include "client/core/singleton.hpp"
#include "engine/base/held.hpp"

// One clip of a choreography, on the music's timeline.
struct MotionData {
  std::string ClipName;
  float BeginTime = 0;       // seconds of music
  float NormalizedTime = 0;  // start position in the clip, as a share of its length
  float Duration = 0;        // seconds of music that it covers
  float Speed = 1;
};
using Timeline = std::map<float, MotionData>;  // by begin time

// The songs' choreographies: "Dancing/<song>.txt", or that of song 10000 if missing. A file has five lines
// per motion: begin, clip, normalized time, duration, speed; "-----" separates the motions.
class DancingManager : public Singleton<DancingManager> {
 public:
  static constexpr unsigned kFallback = 10000;
  Held<Timeline> GetDanceMotion(unsigned id);              // shared: copy it before removing motions
  std::shared_ptr<Timeline> Analyze(std::string content);  // throws for a damaged text

 private:
  std::unordered_map<unsigned, std::shared_ptr<Timeline>> motions;
};
