/*
 * Turns lottery wins into lines of text and scrolls them across the screen one after another.
 * AddContent queues messages and creates the single running line. Update moves that line and, once
 * it is out of sight, calls Reset, which loads the next message through UpdateContent and returns
 * the line to its start. A message leaves the queue when it is shown, so it runs once.
 */
#include "client/draws/lottery_marquee.hpp"

#include "client/model/items/item.hpp"
#include "client/pieces/item_cell.hpp"

CLASS(LotteryHorseLampMsg, Object);
CONSTRUCTOR(LotteryHorseLampMsg, std::shared_ptr<Qm::LotteryLog>);
FIELDS(LotteryHorseLampMsg, _vipLv, _msg);
METHODS(LotteryHorseLampMsg, VipLv, Msg);
CLASS(LotteryHorseLamp, LuaBehaviour);
FIELDS(LotteryHorseLamp, ins, label, widget, PIXEL_PS, mLabels, m_HorseLampMsgList, mCurrentContent);

LotteryHorseLampMsg::LotteryHorseLampMsg(std::shared_ptr<Qm::LotteryLog> log)
    : _vipLv(log->viplevel), _msg(WinnerText(*log) + PrizeText(*log)) {}

std::string LotteryHorseLampMsg::WinnerText(const Qm::LotteryLog& log) {
  constexpr int kHasWon = 2125;
  return Format(Helper::GetLanguage(kHasWon), log.nick);
}

std::string LotteryHorseLampMsg::PrizeText(const Qm::LotteryLog& log) {
  auto item = ItemCell::ThingOf(log.itemcode);
  // The square brackets are label markup: colour code C and the name Ring give [C]Ring[-], where
  // [-] ends the colour.
  return Format("[{0}]{1}[-]", Helper::GetShopItemQualityColor(item->Quality), item->Name);
}

void LotteryHorseLamp::Wake() {
  SCRIPTED(LotteryHorseLamp, Wake);
  // LotteryWindow reaches the marquee through ins, so this must run before the first lottery info
  // arrives.
  ins = this;
  label->SetText("");
}

void LotteryHorseLamp::Update() {
  SCRIPTED(LotteryHorseLamp, Update);
  if (m_HorseLampMsgList.empty() || mLabels.empty()) return;
  for (auto& line : mLabels)
    line->node->SetLocalPosition(line->node->LocalPosition() - Vector3(PIXEL_PS * Time::Frame(), 0, 0));
  if (!mLabels.back()->IsVisible()) Reset();
}

void LotteryHorseLamp::ClearMsg() {
  SCRIPTED(LotteryHorseLamp, ClearMsg);
  // Only waiting messages go; the running line keeps its text.
  m_HorseLampMsgList.clear();
}

void LotteryHorseLamp::AddContent(std::shared_ptr<LotteryHorseLampMsg> msg) {
  SCRIPTED(LotteryHorseLamp, AddContent, msg);
  m_HorseLampMsgList.push_back(msg);
  // One line serves all messages, so later calls only queue. The new line starts with the
  // template's text and gets its first message in Reset.
  if (!mLabels.empty()) return;
  Node* line = label->node->Copy(widget->node);
  line->ResetLocal();
  line->SetActive(true);
  mLabels.emplace_back(line->Get<Label>());
}

void LotteryHorseLamp::UpdateContent() {
  SCRIPTED(LotteryHorseLamp, UpdateContent);
  if (m_HorseLampMsgList.empty()) return;
  // Holds its own reference, so the message outlives its removal from the queue.
  const auto next = m_HorseLampMsgList.front();
  m_HorseLampMsgList.erase(m_HorseLampMsgList.begin());
  mCurrentContent = next->Msg();
  for (auto& line : mLabels) {
    line->SetText(mCurrentContent);
    Node* badge = line->node->Need("Sprite");
    // Level 0 has no badge; level 3 shows sprite v3.
    badge->SetActive(next->VipLv() > 0);
    if (next->VipLv() > 0) badge->Need<Sprite>()->SetSprite(Format("v{0}", next->VipLv()));
  }
}

void LotteryHorseLamp::Reset() {
  SCRIPTED(LotteryHorseLamp, Reset);
  UpdateContent();
  for (auto& line : mLabels) {
    line->node->SetLocalPosition({0, 0, 0});
    line->Invalidate();
  }
}
