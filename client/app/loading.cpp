/*
 * Turns the loading messages into changes of the screen's widgets, with a script able to take part
 * in each step. Widgets can be absent, so each is checked before use.
 */
#include "client/app/loading.hpp"

#include "client/world/scene/load_temp.hpp"
#include "engine/widgets/recent_changes.hpp"

CLASS(Loading, LuaBehaviour);
FIELDS(Loading, picture, tip, bar, back);

void Loading::Wake() {
  LuaBehaviour::Wake();
  Listen(MH_Loading, MA_Show, {this, &Loading::Show});
  Listen(MH_Loading, MA_Hide, {this, &Loading::Hide});
  Listen(MH_Loading, MA_Refresh, {this, &Loading::Refresh});
  if (back) back->AddClick(&LoadTemp::CancelDownload);
}

void Loading::Show(Args pars) {
  SCRIPTED(Loading, Show, pars);
  ClientMsgDispatcher::Instance().Dispatch(MH_Loading, MA_Start);
}

void Loading::Hide(Args pars) {
  SCRIPTED(Loading, Hide, pars);
  for (Component* part : std::initializer_list<Component*>{picture.get(), tip.get(), bar.get(), back.get()})
    if (part) part->node->SetActive(false);
  // Drops the texture, so the hidden screen does not hold on to a large background.
  if (picture) picture->SetTexture(nullptr);
  RecentChanges::MarkScreenNew();
}

void Loading::Refresh(Args pars) {
  SCRIPTED(Loading, Refresh, pars);
  if (bar) bar->SetValue(pars.Get<float>(0));
  // A message without a second value hides the button.
  if (back) back->node->SetActive(pars.Get<bool>(1, false));
}
