/*
 * Keeps a picture in memory until it is drawn, uploads it in Use, and frees the pixels when the
 * file's bytes in `source` can restore them. Empty `pixels` therefore tell Read, Write and Use to
 * unpack `source`. Write clears `source`, because the file no longer matches, and from then on
 * `pixels` is the only copy. The range of dirty rows carries changes from Write to the next Use.
 * Assets arrive through ReadAsset, which is registered during static initialization.
 */
#include "engine/graphics/texture.hpp"

#include <cstring>

#include "engine/graphics/gl.hpp"
#include "engine/graphics/packed_picture.hpp"

// A friend of Texture, so that ReadPacked can set the private `source` and the offsets below can
// be taken.
struct TextureFields {
  static std::string& SourceOf(Texture& texture) { return texture.source; }
  // Lets scripts read the size.
  static constexpr reflect::Field fields[] = {
      {"width", &reflect::TypeOf<int>::type, __builtin_offsetof(Texture, width)},
      {"height", &reflect::TypeOf<int>::type, __builtin_offsetof(Texture, height)}};
};
RECORD(Texture);
static constinit const reflect::ClassEntry textureFields{
    &typeid(Texture), nullptr, nullptr, nullptr, false, TextureFields::fields, 2};
REFLECT_KEEP("scripted_classes") const reflect::ClassEntry* const textureFieldsEntry = &textureFields;

namespace {

std::atomic<std::uint64_t> changes = 0;  // some textures are made in the background

// Converts to premultiplied alpha, so that edges filter cleanly.
void Premultiply(std::uint8_t* pixels, std::size_t count) {
  // Adding 127 rounds to the nearest value: a part of 100 at alpha 129 gives (12900 + 127) / 255 =
  // 51, where plain division gives 50.
  for (std::uint8_t* p = pixels; p < pixels + count * 4; p += 4)
    if (p[3] != 255)
      for (int part = 0; part < 3; ++part) p[part] = static_cast<std::uint8_t>((p[part] * p[3] + 127) / 255);
}

// Returns transparent pixels for a damaged file, so that its window still opens.
std::vector<std::uint8_t> PixelsOf(const std::string& path, std::string_view file, std::size_t size) {
  std::vector<std::uint8_t> pixels;
  RunGuarded("asset " + path, [&] { pixels = PackedPicture::Read(file).pixels; });
  // Also catches a picture whose size differs from the texture's. Callers index the result by
  // width and height, so it must have exactly `size` bytes.
  if (pixels.size() != size) pixels.assign(size, 0);
  return pixels;
}

// The game's own pictures are decompressed when first drawn. The update check at each start reloads all
// assets; unchanged ones keep their texture on the graphics card.
std::shared_ptr<Texture> ReadPacked(const std::string& path, std::string bytes) {
  // The weak pointer lets a texture be destroyed when its last user releases it; the entry then
  // only fails to lock.
  struct Made {
    std::weak_ptr<Texture> texture;
    std::size_t hash;
  };
  static auto* all = new std::unordered_map<std::string, Made>;
  auto& made = (*all)[path];
  const std::size_t hash = std::hash<std::string>()(bytes);
  // Only the hash of the bytes is kept for the comparison, not the bytes.
  if (auto same = made.texture.lock(); same && made.hash == hash) return same;
  Picture unopened;
  // Stays 1 by 1 if the size cannot be read. The texture is then still made, and drawing it shows
  // one transparent pixel.
  unopened.width = unopened.height = 1;
  RunGuarded("asset " + path,
             [&] { std::tie(unopened.width, unopened.height) = PackedPicture::SizeOf(bytes); });
  auto texture = std::make_shared<Texture>(std::move(unopened));
  TextureFields::SourceOf(*texture) = std::move(bytes);
  made = {texture, hash};
  return texture;
}

std::shared_ptr<Texture> ReadAsset(const std::string& path, std::string bytes) {
  return PackedPicture::Is(bytes) ? ReadPacked(path, std::move(bytes)) : Texture::FromBytes(std::move(bytes));
}
const bool reader = Assets::AddReader<Texture>(ReadAsset);

}  // namespace

// Grows with each new texture and each Write, so a caller can compare two values to see whether
// anything changed.
std::uint64_t TextureChanges() { return changes; }

Texture::Texture(int width, int height, Format format)
    : width(width),
      height(height),
      format(format),
      pixels(static_cast<std::size_t>(width) * height * (format == Format::Color ? 4 : 1)) {
  ++changes;
}

Texture::Texture(Picture picture)
    : width(picture.width), height(picture.height), format(Format::Color), pixels(std::move(picture.pixels)) {
  ++changes;
}

std::shared_ptr<Texture> Texture::FromBytes(std::string bytes) {
  auto texture = std::make_shared<Texture>(Picture::Decode(bytes));
  texture->source = std::move(bytes);
  return texture;
}

Texture::~Texture() {
  // After a lost context the name means nothing, or belongs to another texture of the new context,
  // so it must not be deleted there.
  if (name && generation == Screen::ContextGeneration()) glDeleteTextures(1, &name);
}

