/*
 * Decodes and encodes sound with the FFmpeg libraries. A SoundReader opens a file held in memory
 * and is then used in one of two ways: ReadAll decodes everything at once, or Measure decodes it
 * once to learn where each packet starts, after which From decodes around the frame it is asked
 * for. VoiceCodec turns samples into blocks with a checksum and back, and Mp3Writer encodes a
 * stream of samples piece by piece. Both encode through Encoder: samples are added to `waiting`,
 * then Run turns them into packets.
 */
#include "engine/sound/codecs.hpp"

#include <algorithm>
#include <cstring>
#include <stdexcept>
#include <utility>

#include "engine/data/checksum.hpp"
#include "engine/sound/late_codecs.hpp"

namespace {

constexpr int kLongestMinutes = 30;  // a small file can claim hours of silence

struct Free {
  void operator()(AVCodecContext* p) const { avcodec_free_context(&p); }
  void operator()(AVPacket* p) const { av_packet_free(&p); }
  void operator()(AVFrame* p) const { av_frame_free(&p); }
  void operator()(SwrContext* p) const { swr_free(&p); }
};
using Context = std::unique_ptr<AVCodecContext, Free>;
using Packet = std::unique_ptr<AVPacket, Free>;
using Frame = std::unique_ptr<AVFrame, Free>;
using Resampler = std::unique_ptr<SwrContext, Free>;

AVChannelLayout Layout(int channels) {
  AVChannelLayout layout;
  av_channel_layout_default(&layout, channels);
  return layout;
}

Resampler MakeResampler(AVChannelLayout from, AVSampleFormat formatIn, int rateIn, int channels,
                        AVSampleFormat format, int rate) {
  SwrContext* made = nullptr;
  AVChannelLayout to = Layout(channels);
  swr_alloc_set_opts2(&made, &to, format, rate, &from, formatIn, rateIn, 0, nullptr);
  // Owns the context before swr_init, so that a failed start frees it. If the allocation failed,
  // it is null and the same error follows.
  Resampler resampler(made);
  if (!resampler || swr_init(made) < 0) throw std::runtime_error("sound of an unknown kind");
  return resampler;
}

void DisableLibraryLogs() {  // else they print a line for each damaged byte
  static const bool once = (av_log_set_level(AV_LOG_QUIET), true);
  static_cast<void>(once);
}

// Encodes any number of samples into packets.
class Encoder {
 public:
  Encoder(const AVCodec* codec, int rate, int channels, int bits, int level) {
    DisableLibraryLogs();
    if (!codec) throw std::runtime_error("this sound encoder is not installed");
    context.reset(avcodec_alloc_context3(codec));
    context->sample_rate = rate;
    context->ch_layout = Layout(channels);
    context->sample_fmt = AV_SAMPLE_FMT_FLTP;
    context->bit_rate = bits;
    context->compression_level = level;
    // Makes the encoder put its header into `extradata` instead of the packets; VoiceCodec takes
    // it from there.
    context->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    if (codec->id == AV_CODEC_ID_AAC)  // at voice bit rates the slower coder sounds no better
      av_opt_set(context->priv_data, "aac_coder", "fast", 0);
    if (avcodec_open2(context.get(), codec, nullptr) < 0)
      throw std::runtime_error("the sound encoder refuses these settings");
    waiting.resize(static_cast<std::size_t>(channels));
  }

