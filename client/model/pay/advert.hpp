#pragma once
#include "client/core/callbacks.hpp"

// A top-up advert from the list at ClientConfigs' `chargeAdUrl`. Its picture is next to the list, and
// downloaded once per date.
class Advert : public Object {
 public:
  static std::string Clean(std::string list);                          // removes white space
  static std::vector<std::shared_ptr<Advert>> Read(std::string list);  // empty for invalid text

  std::string Address() const;
  std::string File() const;
  std::string Version() const;  // name of the setting with the file's date
  bool IsKept() const;

  int index = 0;
  std::string date, image;
};
