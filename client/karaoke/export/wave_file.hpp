#pragma once
#include "engine/base/object.hpp"
#include "engine/base/value.hpp"

// Header and data of a WAV file with 16-bit samples, for scripts. `bodySize` is the data's Size().
struct WaveHeader : Object {
  static constexpr int HeaderSize = 36;

  WaveHeader() = default;
  WaveHeader(int sampleRates, int channels, int bodySize);
  static Bytes ToBytes(std::shared_ptr<WaveHeader> header);
  // Does not check the symbols; throws if `data` is too short.
  static std::shared_ptr<WaveHeader> Parse(Bytes data);

  std::string ResourceSymbol() const { return mResourceSymbol; }
  int BytesBehind() const { return mBytesBehind; }
  std::string FileSymbol() const { return mFileSymbol; }
  std::string FormatSymbol() const { return mFormatSymbol; }
  int Filter() const { return mFilter; }
  int FormatType() const { return mFormatType; }
  int Channels() const { return mChannels; }
  int SampleRates() const { return mSampleRates; }
  int ByteRates() const { return mByteRates; }
  int SampleSize() const { return mSampleSize; }
  int PcmWidth() const { return mPcmWidth; }

 private:
  template <class Visit>
  void VisitFields(Visit visit);  // visits the fields in file order

  std::string mResourceSymbol = "RIFF";
  std::int32_t mBytesBehind = 0;
  std::string mFileSymbol = "WAVE", mFormatSymbol = "fmt ";
  std::int32_t mFilter = 16;  // the length of the format's chunk
  std::int16_t mFormatType = 1, mChannels = 0;
  std::int32_t mSampleRates = 0, mByteRates = 0;
  std::int16_t mSampleSize = 0, mPcmWidth = 16;
};

struct WaveData : Object {
  WaveData() = default;
  explicit WaveData(Bytes data) : mData(std::move(data)) {}
  static Bytes ToBytes(std::shared_ptr<WaveData> data);

  std::string Symbol() const { return mSymbol; }
  Bytes Data() const { return mData; }
  int DataLength() const { return static_cast<int>(mData.size()); }
  int Size() const { return DataLength() + 8; }  // includes symbol and length

 private:
  static inline const std::string mSymbol = "data";
  Bytes mData;
};
