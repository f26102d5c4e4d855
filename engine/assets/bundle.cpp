#include "engine/assets/bundle.hpp"

#include <stdexcept>

#include "engine/base/text.hpp"

namespace {

constexpr std::string_view kMagic = "TBN1";

void Put(std::string& out, std::uint64_t value, int bytes) {
  for (int i = 0; i < bytes; ++i) out += static_cast<char>(value >> (8 * i));
}

struct Reader {
  std::string_view rest;
  std::optional<Rc4Stream> cipher;
  std::string Take(std::uint64_t size) {
    if (size > rest.size()) throw std::runtime_error("a damaged bundle");
    std::string taken(rest.substr(0, size));
    rest.remove_prefix(size);
    if (cipher) cipher->Apply(taken.data(), taken.size());
    return taken;
  }
  std::uint64_t Number(int bytes) {
    std::uint64_t value = 0;
    auto taken = Take(static_cast<std::uint64_t>(bytes));
    for (int i = 0; i < bytes; ++i)
      value |= std::uint64_t{static_cast<unsigned char>(taken[static_cast<std::size_t>(i)])} << (8 * i);
    return value;
  }
};

}  // namespace

Bundle::Bundle(std::shared_ptr<const void> owner, std::string_view bytes, std::string_view key)
    : owner(std::move(owner)), all(bytes) {
  Reader reader{bytes};
  if (!key.empty()) ciphers.emplace(0, reader.cipher.emplace(key));
  if (reader.Take(kMagic.size()) != kMagic) throw std::runtime_error("this is no bundle");
  for (auto count = reader.Number(4); count > 0; --count) {
    std::string name = reader.Take(reader.Number(4));
    auto from = reader.Number(8), size = reader.Number(8);
    if (from > bytes.size() || size > bytes.size() - from) throw std::runtime_error("a damaged bundle");
    std::string found = Lower(name);
    assets.push_back({std::move(name), std::move(found), bytes.substr(from, size)});
  }
  if (reader.cipher) ciphers.emplace(bytes.size() - reader.rest.size(), *reader.cipher);
}

std::shared_ptr<Bundle> Bundle::Open(std::shared_ptr<const MappedFile> file, std::uint64_t from,
                                     std::uint64_t size, std::string_view key) {
  const auto all = file->Bytes();
  if (from > all.size() || size > all.size() - from)
    throw std::runtime_error("the bundle's file is too short");
  return std::shared_ptr<Bundle>(new Bundle(std::move(file), all.substr(from, size), key));
}

std::shared_ptr<Bundle> Bundle::FromMemory(std::string bytes) {
  auto owner = std::make_shared<std::string>(std::move(bytes));
  return std::shared_ptr<Bundle>(new Bundle(owner, *owner));
}

std::string Bundle::Write(const std::vector<std::pair<std::string, std::string>>& assets) {
  std::string out(kMagic);
  Put(out, assets.size(), 4);
  std::uint64_t place = out.size();
  for (auto& [name, bytes] : assets) place += 4 + name.size() + 8 + 8;
  for (auto& [name, bytes] : assets) {
    Put(out, name.size(), 4);
    out += name;
    Put(out, place, 8);
    Put(out, bytes.size(), 8);
    place += bytes.size();
  }
  for (auto& [name, bytes] : assets) out += bytes;
  return out;
}

std::vector<std::string> Bundle::Names() const {
  std::vector<std::string> names;
  for (auto& asset : assets) names.push_back(asset.name);
  return names;
}

std::optional<std::string> Bundle::Read(std::string_view name) const {
  std::string key = Lower(name);
  for (auto& asset : assets)
    if (asset.key == key) {
      std::string bytes(asset.bytes);
      Decipher(bytes, static_cast<std::uint64_t>(asset.bytes.data() - all.data()));
      return bytes;
    }
  return std::nullopt;
}

// The cipher stream covers the whole bundle, so this continues from the nearest known state before `from`.
void Bundle::Decipher(std::string& bytes, std::uint64_t from) const {
  const std::scoped_lock lock(reading);
  if (ciphers.empty()) return;
  auto [place, cipher] = *std::prev(ciphers.upper_bound(from));
  cipher.Skip(from - place);
  ciphers.emplace(from, cipher);
  cipher.Apply(bytes.data(), bytes.size());
  ciphers.emplace(from + bytes.size(), cipher);
}
