/*
 * Packs and unpacks files and buffers by streaming between a memory-mapped input and an output
 * stream through callbacks given to Lzma. The helpers signal trouble by throwing, and the public
 * methods catch it at one place, log it and turn it into a plain result. CompressFile returns
 * nothing, so its failures show up in the log alone.
 */
#include "client/resources/seven_zip_helper.hpp"

#include "engine/data/file_limit.hpp"
#include "engine/data/lzma.hpp"
#include "engine/data/mapped_file.hpp"

namespace {
struct SevenZipForScripts : SevenZipHelper {  // the methods without streams, which scripts lack
  static bool DecompressFile(std::string inFile, std::string outFile) {
    return SevenZipHelper::DecompressFile(inFile, outFile);
  }
};
KNOWN_AS(SevenZipForScripts, "SevenZipHelper");
METHODS(SevenZipForScripts, CompressFile, DecompressFile, DecompressBuffer);
}  // namespace

namespace {

void Write(std::ofstream& output, std::string_view data) {
  if (!output.write(data.data(), static_cast<std::streamsize>(data.size())))
    throw std::runtime_error("cannot write");
}

// Runs `work`; logs an error and returns false if it fails. Always closes the output.
bool Try(std::ofstream& output, const std::function<void()>& work) {
  bool done = false;
  try {
    work();
    // Buffered bytes may fail only when they reach the file, so the result is taken after the
    // flush and not after the work.
    output.flush();
    done = output.good();
    if (!done) LogError("cannot write");
  } catch (const std::exception& error) {
    LogError(error.what());
  }
  output.close();
  return done;
}

std::shared_ptr<MappedFile> Read(const std::string& path) {
  if (auto file = MappedFile::Open(path)) return file;
  throw std::runtime_error("cannot read " + path);
}

}  // namespace

void SevenZipHelper::CompressFile(std::string inFile, std::string outFile) {
  std::ofstream output;
  Try(output, [&] {
    // The input is mapped before the output is opened, so an unreadable inFile leaves an existing
    // outFile as it was.
    auto input = Read(inFile);
    output.open(FileLimit::PathToWrite(outFile), std::ios::binary);
    std::string_view rest = input->Bytes();
    Lzma::Pack(
        rest.size(),
        [&](char* buffer, std::size_t size) {
          // Copies at most `size` bytes and returns the number copied, which is 0 once `rest` is
          // used up.
          size = rest.copy(buffer, size);
          rest.remove_prefix(size);
          return size;
        },
        [&](std::string_view data) { Write(output, data); });
  });
}

bool SevenZipHelper::DecompressFile(std::string inFile, std::string outFile) {
  // Opened outside Try, so an exception from PathToWrite reaches the caller. Opening also empties
  // an existing outFile before inFile is read.
  std::ofstream output(FileLimit::PathToWrite(outFile), std::ios::binary);
  return Try(output, [&] {
    auto input = Read(inFile);
    Lzma::Unpack(input->Bytes(), [&](std::string_view data) { Write(output, data); });
  });
}

bool SevenZipHelper::DecompressFile(const Bytes& framed, std::ofstream& output) {
  return Try(output, [&] { Lzma::Unpack(framed, [&](std::string_view data) { Write(output, data); }); });
}

std::optional<Bytes> SevenZipHelper::DecompressBuffer(Bytes framed) {
  try {
    return Bytes(Lzma::Unpack(framed));
  } catch (const std::exception& error) {
    LogError(error.what());
    return std::nullopt;
  }
}
