/*
 * ByteWriter appends values to one growing string, and ByteReader takes them back off the front of
 * a view. Nothing in the data names its type, so reads must come in the same order and with the
 * same types as the writes. Texts and lists carry a 32-bit count before their content.
 */
#pragma once
// The engine's small binary files: plain values, texts and lists in sequence, little-endian.
#include <cstdint>
#include <cstring>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

class ByteWriter {
 public:
  template <class T>
  void Add(const T& value) {
    static_assert(std::is_trivially_copyable_v<T>);
    bytes.append(reinterpret_cast<const char*>(&value), sizeof(T));
  }
  void AddText(std::string_view text) {
    Add(static_cast<std::uint32_t>(text.size()));
    bytes += text;
  }
  template <class T>
  void AddList(const std::vector<T>& list) {
    static_assert(std::is_trivially_copyable_v<T>);
    Add(static_cast<std::uint32_t>(list.size()));
    if (!list.empty()) bytes.append(reinterpret_cast<const char*>(list.data()), list.size() * sizeof(T));
  }
  std::string bytes;
};

// Throws if the data ends too early. Lengths are checked before memory is reserved.
class ByteReader {
 public:
  explicit ByteReader(std::string_view bytes) : rest(bytes) {}
  template <class T>
  T Get() {
    T value;
    std::memcpy(static_cast<void*>(&value), Take(sizeof(T)).data(), sizeof(T));
    return value;
  }
  std::string GetText() { return std::string(Take(Get<std::uint32_t>())); }
  std::size_t Count(std::size_t bytesEach) {
    std::size_t count = Get<std::uint32_t>();
    // Dividing avoids a product that could overflow: with 10 bytes left and 4 bytes each, a count
    // of 3 is refused, since 10 / 4 is 2. `bytesEach` must not be zero.
    if (count > rest.size() / bytesEach) throw std::runtime_error("the data ends too early");
    return count;
  }
  template <class T>
  void GetList(std::vector<T>& list) {
    list.resize(Count(sizeof(T)));
    if (!list.empty())
      std::memcpy(static_cast<void*>(list.data()), Take(list.size() * sizeof(T)).data(),
                  list.size() * sizeof(T));
  }

 private:
  std::string_view Take(std::size_t size) {
    if (size > rest.size()) throw std::runtime_error("the data ends too early");
    auto taken = rest.substr(0, size);
    rest.remove_prefix(size);
    return taken;
  }
  // The unread part of the caller's data, which must outlive the reader.
  std::string_view rest;
};
