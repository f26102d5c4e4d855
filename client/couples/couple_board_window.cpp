/*
 * Shows the two avatars of a couple with their babies, and a drag window that turns them. OnOpen
 * draws a full couple record at once; for a CoupleData it only sends the id to the server, and
 * onCoupleInfoRes calls OnOpen again with the answer. ShowBothAvatars has to run before
 * ShowBabies, which finds its parent node through m_Male. Events then change the couple or put a
 * throne under the avatars without reopening the window.
 */
#include "client/couples/couple_board_window.hpp"

#include "client/model/couples/couple_data.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/resources/optional_files.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/avatar/baby.hpp"
#include "client/world/avatar/turning.hpp"
#include "client/world/scene/avatar_cameras.hpp"
#include "client/world/windows/role_dressing_window.hpp"

CLASS(CoupleBoardWindow, UIWindow);
FIELDS(CoupleBoardWindow, m_Data, m_Male, m_Female, m_Babies, bottomCenter);
MAY_BE_NONE(CoupleBoardWindow, m_Data);

using namespace Qm;

namespace {

constexpr const char *kDrag = "DragRoleBoardWindow", *kName = "CoupleNameWindow", *kStand = "ql_daiji_01";
constexpr int kBottomCenter = 1;
constexpr std::size_t kMostBabies = 2;

// Opposite corners of the area for dragging, and the position of the couple's name.
struct Place {
  Vector3 topLeft, bottomRight, name;
};
const Place kOnTheLawn{{-370, 96, 0}, {-40, -234, 0}, {-205, -266, 0}};   // tree and wedding hall
const Place kOnThePage{{-458, 30, 0}, {-158, -270, 0}, {-308, -274, 0}};  // where the page's avatar stood

// Puts each item of type 0 into the slot numbered by its Site; other types and sites outside the
// array are skipped. If two codes share a site, the later one wins.
void Dress(RoleData::Parts& parts, const std::vector<int>& codes) {
  for (int code : codes) {
    auto item = ItemDataManager::Instance().GetItem(code);
    if (item->Type == 0 && item->Site >= 0 && item->Site < std::ssize(parts))
      parts[static_cast<std::size_t>(item->Site)] = code;
  }
}

std::shared_ptr<RoleData> MakeRoleData(const CoupleInfo& couple, int usersn, GENDER gender,
                                       const std::string& nick, const std::vector<int>& looks,
                                       const std::vector<int>& worn, int pet, int skin) {
  auto data = std::make_shared<RoleData>();
  data->ID = usersn;
  data->Gender = gender == GENDER::GENDER_FEMALE ? Gender::Girl : Gender::Boy;
  data->Name = nick;
  Dress(data->DefaultAvatar, looks);
  // Starts from the default looks, so a site without a worn item keeps its default part.
  data->Avatar = data->DefaultAvatar;
  Dress(data->Avatar, worn);
  // Put on last, so that a married couple's ring replaces whatever the worn items left at its
  // site.
  if (couple.ringcode > 0 && couple.couplestatus == COUPLE_STATUS::COUPLE_STATUS_MARRIAGE)
    Dress(data->Avatar, {couple.ringcode});
  data->PetID = pet;
  data->SetDefaultColor(skin);
  return data;
}

}  // namespace

void CoupleBoardWindow::OnInit() {
  SCRIPTED(CoupleBoardWindow, OnInit);
  Listen(MH_RoleCamera, MA_CoupleChange, {this, &CoupleBoardWindow::CoupleChange});
  Listen(MH_RoleCamera, MA_Baozuo, {this, &CoupleBoardWindow::ShowBaozuo});
  Listen<CS_PacketCoupleInfoRes>({this, &CoupleBoardWindow::onCoupleInfoRes});
}

Held<RoleData> CoupleBoardWindow::GetMaleRoleData() {
  SCRIPTED(CoupleBoardWindow, GetMaleRoleData);
  auto& c = *m_Data;
  return MakeRoleData(c, c.malesn, c.malegender, c.malenick, c.maledefaultavatar, c.maleitemcode, c.malepetid,
                      c.maledefaultskin);
}

