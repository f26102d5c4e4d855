#pragma once
#include <fstream>
#include <optional>
#include <string>

#include "engine/base/value.hpp"

// Files in the game's LZMA framing: the length of the original, the coder's properties, the stream. Failures
// are logged, never thrown. Any thread.
class SevenZipHelper : public Object {
 public:
  static void CompressFile(std::string inFile, std::string outFile);
  static bool DecompressFile(std::string inFile, std::string outFile);
  // Closes the output, whatever happens.
  static bool DecompressFile(const Bytes& framed, std::ofstream& output);
  static std::optional<Bytes> DecompressBuffer(Bytes framed);
};
