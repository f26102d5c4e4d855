/*
 * Packs and unpacks LZMA streams with liblzma, pulling input from a Source and pushing output to a
 * Sink in blocks of up to 128 KiB. The framed functions write or read a header, then share Encode
 * and Decode with the raw ones. As the streams carry no end mark, the length must be known before
 * packing and given again for unpacking. Output is passed on as it is made, so a sink may hold
 * part of the data when an error is thrown.
 */
#include "engine/data/lzma.hpp"

#include <lzma.h>

#include <algorithm>
#include <memory>
#include <stdexcept>
#include <vector>

namespace {

constexpr std::size_t kBlock = 1 << 17;
constexpr std::size_t kHeader = 9;

struct Coder {
  lzma_stream stream = LZMA_STREAM_INIT;
  ~Coder() { lzma_end(&stream); }
};

struct OptionsDeleter {
  // liblzma allocates the options with malloc if it is given no allocator, so free matches.
  void operator()(void* options) const { free(options); }
};

lzma_options_lzma EncoderOptions(std::uint64_t length) {
  lzma_options_lzma options{};
  lzma_lzma_preset(&options, 5);
  options.dict_size = 1 << 22;
  options.lc = 3, options.lp = 0, options.pb = 2;
  options.nice_len = 32;
  options.mf = LZMA_MF_BT4;
  options.ext_flags = 0;  // no end mark: the reader knows the length
  lzma_set_ext_size(options, length);
  return options;
}

// The first byte packs three settings as (pb * 5 + lp) * 9 + lc, here (2 * 5 + 0) * 9 + 3 = 93,
// and the other four hold the window, 4 MiB. Encode may use a smaller window, which a reader with
// the larger one can still decode.
std::string Properties(lzma_options_lzma options) {
  lzma_filter filter{LZMA_FILTER_LZMA1, &options};
  std::string bytes(5, '\0');
  lzma_properties_encode(&filter, reinterpret_cast<std::uint8_t*>(bytes.data()));
  return bytes;
}

void Encode(std::uint64_t length, const Lzma::Source& data, const Lzma::Sink& sink) {
  Coder coder;
  auto options = EncoderOptions(length);
  // The encoder allocates 12 times the window, however small the data is.
  options.dict_size =
      static_cast<std::uint32_t>(std::clamp<std::uint64_t>(length, LZMA_DICT_SIZE_MIN, options.dict_size));
  lzma_filter filters[] = {{LZMA_FILTER_LZMA1EXT, &options}, {LZMA_VLI_UNKNOWN, nullptr}};
  if (lzma_raw_encoder(&coder.stream, filters) != LZMA_OK)
    throw std::runtime_error("the LZMA coder did not start");
  const auto block = static_cast<std::size_t>(std::clamp<std::uint64_t>(length, 4096, kBlock));
  std::vector<char> in(block), out(block);
  auto action = LZMA_RUN;
  std::uint64_t taken = 0;
  for (lzma_ret result = LZMA_OK; result != LZMA_STREAM_END;) {
    // Refills when the coder has used up its input. The source is asked for no more than is left
    // of `length`; once all is taken, the empty block switches to LZMA_FINISH, after which no
    // input may be added.
    if (coder.stream.avail_in == 0 && action == LZMA_RUN) {
      coder.stream.avail_in =
          taken < length
              ? data(in.data(), static_cast<std::size_t>(std::min<std::uint64_t>(block, length - taken)))
              : 0;
      coder.stream.next_in = reinterpret_cast<const std::uint8_t*>(in.data());
      taken += coder.stream.avail_in;
      if (coder.stream.avail_in == 0) {
        // The header may already be out with the full length, so a shorter stream could not be
        // read back.
        if (taken != length) throw std::runtime_error("the data to pack ended early");
        action = LZMA_FINISH;
      }
    }
    coder.stream.next_out = reinterpret_cast<std::uint8_t*>(out.data());
    coder.stream.avail_out = out.size();
    result = lzma_code(&coder.stream, action);
    if (result != LZMA_OK && result != LZMA_STREAM_END) throw std::runtime_error("the LZMA coder failed");
    // The piece may be empty, when the coder has just taken in data.
    sink({out.data(), out.size() - coder.stream.avail_out});
  }
}

void Decode(std::string_view properties, std::string_view in, std::uint64_t length, const Lzma::Sink& sink) {
  if (length == 0) return;
  lzma_filter filters[] = {{LZMA_FILTER_LZMA1, nullptr}, {LZMA_VLI_UNKNOWN, nullptr}};
  if (lzma_properties_decode(&filters[0], nullptr, reinterpret_cast<const std::uint8_t*>(properties.data()),
                             properties.size()) != LZMA_OK)
    throw std::runtime_error("damaged LZMA properties");
  std::unique_ptr<void, OptionsDeleter> owner(filters[0].options);
  // Limits the window to the data's size; no LZMA stream expands more than 7100 times.
  auto& window = static_cast<lzma_options_lzma*>(filters[0].options)->dict_size;
  // 1000 packed bytes that claim 1 GiB get a window of at most 1000 * 7200 + 131072 = 7331072
  // bytes. An original of 500 bytes gets at most 4096.
  std::uint64_t most = std::min<std::uint64_t>(length, std::uint64_t{in.size()} * 7200 + kBlock);
  window = static_cast<std::uint32_t>(std::min<std::uint64_t>(window, std::max<std::uint64_t>(most, 4096)));

  Coder coder;
  if (lzma_raw_decoder(&coder.stream, filters) != LZMA_OK)
    throw std::runtime_error("the LZMA decoder did not start");
  coder.stream.next_in = reinterpret_cast<const std::uint8_t*>(in.data());
  coder.stream.avail_in = in.size();
  std::vector<char> out(static_cast<std::size_t>(std::min<std::uint64_t>(kBlock, length)));
  while (length > 0) {
    coder.stream.next_out = reinterpret_cast<std::uint8_t*>(out.data());
    // Offers no more room than is owed, so whatever follows the original in the stream is ignored.
    coder.stream.avail_out = static_cast<std::size_t>(std::min<std::uint64_t>(out.size(), length));
    lzma_ret result = lzma_code(&coder.stream, LZMA_RUN);
    auto made = static_cast<std::size_t>(reinterpret_cast<char*>(coder.stream.next_out) - out.data());
    if (made) sink({out.data(), made});
    length -= made;
    // Comes before the checks of `result`: once all bytes are made, it doesn't matter how the
    // stream goes on.
    if (length == 0) break;
    if (result == LZMA_DATA_ERROR) throw std::runtime_error("damaged LZMA data");
    if (result != LZMA_OK || made == 0) throw std::runtime_error("LZMA data ends early");
  }
}

std::uint64_t FramedLength(std::string_view framed, std::uint64_t limit) {
  if (framed.size() < kHeader) throw std::runtime_error("LZMA data ends within its header");
  std::uint64_t length = 0;
  for (std::size_t i = 0; i < 4; ++i)
    length |= std::uint64_t{static_cast<std::uint8_t>(framed[i])} << (8 * i);
  // Refuses 2 GiB and more even if `limit` is larger.
  if (length > limit || length >> 31)
    throw std::runtime_error("LZMA data claims " + std::to_string(length) + " bytes");
  return length;
}

Lzma::Source From(std::string_view data) {
  // Each call moves the captured view on. The view doesn't own the bytes, which must outlive the
  // source.
  return [data](char* buffer, std::size_t size) mutable {
    size = data.copy(buffer, size);
    data.remove_prefix(size);
    return size;
  };
}

Lzma::Sink AppendTo(std::string& text) {
  return [&text](std::string_view part) { text += part; };
}

}  // namespace

