#pragma once
#include "engine/animation/pose.hpp"

// The states that an Animator can be in. A `.controller` file is XML:
//   <controller default="idle"><state name="idle" clip="models/figure/idle.anim" speed="1" loop="true"
//   next=""/>...
class AnimationController : public Asset {
 public:
  struct State {
    std::string name;
    std::shared_ptr<AnimationClip> clip;
    float speed = 1;
    bool loop = false;
    std::string next;  // the state played after this one, unless it loops
    float fadeToNext = 0.2f;
  };
  std::vector<State> states;
  std::string first;  // played when the object is shown
  const State* Find(std::string_view name) const;
  std::shared_ptr<AnimationController> Copy() const { return std::make_shared<AnimationController>(*this); }
};

// Plays the states of a controller on its node's tree. Showing the object, or setting another controller,
// restarts it.
class Animator : public Component {
 public:
  std::shared_ptr<AnimationController> controller;
  float speed = 1;    // 0 freezes
  std::string start;  // replaces the controller's first state

  std::shared_ptr<AnimationController> GetController() const { return controller; }
  void SetController(std::shared_ptr<AnimationController> value);
  // Switches without a fade. `offset` is in seconds; an unknown state changes nothing.
  void Play(std::string state, float offset = 0);
  void CrossFade(std::string state, float seconds = 0.2f, float offset = 0, float stateSpeed = 1);
  void Stop();
  bool HasState(std::string_view state) const;
  std::string State() const;  // name of the state started last
  bool IsPlaying() const;
  float NormalizedTime() const;  // time / Length(); may exceed 1
  float Length() const;          // current state, in seconds
  float NextLength() const;      // length of the state being faded in, else 0
  int ClipCount() const;
  void Sample();  // poses the nodes at once

  void OnEnable() override;
  void OnDisable() override;

 private:
  struct Playing {
    const AnimationController::State* state = nullptr;
    float time = 0, speed = 1;
    bool fresh = true;
    std::shared_ptr<AnimationController> owner = nullptr;  // controller that holds `state`
    float Length() const { return state && state->clip ? state->clip->length : 0; }
  };
  void PlayFirst();
  void Advance(float seconds);
  void Move(Playing& playing, float seconds);
  void Apply();
  static void AdvanceAll();

  Playing current, next;
  float faded = 0, fadeLength = 0;
  bool fadesFromKept = false;  // the fade starts from the pose of an interrupted one
  Pose pose;
};
