#pragma once
#include <optional>

#include "engine/base/math.hpp"
#include "engine/base/reflect.hpp"

class CoordinateConver;
namespace Qm {
struct DanceMovie;
}

// One cue of a tutorial, read from its row: what is shown when, and where.
struct DanceMovieConfigCell {
  enum class GameType { dance, music, taigu, result, paopao };
  enum class UIName { talk, finger, ring };
  enum class MoveType { Bezier, Line };

  static std::string NameOf(GameType type);  // in file names, and in the rows' `mode`
  // Points are "x_y", "x_y_anchor" or "x_y_anchor_seconds". `conver` keeps a row's size for later rows.
  // Throws for an invalid row.
  static DanceMovieConfigCell Read(const Qm::DanceMovie& row, GameType type, CoordinateConver& conver);

  GameType gametype = GameType::dance;
  float time = 0, timelen = 0;
  UIName uiname = UIName::talk;
  std::vector<Vector3> movetrace;
  MoveType movetype = MoveType::Bezier;
  std::vector<float> movetracetime;  // only for lines: seconds, one per point
  float movetime = 0;
  int type = 0;  // picture number, from 0
  std::string ext;
  std::optional<Vector2> screensize;
  float speed = 1;
  std::string voice;
  int close = 40;  // seconds until a talk takes taps
};
