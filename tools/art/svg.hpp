#pragma once
#include <string>
#include <string_view>

#include "engine/graphics/picture.hpp"

// A drawing to rasterise. Its root may have layout attributes: `data-slice="left top right bottom"` for
// borders that keep their size, `data-cells="width height"` and `data-names` for a sheet of pictures.
class Svg {
 public:
  explicit Svg(std::string text);
  int width = 0, height = 0;
  std::string_view Attribute(std::string_view name) const;  // attribute of the root element
  Picture Draw(double scale) const;

 private:
  std::string text;
};
