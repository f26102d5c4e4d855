/*
 * Turns a server record of a baby, or just a gender, into display data: plain fields plus one item
 * code per body part. Clothes go through PutOn, which derives the place from the item's subtype
 * and either replaces what is worn there or only fills a gap. The order of those calls therefore
 * decides which item shows.
 */
#include "client/model/babies/baby_data.hpp"

#include "client/core/helper.hpp"
#include "client/model/items/item_data_manager.hpp"

RECORD(BabyData);
CONSTRUCTOR(BabyData, std::shared_ptr<BabyData>);
CONSTRUCTOR(BabyData, Qm::GENDER);
CONSTRUCTOR(BabyData, std::shared_ptr<Qm::BabyInfo>);
CONSTRUCTOR(BabyData, std::shared_ptr<Qm::BabyInfo>, std::vector<int>);
FIELDS(BabyData, id, coupleid, name, usersn, gender, evol, level, exp, feed, happy, activity, firstname,
       mParts);

int BabyData::GetBabyPart(int subtype) {
  SCRIPTED_STATIC(BabyData, GetBabyPart, subtype);
  constexpr BabyPart kParts[] = {BabyPart::Hair, BabyPart::Body, BabyPart::Face, BabyPart::Wing};
  constexpr int kFirst = 801;
  // The places do not follow the order of the subtypes: 802 is Body and gives 4, while 803 is Face
  // and gives 2. 800 and 805 fall outside the table and give -1.
  const int place = subtype - kFirst;
  return place >= 0 && place < std::ssize(kParts) ? static_cast<int>(kParts[place]) : -1;
}

BabyData::BabyData(std::shared_ptr<BabyData> other) { reflect::CopyFields(other.get(), this); }

BabyData::BabyData(Qm::GENDER gender) : gender(gender), evol(1) {
  if (gender != Qm::GENDER::GENDER_MALE && gender != Qm::GENDER::GENDER_FEMALE) return;
  const char* of = gender == Qm::GENDER::GENDER_MALE ? "BOY" : "GIRL";
  for (auto* part : {"HAIR", "FACE", "BODY"})
    PutOn(Helper::GetGlobalConfig(Format("BABY_{0}_{1}", of, part)), true);
}

BabyData::BabyData(std::shared_ptr<Qm::BabyInfo> babyinfo) { UpdateData(babyinfo); }

BabyData::BabyData(std::shared_ptr<Qm::BabyInfo> babyinfo, std::vector<int> avatars) : BabyData(babyinfo) {
  for (int code : avatars) PutOn(code, true);
}

void BabyData::PutOn(int code, bool overOthers) {
  const int place = GetBabyPart(ItemDataManager::Instance().GetItem(code)->SubType);
  if (place < 0) return;
  int& worn = mParts.at(static_cast<std::size_t>(place));
  if (overOthers || !worn) worn = code;
}

void BabyData::UpdateData(std::shared_ptr<Qm::BabyInfo> babyinfo) {
  SCRIPTED(BabyData, UpdateData, babyinfo);
  id = babyinfo->id;
  coupleid = babyinfo->coupleid;
  name = babyinfo->name;
  usersn = babyinfo->usersn;
  gender = babyinfo->gender;
  evol = babyinfo->evol;
  level = babyinfo->level;
  exp = babyinfo->exp;
  feed = babyinfo->feed;
  happy = babyinfo->happy;
  activity = babyinfo->activity;
  firstname = babyinfo->firstname;
  // PutOn never empties a place, so clothes taken off since the last update would stay without
  // this.
  mParts.assign(kPlaces, 0);
  for (int code : babyinfo->avatarid) PutOn(code, true);
  // Defaults come last and only fill places that are still 0; with hair in avatarid, the default
  // hair is skipped.
  for (int code : babyinfo->defaultavatar) PutOn(code, false);
}
