/*
 * Reads a table from the data folder, or from beside the package when the data path exists as a
 * file system entry, and hands each usable line to the caller. A missing file ends quietly,
 * without calls or a log line.
 */
#include "client/core/local_csv.hpp"

#include <filesystem>

#include "engine/base/text.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"

void ReadLocalCsv(const std::string& filename, std::size_t fields,
                  const std::function<void(const std::vector<std::string_view>&)>& read) {
  std::filesystem::path folder = Device::dataPath;
  if (Files::Exists(Device::dataPath)) folder = folder.parent_path();  // the file lies beside the package
  auto bytes = Files::Read((folder / filename).string());
  if (!bytes) return;
  std::string text = FromGb2312(*bytes);
  auto lines = Split(text, '\n');
  int rows = 0, skipped = 0;
  for (std::size_t i = 3; i < lines.size(); ++i) {
    // The fields are views of text that lives only in this function, so `read` must copy what it
    // keeps.
    auto parts = Split(Trim(lines[i]), ',');
    try {
      if (parts.size() < fields) throw std::runtime_error("too few fields");
      read(parts);
      // Counted after `read` returns, so a line that it rejects counts only as skipped. Blank
      // lines count as neither.
      ++rows;
    } catch (const std::exception&) {
      skipped += !Trim(lines[i]).empty();
    }
  }
  LogInfo(Format("{0}: {1} rows, {2} lines skipped", filename, rows, skipped));
}

float CsvNumber(std::string_view field) {
  if (auto number = ToNumber<float>(field)) return *number;
  throw std::runtime_error("no number: " + std::string(field));
}
