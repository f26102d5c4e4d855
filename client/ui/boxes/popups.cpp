/*
 * Runs a popup menu, and small behaviours that show, hide, close or turn the object they sit on.
 * The menu looks up its template parts once, in OnInit; OnOpen then makes a row per entry and
 * places the background, and OnUpdate watches for what should close it. A tapped row finds its
 * entry by the number in its own name. The behaviours share no state with the menu or with each
 * other.
 */
#include "client/ui/boxes/popups.hpp"

#include "client/core/frame_steps.hpp"
#include "client/core/helper.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/input/input.hpp"
#include "engine/physics/physics.hpp"

CLASS(PopupMenuWindow, UIWindow);
CLASS(Popup, LuaBehaviour);
CLASS(SpaceEdgeClose, LuaBehaviour);
FIELDS(SpaceEdgeClose, _tiles, _closebtn);
CLASS(AutoHide, LuaBehaviour);
FIELDS(AutoHide, showTime, mTime);
CLASS(AutoRotate, LuaBehaviour);
CLASS(BoxColliderToViewport, LuaBehaviour);
FIELDS(BoxColliderToViewport, camera);
FIELDS(AutoRotate, duration, axis);

// OnOpen counts this up, so the first menu opened reads 2, and 1 means that none has opened yet.
int PopupMenuWindow::g_id = 1;

int PopupMenuWindow::getslotid() {
  SCRIPTED_STATIC(PopupMenuWindow, getslotid);
  return g_id;
}

void PopupMenuWindow::OnInit() {
  SCRIPTED(PopupMenuWindow, OnInit);
  _background = GetChildComponent<Sprite>("Container/BL/BG");
  _grid = GetChildComponent<Grid>("Container/BL/BG/Grid");
  _buttonPfb = GetChild("Container/BL/BG/Grid/Button");
  // The height as designed, with one row. OnOpen starts from this and not from the current height,
  // or the menu would grow with each opening.
  _bgHeight = _background->Height();
  OnTap("Container", {this, &PopupMenuWindow::OnTapOutside});
  ListenerOf("Container")->onPress.Set({this, &PopupMenuWindow::OnPressOutside});
}

void PopupMenuWindow::OnTapOutside(Node*) { Qm::UIManager::CloseWindow(Name(), true); }
void PopupMenuWindow::OnPressOutside(Node* container, bool) { OnTapOutside(container); }

void PopupMenuWindow::OnOpen(Args pars) {
  SCRIPTED(PopupMenuWindow, OnOpen, pars);
  _btns = pars.Get<std::vector<MenuButton>>(1);
  _callBackParam = pars.size() > 2 ? pars[2] : Value();
  ++g_id;
  FillRows(_buttonPfb.get(), _buttons, _btns, [this](Node* button, auto& entry, int i) {
    // OnButton reads the index back from this name: entry 2 of `_btns` is "btn_02".
    button->name = Format("btn_{0:00}", i);
    Listener::Get(button)->onClick.Set({this, &PopupMenuWindow::OnButton});
    button->NeedInChildren<Label>()->SetText(entry._name);
  });
  // One row is already in the template's height: with 100 for the background, cells of 40 and 3
  // entries, this gives 100 + 40 * 2 = 180.
  _background->SetHeight(_bgHeight +
                         static_cast<int>(_grid->cellHeight) * (static_cast<int>(_btns.size()) - 1));
  screen = InterfaceRoot::Size();
  // Has to follow SetHeight, since Place reads the background's size.
  Place(pars.Get<Vector2>(0));
  StartUpdate();
}

// Closes on a tap outside, since a tap on the overlay's bar misses `Container`, and when the screen size
// changes, which moves the object that the menu belongs to.
bool PopupMenuWindow::OnUpdate(float seconds) {
  SCRIPTED(PopupMenuWindow, OnUpdate, seconds);
  if (!IsOpen()) return true;
  // Counts a touch only as it begins, and only if it hits an object that is not part of this
  // window.
  const auto isBeside = [this](const Touch& touch) {
    const auto hit = InterfaceCamera::TopMost(touch.position);
    return touch.phase == TouchPhase::Began && hit && !hit->IsBelow(Root.get());
  };
  if (screen != InterfaceRoot::Size() || std::ranges::any_of(Input::Touches(), isBeside))
    InterfaceCamera::Click(GetChild("Container"));
  return false;
}

