/*
 * Gathers stateless helpers for texts, nodes, times, item frames and files. The first group, up to
 * OpenTraceWindowById, is defined by scripts, so the bodies here mostly give neutral answers:
 * empty text, zero, none. The node helpers build on GetGo, the vector parsers share one template,
 * and the file helpers of Helper lean on FileHelper for digests. Bad input mostly gives a fallback
 * value, but a dead node or an unknown enum member throws.
 */
#include "client/core/helper.hpp"

#include "client/core/emoji.hpp"
#include "client/core/spans.hpp"
#include "client/core/upstairs.hpp"
#include "engine/data/base64.hpp"
#include "engine/data/checksum.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/graphics/picture.hpp"
#include "engine/input/input.hpp"
#include "engine/widgets/button.hpp"
#include "engine/widgets/interface.hpp"
#include "engine/widgets/sprite.hpp"

CLASS(Helper, Object);
FIELDS(Helper, isTraceing);
MAY_BE_NONE(Helper, LoadEffect, transform);
CLASS(FileHelper, Object);
FIELDS(Constants, Suffix_Length_Clone);

std::string Helper::GetLanguage(int id) {
  SCRIPTED_STATIC(Helper, GetLanguage, id);
  return {};
}
std::string Helper::GetLanguage(std::string key) {
  SCRIPTED_STATIC(Helper, GetLanguage, key);
  return {};
}
// Code 0 is success and needs no lookup. Other codes go to CheckServerErrorCode_Int, whose body
// here reports failure.
bool Helper::CheckServerErrorCode(int code) {
  SCRIPTED_STATIC(Helper, CheckServerErrorCode, code);
  return code == 0 || CheckServerErrorCode_Int(code);
}
bool Helper::CheckServerErrorCode_Int(int code) {
  SCRIPTED_STATIC(Helper, CheckServerErrorCode_Int, code);
  return false;
}
int Helper::GetGlobalConfig(std::string key) {
  SCRIPTED_STATIC(Helper, GetGlobalConfig, key);
  return 0;
}
// This body only removes emoji and ignores `canhuanhang`; filtering words is up to the script.
std::string Helper::ValidateText(std::string text, bool canhuanhang) {
  SCRIPTED_STATIC(Helper, ValidateText, text, canhuanhang);
  return Emoji::WithoutEmoji(text);
}
Maybe<Node> Helper::LoadEffect(int id, Node* transform) {
  SCRIPTED_STATIC(Helper, LoadEffect, id, transform);
  return nullptr;
}
// Both outputs are set even without a script, so callers never read uninitialized numbers.
void Helper::GetVipWelfareReward(int vipLv, int& item, int& count) {
  SCRIPTED_STATIC(Helper, GetVipWelfareReward, vipLv, item, count);
  item = count = 0;
}
void Helper::OpenTraceWindowById(int id, MethodCallback1 callback) {
  SCRIPTED_STATIC(Helper, OpenTraceWindowById, id, callback);
}

// A null `object` throws, while a path that leads nowhere gives none. GetElement gets its child
// here and so behaves the same way.
Maybe<Node> Helper::GetGo(Node* object, std::string path) {
  SCRIPTED_STATIC(Helper, GetGo, object, path);
  if (!object) throw DeadReference();
  return object->Find(path);
}

Maybe<Component> Helper::GetElement(Node* object, std::string path, std::string className) {
  SCRIPTED_STATIC(Helper, GetElement, object, path, className);
  Node* child = GetGo(object, path);
  return child ? child->GetComponent(className) : nullptr;
}

float Helper::Horizontal4Mobile(float delta) {
  SCRIPTED_STATIC(Helper, Horizontal4Mobile, delta);
  return delta * 4;
}

Vector2 Helper::GetClickPosition() {
  SCRIPTED_STATIC(Helper, GetClickPosition);
  return Input::GetTouch(0).position;
}

// `position` is overwritten in either case and becomes zero when the answer is false. The factor
// PixelSize turns touch pixels into layout units.
bool Helper::TryGetClickButtonPosition(Node* object, Vector2& position) {
  SCRIPTED_STATIC(Helper, TryGetClickButtonPosition, object, position);
  const auto touch = InterfaceCamera::CurrentTouch();
  const bool isThere = touch && touch->current.get() == object;
  position = isThere ? touch->position * InterfaceRoot::PixelSize() : Vector2(0);
  return isThere;
}

void Helper::SetLayer(Node* object, int layer) {
  SCRIPTED_STATIC(Helper, SetLayer, object, layer);
  object->SetLayerOfTree(layer);
}

