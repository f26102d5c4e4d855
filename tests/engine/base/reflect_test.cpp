#include <gtest/gtest.h>

#include "engine/base/callback.hpp"
#include "engine/base/reflect.hpp"

struct ReflectTestRow {
  int id = 1;
};
class ReflectTestCell : public Object {
 public:
  int depth = 1;
};
class ReflectTestSlot : public ReflectTestCell {
 public:
  int Ask(int usersn, const std::string& text);
  Routine Steps(int by);
  static inline int made = 0;
  int n = 1;
  float speed = 0;
  std::string name;
  std::vector<int> ids;
  std::shared_ptr<ReflectTestRow> row;
  Ref<ReflectTestSlot> next;
};
CLASS(ReflectTestCell, Object);
FIELDS(ReflectTestCell, depth);
CLASS(ReflectTestSlot, ReflectTestCell);
FIELDS(ReflectTestSlot, n, speed, name, ids, row, next, made);

int ReflectTestSlot::Ask(int usersn, const std::string& text) {
  SCRIPTED(ReflectTestSlot, Ask, usersn, text);
  return n = usersn + static_cast<int>(text.size());
}
Routine ReflectTestSlot::Steps(int by) {
  SCRIPTED_ROUTINE(ReflectTestSlot, Steps, by);
  n += by;
  co_await NextFrame();
  n += by;
}

TEST(Reflect, CallsMethodsAndCopiesFieldsByName) {
  auto* slot = new ReflectTestSlot;
  EXPECT_EQ(reflect::Call(slot, "Ask", {40, "ab"}).To<int>(), 42);
  slot->ids = {3, 4};
  slot->row = std::make_shared<ReflectTestRow>();
  slot->next = slot;
  auto* copy = new ReflectTestSlot;
  reflect::CopyFields(slot, copy);
  EXPECT_EQ(copy->n, 42);
  EXPECT_EQ(copy->ids, slot->ids);
  EXPECT_EQ(copy->row, slot->row);
  EXPECT_EQ(copy->next.get(), slot);
  EXPECT_THROW(reflect::Call(slot, "Nobody"), std::runtime_error);
  EXPECT_THROW(reflect::Call(slot, "Ask", {1}), std::runtime_error);
  DestroyNow(slot);
  EXPECT_FALSE(copy->next);
  EXPECT_THROW(copy->next->n = 1, DeadReference);
  DestroyNow(copy);
  FinishDestroyed();
}

TEST(Routine, StepsFrameByFrameAndEndsWithItsOwner) {
  auto* slot = new ReflectTestSlot;
  slot->n = 0;
  Routines::Start(slot, reflect::Call(slot, "Steps", {2}).To<Routine>(), "Steps");
  EXPECT_EQ(slot->n, 2) << "the first step runs inside the call";
  Routines::Resume(Routines::Wait::Frame);
  EXPECT_EQ(slot->n, 4);
  EXPECT_FALSE(Routines::IsRunning(slot, "Steps"));
  Routines::Start(slot, slot->Steps(1), "Steps");
  DestroyNow(slot);
  Routines::Resume(Routines::Wait::Frame);
  FinishDestroyed();
}

namespace {

struct RoutineTestLamp : Object {
  Routine Blink() {
    co_await NextFrame();
    ++blinks;
  }
  Routine Wait() {
    co_await Until([this] { return ++blinks > 9; });
  }
  static inline int blinks = 0;
};

Routine AwaitBoth(Ref<RoutineTestLamp> lamp, std::shared_ptr<int> stepsDone) {
  co_await lamp->Blink();
  ++*stepsDone;
  if (lamp) co_await lamp->Wait();
  ++*stepsDone;
}

}  // namespace

TEST(Routine, EndsWithTheObjectWhoseMethodItIsAndItsCallerGoesOn) {
  for (const int before : {0, 1}) {
    auto *lamp = new RoutineTestLamp, *other = new RoutineTestLamp;
    const auto stepsDone = std::make_shared<int>();
    Routines::Start(other, lamp->Blink());
    Routines::Start(other, AwaitBoth(lamp, stepsDone));
    for (int i = 0; i < before; ++i) Routines::Resume(Routines::Wait::Frame);
    EXPECT_EQ(*stepsDone, before);
    DestroyNow(lamp);
    FinishDestroyed();
    RoutineTestLamp::blinks = 0;
    Routines::Resume(Routines::Wait::Frame);
    EXPECT_EQ(RoutineTestLamp::blinks, 0);
    EXPECT_EQ(*stepsDone, 2) << "the caller goes on";
    DestroyNow(other);
    FinishDestroyed();
  }
}

TEST(Callback, OfALambdaEndsWithTheObjectThatItBelongsTo) {
  auto* slot = new ReflectTestSlot;
  int calls = 0;
  const Callback<void(int)> add{slot, [&](int by) { calls += by; }};
  add(2);
  EXPECT_TRUE(add);
  DestroyNow(slot);
  add(2);
  EXPECT_EQ(calls, 2);
  EXPECT_FALSE(add);
  FinishDestroyed();
}
