#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/ui/widgets/ui_label.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/sprite.hpp"

// A set of emoticons: maps character sequences to sprites of an atlas. The first match wins.
class FontSymbols : public LuaBehaviour {
 public:
  std::shared_ptr<FontSymbol> MatchSymbol(std::string text, int offset, int textLength);
  Held<FontSymbol> GetSymbol(std::string sequence, bool createIfMissing);
  void AddSymbol(std::string sequence, std::string spriteName);
  void RemoveSymbol(std::string sequence);
  void RenameSymbol(std::string before, std::string after);
  void MarkAsChanged();  // looks sprites up again

  Held<Atlas> atlas;
  std::vector<std::shared_ptr<FontSymbol>> symbols;
  // For templates: "[:(101)] smile_1, [:(102)] wink_1".
  std::string list;

  void Wake() override;
  std::shared_ptr<FontSymbol> Match(std::u32string_view text, std::size_t at);

 private:
  std::vector<std::u32string> sequences;  // the symbols' characters, ready to compare
};

// A label with emoticons: animated sprites in gaps of the text.
class MyUILabel : public UILabel {
 public:
  void SetCallBack(OnStringChange callback);  // gets the tapped link, else the user's text
  void SetUserStr(std::string text);

  void Wake() override;
  void OnClick() override;
  void LateUpdate() override;
  void ProcessText(std::vector<int>* lineStarts = nullptr) override;
  std::shared_ptr<FontSymbol> MatchSymbol(std::u32string_view text, std::size_t at) const override;

  Ref<FontSymbols> symbols;
  bool needCollider = false;

 private:
  void PlaceSymbols();
  std::vector<Ref<Sprite>> sprites;
  OnStringChange callback;
  std::string userText;
  std::optional<std::pair<Pivot, int>> placed;  // pivot and depth of the placed symbols
};