  // Sends whole encoder frames and keeps the rest in `waiting` for the next call. With 2500
  // samples and a frame size of 1024, two frames go out and 452 samples stay; with `last` they
  // follow as a short third frame. The first channel sets the count, so all must hold equally many
  // samples. After `last` the encoder is drained and takes no more.
  template <class Sink>
  void Run(bool last, Sink sink) {
    auto size = static_cast<std::size_t>(context->frame_size);
    std::size_t done = 0, there = waiting[0].size();
    for (; there - done >= size || (last && done < there); done += std::min(size, there - done)) {
      frame->nb_samples = static_cast<int>(std::min(size, there - done));
      frame->format = context->sample_fmt;
      frame->sample_rate = context->sample_rate;
      av_channel_layout_copy(&frame->ch_layout, &context->ch_layout);
      if (av_frame_get_buffer(frame.get(), 0) < 0) throw std::bad_alloc();
      for (std::size_t c = 0; c < waiting.size(); ++c)
        std::memcpy(frame->extended_data[c], &waiting[c][done],
                    static_cast<std::size_t>(frame->nb_samples) * sizeof(float));
      frame->pts = time;
      time += frame->nb_samples;
      avcodec_send_frame(context.get(), frame.get());
      av_frame_unref(frame.get());
      // Empties the encoder after each frame, since it may refuse the next one while packets wait.
      Take(sink);
    }
    for (auto& channel : waiting)
      channel.erase(channel.begin(), channel.begin() + static_cast<std::ptrdiff_t>(done));
    if (!last) return;
    avcodec_send_frame(context.get(), nullptr);
    Take(sink);
  }

  Context context;
  std::vector<std::vector<float>> waiting;  // one for each channel

 private:
  // The view passed to the sink is valid only during the call, as the packet is released right
  // after, so the sink has to copy the bytes.
  template <class Sink>
  void Take(Sink sink) {
    while (avcodec_receive_packet(context.get(), packet.get()) == 0) {
      sink(std::string_view(reinterpret_cast<char*>(packet->data), static_cast<std::size_t>(packet->size)));
      av_packet_unref(packet.get());
    }
  }
  Packet packet{av_packet_alloc()};
  Frame frame{av_frame_alloc()};
  std::int64_t time = 0;
};

}  // namespace

// Has two phases. Until Measure, `file` and `input` read from `bytes`; afterwards these are gone
// and the decoder works on `packed` and `pieces`. The input callbacks keep its address, so it must
// not move in memory.
struct SoundReader::State {
  std::string bytes;
  std::size_t position = 0;
  AVIOContext* input = nullptr;
  AVFormatContext* file = nullptr;
  AVStream* stream = nullptr;
  Context decoder;
  Resampler resampler;
  // Starts as zeros, which no decoded frame matches, so the first frame creates the resampler.
  std::pair<int, int> kind;  // channels and format of the resampler's input
  int channels = 1;
  Packet packet{av_packet_alloc()};
  Frame frame{av_frame_alloc()};

  // For Measure and From:
  struct Piece {
    std::size_t data;    // offset of its bytes in `packed`
    std::int64_t start;  // first frame
  };
  std::string packed;
  std::vector<Piece> pieces;           // the last one marks the end
  std::ptrdiff_t next = 0;             // piece that the decoder expects
  std::vector<std::int16_t> unpacked;  // samples decoded last
  std::int64_t unpackedFrom = 0;       // first frame in `unpacked`

  ~State() { Close(); }
  // Runs after Measure and again in the destructor, which works because each pointer becomes null
  // when freed. The library leaves a custom input to its owner and may have replaced the buffer,
  // so the buffer is freed through `input`.
  void Close() {
    avformat_close_input(&file);
    if (input) av_freep(&input->buffer);
    avio_context_free(&input);
    bytes = {};
  }

  std::size_t Samples(std::int64_t frames) const { return static_cast<std::size_t>(frames * channels); }
  std::int64_t UnpackedFrames() const { return std::ssize(unpacked) / channels; }
  void Decode(std::vector<std::int16_t>& samples);
  template <class Sink>
  void DecodeFile(Sink sink);
  void UnpackPiece();
  void UnpackAt(std::int64_t wanted);

  // Reports the end as AVERROR_EOF, since the library does not take zero bytes for an end. Seek
  // keeps `position` within the bytes; beyond them `copy` would throw.
  static int Read(void* self, std::uint8_t* buffer, int size) {
    auto& s = *static_cast<State*>(self);
    std::size_t got =
        s.bytes.copy(reinterpret_cast<char*>(buffer), static_cast<std::size_t>(size), s.position);
    s.position += got;
    return got ? static_cast<int>(got) : AVERROR_EOF;
  }
  static std::int64_t Seek(void* self, std::int64_t offset, int whence) {
    auto& s = *static_cast<State*>(self);
    auto size = static_cast<std::int64_t>(s.bytes.size());
    // Only a question about the size, which must not move the position.
    if (whence & AVSEEK_SIZE) return size;
    std::int64_t from = (whence & 3) == SEEK_CUR   ? static_cast<std::int64_t>(s.position)
                        : (whence & 3) == SEEK_END ? size
                                                   : 0;
    if (from + offset < 0 || from + offset > size) return AVERROR(EINVAL);
    s.position = static_cast<std::size_t>(from + offset);
    return from + offset;
  }
};

