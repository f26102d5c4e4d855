// The windows of the guide's talk and question, and the mask of a forced step.
#include "client/guide/guide_parts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/pieces/picture.hpp"
#include "client/resources/resource_loader.hpp"
#include "engine/animation/tween_components.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/typewriter.hpp"

class GuideMaskWindow : public UIWindow {};
CLASS(GuideMaskWindow, UIWindow);

// The guide's picture slides in, the text is typed out, and any tap continues.
class GuideWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnShowGuide(Args pars);
  void setTexMM(int idx);
  void showAnim();
  void setItems();
  void setTexMMPostion(int positon);
  void setContent();
  void onBtnCloseClicked();
  void onTweFinished();

  Held<Qm::NoviceGuide> guide;
  // The side from which the picture slides in. A step whose parma1 is 0 or less leaves it as it
  // was.
  int mmPos = 1;
  // firstOpen lets only the first step play the entrance. isTweFinished is false while a text is
  // awaiting its prompt. canClick is set by a timer and cleared by the tap that ends a step.
  bool firstOpen = true, isTweFinished = true, canClick = false;
  Ref<Node> targetGO;

 private:
  // Called by timers
  void DelayPlayAnim(Args pars);
  void cbTwnScale(Args pars);
  void cbSetItems(Args pars);
  void cbCloseEnable(Args pars);
  void PointAtTarget();
};

CLASS(GuideWindow, UIWindow);
FIELDS(GuideWindow, guide, mmPos, firstOpen, isTweFinished, canClick, targetGO);

namespace {

const std::string kPicture = "Mask/Board/tex_1", kContent = "Mask/Board/Content",
                  kWords = kContent + "/lab_content", kPrompt = kContent + "/lab_continue",
                  kSpeech = kContent + "/SprBg1", kArrow = "Mask/Board/Arrow";
constexpr int kOnTheLeft = 1, kOnTheRight = 2;

// The local x of each node that changes place when the picture changes sides.
struct Side {
  float picture, words, prompt, speech;
};
constexpr Side kLeft{-343, -110, 314, 152}, kRight{213, -280, 138, -18};

void SetX(Node* node, float x) {
  node->SetLocalPosition({x, node->LocalPosition().y, node->LocalPosition().z});
}

}  // namespace

void GuideWindow::OnInit() {
  SCRIPTED(GuideWindow, OnInit);
  Listen(MH_Guide, MA_GuideShow, {this, &GuideWindow::OnShowGuide});
}

void GuideWindow::OnOpen(Args pars) {
  SCRIPTED(GuideWindow, OnOpen, pars);
  targetGO = nullptr;
  OnTap("Mask", {this, &GuideWindow::onBtnCloseClicked});
  GuideParts::RouteToMixer(*GetChildComponent<AudioSource>(kContent));
  GetChildComponent<Typewriter>(kWords)->onFinished.Set({this, &GuideWindow::onTweFinished});
  GetChildComponent<Label>(kPrompt)->SetText("");
  GetChild(kArrow + "/spr_arrow")->SetActive(false);
}

void GuideWindow::OnShowGuide(Args pars) {
  SCRIPTED(GuideWindow, OnShowGuide, pars);
  constexpr float kPictureAfter = 0.1f, kSpeechAfter = 0.4f, kWordsAfter = 0.6f;
  guide = pars.Get<GuideParts::Step>(0);
  if (guide->parma1 > 0) mmPos = guide->parma1;
  if (guide->parma2 > 0) setTexMM(guide->parma2);
  // Later steps find the picture and the bubble in place, so they change the content at once.
  if (!std::exchange(firstOpen, false)) return setItems();
  auto& timers = TimerManager::Instance();
  // The entrance is staggered: picture at 0.1 seconds, bubble at 0.4, words at 0.6. As setItems
  // then starts the one deaf second, the first step takes taps after about 1.6 seconds and later
  // ones after 1.
  timers.AddTimer(kPictureAfter, {this, &GuideWindow::DelayPlayAnim});
  timers.AddTimer(kSpeechAfter, {this, &GuideWindow::cbTwnScale});
  timers.AddTimer(kWordsAfter, {this, &GuideWindow::cbSetItems});
}

void GuideWindow::setTexMM(int idx) {
  SCRIPTED(GuideWindow, setTexMM, idx);
  ShowPicture(*GetChildComponent<Image>(kPicture), "GuidePreview", Format("npc_{0}", idx));
}

