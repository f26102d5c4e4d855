#pragma once
#include <set>

#include "client/media/review/comment_board.hpp"
#include "client/ui/lists/list_window.hpp"
#include "client/ui/widgets/buttons.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

namespace Qm {
struct MEDIA_INFO;
}
class EffectTarget;

// Shown over a playing recording. If it is shared, its comments fly by, and the viewer can add comments,
// flowers and eggs. The clock starts on opening, so the window must open with the song.
class WatchVideoReviewWindow : public ListWindow {
 public:
  class skill;

  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  bool OnUpdate(float seconds) override;

  void sendmsg();
  void LoadRec();
  void setreviewnum();
  void setflowernum();
  void seteggnum();
  void setUIShow();
  void getGameTime(Args pars);
  void ontmButtonClick(bool on);
  void onflowerClick();
  void oneggClick();
  void onreviewClick();
  void onsetClick();
  void onMediaCommentGetRes(const Bytes& ms);
  void OnSendCommentRes(const Bytes& ms);

  Ref<SliderButton> _tmSliderButton;
  Ref<Button> _flowerButton, _eggButton, _reviewButton, _setButton;
  Ref<Label> _flowerLabel, _eggLabel, _reviewLabel;
  Ref<Sprite> _reviewgray;
  Ref<Widget> _reviewboard;
  Ref<Node> _reviewprab;
  Held<CommentBoard> _commentBoard;
  Ref<EffectTarget> _praiseef, _dislikeef;
  int _curpageno = 1;
  Held<skill> _reviewskill;

 private:
  void SendReaction(Qm::EVALUATE_TYPE what);
  std::set<std::int64_t> known;  // ids of loaded comments
};

// The cooldown between comments, shown as a cover on the button.
class WatchVideoReviewWindow::skill : public Object {
 public:
  static constexpr float kOfComments = 10;  // seconds

  skill() = default;
  skill(ChatInfo::ChatWindowUpdate* update, Sprite* gray);
  bool IsCool();
  void use();
  void tick(Value unused);

  float cd = 1, _usetime = 0;  // seconds; game time of the last use
  Ref<Sprite> _gray;

 private:
  ChatInfo::Host _update;
};
