#include "engine/objects/world.hpp"

#include <gtest/gtest.h>

namespace {

struct Starter : Component {
  std::function<void()> start, update, lateUpdate;
  void Start() override { Do(start); }
  void Update() override { Do(update); }
  void LateUpdate() override { Do(lateUpdate); }
  static void Do(std::function<void()>& once) {
    if (auto step = std::exchange(once, nullptr)) step();
  }
};

}  // namespace

// What an answer or a change of scene opens wakes in an update.
TEST(Frames, DrawNothingBeforeItHasStarted) {
  auto* root = new Node("Root");
  std::vector<std::string> steps;
  const auto add = [&](const char* name) {
    return [&, name] {
      (new Node(name, root))->Add<Starter>()->start = [&, name] { steps.emplace_back(name); };
    };
  };
  static std::function<void()> draw;
  World::On(World::Phase::Draw, "a test", [] { Starter::Do(draw); });
  draw = [&] { steps.emplace_back("the picture"); };
  auto* opener = root->Add<Starter>();
  opener->update = add("of an answer");
  opener->lateUpdate = add("of what follows it");
  World::Frame(0.1);
  EXPECT_EQ(steps, (std::vector<std::string>{"of an answer", "of what follows it", "the picture"}));
  DestroyNow(root);
}
