#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

// Reads a table that authors test on the device: GB2312, three header lines, comma-separated. Lines with
// fewer than `fields` fields, or for which `read` throws, are skipped; the log shows how many.
void ReadLocalCsv(const std::string& filename, std::size_t fields,
                  const std::function<void(const std::vector<std::string_view>&)>& read);
// Throws if `field` is no number.
float CsvNumber(std::string_view field);
