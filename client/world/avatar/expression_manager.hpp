#pragma once
#include "client/core/singleton.hpp"
#include "engine/base/held.hpp"

// The frames of an expression, as texture names, which may repeat.
struct Expression {
  std::string Face;
  std::vector<std::string> Textures;
};

// The avatars' facial expressions, from the configuration.
class ExpressionManager : public Singleton<ExpressionManager> {
 public:
  ExpressionManager();
  Held<Expression> GetExpression(std::string face);
  void AddExpression(std::shared_ptr<Expression> expression);

 private:
  std::map<std::string, std::shared_ptr<Expression>, std::less<>> expressions;
};
