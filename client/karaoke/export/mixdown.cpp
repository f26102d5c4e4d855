/*
 * Adds voice and accompaniment into shared blocks of samples and encodes them in order. The Send
 * methods place samples through InsertData, note how far their side reaches and call
 * TryConverToMp3Encoder. That encodes the full blocks that both sides have reached and, once both
 * are finished, everything up to the end of the longer one. The output grows under a `.part` name
 * until ConverMp3Finish renames it.
 */
#include "client/karaoke/export/mixdown.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/device/files.hpp"
#include "engine/sound/codecs.hpp"

namespace {

constexpr float kFullScale = 32767;

// The lower bound lies just below -1, so that scaling reaches -32768. Louder sums must be limited
// before the cast to 16 bits, which cannot hold them.
float Clipped(float sample) { return std::clamp(sample, -32768 / kFullScale, 1.0f); }

std::vector<std::int16_t> ToPcm(const Mixdown::Samples& samples, int count) {
  std::vector<std::int16_t> pcm(count);
  std::transform(samples.begin(), samples.begin() + count, pcm.begin(),
                 [](float sample) { return static_cast<std::int16_t>(Clipped(sample) * kFullScale); });
  return pcm;
}

}  // namespace

Mixdown::Stereo Mixdown::separateChannel(const Samples& interleaved, int channels) {
  const std::size_t frames = interleaved.size() / channels;
  Stereo sound{Samples(frames), Samples(frames)};
  for (std::size_t i = 0; i < frames; ++i) {
    sound.left[i] = interleaved[i * channels];
    // With one channel this is the same sample as on the left; with six it is the sixth.
    sound.right[i] = interleaved[i * channels + channels - 1];
  }
  return sound;
}

Mixdown::Samples Mixdown::resample(const Samples& in, int rateIn, int rateOut) {
  Samples out(in.size() * rateOut / rateIn);
  for (std::size_t i = 0; i < out.size(); ++i) {
    // Finds the place in the input as a whole index and a remainder. From 16000 to 11025, sample 1
    // gives `k` 1 and a remainder of 4975, so it lies 45 percent of the way from input 1 to input
    // 2.
    const std::size_t scaled = i * rateIn, k = scaled / rateOut;
    const float between = static_cast<float>(scaled % rateOut) / static_cast<float>(rateOut);
    out[i] = std::lerp(in[k], in[std::min(k + 1, in.size() - 1)], between);
  }
  return out;
}

Mixdown::Samples Mixdown::mixAudio(const Samples& one, const Samples& other) {
  constexpr float kHiss = 128 / kFullScale;
  Samples sum = one.size() > other.size() ? one : other;
  // Just the common part is added, clipped and muted; the rest of the longer one stays as it is.
  // 0.7 and 0.6 give 1.
  for (std::size_t i = 0; i < std::min(one.size(), other.size()); ++i) {
    sum[i] = Clipped(one[i] + other[i]);
    if (std::abs(sum[i]) < kHiss) sum[i] = 0;
  }
  return sum;
}

Mixdown::Mixdown(std::string path, int kilobits, int quality, int blockSize)
    : path(path), growing(path + ".part"), kilobits(kilobits), quality(quality), _minblocksize(blockSize) {}

Mixdown::~Mixdown() {
  // Removes an unfinished file. After the rename nothing is left under this name, and the finished
  // file stays.
  if (encoder) Files::Delete(growing);
}

void Mixdown::SendNewRecData(const Stereo& voice, int idx, int len) {
  InsertData(voice, idx, len);
  // The farthest end counts, not the sum of lengths, so gaps are silence and overlaps do not count
  // twice.
  _recrecvsize = std::max(_recrecvsize, idx + len);
  TryConverToMp3Encoder();
}

void Mixdown::SendNewBgData(const Stereo& music, int idx, int len) {
  InsertData(music, idx, len);
  _bgrecvsize = std::max(_bgrecvsize, idx + len);
  TryConverToMp3Encoder();
}

void Mixdown::SendRecDataFinish() {
  _recsendok = true;
  TryConverToMp3Encoder();
}

void Mixdown::SendBgDataFinish() {
  _bgsendok = true;
  TryConverToMp3Encoder();
}

// Ignores samples for blocks that are written already.
void Mixdown::InsertData(const Stereo& sound, int idx, int len) {
  while (std::ssize(blocks) * _minblocksize < idx + len)
    blocks.push_back({Samples(_minblocksize), Samples(_minblocksize)});
  const int count = std::min(len, static_cast<int>(sound.left.size()));
  // Skips what falls into encoded blocks. With one block of 1048576 encoded and `idx` 1048000, it
  // starts at 576.
  for (int i = std::max(0, _converslot * _minblocksize - idx); i < count; ++i) {
    Stereo& block = blocks[(idx + i) / _minblocksize];
    const int at = (idx + i) % _minblocksize;
    block.left[at] += sound.left[i];
    block.right[at] += sound.right[i];
  }
}

void Mixdown::Mp3EncoderInit() {
  constexpr int kChannels = 2;
  encoder = std::make_unique<Mp3Writer>(kRate, kChannels, kRate, kilobits, quality);
  // Starts with an empty file, because the later writes append.
  Files::Write(growing, "");
}

void Mixdown::TryConverToMp3Encoder() {
  if (isWhole) return;
  if (!encoder) Mp3EncoderInit();
  const bool hasAll = _recsendok && _bgsendok;
  // With the voice at 2.5 blocks and the music at 4, two blocks are encoded. Once both are
  // finished, the total is 4 and the voice's missing part is silence.
  const int total = hasAll ? std::max(_recrecvsize, _bgrecvsize) : std::min(_recrecvsize, _bgrecvsize);
  for (; _converslot < total / _minblocksize; ++_converslot) Encode(_converslot, _minblocksize);
  if (!hasAll) return;
  if (const int rest = total % _minblocksize) Encode(_converslot++, rest);
  ConverMp3Finish();
}

void Mixdown::Encode(int block, int samples) {
  // Frees the samples but keeps the slot, so that block numbers still match their places.
  const Stereo sum = std::exchange(blocks[block], {});
  Files::Append(growing,
                encoder->Write(ToPcm(sum.left, samples).data(), ToPcm(sum.right, samples).data(), samples));
}

void Mixdown::ConverMp3Finish() {
  Files::Append(growing, encoder->Finish());
  // Renamed last, so that `path` never names a half-written file, which a later export would find
  // and try to use again.
  Files::Rename(growing, path);
  isWhole = true;
}
