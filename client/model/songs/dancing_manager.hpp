#pragma once
#include "client/core/singleton.hpp"
#include "engine/base/held.hpp"

// One clip of a choreography, laid on the time of the music.
struct MotionData {
  std::string ClipName;
  float BeginTime = 0;       // seconds of music
  float NormalizedTime = 0;  // where in the motion the clip is entered, as a share of its duration
  float Duration = 0;        // seconds of music that it covers
  float Speed = 1;
};
using Timeline = std::map<float, MotionData>;  // by begin time

// The choreographies of the songs: "Dancing/<song>.txt", and that of song 10000 for songs without one. A file
// has a record of five lines for each motion: begin, clip, normalized time, duration, speed; records are
// parted by "-----".
class DancingManager : public Singleton<DancingManager> {
 public:
  static constexpr unsigned kFallback = 10000;
  Held<Timeline> GetDanceMotion(unsigned id);  // shared by all: copy it before taking motions away
  std::shared_ptr<Timeline> Analyze(std::string content);  // throws for a damaged text

 private:
  std::unordered_map<unsigned, std::shared_ptr<Timeline>> motions;
};
