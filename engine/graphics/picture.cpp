/*
 * Turns PNG and JPEG bytes into RGBA pixels and back, and scales and compares pictures. Decoding
 * chooses by the first bytes between libpng and the JPEG decoder. Encoding wraps the pixels in an
 * SDL surface and lets SDL_image write to a stream that grows a string, so Save has the finished
 * bytes before it opens its file.
 */
#include "engine/graphics/picture.hpp"

#include <SDL2/SDL_image.h>
#include <png.h>

#include <cstring>
#include <fstream>
#include <memory>
#include <stdexcept>

#include "engine/base/lazy_function.hpp"
#include "engine/data/file_limit.hpp"
#include "engine/graphics/jpeg.hpp"
#include "engine/graphics/picture_head.hpp"

namespace {

// The library for images is loaded on first use: it is rarely needed, and loads several others.
constexpr const char* kImages = "libSDL2_image-2.0.so.0";
constinit const LazyFunction<decltype(::IMG_SavePNG_RW)> savePng(kImages, "IMG_SavePNG_RW");
constinit const LazyFunction<decltype(::IMG_SaveJPG_RW)> saveJpg(kImages, "IMG_SaveJPG_RW");

using Surface = std::unique_ptr<SDL_Surface, decltype(&SDL_FreeSurface)>;

// Encodes through an SDL stream into memory.
std::string Encode(const Picture& picture, const std::function<int(SDL_Surface*, SDL_RWops*)>& save) {
  // The surface borrows the pixels, and freeing it leaves them alone, so `picture` must outlive
  // it. Rows have no padding: 100 pixels take 400 bytes.
  Surface surface(
      SDL_CreateRGBSurfaceWithFormatFrom(const_cast<std::uint8_t*>(picture.pixels.data()), picture.width,
                                         picture.height, 32, picture.width * 4, SDL_PIXELFORMAT_RGBA32),
      SDL_FreeSurface);
  if (!surface) throw std::runtime_error(SDL_GetError());
  struct Target {
    std::string bytes;
    std::size_t at = 0;
  } target;
  SDL_RWops* stream = SDL_AllocRW();
  stream->hidden.unknown.data1 = &target;
  stream->size = [](SDL_RWops* s) {
    return static_cast<Sint64>(static_cast<Target*>(s->hidden.unknown.data1)->bytes.size());
  };
  // With 10 bytes written, RW_SEEK_END and -4 lead to 6. A position before the start becomes 0;
  // one beyond the end is allowed, and the next write fills the gap with zeros.
  stream->seek = [](SDL_RWops* s, Sint64 offset, int whence) {
    auto& t = *static_cast<Target*>(s->hidden.unknown.data1);
    Sint64 from =
        whence == RW_SEEK_SET ? 0 : static_cast<Sint64>(whence == RW_SEEK_CUR ? t.at : t.bytes.size());
    t.at = static_cast<std::size_t>(std::max<Sint64>(from + offset, 0));
    return static_cast<Sint64>(t.at);
  };
  stream->read = [](SDL_RWops*, void*, std::size_t, std::size_t) { return std::size_t(0); };
  // Grows the string only as far as needed, as an encoder may go back to overwrite: 4 bytes at
  // position 8 of 10 make it 12 long.
  stream->write = [](SDL_RWops* s, const void* data, std::size_t size, std::size_t count) {
    auto& t = *static_cast<Target*>(s->hidden.unknown.data1);
    t.bytes.resize(std::max(t.bytes.size(), t.at + size * count));
    std::memcpy(t.bytes.data() + t.at, data, size * count);
    t.at += size * count;
    return count;
  };
  stream->close = [](SDL_RWops* s) { return SDL_FreeRW(s), 0; };
  // The callers pass 0 for SDL_image's `freedst`, so the stream is still open afterwards and is
  // closed here, before a failure can throw.
  int failed = save(surface.get(), stream);
  SDL_RWclose(stream);
  if (failed) throw std::runtime_error(SDL_GetError());
  // A member of a local variable is not moved by itself on return; without std::move the bytes
  // would be copied.
  return std::move(target.bytes);
}

// Decodes in place: a backdrop has 20 MB, and copying it would take as long as decoding.
Picture DecodePng(std::string_view bytes) {
  png_image file{.version = PNG_IMAGE_VERSION};
  std::unique_ptr<png_image, decltype(&png_image_free)> closing(&file, png_image_free);
  auto require = [&](int done) {
    if (!done) throw std::runtime_error(std::string("a damaged picture: ") + file.message);
  };
  require(png_image_begin_read_from_memory(&file, bytes.data(), bytes.size()));
  // Must precede the Picture, which allocates 4 bytes for each pixel the header claims: at most
  // 100 MB with the limit of 25,000,000 pixels.
  RequirePictureSize(file.width, file.height);
  file.format = PNG_FORMAT_RGBA;
  file.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;
  Picture picture(static_cast<int>(file.width), static_cast<int>(file.height));
  require(png_image_finish_read(&file, nullptr, picture.pixels.data(), 0, nullptr));
  return picture;
}

}  // namespace

