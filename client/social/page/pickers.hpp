#pragma once
#include "client/ui/ui_window.hpp"
#include "client/ui/widgets/roll_board.hpp"

struct CalendarDate {
  int year = 2000, month = 1, day = 1;
};

// Picks a date on three wheels. Opened with [callback, CalendarDate]; the callback gets the picked date.
class SelectBrithdayWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;
  void OnSelectYear(Value text);
  void OnSelectMonth(Value text);
  void OnSelectDay(Value text);
  void SetLabelDate();
  void OnClickOK(Node* clicked);
  void OnClickCancel(Node* clicked);

  Ref<Label> m_LabelDate;
  MethodCallback2 m_SelectDayCallBack;
  CalendarDate m_SelectDate;

 private:
  void UpdateDays();
  void Leave(bool picked);
  RollBorad m_Year, m_Month, m_Day;
};

// Picks a city on a wheel, filled in Lua. Opened with [callback, initial city].
class SelectCityWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;
  void OnSelectCity(Value text);
  void OnClickOK(Node* clicked);
  void OnClickCancel(Node* clicked);

  Ref<RollBorad> m_City;
  MethodCallback2 m_SelectCityCallBack;
  std::optional<std::string> m_SelectCity;
};
