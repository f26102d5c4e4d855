#pragma once
// The conditions of guide steps: numbers joined by & and |, with ! and parentheses. Equal precedence,
// right-associative: "1 & 2 | 3" is 1 and (2 or 3).
#include <functional>
#include <memory>
#include <string>
#include <vector>

class AbstractJudgment {
 public:
  virtual ~AbstractJudgment() = default;
  virtual bool Judgment() const = 0;
};

// Base of the three kinds of conditions, which differ in `test`. Each Judgment calls `test` again.
class ConditionExpression : public AbstractJudgment {
 public:
  using Test = std::function<bool(int)>;
  ConditionExpression(std::string expression, Test test);
  bool Judgment() const override;  // an invalid expression logs an error and is false

 private:
  std::unique_ptr<AbstractJudgment> CreateExpression(const std::string& operand) const;
  Test test;
  std::unique_ptr<AbstractJudgment> node;
};

struct JudgmentExpression : ConditionExpression {  // true if `list` has the number; keeps a reference to it
  JudgmentExpression(std::string expression, const std::vector<int>& list);
};
struct ItemJudgmentExpression : ConditionExpression {  // true if the bag holds the item
  explicit ItemJudgmentExpression(std::string expression);
};
struct ItemTypeJudgmentExpression : ConditionExpression {  // true if the bag holds an item of the type
  explicit ItemTypeJudgmentExpression(std::string expression);
};
