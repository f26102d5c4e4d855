/*
 * Builds and parses frames without keeping state: the caller supplies the key and has already
 * added the message counter to the body. Reading goes the other way: length, decryption, then ids.
 */
#include "client/net/frames.hpp"

#include <protozero/pbf_reader.hpp>
#include <protozero/pbf_writer.hpp>

#include "engine/data/rc4.hpp"

static constexpr protozero::pbf_tag_type kNumber = 1000;

std::size_t Frames::Length(const char* head) {
  // The casts keep a negative char from spreading its sign bits: bytes 0x90 0x01 give 0x190, or
  // 400.
  return static_cast<std::uint8_t>(head[0]) | static_cast<std::size_t>(static_cast<std::uint8_t>(head[1]))
                                                  << 8;
}

std::optional<std::string> Frames::Pack(std::string body, std::string_view key) {
  std::size_t length = body.size() + kHead;
  // The length counts the head too, so the longest body that fits has 65533 bytes.
  if (length > kMost) return std::nullopt;
  Decipher(body, key);
  const char head[] = {static_cast<char>(length), static_cast<char>(length >> 8)};
  body.insert(0, head, kHead);
  return body;
}

// RC4 is its own inverse, so `Pack` encrypts with this as well.
void Frames::Decipher(std::string& body, std::string_view key) { Rc4InPlace(body.data(), body.size(), key); }

Frames::Ids Frames::ReadIds(std::string_view body) {
  Ids ids;
  int missing = 2;
  protozero::pbf_reader reader(body.data(), body.size());
  // Stops after both ids, so a request number is found only if it comes before the second of them.
  while (missing && reader.next()) {
    if (reader.tag() == kNumber && reader.wire_type() == protozero::pbf_wire_type::varint) {
      ids.number = reader.get_int64();
      continue;
    }
    bool isId = reader.tag() <= 2 && reader.wire_type() == protozero::pbf_wire_type::varint;
    if (!isId) {
      reader.skip();
      continue;
    }
    (reader.tag() == 1 ? ids.id1 : ids.id2) = reader.get_int32();
    --missing;
  }
  return ids;
}

std::string Frames::EncodeRequestNumber(std::int64_t number) {
  std::string bytes;
  if (number) protozero::pbf_writer(bytes).add_int64(kNumber, number);
  return bytes;
}
