/*
 * Keeps the wedding hall's couples in memory by id, and leaves the counting of days and the
 * fetching of partners' records to scripts.
 */
#include "client/model/couples/couple_data.hpp"

RECORD(CoupleData);
FIELDS(CoupleData, m_ID, m_Type, m_StartTime, m_MarryTime, m_Intinacy, m_Name, m_Manifesto, m_RingID, m_Male,
       m_Female, m_ItemList);
CLASS(CoupleDataManager, LuaObjectBase);

int CoupleData::GetDurationDay() {
  SCRIPTED(CoupleData, GetDurationDay);
  return 0;
}

int CoupleData::GetMarryDay() {
  SCRIPTED(CoupleData, GetMarryDay);
  return 0;
}

void CoupleData::GetRoleData(unsigned usersn) { SCRIPTED_STATIC(CoupleData, GetRoleData, usersn); }

void CoupleDataManager::AddData(unsigned id, std::shared_ptr<CoupleData> data) {
  SCRIPTED(CoupleDataManager, AddData, id, data);
  // Replaces an earlier record with the same id.
  couples[id] = data;
}

Held<CoupleData> CoupleDataManager::GetData(unsigned id) {
  SCRIPTED(CoupleDataManager, GetData, id);
  // An unknown id gives null; indexing with [] would add an empty entry instead.
  auto found = couples.find(id);
  return found == couples.end() ? nullptr : found->second;
}