void Lzma::Pack(std::uint64_t length, const Source& data, const Sink& framed) {
  if (length >> 31) throw std::runtime_error("data of 2 GiB or more has no LZMA framing");
  std::string header;
  // Lowest byte first: 4096 gives 00 10 00 00.
  for (int i = 0; i < 4; ++i) header += static_cast<char>(length >> (8 * i));
  framed(header + Properties(EncoderOptions(length)));
  Encode(length, data, framed);
}

std::string Lzma::Pack(std::string_view data) {
  std::string framed;
  Pack(data.size(), From(data), AppendTo(framed));
  return framed;
}

void Lzma::Unpack(std::string_view framed, const Sink& data, std::uint64_t limit) {
  // Both cuts are bounded because they may be evaluated before FramedLength runs: on input that is
  // too short, substr would throw its own error instead of the one about the header.
  Decode(framed.substr(std::min<std::size_t>(4, framed.size()), 5),
         framed.substr(std::min(kHeader, framed.size())), FramedLength(framed, limit), data);
}

std::string Lzma::Unpack(std::string_view framed, std::uint64_t limit) {
  std::string data;
  Unpack(framed, AppendTo(data), limit);
  return data;
}

std::string Lzma::PackRaw(std::string_view data, std::string& properties) {
  properties = Properties(EncoderOptions(data.size()));
  std::string stream;
  Encode(data.size(), From(data), AppendTo(stream));
  return stream;
}

std::string Lzma::UnpackRaw(std::string_view properties, std::string_view stream, std::uint64_t length) {
  std::string data;
  // A `length` below the original's yields just its first bytes, and a larger one throws.
  Decode(properties, stream, length, AppendTo(data));
  return data;
}