void Texture::Write(int x, int y, int w, int h, const std::uint8_t* from) {
  if (x < 0 || y < 0 || w < 0 || h < 0 || x + w > width || y + h > height)
    throw std::out_of_range("writing beyond a texture");
  std::size_t size = format == Format::Color ? 4 : 1;
  // The rows and columns outside the written part must keep their contents, so the whole picture
  // is restored first.
  if (pixels.empty()) pixels = PixelsOf(path, source, static_cast<std::size_t>(width) * height * size);
  // With `source` left in place, Use would free the written pixels and Read would return the
  // file's old ones.
  source.clear();
  for (int row = 0; row < h; ++row)
    std::memcpy(&pixels[(static_cast<std::size_t>(y + row) * width + x) * size], from + row * w * size,
                w * size);
  ++changes;
  // One range covers all writes since the last upload: rows 2 to 4 and then 10 to 12 give 2 to 12,
  // including the unchanged rows between.
  firstDirty = endDirty > firstDirty ? std::min(firstDirty, y) : y;
  endDirty = std::max(endDirty, y + h);
}

Picture Texture::Read() const {
  Picture picture;
  picture.width = width, picture.height = height;
  const std::size_t size = static_cast<std::size_t>(width) * height * 4;
  if (pixels.empty()) {
    picture.pixels = PixelsOf(path, source, size);
  } else if (format == Format::Color) {
    picture.pixels = pixels;
  } else {
    // An opacity of 128 becomes the pixel 255, 255, 255, 128.
    picture.pixels.assign(size, 255);
    for (std::size_t i = 0; i < pixels.size(); ++i) picture.pixels[i * 4 + 3] = pixels[i];
  }
  return picture;
}

unsigned Texture::Use() {
  bool fresh = !name || generation != Screen::ContextGeneration();
  if (!fresh && firstDirty >= endDirty) return name;
  GLenum layout = format == Format::Color ? GL_RGBA : GL_RED;
  // Rows are packed without gaps. OpenGL's default alignment of 4 would misread one-byte pixels
  // when the width is not a multiple of 4.
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  if (fresh) {
    glGenTextures(1, &name);
    generation = Screen::ContextGeneration();
    glBindTexture(GL_TEXTURE_2D, name);
    // The storage below is immutable, so all levels are counted now: a longer side of 256 is
    // halved 8 times, which makes 9.
    int levels = 1;
    if (filter == Filter::Mipmaps)
      for (int side = std::max(width, height); side > 1; side /= 2) ++levels;
    glTexStorage2D(GL_TEXTURE_2D, levels, format == Format::Color ? GL_RGBA8 : GL_R8, width, height);
    // Copies the single stored byte to all four parts, which is white already premultiplied by its
    // opacity.
    if (format == Format::Alpha)
      for (GLenum part :
           {GL_TEXTURE_SWIZZLE_R, GL_TEXTURE_SWIZZLE_G, GL_TEXTURE_SWIZZLE_B, GL_TEXTURE_SWIZZLE_A})
        glTexParameteri(GL_TEXTURE_2D, part, GL_RED);
    GLint smooth = filter == Filter::Sharp ? GL_NEAREST : GL_LINEAR;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER,
                    filter == Filter::Mipmaps ? GL_LINEAR_MIPMAP_LINEAR : smooth);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, smooth);
    for (GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
      glTexParameteri(GL_TEXTURE_2D, side, repeat ? GL_REPEAT : GL_CLAMP_TO_EDGE);
  } else {
    glBindTexture(GL_TEXTURE_2D, name);
  }
  std::size_t size = format == Format::Color ? 4 : 1;
  // Premultiplies in place, so `from` must be a buffer that nobody reads as plain colors
  // afterwards.
  auto send = [&](int first, int rows, std::uint8_t* from) {
    if (format == Format::Color) Premultiply(from, static_cast<std::size_t>(rows) * width);
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, first, width, rows, layout, GL_UNSIGNED_BYTE, from);
  };
  if (pixels.empty()) {
    bool isWhole = false;
    // If unpacking stops midway, some rows may already be uploaded. The zeroed pixels made below
    // then replace the entire picture with transparency.
    RunGuarded("asset " + path, [&] { PackedPicture::Unpack(source, send), isWhole = true; });
    if (!isWhole) pixels.resize(static_cast<std::size_t>(width) * height * size);
  }
  if (!pixels.empty()) {
    // A new GL texture has no contents yet, so it needs every row, whatever the dirty range says.
    const int first = fresh ? 0 : firstDirty, end = fresh ? height : endDirty;
    const auto row = [&](int y) { return pixels.begin() + static_cast<std::ptrdiff_t>(y * size) * width; };
    // Frees pixels that `source` can restore.
    auto sent = source.empty() ? std::vector(row(first), row(end)) : std::exchange(pixels, {});
    send(first, end - first, sent.data());
  }
  // Only level 0 was sent; the smaller levels must follow each change.
  if (filter == Filter::Mipmaps) glGenerateMipmap(GL_TEXTURE_2D);
  firstDirty = endDirty = 0;
  return name;
}
