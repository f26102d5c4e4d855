#pragma once
#include "engine/common.hpp"

class Image;
class Item;
class Texture;

// The pictures of things. All colours of a wearable share one, which is dyed anew with the help of a second
// picture that tools/wardrobe takes: it tells how much each colour of the palette adds to each pixel.
class ItemPicture : public Object {
 public:
  static void Show(Image* image, std::shared_ptr<Item> item);
  static std::shared_ptr<Texture> Portrait(int hair, int tone);  // round; none when the item is no hair
};
