#pragma once
#include "client/rooms/result/result_item.hpp"
#include "client/ui/ui_window.hpp"
#include "client/world/scene/effect_target.hpp"

// The results of a round, opened with [records, team mode]. Lua fills it (content/scripts/result); C++ has
// the animations, the countdown, saving the recording, and the windows that follow.
class DanceResultWindow : public UIWindow {
 public:
  static inline std::vector<std::string> _rankName{"pic_big_1st", "pic_big_2nd", "pic_big_3rd",
                                                   "pic_big_4th"};
  static inline std::vector<std::string> _rateName{"settlement_b_f", "settlement_b_e", "settlement_b_d",
                                                   "settlement_b_c", "settlement_b_b", "settlement_b_a",
                                                   "settlement_b_s"};

  // The player's own block
  Ref<Node> _myResult, _mybg, _myratebg, _myscoretitle, _infoTexts;
  Ref<Animator> _myAnimator;
  Ref<Label> _myScore, _gamemodetip;
  Ref<Sprite> _myRate, _myIndex;
  Ref<Node> _starRoot;
  std::vector<Ref<Node>> _stars = std::vector<Ref<Node>>(3);
  std::vector<Ref<Label>> _conditions = std::vector<Ref<Label>>(3);
  Ref<EffectTarget> _effect;

  // Rewards: of the round, and a bonus
  Ref<Grid> _selfgrid, _extragrid;
  Ref<Label> _coin1, _coin2, _exp1, _exp2, _tili1, _tili2, _qinmidu1, _qinmidu2, _petexp1, _babyactivity1;
  Ref<Node> _mycoinbg, _myexpbg, _mytilibg, _myqinmidubg, _petexp, _babyactivity, _extra;

  // All rows, and the ratings of a karaoke round
  Ref<Grid> _grid;
  Ref<Node> _itemPfb, _SingInfos;
  std::vector<std::shared_ptr<ResultItem>> _items;
  Ref<Label> _labelHot, _labelGift, _labelLike, _labelDislike;
  Ref<Animator> _singInfoAnim;

  Ref<Node> _buttons, _saveBtn, _shareBtn;
  Ref<Widget> _buttonWidget;
  Ref<Animator> _buttonAnimator;
  Ref<Label> _tickDownLabel;
  Vector3 _myResultStartPos{0}, _buttonsStartPos{0};

  std::vector<std::shared_ptr<Qm::PacketRecord>> _results;
  std::vector<int> _gifts;
  Qm::ROOMKIND _roomkind{};
  int _gaingcash = 0, _selfhotgoals = 0, _teammode = 0, _autoclosetime = 10;
  bool _btncloseclick = false;
  RoutineHandle tickdownCoroutine;

  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  virtual void UpdateUI();
  virtual void setGameModeTipLabel();

  void OnClickOK(Node* go);
  void OnClickShare(Node* go);
  void OnClickSave(Node* go);
  void OnRoomMasterClose(const Bytes& ms);
  void GuideSpecialOperation(Args pars);
  static void ChangeSceneFinish();  // called after the window is gone
  void addBGEffect();

  Routine playanim(Ref<Animator> animator, std::string name);
  Routine soretick();
  Routine animation();
  Routine tickdown(int sec);

 protected:
  Routine CountUp(Ref<Label> label, int target);

 private:
  void ShowButtons();
};

// The results of teams and couples: a red and a blue list in place of the rows.
class DanceResultTeamWindow : public DanceResultWindow {
 public:
  int redScore = 0, blueScore = 0;
  Ref<Label> _labelRedScore, _labelBlueScore;
  Ref<Grid> _redgrid, _bluegrid;
  Ref<Node> _itemRedPfb, _itemBluePfb, _redTeam, _blueTeam;
  Ref<Sprite> _redWinLose, _blueWinLose;
  Qm::TEAMIDX selfteam{};
  std::vector<std::shared_ptr<ResultItemTeam>> _itemsTeam;

  void OnOpen(Args pars) override;
  void UpdateUI() override;

  Routine selfscoretick();
  Routine redscoretick();
  Routine bluescoretick();
  Routine animation();
};
