#pragma once
#include "client/core/callbacks.hpp"

// An advert for topping up, from the list at ClientConfigs' `chargeAdUrl`. Its picture lies beside the list,
// and is fetched once for each date.
class Advert : public Object {
 public:
  static std::string Clean(std::string list);                          // its names and dates have no spaces
  static std::vector<std::shared_ptr<Advert>> Read(std::string list);  // none of what is no list

  std::string Address() const;
  std::string File() const;
  std::string Version() const;  // the setting that keeps the date of the file
  bool IsKept() const;

  int index = 0;
  std::string date, image;
};