SoundReader::SoundReader(std::string bytes) : state(std::make_unique<State>()) {
  auto& s = *state;
  s.bytes = std::move(bytes);
  constexpr int kBuffer = 1 << 15;
  DisableLibraryLogs();
  s.input = avio_alloc_context(static_cast<std::uint8_t*>(av_malloc(kBuffer)), kBuffer, 0, &s, &State::Read,
                               nullptr, &State::Seek);
  s.file = avformat_alloc_context();
  s.file->pb = s.input;
  s.file->format_whitelist = av_strdup("mp3,aac,ogg,flac,wav,mov,mp4");  // no format that opens other files
  if (avformat_open_input(&s.file, nullptr, nullptr, nullptr) < 0 ||
      avformat_find_stream_info(s.file, nullptr) < 0)
    throw std::runtime_error("this is no sound file");
  const AVCodec* codec = nullptr;
  int index = av_find_best_stream(s.file, AVMEDIA_TYPE_AUDIO, -1, -1, &codec, 0);
  if (index < 0 || !codec) throw std::runtime_error("there is no sound in this file");
  s.stream = s.file->streams[index];
  for (unsigned i = 0; i < s.file->nb_streams; ++i)  // skips cover pictures
    if (static_cast<int>(i) != index) s.file->streams[i]->discard = AVDISCARD_ALL;
  s.decoder.reset(avcodec_alloc_context3(codec));
  // Copies the parameters, so the decoder goes on working after Close has freed the stream.
  avcodec_parameters_to_context(s.decoder.get(), s.stream->codecpar);
  s.decoder->pkt_timebase = s.stream->time_base;
  if (avcodec_open2(s.decoder.get(), codec, nullptr) < 0 || s.decoder->sample_rate < 1000 ||
      s.decoder->sample_rate > 384000 || s.decoder->ch_layout.nb_channels < 1)
    throw std::runtime_error("sound of an unknown kind");
  s.channels = std::min(2, s.decoder->ch_layout.nb_channels);
}
SoundReader::~SoundReader() = default;

int SoundReader::Channels() const { return state->channels; }
int SoundReader::Rate() const { return state->decoder->sample_rate; }
std::int64_t SoundReader::Frames() const {
  auto& stream = *state->stream;
  if (stream.duration == AV_NOPTS_VALUE) return 0;
  return std::clamp<std::int64_t>(av_rescale_q(stream.duration, stream.time_base, {1, Rate()}), 0,
                                  std::int64_t{Rate()} * 60 * kLongestMinutes);
}

// Decodes the packet and appends its samples.
void SoundReader::State::Decode(std::vector<std::int16_t>& samples) {
  avcodec_send_packet(decoder.get(), packet.get());
  while (avcodec_receive_frame(decoder.get(), frame.get()) == 0) {
    // Trusts the frames, not the header: joined or damaged files may change from stereo to mono.
    if (std::pair now(frame->ch_layout.nb_channels, frame->format); std::exchange(kind, now) != now)
      resampler = MakeResampler(frame->ch_layout, static_cast<AVSampleFormat>(frame->format),
                                frame->sample_rate, channels, AV_SAMPLE_FMT_S16, frame->sample_rate);
    const auto before = samples.size();
    // An upper bound that makes room; afterwards the vector shrinks to what really came. Room for
    // 1152 stereo frames is 2304 samples.
    const int room = swr_get_out_samples(resampler.get(), frame->nb_samples);
    samples.resize(before + Samples(std::max(room, 0)));
    auto* out = reinterpret_cast<std::uint8_t*>(samples.data() + before);
    const int got = swr_convert(resampler.get(), &out, room,
                                const_cast<const std::uint8_t**>(frame->extended_data), frame->nb_samples);
    samples.resize(before + Samples(std::max(got, 0)));
  }
}

