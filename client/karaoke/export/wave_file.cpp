/*
 * Writes and reads the 36 bytes at the start of a WAV file, and writes the data chunk that follows
 * them. ToBytes and Parse of the header both go through VisitFields, so they share one layout. A
 * whole file is the header's bytes followed by those of WaveData.
 */
#include "client/karaoke/export/wave_file.hpp"

#include <bit>
#include <span>

CLASS(WaveHeader, Object);
CONSTRUCTOR(WaveHeader, int, int, int);
FIELDS(WaveHeader, HeaderSize);
METHODS(WaveHeader, ToBytes, Parse, ResourceSymbol, BytesBehind, FileSymbol, FormatSymbol, Filter, FormatType,
        Channels, SampleRates, ByteRates, SampleSize, PcmWidth);
CLASS(WaveData, Object);
CONSTRUCTOR(WaveData, Bytes);
METHODS(WaveData, ToBytes, Symbol, Data, DataLength, Size);

namespace {

static_assert(std::endian::native == std::endian::little, "numbers are written as they lie in memory");

// Symbols are always four characters long.
std::span<char> BytesOf(std::string& symbol) { return symbol; }
// The span refers to the number itself, so Parse can fill a field through it.
std::span<char> BytesOf(std::integral auto& number) {
  return {reinterpret_cast<char*>(&number), sizeof number};
}

}  // namespace

// The first length leaves out the 8 bytes up to its own end. For 1000 bytes of stereo sound at
// 44100, `bodySize` is 1008, so it is 1036 in a file of 1044 bytes; the byte rate is 176400.
WaveHeader::WaveHeader(int sampleRates, int channels, int bodySize)
    : mBytesBehind(bodySize + HeaderSize - 8),
      mChannels(static_cast<std::int16_t>(channels)),
      mSampleRates(sampleRates),
      mByteRates(channels * 2 * sampleRates),
      mSampleSize(static_cast<std::int16_t>(channels * 2)) {}

template <class Visit>
void WaveHeader::VisitFields(Visit visit) {
  // The order and the widths of the fields are the file format. They add up to HeaderSize, so a
  // change here must keep both.
  for (auto field : {BytesOf(mResourceSymbol), BytesOf(mBytesBehind), BytesOf(mFileSymbol),
                     BytesOf(mFormatSymbol), BytesOf(mFilter), BytesOf(mFormatType), BytesOf(mChannels),
                     BytesOf(mSampleRates), BytesOf(mByteRates), BytesOf(mSampleSize), BytesOf(mPcmWidth)})
    visit(field);
}

Bytes WaveHeader::ToBytes(std::shared_ptr<WaveHeader> header) {
  Bytes bytes;
  header->VisitFields([&](std::span<char> field) { bytes.append(field.data(), field.size()); });
  return bytes;
}

std::shared_ptr<WaveHeader> WaveHeader::Parse(Bytes data) {
  if (std::ssize(data) < HeaderSize) throw std::invalid_argument("too short for the header of a WAV file");
  auto header = std::make_shared<WaveHeader>();
  std::size_t at = 0;
  // The length check above ensures that each copy fills its field. Bytes after the header are
  // ignored.
  header->VisitFields([&](std::span<char> field) { at += data.copy(field.data(), field.size(), at); });
  return header;
}

Bytes WaveData::ToBytes(std::shared_ptr<WaveData> data) {
  std::int32_t length = data->DataLength();
  return Bytes(mSymbol + std::string(BytesOf(length).data(), sizeof length) + data->mData);
}
