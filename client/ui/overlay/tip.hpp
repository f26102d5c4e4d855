#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/lua_behaviour.hpp"
#include "engine/animation/animator.hpp"
#include "engine/widgets/label.hpp"
#include "engine/widgets/sprite.hpp"

// Short notices above everything: each rises into view, rests, and leaves. The next one comes when there is
// room, and pushes out the one before.
class Tip : public LuaBehaviour {
 public:
  void ShowTipMessage(std::string message, float duration, MethodCallback1 function);
  void HideTip();  // hides all tips, also queued ones

  // The template: states "topui1" (it comes) and "topui2" (it goes), and children "Label" and "Rest", which
  // is active while it rests.
  Ref<Sprite> sprite;
  void Wake() override;

 private:
  struct Message {
    std::string text;
    float time;
    MethodCallback1 callback;
    std::int64_t requestedIn;  // frame of the request; the tip waits for a later one
  };
  struct Cell {
    Ref<Node> root;
    Ref<Animator> animator;
    std::string text;
    float time = 0.5f;
    double restsSince = 0;
    MethodCallback1 callback;
    bool mayStay = true, reported = false;
    float startY = 0, height = 0;
    std::weak_ptr<Cell> before;
  };
  using CellPtr = std::shared_ptr<Cell>;

  bool Repeats(const std::string& text);
  void ShowNext();
  Routine ShowWhenFree();  // once windows below have closed
  CellPtr Create(const std::string& text);
  Ref<Node> Below() const;  // the widget that a tip over the scene would cover
  void PlaceTip(Label& label, Sprite& plate);
  Routine Live(CellPtr cell);
  Routine Push(CellPtr cell);
  void Report(const CellPtr& cell);

  std::deque<Message> messages;
  std::vector<CellPtr> cells;
  Held<Cell> newest;
  bool isfree = true;
};
