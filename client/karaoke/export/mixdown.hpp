#pragma once
#include <memory>
#include <string>
#include <vector>

class Mp3Writer;

// Mixes a voice and its accompaniment into an MP3 file: encodes each block once both are past it. The file
// gets its final name when complete. Not thread-safe; failures throw.
class Mixdown {
 public:
  using Samples = std::vector<float>;
  struct Stereo {
    Samples left, right;
  };
  static constexpr int kRate = 11025, kBlock = 1 << 20;

  static Stereo separateChannel(const Samples& interleaved, int channels);  // returns first and last channel
  static Samples resample(const Samples& in, int rateIn, int rateOut);
  // Adds, clips, and mutes faint hiss.
  static Samples mixAudio(const Samples& one, const Samples& other);

  explicit Mixdown(std::string path, int kilobits = 64, int quality = 5, int blockSize = kBlock);
  ~Mixdown();

  void SendNewRecData(const Stereo& voice, int idx, int len);  // from sample `idx` on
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
  std::vector<Stereo> blocks;  // emptied once encoded
  bool _bgsendok = false, _recsendok = false, isWhole = false;
  int _recrecvsize = 0, _bgrecvsize = 0;  // samples received
  int _converslot = 0;                    // the next block to encode
};