// Passes each packet to the sink, then an empty one that flushes the decoder.
template <class Sink>
void SoundReader::State::DecodeFile(Sink sink) {
  // Counts samples, not frames: 30 minutes of stereo at 44100 hertz are 158,760,000.
  const auto most = Samples(std::int64_t{decoder->sample_rate} * 60 * kLongestMinutes);
  std::size_t made = 0;
  auto take = [&] {
    made += sink();
    if (made > most)
      throw std::runtime_error("the sound is longer than " + std::to_string(kLongestMinutes) + " minutes");
  };
  for (; av_read_frame(file, packet.get()) >= 0; av_packet_unref(packet.get()))
    if (packet->stream_index == stream->index) take();
  // av_read_frame leaves the packet blank when it fails, which makes this the flush. A read error
  // ends the loop just like the end of the file, so a damaged file keeps the sound before that
  // point.
  take();
  if (made == 0) throw std::runtime_error("there is no sound in this file");
}

std::vector<std::int16_t> SoundReader::ReadAll() {
  auto& s = *state;
  std::vector<std::int16_t> samples;
  samples.reserve(s.Samples(Frames() + Rate() / 4));  // the header is inexact
  s.DecodeFile([&] {
    const auto before = samples.size();
    s.Decode(samples);
    return samples.size() - before;
  });
  return samples;
}

// Decodes the whole file once, as only that tells how many frames each packet gives. A packet of
// 400 bytes and one of 420, with 1152 frames each, start at {0, 0} and {400, 1152}, and what
// follows them starts at {820, 2304}. `unpacked` is only scratch space here.
std::int64_t SoundReader::Measure() {
  auto& s = *state;
  std::int64_t frames = 0;
  s.DecodeFile([&] {
    s.pieces.push_back({s.packed.size(), frames});
    if (s.packet->size > 0)
      s.packed.append(reinterpret_cast<char*>(s.packet->data), static_cast<std::size_t>(s.packet->size));
    s.unpacked.clear();
    s.Decode(s.unpacked);
    frames += s.UnpackedFrames();
    return s.unpacked.size();
  });
  s.pieces.push_back({s.packed.size(), frames});
  s.packed.shrink_to_fit(), s.pieces.shrink_to_fit();
  s.unpacked.clear();
  // Lies beyond every piece, so the first UnpackAt takes its seeking branch and flushes the
  // decoder, which the last packet has drained.
  s.next = std::ssize(s.pieces);
  s.Close();
  return frames;
}

// Decodes the next piece, to the length found by Measure.
void SoundReader::State::UnpackPiece() {
  // Needs a piece after `next`, so the end mark itself cannot be unpacked.
  const Piece &piece = pieces[static_cast<std::size_t>(next)],
              &following = pieces[static_cast<std::size_t>(++next)];
  // The packet borrows the bytes without a reference, so av_packet_unref only forgets them and
  // `packed` stays their owner.
  packet->data = reinterpret_cast<std::uint8_t*>(packed.data()) + piece.data;
  packet->size = static_cast<int>(following.data - piece.data);
  const auto before = static_cast<std::ptrdiff_t>(unpacked.size());
  Decode(unpacked);
  av_packet_unref(packet.get());
  const auto length = Samples(following.start - piece.start);
  const auto more = unpacked.size() - static_cast<std::size_t>(before);
  // If Measure counted 47 frames and the decoder now gives 1152, the first 1105 go.
  if (piece.start == 0 && more > length)  // cuts the encoder's padding before the sound
    unpacked.erase(unpacked.begin() + before,
                   unpacked.begin() + before + static_cast<std::ptrdiff_t>(more - length));
  // Cuts the end or adds silence, so that the following pieces keep the frame numbers from
  // Measure.
  unpacked.resize(static_cast<std::size_t>(before) + length);
}

