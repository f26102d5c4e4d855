/*
 * Dresses the preview avatar for trying items on and undoes it again, comparing what the preview
 * wears with a base outfit. The base is the player's own avatar when the genders match, otherwise
 * the defaults for the preview's gender. PutOn sorts an item by kind into clothes, pet, ride or
 * throne and changes the preview accordingly, TakeOff works back towards the base, and Wears and
 * IsTriedOn only read. The class holds no state, so each call looks up the preview afresh.
 */
#include "client/world/avatar/fitting_room.hpp"

#include "client/model/player/role_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/base/held.hpp"

CLASS(FittingRoom, Object);

namespace {

constexpr int kAvatarPart = 0, kOldPet = 3, kVehicle = 13, kPet = 15, kRide = 911, kThrone = 912, kSkin = 330;
// An outfit replaces coat and pants, and they replace it: see `PutInPlace` in the scripts. This class
// restores the clothes that an item on trial had replaced.
constexpr int kOutfit = PlaceOf(RolePart::One), kCoat = PlaceOf(RolePart::Coat),
              kPant = PlaceOf(RolePart::Pant);

Maybe<Role> Preview() {  // none until it has data
  const auto role = RoleManager::Instance().Extra();
  return role && role->Data() ? role : nullptr;
}
bool IsAvatarPart(const Item& item) { return item.Type == kAvatarPart || item.SubType == kSkin; }
bool IsPet(const Item& item) { return item.Type == kPet || item.Type == kOldPet; }
bool IsVehicle(const Item& item, int kind) { return item.Type == kVehicle && item.SubType == kind; }

RoleData::Parts BaseOutfit() {
  auto& players = RoleManager::Instance();
  // Preview is not null in the second case, because ShowsOwnGender returns true without one.
  return FittingRoom::ShowsOwnGender() ? players.SelfData()->Avatar
                                       : players.GetDefaultItems(Preview()->Data()->Gender);
}

const char* GestureFor(int place) {  // clip played when an item is put on
  // Tested before the range below, which would otherwise take it if its place is 10 or more.
  if (place == PlaceOf(IndependentPart::Glass)) return "head";
  if (place >= 10) return "daiji010";
  switch (static_cast<RolePart>(place)) {
    case RolePart::One:
    case RolePart::Coat:
      return "daiji008";
    case RolePart::Hair:
    case RolePart::Face:
      return "head";
    case RolePart::Pant:
    case RolePart::Shoes:
      return "daiji009";
    default:
      return nullptr;
  }
}

}  // namespace

bool FittingRoom::ShowsOwnGender() {
  SCRIPTED_STATIC(FittingRoom, ShowsOwnGender);
  return !Preview() || Preview()->Data()->Gender == RoleManager::Instance().SelfData()->Gender;
}

bool FittingRoom::Wears(Thing item) {
  SCRIPTED_STATIC(FittingRoom, Wears, item);
  const auto role = Preview();
  if (!role) return false;
  if (IsAvatarPart(*item)) return role->Data()->Avatar.at(static_cast<std::size_t>(item->Site)) == item->ID;
  if (IsVehicle(*item, kRide)) return role->MountID() == item->ID;
  if (IsVehicle(*item, kThrone)) return role->BaozuoID() == item->ID;
  return IsPet(*item) && role->PetID() == item->ID;
}

std::optional<bool> FittingRoom::IsTriedOn(Thing item) {
  SCRIPTED_STATIC(FittingRoom, IsTriedOn, item);
  if (!Preview()) return std::nullopt;
  // The player's own coat on the preview is worn but not on trial, so it gives false, not nullopt.
  if (IsAvatarPart(*item))
    return Wears(item) && BaseOutfit().at(static_cast<std::size_t>(item->Site)) != item->ID;
  if (!IsPet(*item) && !IsVehicle(*item, kRide) && !IsVehicle(*item, kThrone)) return std::nullopt;
  return ShowsOwnGender() && Wears(item);
}

void FittingRoom::PutOn(Thing item, bool withGesture) {
  SCRIPTED_STATIC(FittingRoom, PutOn, item, withGesture);
  const auto role = Preview();
  if (!role) return;
  if (IsPet(*item)) return role->ChangePet(item->ID);
  if (IsVehicle(*item, kRide)) return role->ChangeBaozuo(0), role->ChangeMount(item->ID, false);  // not both
  if (IsVehicle(*item, kThrone)) return role->ChangeMount(0, false), role->ChangeBaozuo(item->ID);
  if (!IsAvatarPart(*item)) return;
  // The gesture is for a figure on its feet, so flight, a ride or a throne rules it out, as does
  // an item that can fly.
  const bool stands = !role->Data()->CanFly() && !item->CanFly && !role->MountID() && !role->BaozuoID();
  if (const char* clip = withGesture && stands ? GestureFor(item->Site) : nullptr)
    role->PlayAnimation(clip, 0.2f, 0, 1, false);
  const auto place = static_cast<std::size_t>(item->Site);
  // Read before ChangePart, which replaces the outfit and would leave nothing to detect.
  const bool replacesOutfit = (place == kCoat || place == kPant) && role->Data()->Avatar.at(kOutfit) != 0;
  role->ChangePart(item->Site, item->ID);
  if (!replacesOutfit) return;
  const std::size_t other = place == kCoat ? kPant : kCoat;  // restores the other half
  // A new coat in place of an outfit brings back the base pants, and new pants the base coat; a
  // base place of 0 is left alone.
  if (const int worn = BaseOutfit()[other]) role->ChangePart(static_cast<int>(other), worn);
}

void FittingRoom::TakeOff(Thing item) {
  SCRIPTED_STATIC(FittingRoom, TakeOff, item);
  if (!Wears(item)) return;
  const auto role = Preview();
  if (IsPet(*item)) return role->ChangePet(0);
  const auto source = BaseOutfit();
  const auto place = static_cast<std::size_t>(item->Site);
  int back = source.at(place);
  if (back == 0 && ShowsOwnGender()) back = RoleManager::Instance().SelfData()->DefaultAvatar.at(place);
  // True when the base outfit gave way to this coat or pants and must come back.
  const bool hidesOutfit = (place == kCoat || place == kPant) && source[kOutfit] != 0;
  // Say the base outfit is 500, its coat place 0 and the default coat 20: taking off coat 20 gives
  // back == 20, yet outfit 500 must return, so hidesOutfit prevents the early exit.
  if (back == item->ID && !hidesOutfit) return;
  if (place == kOutfit && back == 0) {
    role->ChangePart(RolePart::One, 0);  // removes the outfit, even if only default clothes remain
    if (source[kPant] != 0) role->ChangePart(RolePart::Pant, source[kPant]);
    role->ChangePart(RolePart::Coat, source[kCoat]);
  } else if (hidesOutfit || ((place == kCoat || place == kPant) && back == 0)) {
    role->ChangePart(item->Site, 0);  // removes the item, even if no outfit replaces it
    role->ChangePart(RolePart::One, source[kOutfit]);
  } else {
    role->ChangePart(item->Site, back);
  }
}