Held<RoleData> CoupleBoardWindow::GetFeMaleRoleData() {
  SCRIPTED(CoupleBoardWindow, GetFeMaleRoleData);
  auto& c = *m_Data;
  return MakeRoleData(c, c.femalesn, c.femalegender, c.femalenick, c.femaledefaultavatar, c.femaleitemcode,
                      c.femalepetid, c.femaledefaultskin);
}

// Needs m_Data. GetOrAdd keeps the same Role on later calls, so another couple is dressed onto the
// existing avatars.
void CoupleBoardWindow::ShowBothAvatars() {
  auto show = [this](const char* place, std::shared_ptr<RoleData> data) {
    Role* role = GetChild(place)->GetOrAdd<Role>();
    RoleManager::Instance().SetExtra(role);
    role->SetData(data, false, false);
    role->ShowName(false, true);
    return role;
  };
  m_Male = show("Root/Male", GetMaleRoleData());
  m_Female = show("Root/Female", GetFeMaleRoleData());
  m_Female->RemoveToMuchPart(IndependentPart::Ring);
  Play(kStand, 0);
}

// Each clip exists per place: "ql_daiji_01" becomes "m_ql_daiji_01" and "w_ql_daiji_01". Starting
// both here keeps the pair in step.
void CoupleBoardWindow::Play(const std::string& clip, float fade) {
  m_Male->PlayAnimation("m_" + clip, fade, 0, 1, false);
  m_Female->PlayAnimation("w_" + clip, fade, 0, 1, false);
}

void CoupleBoardWindow::OnOpen(Args pars) {
  SCRIPTED(CoupleBoardWindow, OnOpen, pars);
  if (RoleDressingWindow::PostponeCoupleBoard(pars)) return void(UIManager::CloseWindow(Name(), true));
  UIManager::CloseWindow("RoleBoardWindow", true);  // uses the same camera
  // Parameters are recognised by type. A CoupleData ends the opening here until the answer comes;
  // a number before it is already stored in bottomCenter and so still holds for the second call.
  for (auto& value : pars) {
    if (value.Is<LoversTreeMgr::Couple>()) m_Data = value.To<LoversTreeMgr::Couple>();
    if (value.Is<int>()) bottomCenter = value.To<int>();
    if (!value.Is<std::shared_ptr<CoupleData>>()) continue;
    asked = static_cast<int>(value.To<Held<CoupleData>>()->m_ID);
    Client::Send<CS_PacketCoupleInfoReq>([&](auto& request) { request.coupleid = asked; });
    return;
  }
  if (!m_Data) return LogError("CoupleBoardWindow OnOpen Fail:");
  ShowBothAvatars();
  ShowBabies();
  LoversTreeMgr::Ins().OpenCoupleNameBoard(m_Data->coupleid, m_Data->name);
  if (bottomCenter == kBottomCenter) {
    Root->SetLocalPosition({0, 0.07f, -0.3f});
    UIManager::OpenWindow(kDrag, {MethodCallback2(this, &CoupleBoardWindow::OnDrag),
                                  GetParentComponent<Viewport>(), bottomCenter});
    return;
  }
  UIManager::OpenWindow(
      kDrag, Args{MethodCallback2(this, &CoupleBoardWindow::OnDrag), GetParentComponent<Viewport>()});
  const auto drag = UIManager::GetWindow(kDrag);
  const auto page = UIManager::GetWindow("PersonalWindow");
  const auto& [topLeft, bottomRight, name] = page && page->IsOpen() ? kOnThePage : kOnTheLawn;
  UIManager::GetWindow(kName)->GetChild("Container/BottomLeft/Container")->SetLocalPosition(name);
  drag->GetChild("Mask/TopLeftPos")->SetLocalPosition(topLeft);
  drag->GetChild("Mask/BottomRightPos")->SetLocalPosition(bottomRight);
  // The panel is centred between the corners. On the lawn that is x = (-370 - 40) / 2 = -205 and y
  // = (96 - 234) / 2 = -69, with a width of -40 + 370 = 330.
  drag->GetChild("Mask/DragPanel")->SetLocalPosition((topLeft + bottomRight) * 0.5f);
  drag->GetChildComponent<Widget>("Mask/DragPanel")->SetSize(bottomRight.x - topLeft.x, 300);
}