// Decodes on to the frame `wanted`, or seeks to it.
void SoundReader::State::UnpackAt(std::int64_t wanted) {
  constexpr std::ptrdiff_t kReach = 10;    // pieces that a decoder needs before it sounds right
  constexpr std::int64_t kKept = 1 << 14;  // frames kept: the pitch shifter reads ahead, then goes back
  // The last piece that starts at or before `wanted`: with starts 0, 1152 and 2304, frame 1200 is
  // in piece 1. Pieces without frames share their start with the next one and are passed over.
  // `wanted` must be at least 0 and below the measured length, or there is no piece to decode.
  const auto piece = std::ranges::upper_bound(pieces, wanted, {}, &Piece::start) - pieces.begin() - 1;
  if (piece < next || piece > next + kReach) {
    avcodec_flush_buffers(decoder.get());
    unpacked.clear();
    // Unpacks up to ten pieces just to warm up the decoder and drops their samples. UnpackPiece
    // advances `next`.
    for (next = std::max(piece - kReach, std::ptrdiff_t{0}); next < piece; unpacked.clear()) UnpackPiece();
    unpackedFrom = pieces[static_cast<std::size_t>(piece)].start;
  } else if (const auto old = UnpackedFrames() - kKept; old > kKept) {
    // Trims only above 32768 frames, and then to 16384, so that the remaining samples are not
    // moved for each piece.
    unpacked.erase(unpacked.begin(), unpacked.begin() + static_cast<std::ptrdiff_t>(Samples(old)));
    unpackedFrom += old;
  }
  while (next <= piece) UnpackPiece();
}

// Gives all samples from `frame` to the end of what is decoded, at least one frame. The span is
// valid until the next call, which may move or drop them. Needs Measure first, and a lock if
// several threads call it.
std::span<const std::int16_t> SoundReader::From(std::int64_t frame) {
  auto& s = *state;
  if (frame < s.unpackedFrom || frame >= s.unpackedFrom + s.UnpackedFrames()) s.UnpackAt(frame);
  return std::span(s.unpacked).subspan(s.Samples(frame - s.unpackedFrom));
}

// Layout of a block: marker, length and checksum of the body. The body: number of samples, then each packet
// after its length.
namespace {
constexpr std::string_view kMark = "\xA5\x7E";
constexpr std::size_t kBlockHeader = 10;
constexpr int kVoiceBits = 64000, kBitsLess = 8000;  // bit rate, step
constexpr std::size_t kDatagram = 1400;              // bytes that every network sends in one packet
constexpr double kLongestSung = 0.3;         // seconds; longer blocks are voice messages, not datagrams
constexpr std::size_t kMostVoice = 1 << 21;  // samples per Decode: a few bytes can claim minutes
constexpr std::size_t kPriming = 1024;       // samples that the encoder prepends

// Lowest byte first: 300 in two bytes becomes 2C 01. A value too large for `bytes` loses its upper
// part.
void PutNumber(std::string& to, std::size_t value, int bytes) {
  for (int i = 0; i < bytes; ++i) to += static_cast<char>(value >> (8 * i));
}
std::size_t TakeNumber(std::string_view& from, std::size_t bytes) {
  if (from.size() < bytes) throw std::runtime_error("a block of voice ends early");
  std::size_t value = 0;
  for (std::size_t i = bytes; i-- > 0;) value = value << 8 | static_cast<std::uint8_t>(from[i]);
  from.remove_prefix(bytes);
  return value;
}
}  // namespace

// Keeps the decoder, since opening one costs more than decoding a block. Not the encoder: it would save bits
// during silence and spend them on the next block, which then exceeds a datagram.
struct VoiceCodec::State {
  int rate, channels;
  std::string header{};  // codec header, the same for all blocks
  Context decoder{};
  Encoder MakeEncoder(int bits = kVoiceBits) const {
    return Encoder(avcodec_find_encoder(AV_CODEC_ID_AAC), rate, channels, bits, FF_COMPRESSION_DEFAULT);
  }
  std::string EncodeBlock(const std::int16_t* samples, std::size_t count, int bits) const;
  Context OpenDecoder() const;
  void DecodeBlock(std::string_view body, std::vector<std::int16_t>& samples);
};

