/*
 * Runs two picker windows whose wheels report the chosen text to a handler. In the date picker a
 * new year or month goes through UpdateDays, which clamps the day and refills its wheel, while a
 * new day only rewrites the label. Leave releases the wheels, hands over the date if OK was
 * clicked and closes the window. The city picker just stores the text it is given and delivers it
 * on OK.
 */
#include "client/social/page/pickers.hpp"

#include <chrono>

#include "engine/base/time.hpp"

RECORD(CalendarDate);
FIELDS(CalendarDate, year, month, day);
CLASS(SelectBrithdayWindow, UIWindow);
FIELDS(SelectBrithdayWindow, m_LabelDate, m_SelectDayCallBack, m_SelectDate);
CLASS(SelectCityWindow, UIWindow);
FIELDS(SelectCityWindow, m_City, m_SelectCityCallBack, m_SelectCity);

namespace {

namespace calendar = std::chrono;

// kMondayText is the text for Monday, and the other weekdays must follow it in order, up to 9149
// for Sunday.
constexpr int kFirstYear = 1970, kMonths = 12, kMondayText = 9143;

std::string TwoDigits(int number) { return Format("{0:00}", number); }
// Text that is not a number becomes 1, which is valid both as a month and as a day.
int NumberFromText(const Value& text) { return ToNumber<int>(text.To<std::string>()).value_or(1); }

// Both ends are included, so 1 and 31 give the entries "01" to "31". The chosen number is
// formatted like the entries, so that it can match one of them.
void Fill(RollBorad& wheel, int first, int last, int chosen) {
  std::vector<std::string> texts;
  for (int number = first; number <= last; ++number) texts.push_back(TwoDigits(number));
  wheel.SetStrList(texts, TwoDigits(chosen));
}

// The month is not checked here: it must already be from 1 to 12, or the month's length and the
// weekday derived from it mean nothing.
calendar::year_month MonthOf(const CalendarDate& date) { return calendar::year(date.year) / date.month; }

int ThisYear() {
  // The clock is read as milliseconds since 1970 in UTC, so the last year on the wheel changes at
  // midnight UTC and not at local midnight.
  const calendar::sys_time<calendar::milliseconds> now{calendar::milliseconds(Time::Utc())};
  return static_cast<int>(calendar::year_month_day(floor<calendar::days>(now)).year());
}

}  // namespace

void SelectBrithdayWindow::OnInit() { SCRIPTED(SelectBrithdayWindow, OnInit); }

void SelectBrithdayWindow::OnOpen(Args pars) {
  SCRIPTED(SelectBrithdayWindow, OnOpen, pars);
  m_SelectDayCallBack = pars.Get<MethodCallback2>(0, nullptr);
  // The date is copied, so turning the wheels does not change the caller's object. Without an
  // argument the picker starts at 2000-01-01, the defaults of CalendarDate.
  m_SelectDate = *pars.Get(1, std::make_shared<CalendarDate>());
  // UpdateDays needs a valid month to find the number of days; it clamps the day itself.
  m_SelectDate.month = std::clamp(m_SelectDate.month, 1, kMonths);
  m_Year.Init(GetChild("Mask/Background/Bord/Year"), {this, &SelectBrithdayWindow::OnSelectYear});
  m_Month.Init(GetChild("Mask/Background/Bord/Month"), {this, &SelectBrithdayWindow::OnSelectMonth});
  m_Day.Init(GetChild("Mask/Background/Bord/Day"), {this, &SelectBrithdayWindow::OnSelectDay});
  Fill(m_Year, kFirstYear, ThisYear(), m_SelectDate.year);
  Fill(m_Month, 1, kMonths, m_SelectDate.month);
  // The label has to be found before UpdateDays, which ends by writing to it.
  m_LabelDate = GetChildComponent<Label>("Mask/Background/Panel/LabelDate");
  UpdateDays();
  OnTap("Mask/Background/Button_OK", {this, &SelectBrithdayWindow::OnClickOK});
  OnTap("Mask/Background/Button_Cancel", {this, &SelectBrithdayWindow::OnClickCancel});
  StartUpdate();
}

bool SelectBrithdayWindow::OnUpdate(float seconds) {
  SCRIPTED(SelectBrithdayWindow, OnUpdate, seconds);
  for (auto* wheel : {&m_Year, &m_Month, &m_Day}) wheel->Update(seconds);
  return false;
}

