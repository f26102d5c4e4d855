#pragma once
#include "client/model/tutorial/dance_movie_config_cell.hpp"
#include "engine/objects/node.hpp"

class Label;
class SpriteAnimation;
class Typewriter;

// An overlay shown in a tutorial for a while, then reused for the next cue of its kind.
class DanceMovieAction : public Object {
 public:
  using EndCallback = Callback<void(DanceMovieAction*)>;
  DanceMovieConfigCell::UIName uiname;

  virtual void setCfg(const DanceMovieConfigCell& cfg);
  virtual void beginMove();
  virtual void ActionEndBack();
  virtual void Tick();
  virtual void setSpeed(float sp);

 protected:
  DanceMovieAction(DanceMovieConfigCell::UIName kind, Node* root, EndCallback callback);
  Node* ShowVariant(int count);  // the child "1" to "count" that the cue's type names

  Ref<Node> _root, _shadow;  // the shadow is moved, and the root follows it
  Vector3 _rootinitpos;
  DanceMovieConfigCell _cfg;
  EndCallback _callback;
  float _speed = 1;
};

class DanceMovieRing : public DanceMovieAction {
 public:
  DanceMovieRing(Node* root, EndCallback callback)
      : DanceMovieAction(DanceMovieConfigCell::UIName::ring, root, std::move(callback)) {}
};

// Variants 1 to 4 tap; 5 to 8 press, stay down along the path, and lift.
class DanceMovieFinger : public DanceMovieAction {
 public:
  DanceMovieFinger(Node* root, EndCallback callback)
      : DanceMovieAction(DanceMovieConfigCell::UIName::finger, root, std::move(callback)) {}
  void setCfg(const DanceMovieConfigCell& cfg) override;
  void beginMove() override;
  void setSpeed(float sp) override;

 private:
  void TinyFade();
  Ref<SpriteAnimation> activespAnim;
  std::map<int, int> ownRates;  // frames per second of each variant, as the template has them
};

// A speech bubble. Once it takes taps, the first completes its text and the second closes it.
class DanceMovieTalk : public DanceMovieAction {
 public:
  DanceMovieTalk(Node* root, EndCallback callback);
  void setCfg(const DanceMovieConfigCell& cfg) override;
  void Tick() override;
  void setSpeed(float sp) override;

 private:
  void TimerCallBack(Args pars);
  Ref<Label> _content;
  Ref<Typewriter> _labeleffect;
  bool _quickstop = false, _canclose = false;
  int _rpt = 0, ownRate = 0;
};
