#pragma once
#include "engine/assets/assets.hpp"
#include "engine/graphics/picture.hpp"

// A picture on the graphics card, uploaded when first drawn, and again after a lost context. Load the game's
// own by Assets::Load<Texture>("UI/LD/Badge/1.png").
class Texture : public Asset {
 public:
  enum class Filter { Smooth, Sharp, Mipmaps };
  enum class Format { Color, Alpha };  // Alpha: one byte a pixel, drawn as white of that opacity (glyphs)

  Texture(int width, int height, Format format = Format::Color);  // empty, to be written
  explicit Texture(Picture picture);
  static std::shared_ptr<Texture> FromBytes(std::string bytes);  // PNG or JPEG; damaged data throws
  ~Texture() override;

  int Width() const { return width; }
  int Height() const { return height; }
  Filter filter = Filter::Smooth;  // set it before the first use
  bool repeat = false;

  // Replaces a part, from its upper left corner, in the texture's own format. Only changed rows are uploaded.
  void Write(int x, int y, int width, int height, const std::uint8_t* pixels);
  Picture Read() const;  // all pixels, also after the upload

  unsigned Use();  // uploads if needed, and returns the GL name; main thread, while drawing

 private:
  friend struct TextureFields;
  int width, height;
  Format format;
  std::vector<std::uint8_t> pixels;  // freed after upload if `source` has them
  std::string source;                // the file's bytes
  unsigned name = 0, generation = 0;
  int firstDirty = 0, endDirty = 0;  // rows to upload
};