// The copy is created from the runtime class of `source`, so a derived component stays what it is.
// Its fields are filled before Attach, so the component already has its values when the node
// receives it.
Maybe<Component> Helper::CopyScript(Component* source, Node* target) {
  SCRIPTED_STATIC(Helper, CopyScript, source, target);
  auto* copy = reflect::CreateObject<Component>(reflect::ClassInfo::Of(source).name);
  if (!copy) throw std::runtime_error(source->StepName("copy") + ": it cannot be created by name");
  reflect::CopyFields(source, copy);
  target->Attach(copy);
  return copy;
}

// The search goes on after an enumeration of the right name that lacks the member, as several may
// share a name. A number is the last resort and is not checked against the members: "7" gives 7
// even if no member has that value.
int Helper::GetEnumValue(std::string enumeration, std::string name) {
  SCRIPTED_STATIC(Helper, GetEnumValue, enumeration, name);
  for (auto* names : reflect::AllEnums())
    if (names->name == enumeration)
      if (auto* member = names->FindAnyCase(name)) return static_cast<int>(member->value);
  if (auto number = ToNumber<int>(name)) return *number;
  throw std::runtime_error(enumeration + " has no member " + name);
}

namespace {
template <class V>
V ParseVector(std::string text) {
  // "(1.0, 2.0)" becomes "(1.0,2.0)", then loses its first and last characters, whatever they are,
  // and splits into "1.0" and "2.0".
  std::erase(text, ' ');
  V vector(0);
  // With fewer than two characters, the unsigned `size() - 2` below would wrap around.
  if (text.size() < 2) return vector;
  auto parts = Split(std::string_view(text).substr(1, text.size() - 2), ',');
  if (parts.size() != static_cast<std::size_t>(V::length())) return vector;
  // Numbers are collected apart from `vector`, so that one bad part gives the zero vector and not
  // a half-read one.
  V read;
  for (int i = 0; i < V::length(); ++i) {
    auto number = ToNumber<float>(parts[static_cast<std::size_t>(i)]);
    if (!number) return vector;
    read[i] = *number;
  }
  return read;
}
}  // namespace

Vector2 Helper::ParseVector2(std::string str) {
  SCRIPTED_STATIC(Helper, ParseVector2, str);
  return ParseVector<Vector2>(str);
}
Vector3 Helper::ParseVector3(std::string str) {
  SCRIPTED_STATIC(Helper, ParseVector3, str);
  return ParseVector<Vector3>(str);
}

// Minutes do not roll over into hours: 3725 gives "62:05". `padLeft` affects only the minutes, so
// 65 gives "01:05" with it and "1:05" without.
std::string Helper::ConvertNumberToTime(int time, bool padLeft) {
  SCRIPTED_STATIC(Helper, ConvertNumberToTime, time, padLeft);
  return Format(padLeft ? "{0:00}:{1:00}" : "{0}:{1:00}", time / 60, time % 60);
}
// Fractions are cut off and negative times count as 0. 3725.9 gives "01:02:05" with `padLeft` and
// "1:2:05" without, since the minutes then lose their zero too.
std::string Helper::CovertNumberToHHMMSS(float time, bool padLeft) {
  SCRIPTED_STATIC(Helper, CovertNumberToHHMMSS, time, padLeft);
  const Spans::Clock clock(std::max(0, static_cast<int>(time)));
  return Format(padLeft ? "{0:00}:{1:00}:{2:00}" : "{0}:{1}:{2:00}", clock.hours, clock.minutes,
                clock.seconds);
}
// Unlike ConvertNumberToTime, this wraps the minutes at 60 and drops whole hours: 3725 gives
// "02:05". Anything below 1 shows "00:00", so a countdown that has run out never turns negative.
std::string Helper::TimeCountMMSS(int seconds) {
  SCRIPTED_STATIC(Helper, TimeCountMMSS, seconds);
  return seconds < 1 ? "00:00" : Format("{0:00}:{1:00}", seconds / 60 % 60, seconds % 60);
}

std::string Helper::GetShopItemQualityColor(int quality) {
  SCRIPTED_STATIC(Helper, GetShopItemQualityColor, quality);
  constexpr const char* kColors[] = {"51d451", "01a2ff", "f905b7"};
  return quality >= 1 && quality <= 3 ? kColors[quality - 1] : "ff7200";
}

bool Helper::isMobilePlatform() {
  SCRIPTED_STATIC(Helper, isMobilePlatform);
  return Device::IsPhone();
}

// Also sets the normal sprite of a button, to which the button returns after each press.
static void SetSpriteFrame(Ref<Sprite> sprite, const char* frame) {
  sprite->SetSprite(frame);
  // The search can find a button that the sprite merely decorates. That one must keep its own
  // normal sprite, so the button has to target this sprite or, if it has no target, sit on the
  // same node.
  const auto button = sprite->node->GetInParents<Button>();
  if (button && (button->target ? button->target == sprite : button->node == sprite->node))
    button->SetNormalSprite(frame);
}

