#include "client/couples/couple_board_window.hpp"

#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/avatar_cameras.hpp"

CLASS(CoupleBoardWindow, UIWindow);
FIELDS(CoupleBoardWindow, m_Data);
MAY_BE_NONE(CoupleBoardWindow, m_Data);

using namespace Qm;

namespace {

constexpr const char* kDrag = "DragRoleBoardWindow";
const Vector3 kTopLeft(-370, 96, 0), kBottomRight(-40, -234, 0);  // on the lawn below the tree

void Dress(RoleData::Parts& parts, const std::vector<int>& codes) {
  for (int code : codes) {
    auto item = ItemDataManager::Instance().GetItem(code);
    if (item->Type == 0 && item->Site >= 0 && item->Site < std::ssize(parts))
      parts[static_cast<std::size_t>(item->Site)] = code;
  }
}

std::shared_ptr<RoleData> Make(const CoupleInfo& couple, int usersn, GENDER gender, const std::string& nick,
                               const std::vector<int>& looks, const std::vector<int>& worn, int skin) {
  auto data = std::make_shared<RoleData>();
  data->ID = usersn;
  data->Gender = gender == GENDER::GENDER_FEMALE ? Gender::Girl : Gender::Boy;
  data->Name = nick;
  Dress(data->DefaultAvatar, looks);
  data->Avatar = data->DefaultAvatar;
  Dress(data->Avatar, worn);
  if (couple.ringcode > 0 && couple.couplestatus == COUPLE_STATUS::COUPLE_STATUS_MARRIAGE)
    Dress(data->Avatar, {couple.ringcode});
  data->SetDefaultColor(skin);
  return data;
}

}  // namespace

void CoupleBoardWindow::OnInit() {
  SCRIPTED(CoupleBoardWindow, OnInit);
  Listen(MH_RoleCamera, MA_CoupleChange, {this, &CoupleBoardWindow::CoupleChange});
}

std::shared_ptr<RoleData> CoupleBoardWindow::GetMaleRoleData() {
  SCRIPTED(CoupleBoardWindow, GetMaleRoleData);
  auto& c = *m_Data;
  return Make(c, c.malesn, c.malegender, c.malenick, c.maledefaultavatar, c.maleitemcode, c.maledefaultskin);
}

std::shared_ptr<RoleData> CoupleBoardWindow::GetFeMaleRoleData() {
  SCRIPTED(CoupleBoardWindow, GetFeMaleRoleData);
  auto& c = *m_Data;
  return Make(c, c.femalesn, c.femalegender, c.femalenick, c.femaledefaultavatar, c.femaleitemcode,
              c.femaledefaultskin);
}

void CoupleBoardWindow::Show(const char* place, std::shared_ptr<RoleData> data) {
  Role* role = GetChild(place)->GetOrAdd<Role>();
  RoleManager::Instance().SetExtra(role);
  role->SetData(data, false, false);
  role->ShowName(false, true);
}

void CoupleBoardWindow::OnOpen(Args pars) {
  SCRIPTED(CoupleBoardWindow, OnOpen, pars);
  if (pars.size() && pars[0].Is<LoversTreeMgr::Couple>()) m_Data = pars.Get<LoversTreeMgr::Couple>(0);
  if (!m_Data) return LogError("CoupleBoardWindow OnOpen Fail:");
  Show("Root/Male", GetMaleRoleData());
  Show("Root/Female", GetFeMaleRoleData());
  UIManager::OpenWindow(
      kDrag, Args{MethodCallback2(this, &CoupleBoardWindow::OnDrag), GetParentComponent<Viewport>()});
  auto* drag = UIManager::GetWindow(kDrag);
  drag->GetChild("Mask/TopLeftPos")->SetLocalPosition(kTopLeft);
  drag->GetChild("Mask/BottomRightPos")->SetLocalPosition(kBottomRight);
  drag->GetChild("Mask/DragPanel")->SetLocalPosition((kTopLeft + kBottomRight) * 0.5f);
  drag->GetChildComponent<Widget>("Mask/DragPanel")->SetSize(kBottomRight.x - kTopLeft.x, 300);
  if (auto* giveWay = reflect::ClassInfo::Find("FigureGivesWay")) Root->AddComponent(giveWay->name);
}

void CoupleBoardWindow::OnClose() {
  SCRIPTED(CoupleBoardWindow, OnClose);
  UIManager::CloseWindow(kDrag, true);
}

void CoupleBoardWindow::OnDrag(Value dir) {
  SCRIPTED(CoupleBoardWindow, OnDrag, dir);
  auto root = GetChild("Root");
  root->SetLocalAngles(root->LocalAngles() + Vector3(0, -dir.To<Vector2>().x, 0));
}

void CoupleBoardWindow::CoupleChange(Args pars) {
  SCRIPTED(CoupleBoardWindow, CoupleChange, pars);
  m_Data = pars.Get<LoversTreeMgr::Couple>(0);
  Show("Root/Male", GetMaleRoleData());
  Show("Root/Female", GetFeMaleRoleData());
}
