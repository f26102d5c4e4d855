#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// How messages travel, in both directions: 2 bytes with the length of all (low byte first), then the body
// under RC4. The client puts a count of its messages, one byte, behind each body.
namespace Frames {

inline constexpr std::size_t kHead = 2, kMost = 0xffff;

std::size_t Length(const char* head);
// Nothing when the message is too long to travel.
std::optional<std::string> Pack(std::string body, std::string_view key);
void Decipher(std::string& body, std::string_view key);

struct Ids {  // of a message's header
  int id1 = 0, id2 = 0;
  std::int64_t number = 0;  // of a request that has one
  std::uint32_t Key() const {
    return static_cast<std::uint32_t>(id1) << 16 | static_cast<std::uint16_t>(id2);
  }
};
Ids ReadIds(std::string_view body);              // throws for damaged bytes
std::string NumberInFront(std::int64_t number);  // of the rest of the body; 0 for none

}  // namespace Frames
