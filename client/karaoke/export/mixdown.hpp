#pragma once
#include <memory>
#include <string>
#include <vector>

class Mp3Writer;

// Adds a voice and its accompaniment up, and writes the sum as an MP3 file: each block as soon as both have
// passed it. The file gets its name when it is whole. For one thread at a time; failures throw.
class Mixdown {
 public:
  using Samples = std::vector<float>;
  struct Stereo {
    Samples left, right;
  };
  static constexpr int kRate = 11025, kBlock = 1 << 20;

  static Stereo separateChannel(const Samples& interleaved, int channels);  // the first and the last
  static Samples resample(const Samples& in, int rateIn, int rateOut);
  // Clipped, and without the faintest hiss.
  static Samples mixAudio(const Samples& one, const Samples& other);

  explicit Mixdown(std::string path, int kilobits = 64, int quality = 5, int blockSize = kBlock);
  ~Mixdown();

  void SendNewRecData(const Stereo& voice, int idx, int len);  // to be added from sample idx on
  void SendNewBgData(const Stereo& music, int idx, int len);
  void SendRecDataFinish();
  void SendBgDataFinish();
  int EncodedBlocks() const { return _converslot; }
  bool IsWhole() const { return isWhole; }

 private:
  void InsertData(const Stereo& sound, int idx, int len);
  void TryConverToMp3Encoder();
  void Mp3EncoderInit();
  void Encode(int block, int samples);
  void ConverMp3Finish();

  const std::string path, growing;
  const int kilobits, quality, _minblocksize;
  std::unique_ptr<Mp3Writer> encoder;
  std::vector<Stereo> blocks;  // emptied when they have been encoded
  bool _bgsendok = false, _recsendok = false, isWhole = false;
  int _recrecvsize = 0, _bgrecvsize = 0;  // how far each has come
  int _converslot = 0;                    // the next block to encode
};
