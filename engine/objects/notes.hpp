#pragma once
#include "engine/objects/component.hpp"

// Custom properties from the 3D model, such as the window that a building opens, or a seat's number.
class Notes : public Component {
 public:
  std::vector<std::string> entries;              // "window=ShopWindow"
  std::string Get(std::string_view name) const;  // empty when missing
  int Number(std::string_view name, int otherwise = 0) const;
};
