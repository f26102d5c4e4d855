#pragma once
#include "client/core/callbacks.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/label.hpp"

// The game's label: every <Label> of a template is one. It takes its text from the language table, its font
// from the game's language, and notifies one listener of changes.
class UILabel : public Label {
 public:
  void SetText(const std::string& value) override;
  // Sets the text without callback; returns the indices of line starts.
  void SetText(std::string value, std::vector<int>& lineIndecies);
  void SetOnTextChangeCallback(OnStringChange callback);
  const std::string& LangueKey() const { return mLanguageKey; }
  void SetLangueKey(std::string key) { mLanguageKey = std::move(key); }

  void OnInit() override;
  void UpdateWidgetText() const override;

 private:
  REFLECTED(UILabel);
  int mLanguageId = 0;
  std::string mLanguageKey;
  OnStringChange mOnTextChanged;
  bool mHasSetText = false;  // if true, OnInit keeps the text
};

// Which of the game's fonts a language uses.
struct MultiLanguage {
  int fontIndex = 0;
  std::string language;
};

struct GameFonts {
  static std::vector<MultiLanguage> MultiLanguageList;
  static std::vector<std::shared_ptr<Font>> MultiFontList;
  static Held<Font> currentFont;  // for labels whose font is called "gameFont"
  static void Choose(std::string language);
};

// Layout records for other languages, for authors only: the game does not read them.
struct UILabelRecord {
  std::string _key;
  Vector3 _localPosition{0};
  int _fontSize = 0;
  Overflow _overflow{};
  int _spacingX = 0, _spacingY = 0;
  Pivot _pivot{};
  Vector2 _widgetSize{0};
  std::string ToString() const;
};
struct UIInputRecord {
  std::string _key;
  int _characterLimit = 0;
  std::string ToString() const;
};
class UILabelDatas : public Asset {
 public:
  std::vector<std::shared_ptr<UILabelRecord>> UILabelRecords;
};
class UIInputDatas : public Asset {
 public:
  std::vector<std::shared_ptr<UIInputRecord>> UIInputRecords;
};
