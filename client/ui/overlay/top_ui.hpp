#pragma once
#include <map>

#include "client/core/callbacks.hpp"
#include "client/core/lua_behaviour.hpp"
#include "client/core/ui_names.hpp"

class BoxCollider;
class InterfaceCamera;
class Label;
class Tip;

// The parts of the overlay that screens switch on and off.
ENUM(TopName, Chat, Tip, Loading, MusicBox, RightMenu, HorseLamp, MessageBox, HeadPortrait, RoleCamera,
     Invitation, Riches, Chat2, SuperHorn, ChatCoupleHouse);

// Shows and hides its board as one part of the overlay.
class TopUIContainer : public LuaBehaviour {
 public:
  void SetVisible(bool visible);
  Ref<Node> uiBoard;
  TopName uiName{};
};

// The currency bar's labels.
class RichesLabels : public LuaBehaviour {
 public:
  Ref<Label> goldLabel, diamondLabel, physicalLabel;
};

// The overlay above every window. A full-screen window calls Show with the parts that it wants, or HideAll.
class TopUI : public LuaBehaviour {
 public:
  static TopUI& Instance();  // until the overlay loads, tips are only logged
  Maybe<InterfaceCamera> Camera() const;

  void Show(std::vector<TopName> names);  // hides all other parts
  void Hide(std::vector<TopName> names);
  void HideAll();
  std::vector<TopName> Shown() const;  // so that a full-screen hover window can restore them

  // A short notice that rises above everything. It rests for `duration` seconds, longer with a long text.
  void ShowTip(std::string message, float duration = 0.5f, MethodCallback1 callback = nullptr);
  void ShowTip(int languageId, float duration = 0.5f, MethodCallback1 callback = nullptr);
  void HideTip();

  void HideHorseLamp();
  void RefreshRiches();
  bool setRoseCollider(bool enabled);
  void RemoveAllDialogs();
  bool IsDialogShowing(UINames name);

  // The next banner message's settings, set by scripts before AddContent.
  static int BannerCount, BannerId, BannerType, RollTimes, BanerVipLv;

  void Wake() override;
  void Start() override;

 private:
  void SetVisible(const std::vector<TopName>& names, bool visible, bool othersToo);
  void onRoseBtnClicked();

  static inline Ref<TopUI> instance;
  Ref<::Tip> mTip;
  std::vector<Ref<TopUIContainer>> mContainers;
  std::map<UINames, Ref<Node>> mDialogs;
  Ref<BoxCollider> roseCollider;
};