void CoupleBoardWindow::ClearBabies() {
  SCRIPTED(CoupleBoardWindow, ClearBabies);
  // The list is emptied before the nodes are destroyed, and entries whose baby is already gone are
  // skipped.
  for (auto& baby : std::exchange(m_Babies, {}))
    if (baby) ::Destroy(baby->node);
}

void CoupleBoardWindow::ShowBabies() {
  SCRIPTED(CoupleBoardWindow, ShowBabies);
  ClearBabies();
  const auto parent = m_Male->node->Parent();
  const auto count = std::min<std::size_t>(m_Data->babyinfo.size(), kMostBabies);
  // Two babies stand at -0.15 and 0.15; a single one stands in the middle.
  const float aside = count > 1 ? 0.15f : 0;
  // Files may arrive after a newer call. If call 1 is still fetching when call 2 begins, its late
  // answer finds babyCalls at 2 and creates nothing, so babies of the previous couple do not join
  // the new ones.
  const int call = ++babyCalls;
  for (std::size_t i = 0; i < count; ++i) {
    auto info = m_Data->babyinfo[i];
    // Captures copies, because the fetch may answer when this method has returned and its locals
    // are gone.
    const auto show = [=, this](bool isHere) {
      Baby* baby = isHere && parent->IsActive() && call == babyCalls
                       ? Baby::CreateBaby(std::make_shared<BabyData>(info), parent, true)
                       : nullptr;
      if (!baby) return;
      m_Babies.emplace_back(baby);
      baby->node->SetLocalPosition({i ? aside : -aside, 0, 0.1f});
    };
    OptionalFiles::Fetch(parent, Baby::PathOf(info->evol), {this, show});
  }
}

void CoupleBoardWindow::OnClose() {
  SCRIPTED(CoupleBoardWindow, OnClose);
  // The drag window and the name board are opened beside this window by OnOpen, so they are closed
  // along with it.
  UIManager::CloseWindow(kDrag, true);
  LoversTreeMgr::Ins().CloseCoupleNameBoard();
}

void CoupleBoardWindow::OnDrag(Value dir) {
  SCRIPTED(CoupleBoardWindow, OnDrag, dir);
  // Turning Root turns the babies too, since their parent is the node above Root/Male.
  RotateByDrag(*GetChild("Root"), dir.To<Vector2>());
}

void CoupleBoardWindow::CoupleChange(Args pars) {
  SCRIPTED(CoupleBoardWindow, CoupleChange, pars);
  const auto couple = pars.Get<LoversTreeMgr::Couple>(0);
  // Compared before m_Data is replaced. New data of the same couple only dresses the avatars again
  // and leaves the babies standing.
  const bool isAnother = !m_Data || m_Data->coupleid != couple->coupleid;
  m_Data = couple;
  param = {couple};  // reopening shows this couple
  ShowBothAvatars();
  if (isAnother) ShowBabies();
}

void CoupleBoardWindow::ShowBaozuo(Args pars) {
  SCRIPTED(CoupleBoardWindow, ShowBaozuo, pars);
  constexpr float kFade = 0.2f;
  auto throne = pars.Get<std::shared_ptr<Item>>(0);
  // GetMaleRoleData takes the gender from the record, so it may be a girl's; it is set to Boy
  // before the throne is added. The throne goes to this avatar alone, while both play the sitting
  // clip.
  m_Male->mRoleData->Gender = Gender::Boy;
  m_Male->ChangePart(throne->Site, throne->ID);
  Play(pars.Get<std::string>(1), kFade);
}

void CoupleBoardWindow::onCoupleInfoRes(const Bytes& ms) {
  SCRIPTED(CoupleBoardWindow, onCoupleInfoRes, ms);
  auto couple = Message::Read<CS_PacketCoupleInfoRes>(ms)->coupleinfo;
  // CoupleEdits listens to the same packet, so records arrive that this window did not ask for.
  // Just the couple last asked for passes.
  if (!couple || couple->coupleid != asked) return;
  // Cleared so that later records of this couple do not open the board again.
  asked = 0;
  OnOpen({couple});
}
