/*
 * Gives labels their translated text and the font of the chosen language. GameFonts::Choose sets
 * the shared currentFont, which a label reads in OnInit, so the choice has to come before labels
 * are initialised. OnInit also looks up the language key, unless SetText has already changed the
 * text. The static constants register the label class and the text lookup with the templates.
 */
#include "client/ui/widgets/ui_label.hpp"

#include "client/core/game.hpp"
#include "client/core/helper.hpp"
#include "client/ui/widgets/my_ui_label.hpp"
#include "engine/base/field_as.hpp"
#include "engine/templates/template.hpp"

CLASS(UILabel, Label);
PRIVATE_FIELDS(UILabel, mLanguageId, mLanguageKey, mHasSetText);
METHODS(UILabel, LangueKey, SetLangueKey);
RECORD(MultiLanguage);
FIELDS(MultiLanguage, fontIndex, language);
RECORD(GameFonts);
FIELDS(GameFonts, MultiLanguageList, MultiFontList, currentFont);
STATIC_FIELD_AS(Game, "currentFont", GameFonts::currentFont);
RECORD(UILabelRecord);
FIELDS(UILabelRecord, _key, _localPosition, _fontSize, _overflow, _spacingX, _spacingY, _pivot, _widgetSize);
RECORD(UIInputRecord);
FIELDS(UIInputRecord, _key, _characterLimit);
RECORD(UILabelDatas);
FIELDS(UILabelDatas, UILabelRecords);
RECORD(UIInputDatas);
FIELDS(UIInputDatas, UIInputRecords);

// These constants exist for the calls that initialise them, which run at static initialisation.
static const bool stands = Template::ReplaceComponent("Label", "UILabel");
static const bool hasTexts = Template::SetTextLookup(Helper::GetLanguage);

void UILabel::SetText(const std::string& value) {
  SCRIPTED(UILabel, SetText, value);
  // An equal text changes nothing, not even mHasSetText, and the callback stays silent.
  if (value == Text()) return;
  SetTextDirectly(value);
  mHasSetText = true;
  if (mOnTextChanged) mOnTextChanged(value);
}

void UILabel::SetText(std::string value, std::vector<int>& lineIndecies) {
  SCRIPTED(UILabel, SetText, value, lineIndecies);
  // Unlike the other SetText, this neither sets mHasSetText nor calls the callback. For an equal
  // or empty text, lineIndecies is not passed on.
  if (value != Text()) SetTextDirectly(value, value.empty() ? nullptr : &lineIndecies);
}

void UILabel::SetOnTextChangeCallback(OnStringChange callback) {
  SCRIPTED(UILabel, SetOnTextChangeCallback, callback);
  mOnTextChanged = callback;
}

void UILabel::OnInit() {
  const auto& current = GameFonts::currentFont;
  // Only fonts with "gameFont" in their name are replaced; a label with a special font keeps it.
  if (current && font && font != current && font->name.find("gameFont") != std::string::npos)
    SetFont(current);
  Label::OnInit();
  // Text set by code before this point wins over the language key, and a repeated OnInit does not
  // look it up again.
  if (std::exchange(mHasSetText, true)) return;
  const auto isNone = [&] { return mLanguageKey.empty() || mLanguageKey == "0"; };
  // The number is only a fallback: id 1205 with key "0" becomes "1205". With neither, the
  // template's text stays.
  if (mLanguageId && isNone()) mLanguageKey = std::to_string(mLanguageId);
  if (!isNone()) SetText(Helper::GetLanguage(mLanguageKey));
}

void UILabel::UpdateWidgetText() const {
  Label::UpdateWidgetText();
  // Shared by all labels, so a plain label has to reset it to null. typeid asks for exactly
  // MyUILabel; a class derived from it would not count.
  WidgetText::isMyUILabel = typeid(*this) == typeid(MyUILabel) ? const_cast<UILabel*>(this) : nullptr;
}

std::vector<MultiLanguage> GameFonts::MultiLanguageList;
std::vector<std::shared_ptr<Font>> GameFonts::MultiFontList;
Held<Font> GameFonts::currentFont;

void GameFonts::Choose(std::string language) {
  SCRIPTED_STATIC(GameFonts, Choose, language);
  for (auto& row : MultiLanguageList)
    if (SameText(row.language, language)) {
      // The first row for the language decides, and a font index out of range clears currentFont,
      // which leads to the fallback below. Without a matching row, the previous font stays.
      currentFont = row.fontIndex >= 0 && row.fontIndex < std::ssize(MultiFontList)
                        ? MultiFontList[static_cast<std::size_t>(row.fontIndex)]
                        : nullptr;
      break;
    }
  if (currentFont) return;
  LogError("The currentFont is empty, Please check the versionLanguage.");
  // With no fonts at all currentFont stays null, and OnInit then leaves the labels' own fonts.
  if (!MultiFontList.empty()) currentFont = MultiFontList.front();
}

std::string UILabelRecord::ToString() const {
  // The first part finds text empty and opens the bracket; later parts add a comma, which gives
  // "(x, y, z)".
  auto vector = [](auto... parts) {
    std::string text;
    ((text += (text.empty() ? "(" : ", ") + Format("{0:0.0}", parts)), ...);
    return text + ")";
  };
  return "_localPosition：" + vector(_localPosition.x, _localPosition.y, _localPosition.z) +
         Format(",_fontSize：{0},_overflow：{1},_spacingX：{2},_spacingY：{3},_pivot{4},_widgetSize：",
                _fontSize, NameOf(_overflow), _spacingX, _spacingY, NameOf(_pivot)) +
         vector(_widgetSize.x, _widgetSize.y);
}

std::string UIInputRecord::ToString() const { return Format("_characterLimit：{0}", _characterLimit); }
