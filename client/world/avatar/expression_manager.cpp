/*
 * Loads the facial expressions from the configuration once, at construction, and hands them out by
 * face name.
 */
#include "client/world/avatar/expression_manager.hpp"

#include "client/config/data_manager.hpp"

RECORD(Expression);
FIELDS(Expression, Face, Textures);
CLASS(ExpressionManager, LuaObjectBase);

ExpressionManager::ExpressionManager() {
  for (auto row : DataManager::Instance()._modelExpressions->GetUnits()) {
    auto expression = std::make_shared<Expression>();
    expression->Face = row->mx;
    // "a|b|a" gives three frames in that order.
    for (auto name : Split(row->picture, '|')) expression->Textures.emplace_back(name);
    AddExpression(expression);
  }
}

// The first expression under a face wins, as try_emplace ignores later ones.
void ExpressionManager::AddExpression(std::shared_ptr<Expression> expression) {
  SCRIPTED(ExpressionManager, AddExpression, expression);
  if (expression->Face != "sing")
    expressions.try_emplace(expression->Face, expression);  // the singing face has its own textures
}

Held<Expression> ExpressionManager::GetExpression(std::string face) {
  SCRIPTED(ExpressionManager, GetExpression, face);
  // An unknown face, and also "sing", yields null.
  auto found = expressions.find(face);
  return found == expressions.end() ? nullptr : found->second;
}
