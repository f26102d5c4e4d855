#pragma once
#include <array>

#include "client/protocol/records/couples.hpp"
#include "engine/base/names.hpp"
#include "engine/base/object.hpp"

ENUM(BabyPart, All = -1, Hair = 1, Face = 2, Body = 4, Wing = 8, PartEnd = 9);

// What is shown of a baby. Everybody keeps their own copy.
class BabyData : public Object {
 public:
  int id = 0, coupleid = 0;
  std::string name;
  int usersn = 0;  // who has it along; 0: it is at home
  Qm::GENDER gender{};
  int evol = 0, level = 0, exp = 0;
  int feed = 0, happy = 0, activity = 0;
  bool firstname = false;
  std::vector<int> mParts = std::vector<int>(kPlaces);  // what it wears, by BabyPart

  static constexpr int kPlaces = static_cast<int>(BabyPart::PartEnd);
  static int GetBabyPart(int subtype);  // -1: not worn by babies

  BabyData() = default;
  explicit BabyData(std::shared_ptr<BabyData> other);
  explicit BabyData(Qm::GENDER gender);  // a new one, in what they come in
  explicit BabyData(std::shared_ptr<Qm::BabyInfo> babyinfo);
  BabyData(std::shared_ptr<Qm::BabyInfo> babyinfo, std::vector<int> avatars);  // tries those on
  void UpdateData(std::shared_ptr<Qm::BabyInfo> babyinfo);

 private:
  void PutOn(int code, bool overOthers);
};
