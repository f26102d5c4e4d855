/*
 * Computes CRC-32 with zlib and MD5 with OpenSSL, for data in memory or in files. Both file
 * functions read through one block reader, so a large file never has to fit in memory. An MD5 sum
 * takes its pieces in order and is finished once, after the last.
 */
#include "engine/data/checksum.hpp"

#include <openssl/evp.h>
#include <zlib.h>

#include <fstream>
#include <functional>
#include <stdexcept>
#include <vector>

#include "engine/data/file_limit.hpp"

namespace {

// A path that the file limit forbids throws; a file that cannot be opened gives false.
bool ReadInBlocks(const std::string& path, const std::function<void(std::string_view)>& visit) {
  std::ifstream file(FileLimit::PathToRead(path), std::ios::binary);
  if (!file) return false;
  constexpr std::size_t kBlock = 1 << 18;
  auto block = std::make_unique_for_overwrite<char[]>(kBlock);
  while (file) {
    // The last read usually comes up short and ends the loop, so gcount() tells how much of the
    // block is valid, possibly nothing.
    file.read(block.get(), kBlock);
    visit({block.get(), static_cast<std::size_t>(file.gcount())});
  }
  return file.eof();  // false for a folder
}

}  // namespace

std::uint32_t Crc32(std::string_view data, std::uint32_t before) {
  return static_cast<std::uint32_t>(
      crc32_z(before, reinterpret_cast<const Bytef*>(data.data()), data.size()));
}

std::optional<std::uint32_t> Crc32OfFile(const std::string& path) {
  std::uint32_t sum = 0;
  if (!ReadInBlocks(path, [&](std::string_view block) { sum = block.empty() ? sum : Crc32(block, sum); }))
    return std::nullopt;
  return sum;
}

struct Md5Sum::State {
  std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context{EVP_MD_CTX_new(), EVP_MD_CTX_free};
};

Md5Sum::Md5Sum() : state(std::make_unique<State>()) {
  if (EVP_DigestInit_ex(state->context.get(), EVP_md5(), nullptr) != 1)
    throw std::runtime_error("MD5 is not available");
}
// Defined here because unique_ptr needs the complete State to delete it.
Md5Sum::~Md5Sum() = default;

void Md5Sum::Add(std::string_view data) { EVP_DigestUpdate(state->context.get(), data.data(), data.size()); }

std::string Md5Sum::Finish() {
  unsigned char sum[EVP_MAX_MD_SIZE];
  unsigned size = 0;
  EVP_DigestFinal_ex(state->context.get(), sum, &size);
  std::string text;
  for (unsigned i = 0; i < size; ++i) {
    // The high half comes first, so byte 10 becomes "0a".
    text += "0123456789abcdef"[sum[i] >> 4];
    text += "0123456789abcdef"[sum[i] & 15];
  }
  return text;
}

std::string Md5(std::string_view data) {
  Md5Sum sum;
  sum.Add(data);
  return sum.Finish();
}

std::optional<std::string> Md5OfFile(const std::string& path) {
  Md5Sum sum;
  if (!ReadInBlocks(path, [&](std::string_view block) { sum.Add(block); })) return std::nullopt;
  return sum.Finish();
}
