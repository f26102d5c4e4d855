#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The frame of a message, in both directions: 2 bytes of total length (little-endian), then the body,
// encrypted with RC4. The client appends one byte to each body, a message counter.
namespace Frames {

inline constexpr std::size_t kHead = 2, kMost = 0xffff;

std::size_t Length(const char* head);
// None if the message is too long.
std::optional<std::string> Pack(std::string body, std::string_view key);
void Decipher(std::string& body, std::string_view key);

struct Ids {  // from a message's header
  int id1 = 0, id2 = 0;
  std::int64_t number = 0;  // number of the request, or 0
  std::uint32_t Key() const {
    return static_cast<std::uint32_t>(id1) << 16 | static_cast<std::uint16_t>(id2);
  }
};
Ids ReadIds(std::string_view body);                    // throws for damaged bytes
std::string EncodeRequestNumber(std::int64_t number);  // bytes to prepend to the body; empty for 0

}  // namespace Frames
