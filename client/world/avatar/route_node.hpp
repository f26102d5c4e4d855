#pragma once
#include "engine/base/callback.hpp"
#include "engine/base/math.hpp"

using ActionCallBack = Callback<float()>;  // returns the seconds of a pause; ignored at a walk's end
using OnVector3Change = Callback<void(Vector3)>;

// One step of a walk: a point to go to, or a pause.
struct RouteNode {
  RouteNode() = default;
  RouteNode(Vector3 position, Vector3 direction, bool end)
      : End(end), Position(position), Direction(direction) {}
  explicit RouteNode(ActionCallBack callfun) : Callfun(std::move(callfun)) {}

  bool End = false;  // the walk ends here
  Vector3 Position{0};
  Vector3 Direction{0};    // facing on the way; zero: towards the point
  ActionCallBack Callfun;  // called at a pause; returns its length in seconds
};
