/*
 * Keeps one baby on screen for the windows that derive from this class, together with the toggles
 * for choosing a baby. A window calls OpenPreview first, then Show for each look, and ClosePreview
 * at the end. The model arrives later through a callback, so m_Baby is null in between and the
 * methods that touch it need that check. Two looks are kept apart: the parts on the model, which
 * may be tried on, and `worn`, the last look known from the record.
 */
#include "client/babies/baby_on_show.hpp"

#include "client/babies/baby_preview.hpp"
#include "client/model/house/couple_house.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/world/avatar/turning.hpp"

using namespace Qm;

namespace {

constexpr const char *kPedestal = "Mask/BoardLeft/dizuo", *kSelect = "Mask/BoardLeft/select";
constexpr std::size_t kMostBabies = 2;

void HideWorld(bool hide) { ClientMsgDispatcher::Instance().Dispatch(MH_MainCamera, MA_Hide, {hide}); }

}  // namespace

void BabyOnShow::OpenPreview(int baby) {
  const auto& babies = BabyManager::Instance().MyBabyInfo();
  m_babyId = baby;
  // The baby is chosen in three steps: the id passed in, for 0 the current baby of the house, and
  // if that id has no record, the first baby in the list. With an empty list the id ends as 0.
  if (!m_babyId && CoupleHouse::CurrentHouse) m_babyId = CoupleHouse::CurrentHouse->m_CurrentBabyId;
  if (!Record()) m_babyId = babies.empty() ? 0 : babies[0]->id;

  m_layerSelect = window.GetChild(kSelect);
  m_layerSelect->SetActive(babies.size() > 1);
  m_ToggleBaby.clear();
  for (std::size_t i = 0; i < kMostBabies; ++i) {
    const std::string path = Format("{0}/selectGrid/selectToggle{1}", kSelect, i + 1);
    m_ToggleBaby.emplace_back(window.GetChildComponent<Toggle>(path));
    if (i < babies.size())
      window.GetChildComponent<Sprite>(path + "/Sign")
          ->SetSprite(babies[i]->gender == GENDER::GENDER_MALE ? "pic_child_bbk" : "pic_child_nbk");
  }
  SelectBabyToggle(m_babyId);
  const bool isBoy = Record() && Record()->gender == GENDER::GENDER_MALE;
  window.GetChildComponent<Sprite>(kPedestal)->SetSprite(isBoy ? "pic_child_nanbaby_bg"
                                                               : "pic_child_nvbaby_bg");

  HideWorld(true);
  const std::string area = "Mask/BoardLeft/AvatarShow";
  CameraBaby =
      BabyPreview::Open(window, window.FindChild(area) ? area : std::string(kPedestal) + "/AvatarShow");
}

void BabyOnShow::ClosePreview() {
  // The camera doubles as the sign that the preview is open, so a second call, as from OnClose and
  // then OnDestroy, does nothing.
  if (!CameraBaby) return;
  BabyPreview::Close(CameraBaby);
  m_Baby = nullptr;
  HideWorld(false);
}

void BabyOnShow::Show(std::shared_ptr<BabyData> data) {
  if (m_Baby) Destroy(m_Baby->node);
  m_Baby = nullptr;
  // Marks the newest request. It has to be set before the files are fetched, because the callback
  // compares against it.
  awaited = data;
  // Taken from the record and not from `data`, which may include tried-on items;
  // MergePartnerChanges needs the look without them.
  worn = Record() ? BabyData(Record()).mParts : data->mParts;
  if (!CameraBaby) return;
  const auto show = [this, data](Baby* baby) {
    // Another look was requested while this one loaded, so the late model is dropped instead of
    // replacing the newer one.
    if (awaited != data) return ::Destroy(baby->node);
    m_Baby = baby;
    baby->ShowName(true, true);
    OnBabyShown();
  };
  BabyPreview::Show(CameraBaby.get(), data, {&window, show});
}

// Switching babies

int BabyOnShow::OtherBabyId() const {
  const auto& babies = BabyManager::Instance().MyBabyInfo();
  const auto other = std::ranges::find_if(babies, [this](auto& baby) { return baby->id != m_babyId; });
  return other == babies.end() ? 0 : (*other)->id;
}

int BabyOnShow::SelectedBabyId() const {
  const auto& babies = BabyManager::Instance().MyBabyInfo();
  for (std::size_t i = 0; i < std::min(babies.size(), m_ToggleBaby.size()); ++i)
    if (m_ToggleBaby[i]->Value()) return babies[i]->id;
  return 0;
}

void BabyOnShow::SelectBabyToggle(int baby) {
  const auto& babies = BabyManager::Instance().MyBabyInfo();
  for (std::size_t i = 0; i < m_ToggleBaby.size(); ++i)
    m_ToggleBaby[i]->SetSilently(i < babies.size() && babies[i]->id == baby);
}

// Clothes

std::vector<int> BabyOnShow::ShownItems() const {
  // With parts {11, 0, 25} and default clothes {11} the result is {0, 25}. It is empty while no
  // model is shown.
  std::vector<int> look;
  const auto record = Record();
  if (m_Baby && record)
    std::ranges::copy_if(m_Baby->babyData->mParts, std::back_inserter(look),
                         [&](int code) { return !std::ranges::count(record->defaultavatar, code); });
  return look;
}

bool BabyOnShow::Wears(int code) const {
  return m_Baby && std::ranges::count(m_Baby->babyData->mParts, code);
}

bool BabyOnShow::IsWornByOtherBaby(int code) const {
  const auto garment = BabyManager::Instance().GetBabyAvatar(code);
  // Clothes that are not owned, or whose babyid is 0, count as worn by nobody.
  return garment && garment->babyid && garment->babyid != m_babyId;
}

void BabyOnShow::PutOn(int place, int code) {
  // Needs a shown baby and a valid place; `at` throws for one outside the list. Data and model
  // change together, since Wears and ShownItems read the data.
  m_Baby->babyData->mParts.at(static_cast<std::size_t>(place)) = code;
  m_Baby->ChangePart(place, code);
}

void BabyOnShow::MergePartnerChanges() {
  const auto record = Record();
  if (!record || !m_Baby || m_Baby->babyData->id != record->id) return;
  // With `worn` {5, 7}, shown {5, 9} and a new record {6, 8}, the first part becomes 6, as it was
  // untouched here, while the tried-on 9 stays. `worn` is then {6, 8}.
  const auto before = std::exchange(worn, BabyData(record).mParts);
  const auto shown = m_Baby->babyData->mParts;
  for (std::size_t place = 0; place < std::min(before.size(), shown.size()); ++place)
    if (shown[place] == before[place] && shown[place] != worn[place])
      PutOn(static_cast<int>(place), worn[place]);
}

void BabyOnShow::SendOutfit() {
  if (!m_Baby) return;
  Client::Send<CS_PacketBabyAvatarReq>([&](auto& request) {
    request.babyid = m_babyId;
    request.itemcode = ShownItems();
  });
}

void BabyOnShow::RotateBaby(Vector2 delta) {
  if (m_Baby) RotateByDrag(*m_Baby->node, delta);
}