void SelectBrithdayWindow::UpdateDays() {
  // The calendar accounts for leap years: February has 29 days in 2024 and 28 in 2023. Going from
  // 31 January to February 2023 turns the day into 28, and it stays 28 when a longer month is
  // chosen next.
  const int days = static_cast<int>(unsigned{(MonthOf(m_SelectDate) / calendar::last).day()});
  m_SelectDate.day = std::clamp(m_SelectDate.day, 1, days);
  Fill(m_Day, 1, days, m_SelectDate.day);
  SetLabelDate();
}

void SelectBrithdayWindow::OnSelectYear(Value text) {
  SCRIPTED(SelectBrithdayWindow, OnSelectYear, text);
  m_SelectDate.year = NumberFromText(text);
  UpdateDays();
}

void SelectBrithdayWindow::OnSelectMonth(Value text) {
  SCRIPTED(SelectBrithdayWindow, OnSelectMonth, text);
  m_SelectDate.month = NumberFromText(text);
  UpdateDays();
}

void SelectBrithdayWindow::OnSelectDay(Value text) {
  SCRIPTED(SelectBrithdayWindow, OnSelectDay, text);
  m_SelectDate.day = NumberFromText(text);
  SetLabelDate();
}

void SelectBrithdayWindow::SetLabelDate() {
  SCRIPTED(SelectBrithdayWindow, SetLabelDate);
  auto& date = m_SelectDate;
  // The conversion needs a real date, which holds because UpdateDays clamps the day whenever the
  // year or month changes.
  const calendar::weekday weekday{calendar::sys_days(MonthOf(date) / date.day)};
  // iso_encoding runs from 1 for Monday to 7 for Sunday. For 2000-01-01, a Saturday, the text is
  // 9143 + 6 - 1 = 9148, and the label starts with 00-01-01 because just the last two digits of
  // the year are shown.
  m_LabelDate->SetText(
      Format("{0:00}-{1:00}-{2:00}{3}", date.year % 100, date.month, date.day,
             Helper::GetLanguage(kMondayText + static_cast<int>(weekday.iso_encoding()) - 1)));
}

void SelectBrithdayWindow::Leave(bool picked) {
  for (auto* wheel : {&m_Year, &m_Month, &m_Day}) wheel->Release();
  // The callback runs while the window is still open and gets its own copy of the date. After a
  // cancel it is not called at all.
  if (picked) m_SelectDayCallBack(std::make_shared<CalendarDate>(m_SelectDate));
  Qm::UIManager::CloseWindow(Name());
}

void SelectBrithdayWindow::OnClickOK(Node* clicked) {
  SCRIPTED(SelectBrithdayWindow, OnClickOK, clicked);
  Leave(true);
}

void SelectBrithdayWindow::OnClickCancel(Node* clicked) {
  SCRIPTED(SelectBrithdayWindow, OnClickCancel, clicked);
  Leave(false);
}

// Choosing a city

void SelectCityWindow::OnInit() { SCRIPTED(SelectCityWindow, OnInit); }
void SelectCityWindow::OnOpen(Args pars) { SCRIPTED(SelectCityWindow, OnOpen, pars); }

bool SelectCityWindow::OnUpdate(float seconds) {
  SCRIPTED(SelectCityWindow, OnUpdate, seconds);
  // The wheel is not created here, so each use tests for it first.
  if (m_City) m_City->Update(seconds);
  return false;
}

void SelectCityWindow::OnSelectCity(Value text) {
  SCRIPTED(SelectCityWindow, OnSelectCity, text);
  m_SelectCity = text.To<std::string>();
}

void SelectCityWindow::OnClickOK(Node* clicked) {
  SCRIPTED(SelectCityWindow, OnClickOK, clicked);
  if (m_City) m_City->Release();
  // If no city has been stored, the callback still runs but gets an empty Value, so it has to
  // accept one.
  m_SelectCityCallBack(m_SelectCity ? Value(*m_SelectCity) : Value());
  Qm::UIManager::CloseWindow(Name());
}

void SelectCityWindow::OnClickCancel(Node* clicked) {
  SCRIPTED(SelectCityWindow, OnClickCancel, clicked);
  if (m_City) m_City->Release();
  Qm::UIManager::CloseWindow(Name());
}
