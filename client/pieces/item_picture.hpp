#pragma once
#include "engine/common.hpp"

class Image;
class Item;
class Texture;

// Item pictures. All colours of a wearable share one, which is recoloured with a second image, made by
// tools/wardrobe: the weight of each dye in each pixel.
class ItemPicture : public Object {
 public:
  static void Show(Image* image, std::shared_ptr<Item> item);
  static std::shared_ptr<Texture> Portrait(int hair, int tone);  // round; none if `hair` is no hair
};