Picture Picture::Decode(std::string_view bytes) {
  if (bytes.starts_with("\x89PNG")) return DecodePng(bytes);
  if (!bytes.starts_with("\xff\xd8")) throw std::runtime_error("neither a PNG nor a JPEG picture");
  return DecodeJpeg(bytes);
}

Picture Picture::Load(const std::string& file) {
  std::ifstream stream(FileLimit::PathToRead(file), std::ios::binary);
  if (!stream) throw std::runtime_error(file + ": cannot be read");
  return Decode(std::string(std::istreambuf_iterator<char>(stream), {}));
}

std::string Picture::Png() const {
  return Encode(*this, [](SDL_Surface* surface, SDL_RWops* stream) { return savePng(surface, stream, 0); });
}

std::string Picture::Jpeg(int quality) const {
  return Encode(
      *this, [=](SDL_Surface* surface, SDL_RWops* stream) { return saveJpg(surface, stream, 0, quality); });
}

void Picture::Save(const std::string& file) const {
  // Encoded before the file is opened, since opening empties it: a failed encoding leaves the old
  // picture.
  std::string bytes = Png();
  std::ofstream stream(FileLimit::PathToWrite(file), std::ios::binary);
  if (!stream.write(bytes.data(), static_cast<std::streamsize>(bytes.size())))
    throw std::runtime_error(file + ": cannot be written");
}

Picture Picture::Scaled(int largestSide) const {
  int largest = std::max(width, height);
  if (largest <= largestSide || largestSide <= 0) return *this;
  // 400 x 300 with a largest side of 100 becomes 100 x 75, with a step of 4. The minimum of 1
  // keeps a thin picture, such as 1000 x 2, from losing its height.
  Picture result(std::max(1, width * largestSide / largest), std::max(1, height * largestSide / largest));
  double step = static_cast<double>(largest) / largestSide;
  // Each new pixel is the mean of those it covers; the alpha weighs the colours.
  for (int y = 0; y < result.height; ++y)
    for (int x = 0; x < result.width; ++x) {
      double sum[4] = {}, all = 0;
      double left = x * step, right = std::min(left + step, double(width)), top = y * step,
             bottom = std::min(top + step, double(height));
      for (int sy = static_cast<int>(top); sy < bottom; ++sy)
        for (int sx = static_cast<int>(left); sx < right; ++sx) {
          // The part of the old pixel's area inside the new one. From 5 columns to 2, the step is
          // 2.5, and column 2 gives half its width to each.
          double share = (std::min(sx + 1.0, right) - std::max(double(sx), left)) *
                         (std::min(sy + 1.0, bottom) - std::max(double(sy), top));
          const std::uint8_t* p = At(sx, sy);
          for (int i = 0; i < 3; ++i) sum[i] += share * p[i] * p[3];
          sum[3] += share * p[3];
          all += share;
        }
      std::uint8_t* p = result.At(x, y);
      // Where all covered pixels are transparent there is no weight to divide by, and the colour
      // becomes black.
      for (int i = 0; i < 3; ++i) p[i] = sum[3] > 0 ? static_cast<std::uint8_t>(sum[i] / sum[3] + 0.5) : 0;
      p[3] = static_cast<std::uint8_t>(sum[3] / all + 0.5);
    }
  return result;
}

double Picture::Difference(const Picture& other, int tolerance, Picture* difference) const {
  if (width != other.width || height != other.height) return 1;
  if (difference) *difference = Picture(width, height);
  std::size_t differing = 0, count = pixels.size() / 4;
  for (std::size_t i = 0; i < count; ++i) {
    const std::uint8_t *a = &pixels[i * 4], *b = &other.pixels[i * 4];
    bool differs = false;
    for (int part = 0; part < 4; ++part) differs |= std::abs(a[part] - b[part]) > tolerance;
    differing += differs;
    if (!difference) continue;
    // Maps black to 170 and white, 765 / 9 = 85 higher, to 255, so it fits a byte.
    int grey = 170 + (a[0] + a[1] + a[2]) / 9;
    std::uint8_t* p = &difference->pixels[i * 4];
    p[0] = static_cast<std::uint8_t>(differs ? 220 : grey);
    p[1] = p[2] = static_cast<std::uint8_t>(differs ? 20 : grey);
    p[3] = 255;
  }
  return count ? static_cast<double>(differing) / static_cast<double>(count) : 0;
}
