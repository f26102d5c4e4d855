/*
 * Asks the server for the log of received presents when the window opens and turns the answer into
 * rows of text. The listener is set in OnInit, before OnOpen sends the request. Each answer
 * replaces the stored logs, sorts them and refills the rows, with a separate node shown for an
 * empty log.
 */
#include "client/items/presents/present_log_window.hpp"

#include "client/core/spans.hpp"
#include "client/core/texts.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/lists/short_list.hpp"

using namespace Qm;

CLASS(PresentLogWindow, UIWindow);
FIELDS(PresentLogWindow, logs);

namespace {

std::string DescribePresent(const ItemPresent& present) {
  using namespace Spans;
  constexpr int kRowText = 9131, kHours = 9130;
  constexpr const char* kNewRowText = "present_new_row";  // for items without a value
  auto item = ItemCell::ThingOf(present.itemcode);
  // Ages below a minute are raised to one, so a present sent 20 seconds ago counts as a minute old
  // and not as zero.
  const auto [age, unit] =
      CountInLargestUnit(std::max(present.sendsec, kMinute),
                         {{kDay, Texts::kDays}, {kHour, kHours}, {kMinute, Texts::kMinutes}});
  // The nick's "[" becomes "(", to keep it apart from the colour strings in the same text. The
  // total is computed in 64 bits: a value of 100 and a count of 3 give 300, and large values don't
  // overflow.
  return Format(item->Value ? Helper::GetLanguage(kRowText) : Helper::GetLanguage(kNewRowText),
                ItemDataManager::GetPlayerNameColorStr(), Replace(present.nick, "[", "("),
                ItemDataManager::GetQualityColorStr(item->Quality), present.itemcnt, item->Name,
                std::int64_t{item->Value} * present.itemcnt, age,
                unit == Texts::kDays ? DayOrDays(age) : Helper::GetLanguage(unit));
}

}  // namespace

void PresentLogWindow::OnInit() {
  SCRIPTED(PresentLogWindow, OnInit);
  OnTap("Mask/Board/btn_ok", {this, [this] { UIManager::CloseWindow(Name(), true); }});
  Listen<CS_PacketItemPresentLogRes>({this, &PresentLogWindow::onItemPresentLogRes});
}

void PresentLogWindow::OnOpen(Args pars) {
  SCRIPTED(PresentLogWindow, OnOpen, pars);
  AskWhileOpen::Now(Root, [] { Client::Send<CS_PacketItemPresentLogReq>(); });
}

void PresentLogWindow::onItemPresentLogRes(const Bytes& ms) {
  SCRIPTED(PresentLogWindow, onItemPresentLogRes, ms);
  logs = Message::Read<CS_PacketItemPresentLogRes>(ms)->presentlog;
  // The field holds an age in seconds, so ascending order puts the latest present first. Presents
  // of equal age keep the order of the answer.
  std::ranges::stable_sort(logs, {}, [](auto& present) { return present->sendsec; });
  FillRows(GetChild("Mask/Board/log_list/Grid/log"), rows, logs, [](Node* row, auto& present, int i) {
    row->name = Format("log_{0}", i + 1);
    row->NeedInChildren<Label>()->SetText(DescribePresent(*present));
  });
  GetChild("Mask/Board/Empty")->SetActive(logs.empty());
  GetChildComponent<ScrollView>("Mask/Board/log_list")->ResetPosition();
}
