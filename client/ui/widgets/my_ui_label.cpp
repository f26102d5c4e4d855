/*
 * Turns character sequences in a label's text into sprites. FontSymbols keeps its symbols beside a
 * decoded copy of their sequences, matched by index; adding, removing and renaming refresh the
 * copy through MarkAsChanged, and Match does so when the counts differ. In MyUILabel, ProcessText
 * only clears placed; the next LateUpdate notices that, or a new pivot or depth, and lets
 * PlaceSymbols arrange the child sprites, which are reused from one text to the next.
 */
#include "client/ui/widgets/my_ui_label.hpp"

#include "engine/physics/physics.hpp"
#include "engine/widgets/interface.hpp"

CLASS(FontSymbols, LuaBehaviour);
FIELDS(FontSymbols, atlas, symbols, list);
MAY_BE_NONE(FontSymbols, MatchSymbol, 0);
MAY_BE_NONE(FontSymbols, GetSymbol, 0);
CLASS(MyUILabel, UILabel);
FIELDS(MyUILabel, symbols, needCollider);

void FontSymbols::Wake() {
  LuaBehaviour::Wake();
  // An entry that is not exactly two words is skipped. A sequence listed twice keeps one symbol,
  // with the later sprite name.
  for (std::string_view entry : Split(list, ','))
    if (auto words = Words(entry); words.size() == 2)
      GetSymbol(std::string(words[0]), true)->spriteName = words[1];
}

void FontSymbols::MarkAsChanged() {
  SCRIPTED(FontSymbols, MarkAsChanged);
  sequences.clear();
  for (auto& symbol : symbols) {
    symbol->MarkAsChanged();
    sequences.push_back(Decode(symbol->sequence));
  }
}

// Order decides, not length: with "[1" before "[12]", the text "[12]" gives "[1". Empty sequences
// are skipped because they would match everywhere, and a symbol that fails Validate leaves the
// search to the later ones. `at` must not exceed the text's size, or substr throws.
std::shared_ptr<FontSymbol> FontSymbols::Match(std::u32string_view text, std::size_t at) {
  if (sequences.size() != symbols.size()) MarkAsChanged();
  for (std::size_t i = 0; i < sequences.size(); ++i)
    if (!sequences[i].empty() && text.substr(at).starts_with(sequences[i]) &&
        symbols[i]->Validate(atlas.get()))
      return symbols[i];
  return nullptr;
}

// textLength counts from the start of the text, not from offset: offset 3 and textLength 10 leave
// 7 to cut. It must not be below offset, as the negative difference would become a huge size_t.
std::shared_ptr<FontSymbol> FontSymbols::MatchSymbol(std::string text, int offset, int textLength) {
  SCRIPTED(FontSymbols, MatchSymbol, text, offset, textLength);
  return Match(
      Decode(Cut(text, static_cast<std::size_t>(offset), static_cast<std::size_t>(textLength - offset))), 0);
}

Held<FontSymbol> FontSymbols::GetSymbol(std::string sequence, bool createIfMissing) {
  SCRIPTED(FontSymbols, GetSymbol, sequence, createIfMissing);
  for (auto& symbol : symbols)
    if (symbol->sequence == sequence) return symbol;
  if (!createIfMissing) return nullptr;
  auto made = std::make_shared<FontSymbol>();
  made->sequence = sequence;
  // The new symbol is not in sequences yet; the next Match sees the differing counts and refreshes
  // them.
  return symbols.emplace_back(made);
}

void FontSymbols::AddSymbol(std::string sequence, std::string spriteName) {
  SCRIPTED(FontSymbols, AddSymbol, sequence, spriteName);
  GetSymbol(sequence, true)->spriteName = spriteName;
  // Needed even if the symbol existed: the counts are then equal, and Match would not refresh by
  // itself.
  MarkAsChanged();
}

void FontSymbols::RemoveSymbol(std::string sequence) {
  SCRIPTED(FontSymbols, RemoveSymbol, sequence);
  if (auto symbol = GetSymbol(sequence, false)) std::erase(symbols, symbol);
  MarkAsChanged();
}