// Places the menu below the finger if there is room, else above it within the screen; to its right, or near
// the right edge to its left.
void PopupMenuWindow::Place(Vector2 finger) {
  constexpr float kBeside = 10;
  const Vector2 size = _background->LocalSize();
  // On a screen of 1000 by 600, a menu of 200 by 180 goes to (310, 220) for a finger at (300,
  // 400). At (900, 100) there is no room below or to the right, so it goes to (690, 100).
  Vector2 place(finger.x + kBeside, std::min(finger.y, InterfaceRoot::Size().y - size.y));
  if (finger.y > size.y) place.y = finger.y - size.y;
  if (finger.x > InterfaceRoot::Size().x - size.x - kBeside) place.x = finger.x - size.x - kBeside;
  _background->node->SetLocalPosition({place, 0});
}

void PopupMenuWindow::OnButton(Node* button) {
  SCRIPTED(PopupMenuWindow, OnButton, button);
  const auto index = ToNumber<std::size_t>(button->name.substr(button->name.rfind('_') + 1));
  // A copy, which stays valid even if the callback leads to a new `_btns`. An entry without a
  // callback just closes the menu.
  const MethodCallback2 chosen = _btns.at(index.value())._callBack;
  if (chosen) chosen(_callBackParam);
  Qm::UIManager::CloseWindow(Name(), true);
}

void Popup::Show(Vector2 location) {
  SCRIPTED(Popup, Show, location);
  const float unit = InterfaceRoot::PixelSize();
  node->SetLocalPosition({location * unit, 0});
  node->SetActive(true);
  Ref<BoxCollider> box = node->Get<BoxCollider>();
  const Vector2 screen = InterfaceRoot::Size();  // the touch box covers the whole screen
  box->SetSize({screen, 1});
  // The centre is relative to the node, so the node's own offset is taken off: on a screen of 1000
  // by 600 with the node at (200, 100), it is (300, 200).
  box->SetCenter({screen * 0.5f - location * unit, 0});
}

void Popup::Hide() {
  SCRIPTED(Popup, Hide);
  node->SetActive(false);
}

void SpaceEdgeClose::Start() {
  const auto widget = node->Get<Widget>();
  if (!widget) return;
  // Taps need a touch box. One from the template keeps its size; only an added one is fitted to
  // the widget.
  if (!node->Get<BoxCollider>()) {
    node->Add<BoxCollider>();
    widget->ResizeBox();
  }
  Listener::Get(node)->onClick.Set({this, &SpaceEdgeClose::OnTap});
}

void SpaceEdgeClose::OnTap(Node* tapped) {
  SCRIPTED(SpaceEdgeClose, OnTap, tapped);
  if (!InterfaceCamera::Find(node)) return;
  for (auto& tile : _tiles)
    if (tile && tile->ContainsPoint(InterfaceCamera::LastTouch())) return;
  if (!_closebtn) return;
  // The button's own handlers take precedence; only a button without them is closed through its
  // Listener.
  if (_closebtn->onClick.size())
    _closebtn->onClick.Run(StepName("tap beside"));
  else if (const auto listener = _closebtn->node->Get<Listener>())
    listener->onClick.Run(StepName("tap beside"), node);
}

void AutoHide::OnEnable() { Run(Count()); }

void AutoHide::ResetTime() {
  SCRIPTED(AutoHide, ResetTime);
  mTime = showTime;
}

Routine AutoHide::Count() {
  // With a showTime of 3 it waits at 3, 2 and 1, then hides; with 0 it hides at once. ResetTime
  // also works during the count: the current second still runs out, and then 2 more follow.
  for (ResetTime(); mTime >= 1; --mTime) co_await Seconds(1);
  node->SetActive(false);
  node->TellParents("AutoHide");
}

void AutoRotate::Update() {
  // Scaled by the frame's time, so the speed does not depend on the frame rate: a duration of 30
  // turns by pi / 30 per kSeconds. Zero means no rotation, and would otherwise divide by zero.
  if (duration) node->Turn(axis, glm::pi<float>() / duration * Time::Frame() / FrameSteps::kSeconds);
}