void Helper::SetCommomItemQuality(Sprite* sprite, int quality) {
  SCRIPTED_STATIC(Helper, SetCommomItemQuality, sprite, quality);
  constexpr const char* kFrames[] = {"pic_itemse_green", "pic_itemse_blue", "pic_itemse_pink",
                                     "pic_itemse_jin"};
  if (quality < 1 || quality > 4) return Ref(sprite)->node->SetActive(false);
  SetSpriteFrame(sprite, kFrames[quality - 1]);
}
// Unlike SetCommomItemQuality, a quality outside 1 to 4 leaves the sprite as it is and does not
// hide it.
void Helper::SetShopItemQuality(Sprite* sprite, int quality) {
  SCRIPTED_STATIC(Helper, SetShopItemQuality, sprite, quality);
  constexpr const char* kFrames[] = {"pic_shopbg_green", "pic_shopbg_blue", "pic_shopbg_pink",
                                     "pic_shopbg_yellow"};
  if (quality >= 1 && quality <= 4) SetSpriteFrame(sprite, kFrames[quality - 1]);
}

bool Helper::CheckLocalFileExists(std::string filename, bool bundle) {
  SCRIPTED_STATIC(Helper, CheckLocalFileExists, filename, bundle);
  if (bundle) filename = Upstairs::InstalledPath(filename);
  return Files::Exists(Files::Join(Device::persistentPath, filename));
}
// Each name is checked as a plain file, not as a bundle. An empty list gives true.
bool Helper::CheckLocalFileExists(std::vector<std::string> files) {
  SCRIPTED_STATIC(Helper, CheckLocalFileExists, files);
  return std::all_of(files.begin(), files.end(), [](auto& file) { return CheckLocalFileExists(file); });
}

// A missing file is logged here, whereas FileHelper::GetFileMd5 returns an empty digest for it
// silently and logs only a file that it cannot read.
std::string Helper::GetFileMd5(std::string path) {
  SCRIPTED_STATIC(Helper, GetFileMd5, path);
  if (!Files::Exists(path)) {
    LogError("The file : " + path + " don't exist!");
    return {};
  }
  return FileHelper::GetFileMd5(path);
}

// An image that already fits counts as success and its file stays untouched. A larger one is
// overwritten in place with JPEG data, whatever its format or extension was. Exceptions end here
// as a log line and false.
bool Helper::AdjustImageMaxSize(int maxSize, std::string path) {
  SCRIPTED_STATIC(Helper, AdjustImageMaxSize, maxSize, path);
  try {
    Picture picture = Picture::Load(path);
    if (std::max(picture.width, picture.height) > maxSize) Files::Write(path, picture.Scaled(maxSize).Jpeg());
    return true;
  } catch (const std::exception&) {
    LogError(Format("Load Image Fail:{0}", path));
    return false;
  }
}

// An empty file also has the checksum 0, so the result alone does not tell it from a missing one.
std::uint32_t FileHelper::GetFileCrc(std::string path) {
  SCRIPTED_STATIC(FileHelper, GetFileCrc, path);
  if (!Files::Exists(path)) return 0;
  auto crc = Crc32OfFile(path);
  if (!crc) LogError("cannot read " + path);
  return crc.value_or(0);
}
std::string FileHelper::GetFileMd5(std::string path) {
  SCRIPTED_STATIC(FileHelper, GetFileMd5, path);
  if (!Files::Exists(path)) return {};
  auto md5 = Md5OfFile(path);
  if (!md5) LogError("cannot read " + path);
  return md5.value_or("");
}
std::string FileHelper::GetStringMd5(std::string text) {
  SCRIPTED_STATIC(FileHelper, GetStringMd5, text);
  return text.empty() ? "" : Md5(text);
}
// Comparing reads both files in full, which is the price of not rewriting an equal target. A
// missing source has an empty digest, which differs from that of a readable target, so Files::Copy
// still runs and meets the failure itself.
void FileHelper::CopyFile(std::string source, std::string target) {
  SCRIPTED_STATIC(FileHelper, CopyFile, source, target);
  if (Files::Exists(target) && GetFileMd5(target) == GetFileMd5(source)) return;
  Files::Copy(source, target);
}
// A failure is only logged; callers get no sign of it.
void FileHelper::DeleteFile(std::string path) {
  SCRIPTED_STATIC(FileHelper, DeleteFile, path);
  if (!Files::Delete(path)) LogError("cannot delete " + path);
}

std::string Common::Base64Helper::EncodeBase64(Bytes bytes) {
  SCRIPTED_STATIC(Base64Helper, EncodeBase64, bytes);
  return ToBase64(bytes);
}
