/*
 * Places a web page over a widget by turning the widget's corners into screen margins. Start
 * computes the margins on every platform, but opens the page on phones only; outside Android it
 * also adds a script for messages from the page. Those messages are just logged.
 */
#include "engine/device/device.hpp"
#include "engine/device/phone.hpp"
#include "engine/graphics/camera.hpp"

// Shows a web page over the rectangle of its widget, on phones.
class SampleWebView : public LuaBehaviour {
 public:
  void Start() override;
  // The component owns the page, so dropping the pointer destroys it together with the widget's
  // node.
  void OnDestroy() override { page = nullptr; }
  void CalcParamHelper();
  void CalcParam(Widget* w);

  // Shared by all instances and read once in Start, so it has to be set before then.
  static inline std::string Url;
  // These values stay in use if CalcParam finds no widget or camera. Start needs all four, as `at`
  // throws on a shorter list.
  std::vector<int> margins{100, 50, 50, 100};  // pixels at the left, top, right and bottom

 private:
  std::unique_ptr<WebPage> page;
};
CLASS(SampleWebView, LuaBehaviour);
FIELDS(SampleWebView, Url, margins);
MAY_BE_NONE(SampleWebView, CalcParam, w);

namespace {
// Adds `Game.call(message)` to the page, for web views without native support.
constexpr const char* kBridge = R"(window.addEventListener('load', function() {
  window.Game = { call: function(message) {
    var frame = document.createElement('IFRAME');
    frame.setAttribute('src', 'game:' + message);
    document.documentElement.appendChild(frame);
    frame.parentNode.removeChild(frame);
  } };
}, false);)";
}  // namespace

void SampleWebView::Start() {
  CalcParamHelper();
  if (!Device::IsPhone()) return;
  page = Phone::Instance().OpenWebPage([](std::string message) { LogInfo("CallFromJS[" + message + "]"); });
  page->SetMargins(margins.at(0), margins.at(1), margins.at(2), margins.at(3));
  page->SetVisible(true);
  page->Load(Replace(Url, " ", "%20"));
  if (Device::platform != PlatformKind::Android) page->RunScript(kBridge);
}

void SampleWebView::CalcParamHelper() {
  SCRIPTED(SampleWebView, CalcParamHelper);
  CalcParam(node->Get<Widget>());
}

void SampleWebView::CalcParam(Widget* w) {
  SCRIPTED(SampleWebView, CalcParam, w);
  Camera* camera = w ? w->node->GetInParents<Camera>() : nullptr;
  if (!camera) return;
  const Vector3 half(w->Width() / 2, w->Height() / 2, 0);  // in whole units
  auto onScreen = [&](Vector3 offset) {
    // Subtracting the node's position leaves the offset turned and scaled but not moved; adding it
    // to the centre works wherever the widget's pivot is.
    return camera->WorldToScreen(w->WorldCenter() + w->node->ToWorld(offset) - w->node->Position());
  };
  const Vector3 upperLeft = onScreen({-half.x, half.y, 0}), lowerRight = onScreen({half.x, -half.y, 0});
  auto whole = [](float pixels) { return static_cast<int>(std::lround(pixels)); };
  // Screen heights count from the bottom, so the top margin is subtracted and the bottom one is
  // not. On a screen of 1280 by 720, corners at (100, 670) and (1230, 100) give 100, 50, 50, 100.
  margins = {whole(upperLeft.x), Device::screenHeight - whole(upperLeft.y),
             Device::screenWidth - whole(lowerRight.x), whole(lowerRight.y)};
}
