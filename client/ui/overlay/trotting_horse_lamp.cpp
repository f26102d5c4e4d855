/*
 * Scrolls announcements through a strip, and stacks short lines on a small board. AddContent keeps
 * one message in `pending` and makes a label copy for each pass of the text. Reset then lets
 * UpdateContent take the message, with the style that TopUI's banner fields select at that moment,
 * and lines the copies up beyond the right edge. Update first opens the picture, then moves the
 * copies left, and calls Reset again after the last one, which takes the next message or closes
 * the strip.
 */
#include "client/ui/overlay/trotting_horse_lamp.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/helper.hpp"
#include "client/core/path_manager.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/ui/widgets/image_animations.hpp"
#include "engine/animation/tween.hpp"
#include "engine/widgets/interface.hpp"

RECORD(HorseLampMsg);
FIELDS(HorseLampMsg, _id, _msg);
CLASS(TrottingHorseLamp, LuaBehaviour);
FIELDS(TrottingHorseLamp, ins, Hide, label, widget, board, elements, textureBg, textureHead, closebtn,
       bgminvalue, bgmaxvalue, headminpos, headmaxpos, headmovetime, trowaitmovetime, TIMES, PIXEL_PS,
       INSIDE_STAY_TIME, OUTSIDE_STAY_TIME, uiName, mVipSprs, mLeft, mRight, mCurrentContent, mContents);
METHODS(TrottingHorseLamp, Visible);
CLASS(TweenBoard, LuaBehaviour);
FIELDS(TweenBoard, count, label, STAY_TIME, TWEEN_TIME);

Ref<TrottingHorseLamp> TrottingHorseLamp::ins;
namespace {
constexpr float kTextY = -4;

// The next message's style, or none.
std::shared_ptr<Qm::BannerInfo> FindMessageStyle() {
  using enum Qm::HENGFU_TYPE;
  const auto type = static_cast<Qm::HENGFU_TYPE>(TopUI::BannerType);
  // An item id outweighs the type, except for weddings: with BannerId 7 the row must be of type
  // HENGFU_ITEM with itemcode 7, with BannerId 0 just the type must match.
  const bool byItem = TopUI::BannerId && type != HENGFU_SYSTEM_MARRIAGE;
  for (auto [id, row] : DataManager::Instance()._bannerInfoDatas->GetUnits())
    if (byItem ? row->type == HENGFU_ITEM && row->itemcode == TopUI::BannerId : row->type == type) return row;
  return nullptr;
}
}  // namespace

void TrottingHorseLamp::Wake() {
  LuaBehaviour::Wake();
  label->SetText("");
  label->node->SetActive(false);
  MakeCopies(TIMES);
  SetVisible(false);
  Reset();
  ins = this;
  Listener::Get(closebtn.get())->onClick.Add({this, &TrottingHorseLamp::onCloseClick});
}

void TrottingHorseLamp::MakeCopies(int count) {
  for (auto& copy : mLabels) DestroyNow(copy ? copy->node : nullptr);
  mLabels.clear();
  for (int i = 0; i < count; ++i) {
    Node* copy = PrefabManager::Instantiate(label->node, widget->node);
    copy->SetLocalScale(Vector3(1));
    // The template was switched off in Wake, so its copies have to be switched on.
    copy->SetActive(true);
    mLabels.push_back(copy->Get<Label>());
  }
}

void TrottingHorseLamp::SetVisible(bool visible) {
  SCRIPTED(TrottingHorseLamp, SetVisible, visible);
  for (auto& element : elements) element->SetActive(visible);
}

void TrottingHorseLamp::SetHide(bool hide) {
  SCRIPTED(TrottingHorseLamp, SetHide, hide);
  // Acts only when `Hide` turns from false to true. Clearing it does not open the strip again.
  if (!std::exchange(Hide, hide) && hide) SetVisible(false);
}

void TrottingHorseLamp::onCloseClick(Node* button) {
  SCRIPTED(TrottingHorseLamp, onCloseClick, button);
  SetVisible(false);
}

void TrottingHorseLamp::AddContent(std::shared_ptr<HorseLampMsg> message) {
  SCRIPTED(TrottingHorseLamp, AddContent, message);
  pending = *message;
  if (Hide) return;
  // Each copy is one pass of the text. If the strip is open, this also cuts off the running
  // message at once.
  MakeCopies(TopUI::RollTimes);
  if (Visible()) return;  // Update takes it once the new, empty copies have passed
  Reset();
  SetVisible(true);
}

void TrottingHorseLamp::AddContent(std::string text) {
  SCRIPTED(TrottingHorseLamp, AddContent, text);
  mContents.push_back(text);
  if (!Visible()) Reset();
}

void TrottingHorseLamp::Reset() {
  SCRIPTED(TrottingHorseLamp, Reset);
  // Must come first, because the positions below depend on the printed width of the new text. With
  // a board 600 wide, a text 200 wide and a gap of 3 * 100 = 300, the copies start at 600, 1100
  // and 1600.
  UpdateContent();
  for (std::size_t i = 0; i < mLabels.size(); ++i)
    mLabels[i]->node->SetLocalPosition(
        {static_cast<float>(board->Width()) + (mLabels[i]->PrintedSize().x + Gap()) * static_cast<float>(i),
         0, 0});
}

