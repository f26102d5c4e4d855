#include "client/platform/desktop_host.hpp"

#include "client/model/platform/sdkhelper.hpp"
#include "engine/device/phone.hpp"
#include "engine/input/input.hpp"

CLASS(DesktopHost, Component);

namespace {

DesktopPhone* Desktop() { return dynamic_cast<DesktopPhone*>(&Phone::Instance()); }

void ShowSimulatedStore(std::map<std::string, std::string> order) {
  // Copies the order, as the window calls this after the function has returned.
  OnStringChange settle = [order](std::string result) { Desktop()->Settle(order, result); };
  Qm::UIManager::OpenWindow("StandInStoreWindow", {order["itempid"], settle});
}

}  // namespace

void DesktopHost::Begin() {
  // On a phone the cast gives null, so nothing is installed and the other uses of Desktop() are
  // not reached.
  if (!Desktop()) return;
  Desktop()->showOrder = ShowSimulatedStore;
  Node* node = new Node("DesktopHost");
  World::KeepAcrossScenes(node);
  node->Add<DesktopHost>();
}

// Without platform sign-in, BackKey handles Escape.
void DesktopHost::Update() {
  if (Input::KeyDown(Key::Escape) && sdkhelper::Instance().Issdklogin()) Desktop()->Raise("QuitAppReq");
}
