#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/protocol/records/items.hpp"

// A winner's line in the marquee.
class LotteryHorseLampMsg : public Object {
 public:
  explicit LotteryHorseLampMsg(std::shared_ptr<Qm::LotteryLog> log);
  static std::string WinnerText(const Qm::LotteryLog& log);
  static std::string PrizeText(const Qm::LotteryLog& log);  // in the colour of its quality
  int VipLv() const { return _vipLv; }
  std::string Msg() const { return _msg; }

  int _vipLv = 0;
  std::string _msg;
};

// Scrolls the lottery's winners, one at a time.
class LotteryHorseLamp : public LuaBehaviour {
 public:
  void Wake() override;
  void Update() override;
  void ClearMsg();
  void AddContent(std::shared_ptr<LotteryHorseLampMsg> msg);
  void UpdateContent();
  void Reset();

  static inline Ref<LotteryHorseLamp> ins;
  Ref<Label> label;    // template of the running line
  Ref<Widget> widget;  // parent of the running line
  int PIXEL_PS = 120;
  std::vector<Ref<Label>> mLabels;
  std::vector<std::shared_ptr<LotteryHorseLampMsg>> m_HorseLampMsgList;
  std::string mCurrentContent;
};
