/*
 * Turns the text of a guide condition into a tree once, in the constructor, and walks that tree at
 * each Judgment. ConditionExpression splits the text at the first operator outside parentheses and
 * has CreateExpression build both sides, which either parses a number or makes a nested
 * ConditionExpression and takes over its node. The three derived kinds add nothing but the test
 * that each Leaf applies to its number. A part that cannot be read leaves a null node, which
 * passes up to the outermost expression.
 */
#include "client/model/guide/judgment.hpp"

#include <charconv>

#include "client/model/items/bag_data_manager.hpp"

namespace {

using Operand = std::unique_ptr<AbstractJudgment>;
constexpr auto kNowhere = std::string::npos;

// Holds its own copy of the test, so the tree outlives the nested expressions it was built from.
struct Leaf : AbstractJudgment {
  Leaf(ConditionExpression::Test test, int num, bool wanted)
      : test(std::move(test)), num(num), wanted(wanted) {}
  bool Judgment() const override { return test(num) == wanted; }
  ConditionExpression::Test test;
  int num;
  bool wanted;
};

struct Pair : AbstractJudgment {
  Pair(Operand left, Operand right) : left(std::move(left)), right(std::move(right)) {}
  Operand left, right;
};
struct AndJudgment : Pair {
  using Pair::Pair;
  // Short-circuits: if the left side is false, the tests on the right are not run.
  bool Judgment() const override { return left->Judgment() && right->Judgment(); }
};
struct OrJudgment : Pair {
  using Pair::Pair;
  bool Judgment() const override { return left->Judgment() || right->Judgment(); }
};

std::string Normalized(std::string text) {
  // Spaces go first, so that "| |" is halved like "||" by the loop below.
  std::erase(text, ' ');
  for (const char* doubled : {"||", "&&"})
    for (auto at = text.find(doubled); at != kNowhere; at = text.find(doubled, at + 1)) text.erase(at, 1);
  return text;
}

}  // namespace

ConditionExpression::ConditionExpression(std::string expression, Test test) : test(std::move(test)) {
  const std::string text = Normalized(std::move(expression));
  // Reads to the first operator outside parentheses, and drops the first group's own parentheses.
  std::string left;
  std::size_t at = 0;
  bool hadGroup = false;
  int depth = 0;
  // For "(1|2)&!3" this drops the outer parentheses, collects "1|2" in left and stops at '&'; the
  // rest, "!3", becomes the second operand.
  for (; at < text.size() && (depth > 0 || (text[at] != '&' && text[at] != '|')); ++at) {
    if (text[at] == '(' && depth++ == 0 && !hadGroup) continue;
    if (text[at] == ')' && --depth == 0 && !std::exchange(hadGroup, true)) continue;
    if (depth < 0) {
      if (text.find('(') != kNowhere) LogError("The expression format is error 1!");
      return;
    }
    left += text[at];
  }
  if (depth > 0) return;
  Operand first = CreateExpression(left);
  if (at == text.size()) {
    node = std::move(first);
    return;
  }
  // Takes the whole rest of the text, later operators included, which is what makes the operators
  // group to the right.
  Operand second = CreateExpression(text.substr(at + 1));
  if (!first || !second) return;
  if (text[at] == '&')
    node = std::make_unique<AndJudgment>(std::move(first), std::move(second));
  else
    node = std::make_unique<OrJudgment>(std::move(first), std::move(second));
}

Operand ConditionExpression::CreateExpression(const std::string& operand) const {
  if (operand.find_first_of("&|()") != kNowhere) {
    auto inner = std::make_unique<ConditionExpression>(operand, test);
    return std::move(inner->node);
  }
  std::string_view digits = operand;
  const bool negated = digits.starts_with('!');
  if (negated) digits.remove_prefix(1);
  // from_chars accepts a minus but no plus, so a plus is dropped here; "+-5" keeps its plus and is
  // rejected.
  if (digits.starts_with('+') && !digits.starts_with("+-")) digits.remove_prefix(1);
  int number = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
  // Rejects trailing characters, an empty operand and a number too large for an int.
  if (error != std::errc() || end != digits.data() + digits.size()) return nullptr;
  return std::make_unique<Leaf>(test, number, !negated);
}

bool ConditionExpression::Judgment() const {
  if (!node) LogError("The expression format is error 3!");
  return node && node->Judgment();
}

JudgmentExpression::JudgmentExpression(std::string expression, const std::vector<int>& list)
    : ConditionExpression(std::move(expression),
                          [&list](int num) { return std::ranges::count(list, num) > 0; }) {}

ItemJudgmentExpression::ItemJudgmentExpression(std::string expression)
    : ConditionExpression(std::move(expression),
                          [](int item) { return BagDataManager::Instance().CheckHasItem(item); }) {}

ItemTypeJudgmentExpression::ItemTypeJudgmentExpression(std::string expression)
    : ConditionExpression(std::move(expression),
                          [](int type) { return BagDataManager::Instance().CheckHasItemType(type); }) {}