// Opens an encoder just for its header. The blocks do not carry it, so both ends need the same
// rate and number of channels.
VoiceCodec::VoiceCodec(int rate, int channels) : state(new State{rate, channels}) {
  auto encoder = state->MakeEncoder();
  state->header.assign(reinterpret_cast<char*>(encoder.context->extradata),
                       static_cast<std::size_t>(encoder.context->extradata_size));
}
VoiceCodec::~VoiceCodec() = default;

// Starts a new encoder and drains it, so each block can be decoded without those before it.
// `count` covers all channels; the samples go to them in turn.
std::string VoiceCodec::State::EncodeBlock(const std::int16_t* samples, std::size_t count, int bits) const {
  auto encoder = MakeEncoder(bits);
  for (std::size_t i = 0; i < count; ++i)
    encoder.waiting[i % encoder.waiting.size()].push_back(static_cast<float>(samples[i]) / 32768);
  std::string body;
  PutNumber(body, count, 4);
  encoder.Run(true, [&](std::string_view packet) {
    PutNumber(body, packet.size(), 2);
    body += packet;
  });
  return body;
}

std::string VoiceCodec::Encode(const std::int16_t* samples, std::size_t count) {
  if (count == 0 || count % static_cast<std::size_t>(state->channels)) return {};
  int bits = kVoiceBits;
  std::string body = state->EncodeBlock(samples, count, bits);
  // Retries with fewer bits until it fits: sudden sounds exceed the bit rate.
  const bool isSung = static_cast<double>(count) / state->channels / state->rate < kLongestSung;
  // Lowers the bit rate from 64000 in steps of 8000 down to 8000 and encodes anew each time. The
  // body may take 1390 bytes; if it is still larger at the lowest rate, it goes out as it is.
  while (isSung && body.size() + kBlockHeader > kDatagram && bits > kBitsLess)
    body = state->EncodeBlock(samples, count, bits -= kBitsLess);
  std::string block(kMark);
  PutNumber(block, body.size(), 4);
  PutNumber(block, Crc32(body), 4);
  return block + body;
}

Context VoiceCodec::State::OpenDecoder() const {
  Context opened(avcodec_alloc_context3(avcodec_find_decoder(AV_CODEC_ID_AAC)));
  // The context owns and frees this memory, so it has to come from the library's allocator. The
  // zeroed padding is required because the decoder may read past the end.
  opened->extradata = static_cast<std::uint8_t*>(av_mallocz(header.size() + AV_INPUT_BUFFER_PADDING_SIZE));
  opened->extradata_size =
      static_cast<int>(header.copy(reinterpret_cast<char*>(opened->extradata), header.size()));
  if (avcodec_open2(opened.get(), nullptr, nullptr) < 0)
    throw std::runtime_error("the AAC decoder did not start");
  return opened;
}

void VoiceCodec::State::DecodeBlock(std::string_view body, std::vector<std::int16_t>& samples) {
  std::size_t count = TakeNumber(body, 4), before = samples.size();
  auto current = decoder ? std::move(decoder) : OpenDecoder();  // a bad block discards the decoder
  // Forgets the previous block, whose end would otherwise blend into this one.
  avcodec_flush_buffers(current.get());
  Packet packet(av_packet_alloc());
  Frame frame(av_frame_alloc());
  std::size_t skip = kPriming;
  while (!body.empty()) {
    std::size_t size = TakeNumber(body, 2);
    if (size > body.size() || av_new_packet(packet.get(), static_cast<int>(size)) < 0)
      throw std::runtime_error("a block of voice ends early");
    body.copy(reinterpret_cast<char*>(packet->data), size);
    body.remove_prefix(size);
    avcodec_send_packet(current.get(), packet.get());
    av_packet_unref(packet.get());
    while (avcodec_receive_frame(current.get(), frame.get()) == 0) {
      // Counts over all blocks of one Decode call, as they share `samples`.
      if (samples.size() > kMostVoice) throw std::runtime_error("too much voice at once");
      if (frame->format != AV_SAMPLE_FMT_FLTP || frame->ch_layout.nb_channels != channels)
        throw std::runtime_error("a block of voice of another kind");
      // Skips the priming once: a first frame of 1024 samples goes entirely, and later frames
      // start at 0. A sample of 1.0 scales to 32768, one more than 16 bits hold, hence the clamp.
      for (auto i = std::exchange(skip, 0); i < static_cast<std::size_t>(frame->nb_samples); ++i)
        for (int c = 0; c < channels; ++c)
          samples.push_back(static_cast<std::int16_t>(
              std::clamp(reinterpret_cast<float*>(frame->extended_data[c])[i] * 32768, -32768.0f, 32767.0f)));
    }
  }
  // The last frame may reach beyond the sound: if 2048 samples come out for a count of 1500, 548
  // go. The count can only shorten the result, so a wrong one claims no memory.
  if (samples.size() - before > count) samples.resize(before + count);
  decoder = std::move(current);
}

