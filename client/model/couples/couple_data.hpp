#pragma once
#include "client/core/singleton.hpp"
#include "engine/base/held.hpp"

ENUM(CoupleType, eCT_Lover, eCT_Coule);

// A couple as the wedding hall lists it. Scripts count its days.
class CoupleData : public Object {
 public:
  int GetDurationDay();
  int GetMarryDay();
  static void GetRoleData(unsigned usersn);  // hook for scripts: fetches a partner's record

  unsigned m_ID = 0;
  CoupleType m_Type = CoupleType::eCT_Lover;
  int m_StartTime = 0, m_MarryTime = 0;  // seconds since 1970
  int m_Intinacy = 0;
  std::string m_Name, m_Manifesto;
  unsigned m_RingID = 0, m_Male = 0, m_Female = 0;
  std::vector<int> m_ItemList;
};

// The wedding hall's couples by id. Set by the scripts.
class CoupleDataManager : public Singleton<CoupleDataManager> {
 public:
  void AddData(unsigned id, std::shared_ptr<CoupleData> data);
  Held<CoupleData> GetData(unsigned id);

 private:
  std::map<unsigned, std::shared_ptr<CoupleData>> couples;
};