void TrottingHorseLamp::UpdateContent() {
  SCRIPTED(TrottingHorseLamp, UpdateContent);
  if (!pending) return SetVisible(false);
  mCurrentContent = pending->_msg;
  pending.reset();
  const auto row = FindMessageStyle();
  if (!row) return;

  auto color = [](const std::string& text) {
    // Drops spaces and the first character, so "#ff 0000" becomes "ff0000". An empty text is
    // passed on as it is, since substr(1) would throw, and gives opaque white.
    const std::string digits = Replace(text, " ", "");
    return ConverStr2Color(digits.empty() ? digits : digits.substr(1));
  };
  for (auto& copy : mLabels) {
    copy->SetText(mCurrentContent);
    copy->SetColor(color(row->color));
    copy->SetEffectColor(color(row->outline));
    if (const auto badge = Helper::GetElement<Sprite>(copy->node, "Sprite")) {
      badge->SetSprite(Format("v{0}", TopUI::BanerVipLv));
      badge->node->SetActive(TopUI::BanerVipLv >= 1);
    }
  }
  // Restarts the opening: the copies stand still until `opened` reaches `trowaitmovetime`.
  moving = false;
  opened = 0;
  auto show = [](Image* image, const std::string& name) {
    auto load = [&](const char* folder) {
      return Assets::Load<Texture>(PathManager::Instance().GetUIPrefabPath(folder + name + ".png"));
    };
    image->SetTexture(load("ShopPreview/"));
    image->node->GetOrAdd<UITextureAlpha>()->SetAlphaTexture(load("ShopPreviewAlpha/"));
  };
  show(textureBg.get(), row->ui);
  textureBg->SetFillAmount(bgminvalue);
  show(textureHead.get(), row->ui + "_tou");
  textureHead->node->SetLocalPosition(headminpos);
}

Color TrottingHorseLamp::ConverStr2Color(std::string text) {
  SCRIPTED_STATIC(TrottingHorseLamp, ConverStr2Color, text);
  auto part = [&](std::size_t i) {  // 255 if missing or no number
    // "ff000080" gives 255, 0, 0 and 128, an alpha of about 0.5. "ff0000" has no fourth pair, so
    // its alpha is 1.
    auto value = text.size() >= i + 2 ? ToNumber<unsigned>(text.substr(i, 2), 16) : std::nullopt;
    return static_cast<float>(value.value_or(255)) / 255;
  };
  return {part(0), part(2), part(4), part(6)};
}

void TrottingHorseLamp::Update() {
  if (!Visible()) return;
  const float seconds = Time::Frame();
  // Runs until both times are over, as either may be the longer: the text can start while the
  // picture still opens, or wait after it.
  if (opened < headmovetime || opened < trowaitmovetime) {
    opened += seconds;
    const float share = Clamp01(opened / headmovetime);
    textureBg->SetFillAmount(Lerp(bgminvalue, bgmaxvalue, share));
    textureHead->node->SetLocalPosition(Lerp(headminpos, headmaxpos, share));
    if (opened >= trowaitmovetime) moving = true;
  }
  if (!moving) return;
  for (std::size_t i = 0; i < mLabels.size(); ++i) {
    Node* copy = mLabels[i]->node;
    const float x = copy->LocalPosition().x - static_cast<float>(PIXEL_PS) * seconds;
    copy->SetLocalPosition({x, kTextY, 0});
    if (x > -mLabels[i]->PrintedSize().x) continue;
    if (i + 1 == mLabels.size()) return Reset();  // all copies have passed
    const auto& last = mLabels[(i + mLabels.size() - 1) % mLabels.size()];
    const float gap = i ? Gap() : static_cast<float>(board->Width());
    // Parks a passed copy behind its predecessor, and the first one a board's width behind the
    // last. With two copies of the sizes in Reset, copy 0 leaves at -200 while copy 1 is at 300,
    // and goes to 300 + 200 + 600 = 1100. When copy 1 leaves, copy 0 is just at the right edge, so
    // no extra pass is seen.
    copy->SetLocalPosition({last->node->LocalPosition().x + last->PrintedSize().x + gap, kTextY, 0});
  }
}

float TweenBoard::STAY_TIME = 5, TweenBoard::TWEEN_TIME = 2;

void TweenBoard::Wake() {
  LuaBehaviour::Wake();
  mLineHeight = static_cast<float>(label->FontSize() + label->SpacingY());
}

void TweenBoard::AddContent(std::string text) {
  SCRIPTED(TweenBoard, AddContent, text);
  // Moves the older lines before the new one joins the list, so that the new one stays at the
  // template's place.
  for (auto& line : mLabels)
    line->node->SetLocalPosition(line->node->LocalPosition() + Vector3(0, mLineHeight, 0));
  Node* copy = PrefabManager::Instantiate(label->node, node);
  copy->SetActive(true);
  Ref<Label> line = copy->Get<Label>();
  mLabels.push_back(line);
  if (std::ssize(mLabels) > count) {
    Destroy(mLabels.front()->node);
    mLabels.erase(mLabels.begin());
  }
  line->SetAlpha(1);
  line->SetText(text);
  Run(FadeLater(line));
}

Routine TweenBoard::FadeLater(Ref<Label> line) {
  co_await Seconds(STAY_TIME);
  // The line may have been pushed out during the wait. A faded line is only transparent: it stays
  // in `mLabels` and counts towards `count`.
  if (line) Tween::Fade(line->node, 0, TWEEN_TIME);
}

void TweenBoard::Clear() {
  SCRIPTED(TweenBoard, Clear);
  for (auto& line : mLabels) line->SetAlpha(0);
}
