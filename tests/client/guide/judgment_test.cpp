/*
 * Evaluates guide conditions, which are numbers joined by !, & and |, against a list: a number
 * holds if the list contains it. One test covers grouping and notation, the other malformed texts.
 */
#include "client/model/guide/judgment.hpp"

#include <gtest/gtest.h>

#include "tests/errors.hpp"

// With only 3 in the list, 1&2|3 is read as 1&(2|3) and is false, while C++ precedence would make
// it true. A sign belongs to its number.
TEST(GuideConditions, OperatorsGroupFromTheRight) {
  struct Case {
    const char* text;
    std::vector<int> list;
    bool holds;
  };
  for (const auto& [text, list, holds] : std::vector<Case>{{"1001", {}, false},
                                                           {"!1001", {}, true},
                                                           {"1 || 2 && 3", {1}, true},
                                                           {"1|2&3", {2}, false},
                                                           {"1&2|3", {3}, false},
                                                           {"1 & & 2|3", {1, 3}, true},
                                                           {"(1|2)&3", {2, 3}, true},
                                                           {"(1|2)&3", {1}, false},
                                                           {"((1|2)&3)|4", {4}, true},
                                                           {"!(1|2)", {1}, false},
                                                           {"!(1|2)", {1, 2}, true},
                                                           {"+5&-5", {5, -5}, true}})
    EXPECT_EQ(JudgmentExpression(text, list).Judgment(), holds) << text;
}

// The list contains every number used in these texts, so a false result comes from the malformed
// text and not from a missing number.
TEST(GuideConditions, InvalidExpressionsAreFalse) {
  ExpectErrors("The expression format is error");
  const std::vector list{1, 2, 5};
  for (const char* text : {" ", "5!", "1|", "1|word", "(1", "1)", ")1(", "1&(2", "(1)(2)"})
    EXPECT_FALSE(JudgmentExpression(text, list).Judgment()) << text;
}