void FontSymbols::RenameSymbol(std::string before, std::string after) {
  SCRIPTED(FontSymbols, RenameSymbol, before, after);
  // If another symbol already has the new sequence, both stay, and the earlier one is found first.
  if (auto symbol = GetSymbol(before, false)) symbol->sequence = after;
  MarkAsChanged();
}

void MyUILabel::Wake() {
  UILabel::Wake();
  // Sprites already on direct children join the pool: PlaceSymbols reuses them for symbols and
  // destroys those left over, so other sprites do not belong directly under this label.
  for (Node* child : node->Children())
    if (const auto sprite = child->Get<Sprite>()) sprites.push_back(sprite);
  if (needCollider && !Box()) {
    node->Add<BoxCollider>()->isTrigger = true;
    ResizeBox();
  } else if (!needCollider) {
    DestroyNow(Box());
  }
}

std::shared_ptr<FontSymbol> MyUILabel::MatchSymbol(std::u32string_view text, std::size_t at) const {
  return symbols ? symbols->Match(text, at) : nullptr;
}

void MyUILabel::ProcessText(std::vector<int>* lineStarts) {
  UILabel::ProcessText(lineStarts);
  // An empty value differs from any pivot and depth, so the next LateUpdate places the symbols
  // again.
  placed.reset();
}

void MyUILabel::LateUpdate() {
  const std::pair now(GetPivot(), Depth());
  if (std::exchange(placed, now) != now) PlaceSymbols();
}

void MyUILabel::PlaceSymbols() {
  std::vector<Vector3> corners;
  std::vector<int> cells;
  std::vector<std::shared_ptr<FontSymbol>> found;
  // Without a symbol set, found stays empty and the loop at the end removes all sprites.
  if (symbols) {
    UpdateWidgetText();
    WidgetText::PrintSymbolsPositions(ProcessedText(), corners, cells, found);
    ApplyOffset(corners);
  }
  for (std::size_t i = 0; i < found.size(); ++i) {
    if (i == sprites.size()) {
      Node* child = Widget::AddChild(node);
      child->name = "Symbol";
      sprites.push_back(child->Add<Sprite>());
    }
    const std::string& name = found[i]->spriteName;
    Sprite* sprite = &*sprites[i];
    sprite->SetAtlas(symbols->atlas);
    sprite->SetSprite(name);
    sprite->SetDepth(Depth() + 1);
    sprite->MakePixelPerfect();
    // Each cell owns two corners, and the sprite goes midway between them: cell 3 uses corners 6
    // and 7, so (10, 0) and (30, 20) give (20, 10).
    const auto cell = static_cast<std::size_t>(cells[i]) * 2;
    if (cell + 1 < corners.size())
      sprite->node->SetLocalPosition((corners[cell] + corners[cell + 1]) * 0.5f);
    else
      LogError(Format("Out of range  size : {0} index : {1}", corners.size(), cells[i]));

    // "smile_1" animates all sprites that begin with "smile_"; a name without a stem stays still.
    const std::size_t stem = name.find('_');
    // "smile_1" has its stem end at 5, which makes the prefix "smile_"; "_1" has it at 0 and stays
    // still.
    const bool moves = stem != std::string::npos && stem > 0;
    auto* animation = sprite->node->GetOrAdd<SpriteAnimation>();
    // Switched off rather than left alone, because a reused sprite may still animate its previous
    // symbol.
    animation->SetEnabled(moves);
    if (!moves) continue;
    animation->framesPerSecond = 6;
    animation->SetPrefix(name.substr(0, stem + 1));
  }
  while (sprites.size() > found.size()) {
    // The child may be gone already, so the Ref is tested before its node is read.
    Destroy(sprites.back() ? sprites.back()->node : nullptr);
    sprites.pop_back();
  }
}

void MyUILabel::SetCallBack(OnStringChange function) {
  SCRIPTED(MyUILabel, SetCallBack, function);
  callback = function;
}

void MyUILabel::SetUserStr(std::string text) {
  SCRIPTED(MyUILabel, SetUserStr, text);
  userText = text;
}

void MyUILabel::OnClick() {
  SCRIPTED(MyUILabel, OnClick);
  if (!callback) return;
  const std::string link = UrlAt(InterfaceCamera::LastTouch());
  callback(link.empty() ? userText : link);
}
