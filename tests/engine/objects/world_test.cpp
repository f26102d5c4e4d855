/*
 * Both tests fix the order of steps inside one World::Frame. Components create or destroy nodes in
 * their updates and late updates, and a FrameWatcher notes what is there when the picture is
 * drawn. By then new objects have started and destroyed ones are gone.
 */
#include "engine/objects/world.hpp"

#include <gtest/gtest.h>

#include "tests/frame_watcher.hpp"

namespace {

struct CallbackComponent : Component {
  std::function<void()> start, update, lateUpdate;
  void Start() override { RunOnce(start); }
  void Update() override { RunOnce(update); }
  void LateUpdate() override { RunOnce(lateUpdate); }
  // Empties the function before calling it, so that it runs in one frame only and an unset one is
  // skipped.
  static void RunOnce(std::function<void()>& once) {
    if (auto step = std::exchange(once, nullptr)) step();
  }
};

}  // namespace

// Objects created in an update start in the same frame.
TEST(Frames, StartNewObjectsBeforeDrawing) {
  auto* root = new Node("Root");
  std::vector<std::string> steps;
  const auto add = [&](const char* name) {
    // `name` is copied because the function runs long after `add` has returned.
    return [&, name] {
      (new Node(name, root))->Add<CallbackComponent>()->start = [&, name] { steps.emplace_back(name); };
    };
  };
  const FrameWatcher look([&] { steps.emplace_back("the picture"); });
  auto* opener = root->Add<CallbackComponent>();
  opener->update = add("of an answer");
  opener->lateUpdate = add("of what follows it");
  World::Frame(0.1);
  EXPECT_EQ(steps, (std::vector<std::string>{"of an answer", "of what follows it", "the picture"}));
  DestroyNow(root);
}

// If destroyed objects were drawn, old and new clothes would show together.
TEST(Frames, RemoveDestroyedObjectsBeforeDrawing) {
  auto* root = new Node("Root");
  auto *early = new Node("early", root), *late = new Node("late", root);
  auto* stylist = root->Add<CallbackComponent>();
  stylist->update = [&] { Destroy(early); };
  stylist->lateUpdate = [&] { Destroy(late); };
  // No child count is -1, so the test also fails if nothing was drawn.
  int drawn = -1;
  const FrameWatcher look([&] { drawn = root->ChildCount(); });
  World::Frame(0.1);
  EXPECT_EQ(drawn, 0);
  DestroyNow(root);
}
