// The couple's babies at home.
#include "client/core/client_msg_dispatcher.hpp"
#include "client/model/babies/baby_manager.hpp"
#include "client/model/house/couple_house.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/resources/optional_files.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/avatar/baby.hpp"
#include "client/world/avatar/role.hpp"

using namespace Qm;

namespace {

void Tell(MsgAction action, Args pars = {}) {
  ClientMsgDispatcher::Instance().Dispatch(MH_Baby, action, pars);
}

// For handlers that need only the result; those that use other fields read the message themselves.
template <class Reply>
bool HasSucceeded(const Bytes& ms) {
  return Message::Read<Reply>(ms)->res == ret_error_code::ERROR_NONE;
}

// Treats a window that exists but is closed like one that was never made.
UIWindow* FindOpenWindow(const char* name) {
  const auto window = UIManager::GetWindow(name);
  return window && window->IsOpen() ? window : nullptr;
}

// First places of the babies: on the rug, clear of the parents' places.
constexpr Vector3 kFirstPlaces[] = {{-0.5f, 0, 0.85f}, {0.1f, 0, 0.85f}};

}  // namespace

Maybe<Baby> CoupleHouse::GetBaby(int babyid) {
  SCRIPTED(CoupleHouse, GetBaby, babyid);
  for (auto& baby : m_Babies)
    if (baby && baby->babyData && baby->babyData->id == babyid) return baby.get();
  return nullptr;
}

// Unlike GetBaby, this also finds a baby that is not shown: RemoveBaby leaves the entry in
// m_BabyDatas when a parent takes the baby out.
Held<BabyData> CoupleHouse::GetBabyData(int babyid) {
  SCRIPTED(CoupleHouse, GetBabyData, babyid);
  for (auto& data : m_BabyDatas)
    if (data && data->id == babyid) return data;
  return nullptr;
}

// Null while nothing is selected, which m_CurrentBabyId marks with 0.
Maybe<Baby> CoupleHouse::CurrentBaby() {
  SCRIPTED(CoupleHouse, CurrentBaby);
  return GetBaby(m_CurrentBabyId);
}
Held<BabyData> CoupleHouse::CurrentBabyData() {
  SCRIPTED(CoupleHouse, CurrentBabyData);
  return GetBabyData(m_CurrentBabyId);
}

// Selects the first shown baby of this gender, or keeps the selection if there is none. UpdateBaby
// then moves the mark, because ShowBaby calls SetSelect on each baby it shows.
void CoupleHouse::ChangeSelect(GENDER gender) {
  SCRIPTED(CoupleHouse, ChangeSelect, gender);
  for (auto& baby : m_Babies)
    if (baby && baby->babyData->gender == gender) {
      m_CurrentBabyId = baby->babyData->id;
      break;
    }
  UpdateBaby();
}

// Removes only what is seen. UpdateBaby clears the matching entry in m_BabyDatas once the place
// has no baby any more.
void CoupleHouse::TryRemoveBaby(int index) {
  SCRIPTED(CoupleHouse, TryRemoveBaby, index);
  if (index < 0 || index >= std::ssize(m_Babies) || !m_Babies[index]) return;
  Destroy(m_Babies[index]->node);
  m_Babies[index] = nullptr;
}

// Brings places and babies into line by index: place i shows entry i of MyBabyInfo, and places
// beyond its end are emptied.
void CoupleHouse::UpdateBaby() {
  SCRIPTED(CoupleHouse, UpdateBaby);
  if (!enterRoomFinish) return;
  auto& babies = BabyManager::Instance().MyBabyInfo();
  for (std::size_t i = 0; i < kPlaces; ++i) {
    if (i < babies.size()) {
      ShowBaby(i, babies[i]);
    } else {
      TryRemoveBaby(static_cast<int>(i));
      m_BabyDatas.at(i) = nullptr;
    }
  }
  // Checked after the loop, when it is settled which babies are shown. If babies 31 and 32 are at
  // home and the selected 31 is taken out, the id falls to 0 and the loop below picks 32. It needs
  // its own SetSelect, since ShowBaby compared it with the old id.
  if (!GetBaby(m_CurrentBabyId)) m_CurrentBabyId = 0;
  for (auto& baby : m_Babies) {
    if (!baby || m_CurrentBabyId) continue;
    m_CurrentBabyId = baby->babyData->id;
    baby->SetSelect(true);
  }
}

// Updates the data first, then decides whether the baby is at home, whether its model can be
// loaded, and last whether the shown baby can stay. Each of the early returns leaves the data up
// to date.
void CoupleHouse::ShowBaby(std::size_t place, const std::shared_ptr<BabyInfo>& info) {
  auto& data = m_BabyDatas.at(place);
  if (data)
    data->UpdateData(info);
  else
    data = std::make_shared<BabyData>(info);
  Role* carrier = GetRole(data->usersn);
  // A carrier without an avatar in this house means that the baby is out. With usersn 0 nobody
  // carries it, and it stays.
  if (data->usersn && !carrier) return RemoveBaby(place);

  Node* root = RoleManager::Instance().RoleRoot();
  // The place keeps what it showed until the files have come. The answer may arrive after a change
  // of house, so the callback asks CurrentHouse instead of capturing this one.
  if (const std::string model = Baby::PathOf(data->evol); !OptionalFiles::AreHere(model))
    return OptionalFiles::Fetch(root, model, [](bool areHere) {
      if (!areHere || !CurrentHouse) return;
      CurrentHouse->UpdateBaby();
      Tell(MA_RefreshBaby);
    });
  auto& baby = m_Babies.at(place);
  if (baby && baby->babyData->id == data->id && baby->babyData->evol == data->evol) {
    baby->UpdateBaby(data);
  } else {
    const bool hasGrown = baby && baby->babyData->id == data->id;
    // Read before TryRemoveBaby destroys the node, so that a baby of the same id with a new evol
    // appears where the old form stood.
    const Vector3 stood = hasGrown ? baby->node->LocalPosition() : Vector3(0),
                  faced = hasGrown ? baby->node->LocalAngles() : Vector3(0);
    TryRemoveBaby(static_cast<int>(place));
    baby = Baby::CreateBaby(data, root, false);
    if (!baby) return;
    if (hasGrown) {
      baby->node->SetLocalPosition(stood);
      baby->node->SetLocalAngles(faced);
    } else {
      baby->node->SetPosition(kFirstPlaces[place]);
    }
  }
  // A seated carrier is not followed. A carrier with no slot counts as standing.
  const bool follows = carrier && (!carrier->player || carrier->player->pos == SOCIAL_ROOM_POS::POS_NONE);
  baby->Follow(follows ? carrier : nullptr);
  baby->ShowName(true, false);
  baby->SetSelect(data->id == m_CurrentBabyId);
  // In a close-up only the selected baby is visible, including those made just now.
  if (isCloseUp && data->id != m_CurrentBabyId) baby->Hide(true);
}

