#include "client/app/loading.hpp"

CLASS(Loading, LuaBehaviour);
FIELDS(Loading, picture, tip, bar);

void Loading::Wake() {
  LuaBehaviour::Wake();
  listening.emplace_back(MH_Loading, MA_Show, ClinetMessage{this, &Loading::Show});
  listening.emplace_back(MH_Loading, MA_Hide, ClinetMessage{this, &Loading::Hide});
  listening.emplace_back(MH_Loading, MA_Refresh, ClinetMessage{this, &Loading::Refresh});
}

void Loading::OnDestroy() { listening.clear(); }

void Loading::Show(Args pars) {
  SCRIPTED(Loading, Show, pars);
  ClientMsgDispatcher::Instance().Dispatch(MH_Loading, MA_Start);
}

void Loading::Hide(Args pars) {
  SCRIPTED(Loading, Hide, pars);
  for (Component* part : std::initializer_list<Component*>{picture.get(), tip.get(), bar.get()})
    if (part) part->node->SetActive(false);
  if (picture) picture->SetTexture(nullptr);
}

void Loading::Refresh(Args pars) {
  SCRIPTED(Loading, Refresh, pars);
  if (bar) bar->SetValue(pars.Get<float>(0));
}
