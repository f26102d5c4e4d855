#pragma once
#include "engine/objects/component.hpp"

// What a modeller wrote beside a part of a place: the window that a building opens, the number of a seat.
class Notes : public Component {
 public:
  std::vector<std::string> entries;              // "window=ShopWindow"
  std::string Get(std::string_view name) const;  // empty when missing
  int Number(std::string_view name, int otherwise = 0) const;
};
