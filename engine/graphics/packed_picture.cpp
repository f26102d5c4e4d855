/*
 * Packs pictures behind a 12-byte header as one zstd frame, and unpacks them in blocks of rows, so
 * that a receiver can take them without a buffer for the whole picture. Read is such a receiver
 * and copies the blocks into a Picture. Bytes that don't start with the magic text go to
 * Picture::Decode instead. Damaged input ends in an exception, and rows handed out before it may
 * already have been used.
 */
#include "engine/graphics/packed_picture.hpp"

#include <zstd.h>

#include <cstring>
#include <memory>
#include <stdexcept>

#include "engine/graphics/picture_head.hpp"

namespace {

constexpr std::string_view kMagic = "TPX1";
constexpr std::size_t kHeader = 12;
// Pack writes with this window and Unpack refuses a larger one, so after lowering it, pictures
// packed before may no longer open.
constexpr int kWindow = 20;  // 1 MB: memory needed for decompression

// Bytes 2c 01 00 00 give 300. The cast to unsigned char keeps a byte from 0x80 up from becoming
// negative and setting all higher bits.
std::int64_t Number(std::string_view bytes, std::size_t at) {
  std::int64_t value = 0;
  for (std::size_t i = 0; i < 4; ++i)
    value |= std::int64_t{static_cast<unsigned char>(bytes.at(at + i))} << (8 * i);
  return value;
}

// zstd returns sizes and errors through the same type; this passes a size on and turns an error
// into an exception.
std::size_t Checked(std::size_t result) {
  if (ZSTD_isError(result))
    throw std::runtime_error(std::string("a damaged picture: ") + ZSTD_getErrorName(result));
  return result;
}

}  // namespace

std::string PackedPicture::Pack(const Picture& picture) {
  constexpr int kLevel = 16;  // higher levels take six times as long for 4 % less
  std::string packed(kMagic);
  for (int side : {picture.width, picture.height})
    for (int i = 0; i < 4; ++i) packed += static_cast<char>(side >> (8 * i));
  const std::unique_ptr<ZSTD_CCtx, decltype(&ZSTD_freeCCtx)> context(ZSTD_createCCtx(), ZSTD_freeCCtx);
  for (auto [what, value] : {std::pair(ZSTD_c_compressionLevel, kLevel), std::pair(ZSTD_c_windowLog, kWindow),
                             std::pair(ZSTD_c_checksumFlag, 1)})
    Checked(ZSTD_CCtx_setParameter(context.get(), what, value));
  const auto& pixels = picture.pixels;
  // Makes room for the worst case, so compression can't run out of space, then cuts the string to
  // the header and the bytes really written.
  packed.resize(kHeader + ZSTD_compressBound(pixels.size()));
  packed.resize(kHeader + Checked(ZSTD_compress2(context.get(), packed.data() + kHeader,
                                                 packed.size() - kHeader, pixels.data(), pixels.size())));
  return packed;
}

bool PackedPicture::Is(std::string_view bytes) { return bytes.starts_with(kMagic); }

std::pair<int, int> PackedPicture::SizeOf(std::string_view bytes) {
  if (!Is(bytes) || bytes.size() < kHeader) throw std::runtime_error("this is no packed picture");
  const auto width = Number(bytes, 4), height = Number(bytes, 8);
  // Checked while still 64 bits wide: a side of 0x80000000 would turn negative as an int.
  RequirePictureSize(width, height);
  return {static_cast<int>(width), static_cast<int>(height)};
}

void PackedPicture::Unpack(std::string_view bytes, const RowReceiver& take) {
  if (!Is(bytes)) {
    Picture picture = Picture::Decode(bytes);
    return take(0, picture.height, picture.pixels.data());
  }
  constexpr std::size_t kAtOnce = 256 << 10;  // bytes
  const auto [width, height] = SizeOf(bytes);
  bytes.remove_prefix(kHeader);
  const std::size_t row = static_cast<std::size_t>(width) * 4;
  // zstd reports an unknown or unreadable size as a huge number, which fails this comparison too.
  if (ZSTD_getFrameContentSize(bytes.data(), bytes.size()) != row * height)
    throw std::runtime_error("a damaged picture: its pixels do not fill it");
  // A width of 1024 makes rows of 4096 bytes, so 64 go at once; a row larger than the block still
  // goes alone. Both sides must be at least 1, for the division and for the limits of clamp.
  const int most = std::clamp(static_cast<int>(kAtOnce / row), 1, height);
  const std::unique_ptr<ZSTD_DCtx, decltype(&ZSTD_freeDCtx)> context(ZSTD_createDCtx(), ZSTD_freeDCtx);
  Checked(ZSTD_DCtx_setParameter(context.get(), ZSTD_d_windowLogMax, kWindow));
  const auto pixels = std::make_unique_for_overwrite<std::uint8_t[]>(row * most);
  ZSTD_inBuffer in{bytes.data(), bytes.size(), 0};
  std::size_t left = 1;  // 0 once the checksum was read
  // Each call must read or write something. Without this test a file cut short would keep the
  // loops below running forever.
  auto goOn = [&](ZSTD_outBuffer& out) {
    const std::size_t before = in.pos + out.pos;
    left = Checked(ZSTD_decompressStream(context.get(), &out, &in));
    if (left && in.pos + out.pos == before) throw std::runtime_error("a damaged picture: it ends too early");
  };
  for (int first = 0; first < height; first += most) {
    const int rows = std::min(most, height - first);
    ZSTD_outBuffer out{pixels.get(), row * rows, 0};
    while (out.pos < out.size) goOn(out);
    // The receiver must copy what it wants to keep, since the next block overwrites it. It may
    // change the pixels, because the decoder looks back into its own window, not into this buffer.
    take(first, rows, pixels.get());
  }
  // The last pixels may be out before the checksum is read. Going on without room for output makes
  // zstd read and verify it.
  ZSTD_outBuffer nothing{pixels.get(), 0, 0};
  while (left) goOn(nothing);
}

Picture PackedPicture::Read(std::string_view bytes) {
  if (!Is(bytes)) return Picture::Decode(bytes);
  const auto [width, height] = SizeOf(bytes);
  Picture picture(width, height);
  Unpack(bytes, [&](int first, int rows, const std::uint8_t* pixels) {
    std::memcpy(picture.At(0, first), pixels, static_cast<std::size_t>(picture.width) * 4 * rows);
  });
  return picture;
}