void GuideWindow::showAnim() {
  SCRIPTED(GuideWindow, showAnim);
  constexpr float kBeyondTheEdge = 204;
  // This runs from a timer, which can fire when the window's nodes are gone; setItems and
  // cbTwnScale make the same test.
  if (!Root) return;
  const bool right = mmPos == kOnTheRight;
  auto slide = GetChildComponent<TweenPosition>(kPicture);
  // Both ends begin as the current position, so only x differs and the picture keeps its height.
  slide->from = slide->to = GetChild(kPicture)->LocalPosition();
  // On an interface 1280 wide the start is 640 + 204, so the picture moves from 844 to 213 on the
  // right, or from -844 to -343 on the left.
  slide->from.x = (InterfaceRoot::Size().x / 2 + kBeyondTheEdge) * (right ? 1 : -1);
  slide->to.x = (right ? kRight : kLeft).picture;
  slide->PlayForward();
  GetChildComponent<TweenAlpha>(kPicture)->PlayForward();
}

void GuideWindow::DelayPlayAnim(Args pars) {
  SCRIPTED(GuideWindow, DelayPlayAnim, pars);
  showAnim();
}

void GuideWindow::cbSetItems(Args pars) {
  SCRIPTED(GuideWindow, cbSetItems, pars);
  setItems();
}

void GuideWindow::cbCloseEnable(Args pars) {
  SCRIPTED(GuideWindow, cbCloseEnable, pars);
  canClick = true;
}

void GuideWindow::cbTwnScale(Args pars) {
  SCRIPTED(GuideWindow, cbTwnScale, pars);
  if (Root) GetChildComponent<TweenScale>(kSpeech)->PlayForward();
}

void GuideWindow::setItems() {
  SCRIPTED(GuideWindow, setItems);
  if (!guide || !Root) return;
  setTexMMPostion(guide->parma1);
  setContent();
  // Started anew for each step, because the tap that ended the one before has cleared canClick.
  TimerManager::Instance().AddTimer(GuideParts::kDeafSeconds, {this, &GuideWindow::cbCloseEnable});
  PointAtTarget();
}

void GuideWindow::PointAtTarget() {
  constexpr int kUsualLift = 20;
  // An empty name means a step without a target: the arrow hides and nothing is logged. A name
  // that isn't found hides it too, but logs an error, and the text still shows.
  targetGO = guide->target.empty() ? nullptr : World::Find(guide->target);
  if (!targetGO && !guide->target.empty()) LogError("can't find target : " + guide->target);
  GetChild(kArrow + "/spr_arrow")->SetActive(static_cast<bool>(targetGO));
  if (!targetGO) return;
  const auto sprite = targetGO->GetInChildren<Sprite>();
  auto arrow = GetChild(kArrow);
  // The position is set in the parent's space, so the screen point is converted to that. The arrow
  // is then lifted by half the height of the target's sprite, 30 for a height of 60, or by 20 if
  // it has none.
  arrow->SetLocalPosition(
      GuideParts::LocalPointOf(GuideParts::ScreenPointOf(targetGO.get()), arrow->Parent()) +
      Vector3(0, sprite ? sprite->Height() / 2 : kUsualLift, 0));
}

void GuideWindow::setTexMMPostion(int positon) {
  SCRIPTED(GuideWindow, setTexMMPostion, positon);
  // Any other value, such as 0, keeps the layout of the step before.
  if (positon != kOnTheLeft && positon != kOnTheRight) return;
  const Side& side = positon == kOnTheLeft ? kLeft : kRight;
  SetX(GetChild(kPicture), side.picture);
  SetX(GetChild(kWords), side.words);
  SetX(GetChild(kPrompt), side.prompt);
  SetX(GetChild(kSpeech), side.speech);
  GetChild(kSpeech + "/Tail")->SetActive(positon == kOnTheLeft);
}

void GuideWindow::setContent() {
  SCRIPTED(GuideWindow, setContent);
  const auto me = RoleManager::Instance().SelfData();
  // The text is formatted only if it has the placeholder and the player's data is there; otherwise
  // it goes to the label as it stands.
  const bool namesHer = me && guide->content.find("{0}") != std::string::npos;
  // Reset before the typewriter restarts, so that the end of this text, and not of the one before,
  // brings up the prompt.
  isTweFinished = false;
  GetChildComponent<Label>(kPrompt)->SetText("");
  GetChildComponent<Label>(kWords)->SetText(namesHer ? Format(guide->content, me->Name) : guide->content);
  GetChildComponent<Typewriter>(kWords)->Restart();
  // The words are already being typed by now, so a step without a sound, or with a missing sound
  // file, still works as text.
  if (guide->sound.empty()) return;
  auto voice = GetChildComponent<AudioSource>(kContent);
  const std::string path = "SoundGuide/" + guide->sound + ".mp3";
  if (!Common::ResourceLoader::Exists(path)) return LogError("Load sound : " + guide->sound + ".mp3 fail!");
  voice->clip = Common::ResourceLoader::Load<AudioClip>(path);
  voice->Play();
}

