#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/widgets/image.hpp"
#include "engine/widgets/label.hpp"
#include "engine/widgets/sprite.hpp"

struct HorseLampMsg {
  int _id = 0;
  std::string _msg;
};

// The strip in which announcements scroll by. Scripts set TopUI's banner fields, then call AddContent. It
// opens with a picture, shows the text TopUI::RollTimes times, and then closes or takes the next message.
class TrottingHorseLamp : public LuaBehaviour {
 public:
  static Maybe<TrottingHorseLamp> Ins() { return ins.get(); }
  static Ref<TrottingHorseLamp> ins;

  void AddContent(std::shared_ptr<HorseLampMsg> message);  // replaces a waiting message
  void AddContent(std::string text);                       // kept for the scripts
  bool Visible() const { return board->node->Active(); }
  void SetVisible(bool visible);
  bool Hide = false;  // while set, new messages do not open the strip
  void SetHide(bool hide);
  void Reset();
  void UpdateContent();
  static Color ConverStr2Color(std::string text);  // "ff0000", "ff000080"

  Ref<Label> label;                 // the template of the copies
  Ref<Widget> widget, board;        // texts scroll on `widget`, from `board`'s right edge
  std::vector<Ref<Node>> elements;  // shown and hidden together
  Ref<Image> textureBg, textureHead;
  Ref<Node> closebtn;
  float bgminvalue = 0, bgmaxvalue = 1;  // fill amounts of the opening picture
  Vector3 headminpos{0}, headmaxpos{0};  // path of `textureHead`
  float headmovetime = 1.2f, trowaitmovetime = 1.2f;
  int TIMES = 3, PIXEL_PS = 100;
  float INSIDE_STAY_TIME = 3, OUTSIDE_STAY_TIME = 3;
  TopName uiName = TopName::HorseLamp;  // this and the members below are for scripts
  std::vector<Ref<Sprite>> mVipSprs;
  Vector3 mLeft{-1, -3, 0}, mRight{1, -3, 0};
  std::string mCurrentContent;
  std::vector<std::string> mContents;

  void Wake() override;
  void Update() override;

 private:
  void MakeCopies(int count);
  void onCloseClick(Node*);
  float Gap() const { return INSIDE_STAY_TIME * static_cast<float>(PIXEL_PS); }
  std::vector<Ref<Label>> mLabels;
  std::optional<HorseLampMsg> pending;
  bool moving = true;
  float opened = 0;  // seconds since the message began
};

// A small board: each new line pushes the older ones up, and fades away after some seconds.
class TweenBoard : public LuaBehaviour {
 public:
  int count = 3;
  Ref<Label> label;
  static float STAY_TIME, TWEEN_TIME;
  void AddContent(std::string text);
  void Clear();
  void Wake() override;

 private:
  Routine FadeLater(Ref<Label> line);
  float mLineHeight = 0;
  std::vector<Ref<Label>> mLabels;  // the oldest first
};
