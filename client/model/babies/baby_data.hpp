#pragma once
#include <array>

#include "client/protocol/records/couples.hpp"
#include "engine/base/names.hpp"
#include "engine/base/object.hpp"

ENUM(BabyPart, All = -1, Hair = 1, Face = 2, Body = 4, Wing = 8, PartEnd = 9);

// Display data of a baby. Windows and avatars each hold a copy of their own.
class BabyData : public Object {
 public:
  int id = 0, coupleid = 0;
  std::string name;
  int usersn = 0;  // the parent carrying it; 0: at home
  Qm::GENDER gender{};
  int evol = 0, level = 0, exp = 0;
  int feed = 0, happy = 0, activity = 0;
  bool firstname = false;
  std::vector<int> mParts = std::vector<int>(kPlaces);  // worn items, by BabyPart

  static constexpr int kPlaces = static_cast<int>(BabyPart::PartEnd);
  static int GetBabyPart(int subtype);  // -1: not baby clothes

  BabyData() = default;
  explicit BabyData(std::shared_ptr<BabyData> other);
  explicit BabyData(Qm::GENDER gender);  // a new baby in default clothes
  explicit BabyData(std::shared_ptr<Qm::BabyInfo> babyinfo);
  BabyData(std::shared_ptr<Qm::BabyInfo> babyinfo, std::vector<int> avatars);  // wears `avatars`
  void UpdateData(std::shared_ptr<Qm::BabyInfo> babyinfo);

 private:
  void PutOn(int code, bool overOthers);
};
