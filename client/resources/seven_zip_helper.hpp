#pragma once
#include <fstream>
#include <optional>
#include <string>

#include "engine/base/value.hpp"

// Files in the game's LZMA format: original length, coder properties, stream. Failures are
// logged; DecompressFile throws if the game may not write its outFile. Any thread may call it.
class SevenZipHelper : public Object {
 public:
  static void CompressFile(std::string inFile, std::string outFile);
  static bool DecompressFile(std::string inFile, std::string outFile);
  // Always closes the output.
  static bool DecompressFile(const Bytes& framed, std::ofstream& output);
  static std::optional<Bytes> DecompressBuffer(Bytes framed);
};