std::vector<std::int16_t> VoiceCodec::Decode(std::string_view blocks) {
  std::vector<std::int16_t> samples;
  int patience = 16;  // tries at bytes that only look like a marker
  for (auto at = blocks.find(kMark); at != std::string_view::npos && patience > 0;
       at = blocks.find(kMark, at)) {
    std::string_view rest = blocks.substr(at + kMark.size());
    if (rest.size() < kBlockHeader - kMark.size()) break;
    std::size_t size = TakeNumber(rest, 4), sum = TakeNumber(rest, 4);
    if (size > rest.size() || Crc32(rest.substr(0, size)) != sum) {
      // Skips only the marker, as a real block may start inside the claimed body.
      at += kMark.size();
      if (size <= rest.size()) --patience;
      continue;
    }
    state->DecodeBlock(rest.substr(0, size), samples);
    at += kBlockHeader + size;
  }
  return samples;
}

struct Mp3Writer::State {
  Encoder encoder;
  Resampler resampler;
  // Resamples into the encoder's queues, which Run then empties. A null input with a count of 0
  // fetches the samples that the resampler still holds.
  void Take(const std::uint8_t** in, int count) {
    int room = swr_get_out_samples(resampler.get(), count);
    std::vector<std::vector<float>> more(encoder.waiting.size(),
                                         std::vector<float>(static_cast<std::size_t>(std::max(room, 0))));
    // For mono both pointers lead to the same vector, and the second goes unused.
    std::uint8_t* out[2] = {reinterpret_cast<std::uint8_t*>(more[0].data()),
                            reinterpret_cast<std::uint8_t*>(more.back().data())};
    int got = std::max(0, swr_convert(resampler.get(), out, room, in, count));
    for (std::size_t c = 0; c < more.size(); ++c)
      encoder.waiting[c].insert(encoder.waiting[c].end(), more[c].begin(), more[c].begin() + got);
  }
};

// Expects 16-bit samples with a plane for each channel, and at most two channels, since Write
// passes two pointers. Throws if the library was built without libmp3lame.
Mp3Writer::Mp3Writer(int rateIn, int channels, int rateOut, int kilobits, int quality)
    : state(new State{
          Encoder(avcodec_find_encoder_by_name("libmp3lame"), rateOut, channels, kilobits * 1000, quality),
          MakeResampler(Layout(channels), AV_SAMPLE_FMT_S16P, rateIn, channels, AV_SAMPLE_FMT_FLTP,
                        rateOut)}) {}
Mp3Writer::~Mp3Writer() = default;

// May return nothing until enough samples for an encoder frame have come. The results of all
// calls, joined in order, make up the stream.
std::string Mp3Writer::Write(const std::int16_t* left, const std::int16_t* right, std::size_t count) {
  const std::uint8_t* in[2] = {reinterpret_cast<const std::uint8_t*>(left),
                               reinterpret_cast<const std::uint8_t*>(right)};
  state->Take(in, static_cast<int>(count));
  std::string bytes;
  state->encoder.Run(false, [&](std::string_view packet) { bytes += packet; });
  return bytes;
}

// Empties the resampler before the encoder, whose last frames need those samples. The encoder is
// drained then, so no Write may follow.
std::string Mp3Writer::Finish() {
  state->Take(nullptr, 0);
  std::string bytes;
  state->encoder.Run(true, [&](std::string_view packet) { bytes += packet; });
  return bytes;
}
