#include "engine/base/text.hpp"

#include <gtest/gtest.h>

#include "engine/base/calendar.hpp"
#include "engine/base/math.hpp"

TEST(Text, FormatFillsKnownPlaceholdersOnce) {
  struct Case {
    std::string made, wanted;
  } cases[] = {{Format("{0} of {1}", 1, 2), "1 of 2"},
               {Format("{0}{2}{", "a"), "a{2}{"},
               {Format("{0} {0:day|days}, {1} {1:day|days}", 1, 0), "1 day, 0 days"},
               {Format("{0}", "{1}", "x"), "{1}"},
               {Format("{0:D3}|{0:00}|{0:N0}", 7), "007|07|7"},
               {Format("{0:N0}|{0:D2}", -1234567), "-1,234,567|-1234567"},
               {Format("{0:0.0}|{1}", 2.25, 0.1f), "2.3|0.1"},
               {Format("{0}", 16777216.0f), "1.677722E+07"},
               {Format("{name} {-1}", 1), "{name} {-1}"}};
  for (auto& test : cases) EXPECT_EQ(test.made, test.wanted);
}

TEST(Text, CutsByUtf16UnitsAndReplacesDamagedBytes) {
  std::string text = "a\u00e9\U0001F3B5b";  // U+1F3B5 takes two UTF-16 units
  EXPECT_EQ(Utf16Length(text), 5u);
  EXPECT_EQ(Cut(text, 0, 3), "a\u00e9") << "a pair is never split";
  EXPECT_EQ(Cut(text, 2), "\U0001F3B5b");
  EXPECT_EQ(RepairUtf8("a\xff\xc3"), "a\ufffd\ufffd");
  EXPECT_EQ(FromGb2312("\xc4\xe3\xba\xc3,1\xff"), "\u4f60\u597d,1\ufffd");
  EXPECT_EQ(ToNumber<int>(" 12\r"), 12);
  EXPECT_EQ(ToNumber<int>("12x"), std::nullopt);
}

TEST(Calendar, FormatsDatesAndHandlesLeapDays) {
  constexpr std::int64_t leapDay = 1709251198000;
  Date date = Date::Utc(leapDay);
  EXPECT_EQ(date.Text("yyyyMMddHHmmss"), "20240229235958");
  EXPECT_EQ(date.Text("yy-M-d H:mm"), "24-2-29 23:59");
  EXPECT_EQ(date.dayOfYear, 60);
  EXPECT_EQ(Date::Utc(leapDay + 2000).Text("MMdd"), "0301");
  EXPECT_EQ(Date::Local(leapDay).LocalToUtc(), leapDay);
}

TEST(Angles, ConvertToRotationsAndBack) {
  for (Vector3 angles : {Vector3(10, 200, 300), Vector3(0, 0, 0), Vector3(350, 90, 45)})
    EXPECT_TRUE(AreNearlyEqual(ToEuler(FromEuler(angles)) / 1000.0f, angles / 1000.0f))
        << angles.x << " " << angles.y << " " << angles.z;
  Vector3 forward = FromEuler({0, 90, 0}) * Vector3(0, 0, 1);
  EXPECT_TRUE(AreNearlyEqual(forward, Vector3(1, 0, 0))) << "a turn to the right";
  EXPECT_TRUE(AreNearlyEqual(LookRotation({0, 0, -1}) * Vector3(0, 0, 1), {0, 0, -1}));
}