// Removes a baby taken out by a parent.
void CoupleHouse::RemoveBaby(std::size_t place) {
  // UpdateBaby comes here each time while the baby is out; this check lets MA_BabyOut go out only
  // when a shown baby disappears.
  if (!m_Babies.at(place)) return;
  const int id = m_Babies.at(place)->babyData->id;
  Tell(MA_BabyOut, {id});
  if (m_CurrentBabyId == id) m_CurrentBabyId = 0;
  TryRemoveBaby(static_cast<int>(place));
}

// Server messages, which BabyManager handles first.

void CoupleHouse::OnGetBabyInfo(const Bytes& ms) {
  // Without a baby UpdateRole makes no avatars, so a missing own avatar means that everything has
  // yet to be built. Otherwise the babies alone are enough.
  SCRIPTED(CoupleHouse, OnGetBabyInfo, ms);
  // The first answer may come after the scene has loaded.
  GetRole(RoleManager::Instance().UID()) ? UpdateBaby() : UpdateRole();
}

void CoupleHouse::OnBabyAdoptRes(const Bytes& ms) {
  SCRIPTED(CoupleHouse, OnBabyAdoptRes, ms);
  if (!HasSucceeded<CS_PacketBabyAdoptRes>(ms)) return;
  // This may be the first baby, for which the avatars have been waiting, so UpdateBaby alone would
  // not do.
  UpdateRole();
  Tell(MA_RefreshBaby);  // may be the partner's action
}

void CoupleHouse::OnBabyCallBackRes(const Bytes& ms) {
  SCRIPTED(CoupleHouse, OnBabyCallBackRes, ms);
  if (!HasSucceeded<CS_PacketBabyCallbackRes>(ms)) return;
  UpdateRole();
  Tell(MA_RefreshBaby);  // may be the partner's action
}

void CoupleHouse::OnBabyFeedRes(const Bytes& ms) {
  SCRIPTED(CoupleHouse, OnBabyFeedRes, ms);
  auto answer = Message::Read<CS_PacketBabyFeedRes>(ms);
  if (answer->res != ret_error_code::ERROR_NONE) return;
  UpdateBaby();
  // Looked up after UpdateBaby, which may have replaced the object. A baby that is not shown gets
  // no reaction.
  if (Baby* baby = GetBaby(answer->babyid)) baby->OnFeed(answer->addfeed);
  Tell(MA_RefreshBaby);
}

void CoupleHouse::OnBabyPlayRes(const Bytes& ms) { SCRIPTED(CoupleHouse, OnBabyPlayRes, ms); }

void CoupleHouse::OnBabyOutRes(const Bytes& ms) {
  SCRIPTED(CoupleHouse, OnBabyOutRes, ms);
  if (!HasSucceeded<CS_PacketBabyOutRes>(ms)) return;
  // The new carrier decides in ShowBaby whether the baby follows someone here or disappears.
  UpdateBaby();
  Tell(MA_RefreshBaby);
}

void CoupleHouse::OnBabyRenameRes(const Bytes& ms) {
  SCRIPTED(CoupleHouse, OnBabyRenameRes, ms);
  if (!HasSucceeded<CS_PacketBabyRenameRes>(ms)) return;
  UpdateBaby();
  Tell(MA_RefreshBaby);
}

// BabyGrowthWindow, if open, shows the player's own evolutions itself.
void CoupleHouse::OnBabyEvolUpRes(const Bytes& ms) {
  SCRIPTED(CoupleHouse, OnBabyEvolUpRes, ms);
  auto answer = Message::Read<CS_PacketBabyEvolRes>(ms);
  if (answer->res != ret_error_code::ERROR_NONE) return;
  const int self = RoleManager::Instance().UID();
  const bool isShown = FindOpenWindow("BabyGrowthWindow") && answer->usersn == self;
  if (auto info = BabyManager::Instance().GetBaby(answer->babyid); info && !isShown) {
    // Two separate objects, so that setting newevol on one leaves the other unchanged for the
    // comparison in the window.
    auto before = std::make_shared<BabyData>(info), after = std::make_shared<BabyData>(info);
    after->evol = answer->newevol;
    // Ends the player's own walk before the window opens over the scene.
    if (Role* me = GetRole(self); me && me->isMoving) me->EndMoving();
    UIManager::OpenWindow("BabyEvolutionWindow", {before, after});
  }
  UpdateBaby();
  Tell(MA_RefreshBaby);
}
