#include "client/ui/ui_manager.hpp"
#include "engine/widgets/widgets.hpp"

// Shows the progress of an export. Closes when the export ends, even by failure.
class WeiboProgressUI : public UIWindow {
 public:
  void OnInit() override;
  void onNotice(Args pars);  // [percent, has ended]

  Ref<Label> _lab;
};

CLASS(WeiboProgressUI, UIWindow);
FIELDS(WeiboProgressUI, _lab);

void WeiboProgressUI::OnInit() {
  SCRIPTED(WeiboProgressUI, OnInit);
  _lab = GetChildComponent<Label>("progress");
  Listen(MH_WeiBo, MA_Num, {this, &WeiboProgressUI::onNotice});
}

void WeiboProgressUI::onNotice(Args pars) {
  SCRIPTED(WeiboProgressUI, onNotice, pars);
  if (!pars.size()) return;
  _lab->SetText(Format("{0}%", pars.Get<int>(0)));
  GetChildComponent<ProgressBar>("Bar")->SetValue(pars.Get<float>(0) / 100);
  if (pars.Get(1, false)) Qm::UIManager::CloseWindow(Name(), true);
}
