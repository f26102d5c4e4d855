/*
 * These tests reach members of other classes by a text such as "Class.member", for reading,
 * writing and calling, without including their headers. Two small classes are registered with
 * CLASS and FIELDS for this: one is a Singleton, the other offers its only object through Ins.
 */
#include "client/core/elsewhere.hpp"

#include <gtest/gtest.h>

#include "client/core/singleton.hpp"
#include "engine/base/reflect.hpp"

class ElsewhereTestManager : public Singleton<ElsewhereTestManager> {
 public:
  int Double(int number);
  static std::string Greet(std::string name);
  int age = 3;
  static inline int adult = 18;
};
CLASS(ElsewhereTestManager, LuaObjectBase);
FIELDS(ElsewhereTestManager, age, adult);
int ElsewhereTestManager::Double(int number) {
  SCRIPTED(ElsewhereTestManager, Double, number);
  return 2 * number;
}
std::string ElsewhereTestManager::Greet(std::string name) {
  SCRIPTED_STATIC(ElsewhereTestManager, Greet, name);
  return "Hi " + name;
}

struct ElsewhereTestFriends : Object {
  static ElsewhereTestFriends& Ins() {
    static ElsewhereTestFriends one;
    return one;
  }
  int count = 4;
};
CLASS(ElsewhereTestFriends, Object);
FIELDS(ElsewhereTestFriends, count);

TEST(Elsewhere, ReachesOtherRoomsByNameAndDoesWithoutThem) {
  // The second argument is the fallback, and its type is also the type of the result.
  EXPECT_EQ(Elsewhere::Get("ElsewhereTestManager.Double", 0, {21}), 42);
  EXPECT_EQ(Elsewhere::Get("ElsewhereTestManager.Greet", std::string(), {"Mika"}), "Hi Mika");
  Elsewhere::Set("ElsewhereTestManager.age", 7);
  EXPECT_EQ(Elsewhere::Get("ElsewhereTestManager.age", 0), 7);
  EXPECT_EQ(Elsewhere::Get("ElsewhereTestManager.adult", 0), 18);
  EXPECT_EQ(Elsewhere::Get("ElsewhereTestFriends.count", 0), 4);
  // A known class without such a member is an error. An unknown class is not: Get returns the
  // fallback, 6, and Set does nothing.
  EXPECT_THROW(Elsewhere::Get("ElsewhereTestManager.height", 5), std::runtime_error);
  EXPECT_EQ(Elsewhere::Get("NobodyManager.Double", 6, {1}), 6);
  Elsewhere::Set("NobodyManager.age", 7);
  Singletons::Clear();
}
