#pragma once
#include <functional>
#include <string>
#include <vector>

// What the banner reads of its table.
struct BannerRow {
  int type = 0, itemcode = 0;
  std::string ui, color, outline;
};
std::vector<BannerRow>& BannerRows();
