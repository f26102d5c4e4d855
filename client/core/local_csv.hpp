#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

// A table that authors try out on the device: GB2312, three head lines, fields parted by commas. Lines with
// fewer fields, or with a field that `read` throws at, are skipped; the log tells how many came in.
void ReadLocalCsv(const std::string& filename, std::size_t fields,
                  const std::function<void(const std::vector<std::string_view>&)>& read);
// A field that must be a number.
float CsvNumber(std::string_view field);