void GuideWindow::onBtnCloseClicked() {
  SCRIPTED(GuideWindow, onBtnCloseClicked);
  if (!canClick) return;
  // Any accepted tap silences the voice, even one that only completes the text.
  GetChildComponent<AudioSource>(kContent)->Stop();
  // While the text is being typed, a tap completes it and the step stays open; canClick is left
  // set so that the next tap can go on.
  if (auto typewriter = GetChildComponent<Typewriter>(kWords); typewriter->IsActive())
    return typewriter->Finish();
  // Blocks further taps until the next step's timer, so one step isn't reported twice.
  canClick = false;
  GuideParts::ReportStepDone();
}

void GuideWindow::onTweFinished() {
  SCRIPTED(GuideWindow, onTweFinished);
  constexpr int kTapToGoOn = 3500;
  // The exchange lets the prompt appear once for each text, even if the end is signalled again.
  if (!std::exchange(isTweFinished, true))
    GetChildComponent<Label>(kPrompt)->SetText(Helper::GetLanguage(kTapToGoOn));
}

// Asks: dance or sing? Reports one answer.
class GuideStartWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnShowGuide(Args pars);
  void setContent();  // implemented in Lua
  void onBtnSingClicked();
  void onBtnDanceClicked();

  Held<Qm::NoviceGuide> guide;
  // False until a second after opening, and false again once an answer is given.
  bool canClick = false;
  Ref<Label> leftLab, rightLab, contentLab;
  Ref<AudioSource> au;

 private:
  void cbCloseEnable(Args pars) {
    SCRIPTED(GuideStartWindow, cbCloseEnable, pars);
    canClick = true;
  }
  void Choose(bool sings);
};

CLASS(GuideStartWindow, UIWindow);
FIELDS(GuideStartWindow, guide, canClick, leftLab, rightLab, contentLab, au);

void GuideStartWindow::OnInit() {
  SCRIPTED(GuideStartWindow, OnInit);
  Listen(MH_Guide, MA_GuideShow, {this, &GuideStartWindow::OnShowGuide});
}

void GuideStartWindow::OnOpen(Args pars) {
  SCRIPTED(GuideStartWindow, OnOpen, pars);
  leftLab = GetChild("Mask/Board/btn_dance/lab_left")->Get<Label>();
  rightLab = GetChild("Mask/Board/btn_sing/lab_right")->Get<Label>();
  contentLab = GetChild("Mask/Board/lab_content")->Get<Label>();
  au = GetChild("Mask/Board/Background")->Get<AudioSource>();
  GuideParts::RouteToMixer(*au);
  // Each answer can be given in two places, which share one handler.
  for (const char* path : {"Mask/Board/btn_sing", "Mask/Board/Singing"})
    OnTap(path, {this, &GuideStartWindow::onBtnSingClicked});
  for (const char* path : {"Mask/Board/btn_dance", "Mask/Board/Dancing"})
    OnTap(path, {this, &GuideStartWindow::onBtnDanceClicked});
  // The wait counts from the opening of the window, not from the arrival of a step as in
  // GuideWindow.
  TimerManager::Instance().AddTimer(GuideParts::kDeafSeconds, {this, &GuideStartWindow::cbCloseEnable});
}

void GuideStartWindow::OnShowGuide(Args pars) {
  SCRIPTED(GuideStartWindow, OnShowGuide, pars);
  guide = pars.Get<GuideParts::Step>(0);
  setContent();
}

void GuideStartWindow::setContent() { SCRIPTED(GuideStartWindow, setContent); }

void GuideStartWindow::onBtnSingClicked() {
  SCRIPTED(GuideStartWindow, onBtnSingClicked);
  Choose(true);
}

void GuideStartWindow::onBtnDanceClicked() {
  SCRIPTED(GuideStartWindow, onBtnDanceClicked);
  Choose(false);
}

void GuideStartWindow::Choose(bool sings) {
  // The first accepted tap takes the permission away, so a quick tap on the other answer is
  // dropped and a single answer goes out. Taps during the opening second end here as well.
  if (!std::exchange(canClick, false)) return;
  au->Stop();
  // The answer is true for singing and false for dancing.
  GuideParts::ReportStepDone({sings});
}
