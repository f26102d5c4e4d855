/*
 * Creates the model of a ride or throne from an item code, attaches it to an avatar and plays its
 * clips. Both creators load the prefab named by the item, then let Make add the component and
 * record owner and code; a throne is first moved to a place on the body.
 */
#include "client/world/avatar/mount.hpp"

#include "client/core/prefab_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/world/avatar/role.hpp"

CLASS(Mount, LuaBehaviour);
FIELDS(Mount, m_Owner, m_ID, m_Animator);

void Mount::Wake() {
  LuaBehaviour::Wake();
  m_Animator = node->GetInChildren<Animator>();
}

Maybe<Mount> Mount::Make(Node* object, Role* role, int itemCode) {
  auto* mount = object->Add<Mount>();
  mount->m_Owner = role;
  mount->m_ID = itemCode;
  return mount;
}

Maybe<Mount> Mount::CreateMount(Role* role, int itemCode) {
  SCRIPTED_STATIC(Mount, CreateMount, role, itemCode);
  Node* object =
      PrefabManager::Load("Avatar/" + ItemDataManager::Instance().GetItem(itemCode)->Avatar, role->node);
  return object ? Make(object, role, itemCode) : nullptr;
}

Maybe<Mount> Mount::CreateBaozuo(Role* role, int itemCode) {
  SCRIPTED_STATIC(Mount, CreateBaozuo, role, itemCode);
  auto item = ItemDataManager::Instance().GetItem(itemCode);
  Node* object = PrefabManager::Load("Avatar/" + item->Avatar, role->Body());
  if (!object) return nullptr;
  std::string bone = item->bindings.empty() ? "" : item->bindings.front().second;
  Node* place = role->GetPartParentTransform(bone);
  // If the plain name finds nothing, "seat" is tried as "seat_b" for a Boy and as "seat_g"
  // otherwise, even with no data.
  if (!place)
    place = role->GetPartParentTransform(bone +
                                         (role->Data() && role->Data()->Gender == Gender::Boy ? "_b" : "_g"));
  if (!place) LogError("Can't find bone '" + bone + "'!!");
  object->SetParent(place, false);
  // Comes after SetParent, so that the reset is relative to the new parent.
  object->ResetLocal();
  return Make(object, role, itemCode);
}

void Mount::SetPetItemCode(int itemCode) {
  SCRIPTED(Mount, SetPetItemCode, itemCode);
  // Changes only the code, not the model; MaxPassenger then reads the new item.
  m_ID = itemCode;
}

void Mount::PlayAnimation(std::string anim, bool crossFade, float starttime, float speed) {
  SCRIPTED(Mount, PlayAnimation, anim, crossFade, starttime, speed);
  if (!m_Animator) return;
  m_Animator->speed = speed;
  if (crossFade)
    m_Animator->CrossFade(anim, 0.2f, starttime);
  else
    m_Animator->Play(anim, starttime);
}

int Mount::MaxPassenger() {
  SCRIPTED(Mount, MaxPassenger);
  // A Value of 3 gives 2, while 1 or less gives 0.
  return std::max(ItemDataManager::Instance().GetItem(m_ID)->Value - 1, 0);
}
