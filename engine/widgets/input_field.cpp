/*
 * Edits text in a label: typing, selecting, IME input, clipboard and moving between fields. At
 * most one field has the focus, and the selection's anchor, the IME text and the position in the
 * frame's key events are shared statics that belong to it. Update reads touches and keys and
 * passes edits to ReplaceSelection, which calls SetValue; that filters the text, moves the caret,
 * redraws through Show and runs the change handlers. Places in the text count UTF-16 units.
 * WidgetText's functions take no label, so UpdateWidgetText has to come before them.
 */
#include "engine/widgets/input_field.hpp"

#include "engine/base/nfc.hpp"
#include "engine/base/signs.hpp"
#include "engine/device/phone.hpp"
#include "engine/input/keyboard.hpp"
#include "engine/widgets/panel.hpp"
#include "engine/widgets/second_taps.hpp"
#include "engine/widgets/sprite.hpp"

CLASS(InputField, Component);
PRIVATE_FIELDS(InputField, value, placeholder, characterLimit, label, kind, multiline, activeColor,
               placeholderColor, whenFocused);
METHODS(InputField, Value, SetValue, CharacterLimit, SetCharacterLimit, HasFocus, SetFocus, Placeholder,
        SetPlaceholder, Submit, AddChange, SetChange, AddSubmit);

static Ref<InputField> current, focused;
static int anchor = 0;        // the focused field's selection goes from here to its caret
static std::string composed;  // uncommitted IME text, shown at the caret

// Each key event is read once, also when Tab moves the focus mid-frame.
static std::int64_t keysFrame = -1;
static std::size_t keysRead = 0;

// The next or previous field on the panel, wrapping around.
static InputField* NextField(InputField* field, bool before) {
  const auto panel = field->node->GetInParents<Panel>();
  // Without a panel the field itself is returned, which the Tab key takes as no move.
  if (!panel) return field;
  auto fields = panel->node->AllInChildren<InputField>();
  std::erase_if(fields, [](InputField* other) { return !other->node->IsActive(); });
  const auto at = static_cast<std::size_t>(std::ranges::find(fields, field) - fields.begin());
  // Adding size - 1 steps back without going below zero: from field 0 of 3, (0 + 2) % 3 gives 2.
  return fields[(at + (before ? fields.size() - 1 : 1)) % fields.size()];
}

// Removes direction marks and zero-width spaces, which come with copied names and are invisible.
static std::string WithoutHiddenMarks(const std::string& text) {
  auto letters = Decode(text);
  const auto marks = std::ranges::remove_if(letters, [](char32_t c) {
    // The joiners U+200C and U+200D are not in this list, as they change how letters and emoji
    // combine.
    return c == 0xAD || c == 0x61C || c == 0x200B || c == 0x200E || c == 0x200F ||
           (c >= 0x202A && c <= 0x202E) || (c >= 0x2060 && c <= 0x206F) || c == 0xFEFF;
  });
  if (marks.empty()) return text;
  letters.erase(marks.begin(), marks.end());
  return Encode(letters);
}

// True if Shift was held at `event`: a slow frame may contain a whole press of it.
static bool ShiftWasHeldAt(const InputEvent& event) {
  // The event must be an element of Input::Events(), as the search goes on from its address. If
  // the next Shift event is a release or a repeat, Shift was already down; if it is a new press,
  // it was not. Without a later one, the present state holds.
  const InputEvent* const end = Input::Events().data() + Input::Events().size();
  const auto* next = std::find_if(&event + 1, end, [](const InputEvent& later) {
    return later.kind == InputEvent::Kind::Key && later.code == static_cast<int>(Key::Shift);
  });
  return next == end ? Input::KeyHeld(Key::Shift) : next->repeats || !next->down;
}

// Returns the caret, moved by one character or symbol of the label.
static int MovedCaret(const std::string& text, int caret, const Label* label, bool back) {
  // Walks from the start, as character borders are found in reading order. `at` counts code
  // points, `from` and `to` UTF-16 units. In "a👍b" the borders are 0, 1, 3 and 4, so going back
  // from 3 gives 1 and going forward from 1 gives 3. At either end the caret stays.
  const std::u32string all = Decode(text);
  int from = 0;
  for (std::size_t at = 0; at < all.size();) {
    const auto symbol = label ? label->MatchSymbol(all, at) : nullptr;
    const std::size_t length =
        std::max(GraphemeEnd(all, at) - at, symbol ? Decode(symbol->sequence).size() : 0);
    const int to = from + static_cast<int>(Utf16Length(Encode(all.substr(at, length))));
    if (back ? to >= caret : to > caret) return back ? from : to;
    from = to, at += length;
  }
  return from;
}

static Rect ScreenRectOf(Widget* widget) {
  const auto camera = InterfaceCamera::For(widget->node);
  if (!camera) return {};
  const Rect own = widget->LocalRect();
  auto pixel = [&](float x, float y) {
    return Vector2(camera->GetCamera()->WorldToScreen(widget->node->ToWorld(Vector3(x, y, 0))));
  };
  const Vector2 from = pixel(own.x, own.y), to = pixel(own.x + own.width, own.y + own.height);
  return {from.x, from.y, to.x - from.x, to.y - from.y};
}

// Draws bars over a range of a label's text, or thin lines below it.
static void Highlight(Label* label, const std::string& text, int from, int to, bool asLine) {
  constexpr int kThickness = 2;
  constexpr float kFaint = 0.3f;
  Node* marks = label->node->Find("Marks");
  // The bars' parent is made at the first real selection; until then there is nothing to hide.
  if (!marks && from == to) return;
  if (!marks) marks = Widget::AddChild(label->node), marks->name = "Marks";
  // The offset applied to a zero point gives the corner that the text's own coordinates start
  // from.
  std::vector<Vector3> corner{Vector3(0)};
  label->ApplyOffset(corner);
  label->UpdateWidgetText();
  const std::vector<Rect> parts = WidgetText::Selection(text, from, to);
  // Bars are kept and reused: the loop below hides those that a shorter selection no longer needs.
  while (marks->Children().size() < parts.size()) {
    auto* bar = Widget::AddChild(marks)->Add<Sprite>();
    bar->SetSprite("white");
    bar->SetPivot(Pivot::BottomLeft);
    bar->SetDepth(label->Depth() + 1);
  }
  for (std::size_t i = 0; i < marks->Children().size(); ++i) {
    const auto bar = marks->Children()[i]->Get<Sprite>();
    bar->node->SetActive(i < parts.size());
    if (i >= parts.size()) continue;
    bar->node->SetLocalPosition(corner[0] + Vector3(parts[i].x, parts[i].y, 0));
    bar->SetSize(static_cast<int>(parts[i].width), asLine ? kThickness : static_cast<int>(parts[i].height));
    bar->SetColor(label->GetColor().Faded(asLine ? 1 : kFaint));
  }
}

// Returns the text's index at `point`, which is relative to the text's upper left corner.
static int IndexAtPoint(Label* label, Vector2 point) {
  label->UpdateWidgetText();
  return EndOfGraphemeAround(label->Text(), WidgetText::IndexAtPoint(label->Text(), point));
}

// Returns the index at the same place `rowsDown` rows lower.
static int IndexRowsBelow(Label* label, int place, int rowsDown) {
  label->UpdateWidgetText();
  // The extra half row aims at the middle of the target row. With rows 30 high, one row down looks
  // 45 below the top of the caret, and one row up looks 15 above it.
  const Vector2 caret = WidgetText::CaretAt(label->Text(), place);
  return IndexAtPoint(
      label, caret - Vector2(0, (static_cast<float>(rowsDown) + 0.5f) * WidgetText::finalLineHeight));
}

static int IndexUnder(Label* label, Vector2 finger) {
  const auto camera = InterfaceCamera::For(label->node);
  if (!camera) return 0;
  std::vector<Vector3> corner{Vector3(0)};
  label->ApplyOffset(corner);
  const Vector3 world = camera->GetCamera()->ScreenToWorld(Vector3(finger, 0));
  return IndexAtPoint(label, Vector2(label->node->ToLocal(world) - corner[0]));
}

Maybe<InputField> InputField::Current() { return current.get(); }
Maybe<InputField> InputField::Focused() { return focused.get(); }

void InputField::Wake() {
  if (!label) label = node->GetInChildren<Label>();
  if (!label) return;
  // Has to be read before Show replaces the label's text.
  if (placeholder.empty()) placeholder = label->Text();
  label->SetMarkup(false);  // show typed tags as text
  Show();
}

void InputField::Start() { Show(); }

std::string InputField::RemoveForbidden(std::string text) const {
  if (kind == InputKind::Number) {
    auto digits = Decode(text);
    for (char32_t& digit : digits)
      if (digit >= U'０' && digit <= U'９') digit -= U'０' - U'0';  // full-width, from Asian input methods
    text = Encode(digits);
    // Checks characters, not the form of the number: "1-2." stays as it is.
    std::erase_if(text, [](char c) { return (c < '0' || c > '9') && c != '-' && c != '.'; });
  }
  // In a password these characters may matter, so they stay; tabs and line breaks are still
  // replaced below.
  if (kind != InputKind::Password)
    text = WithoutHiddenMarks(Replace(Replace(std::move(text), "\u00A0", " "), "\u3000", " "));
  std::ranges::replace(text, '\t', ' ');
  // "\r\n" comes before "\r", or one break would become two.
  for (const char* end : {"\r\n", "\r", "\v", "\u2028", "\u2029"})  // other line breaks
    text = Replace(std::move(text), end, "\n");
  if (!multiline) {
    while (text.ends_with('\n')) text.pop_back();  // copied lines often end in a break
    text = Replace(std::move(text), "\n", " ");
  }
  // Comes last and may shorten the text, as a letter and its combining accent can become one
  // character.
  return ToNfc(text);
}

void InputField::SetValue(const std::string& text) {
  std::string next = RemoveForbidden(text);
  // Never splits a character: with a limit of 3, "ab👍" has 4 units and becomes "ab".
  if (characterLimit > 0) next = CutAtGrapheme(next, static_cast<std::size_t>(characterLimit));
  // Also ends the recursion when a change handler sets the same text again.
  if (next == value) return;
  // Returns the place before the same text as now, or `place` if that text has changed.
  const auto moved = [&](int place) {
    // With the caret at 2 in "abcd", a new text "Xabcd" still ends in "cd", so the caret moves to
    // 5 - 2 = 3.
    const std::string behind = Cut(value, static_cast<std::size_t>(place));
    return next.ends_with(behind) ? static_cast<int>(Utf16Length(next) - Utf16Length(behind)) : place;
  };
  // Both places are worked out from the old value, so this must come before the value is replaced.
  if (HasFocus()) anchor = moved(anchor);
  caret = HasFocus() ? moved(caret) : static_cast<int>(Utf16Length(next));
  value = std::move(next);
  Show();
  Ref<InputField> self = this;
  // A handler may change another field and so run its handlers inside this one; the earlier field
  // is put back afterwards.
  auto before = std::exchange(current, self);
  onChange.Run(StepName("change"));
  current = before;
}

void InputField::SetPlaceholder(const std::string& text) {
  placeholder = text;
  Show();
}

void InputField::SetFocus(bool on) {
  if (on == HasFocus()) return;
  // The old field has to finish first, as it still needs the shared anchor and IME text.
  if (on && focused) focused->SetFocus(false);
  if (const std::string last = Keyboard::ComposedText(); !on && !last.empty()) {
    Keyboard::SetTextInput(false);  // before the change, as its handler may also end the input
    ReplaceSelection(last);         // commits the composed text
    // The change handler may have moved the focus already; going on would take it from the new
    // field.
    if (!HasFocus()) return;
  }
  focused = on ? this : nullptr;
  caretSince = Time::Real();
  // Starts without a selection; callers that want the caret elsewhere set it before.
  anchor = caret;
  composed.clear();
  if (whenFocused) whenFocused->SetActive(on);
  Keyboard::SetTextInput(on);
  Show();
}

void InputField::Submit() {
  auto before = std::exchange(current, Ref<InputField>(this));
  onSubmit.Run(StepName("submit"));
  current = before;
}

void InputField::OnPress(bool down) {
  if (!down) return;
  if (!Keyboard::ComposedText().empty()) SetFocus(false);  // commits the IME text in place
  SetFocus(true);
  const auto touch = InterfaceCamera::CurrentTouch();
  if (!touch || !label || value.empty()) return;
  // The label may show a scrolled part of the line, so the index under the finger counts from its
  // first shown unit.
  caret = firstShown + IndexUnder(label.get(), touch->position);
  // With Shift, the old anchor stays and the press extends the selection.
  if (!Input::KeyHeld(Key::Shift)) anchor = caret;
  Show();
}

// Puts `typed` in place of the selection, as far as the limit allows.
void InputField::ReplaceSelection(std::string_view typed) {
  const auto [from, to] = std::minmax({caret, anchor});
  const std::string before = Cut(value, 0, static_cast<std::size_t>(from)),
                    after = Cut(value, static_cast<std::size_t>(to));
  const std::size_t limit = characterLimit > 0 ? static_cast<std::size_t>(characterLimit) : std::string::npos;
  // The text behind the selection is kept whole and the typed text gets the remaining room: with a
  // limit of 10, 4 units before and 3 after, at most 3 are added. The inner minimum stops the
  // unsigned subtraction from wrapping.
  const std::string written =
      CutAtGrapheme(RemoveForbidden(before + std::string(typed)),  // an accent may combine with `before`
                    limit - std::min(limit, Utf16Length(after)));
  // If nothing typed fits or is allowed, the selection survives. Empty input goes on, as it means
  // deletion.
  if ((written == before || Utf16Length(written) < Utf16Length(before)) && !typed.empty()) return;
  const bool combines = !RemoveForbidden(written + after).ends_with(after);  // `after` begins with an accent
  // SetValue keeps a caret in front of unchanged text. Replacing X in "abXcd" by "yz" starts from
  // 3, the place before "cd", and ends at 4. If an accent merges, that text has changed, so the
  // final place is set directly.
  caret = anchor = combines ? static_cast<int>(Utf16Length(written)) : to;
  SetValue(written + after);  // moves both to the end of `written`
}

void InputField::Update() {
  if (!HasFocus()) return;
  const int before = caret, marked = anchor;
  for (auto& touch : Input::Touches()) {
    const InterfaceTouch& seen = InterfaceCamera::GetTouch(touch.finger);
    const bool isHere = seen.pressed && seen.pressed->IsBelow(node);
    // A touch aimed at what was there earlier does not end the focus.
    if (touch.phase == TouchPhase::Began && !isHere && !SecondTaps::WasForEarlierContent(touch.finger))
      return SetFocus(false);  // tapped elsewhere
    // Dragging moves just the caret, so the text from the anchor on becomes selected.
    if (touch.phase == TouchPhase::Moved && isHere && !seen.scrolls && label && !value.empty())
      caret = firstShown + IndexUnder(label.get(), touch.position);
  }
  // Update may run for several fields in one frame; the count restarts only in a new frame.
  if (std::exchange(keysFrame, Time::Frames()) != Time::Frames()) keysRead = 0;
  while (keysRead < Input::Events().size()) {
    // Counted before it is handled, so a field that gets the focus from this key does not handle
    // it again.
    const InputEvent& event = Input::Events()[keysRead++];
    if (event.kind == InputEvent::Kind::Text) {
      if (event.text == Keyboard::kSelectAll) {
        anchor = 0, caret = static_cast<int>(Utf16Length(value));
      } else if (event.text == Keyboard::kCopy || event.text == Keyboard::kCut) {
        // A password is neither copied nor cut.
        if (caret == anchor || kind == InputKind::Password) continue;
        const auto [from, to] = std::minmax({caret, anchor});
        Phone::Instance().CopyToClipboard(
            Cut(value, static_cast<std::size_t>(from), static_cast<std::size_t>(to - from)));
        if (event.text == Keyboard::kCut) ReplaceSelection("");
      } else {
        ReplaceSelection(event.text);
      }
    }
    if (event.kind != InputEvent::Kind::Key || !event.down) continue;
    const bool isMarked = caret != anchor, marks = ShiftWasHeldAt(event);
    const auto move = [&](int to) {
      caret = to;
      if (!marks) anchor = caret;
    };
    const auto step = [&](bool back) {
      // Without Shift, an arrow first collapses the selection to its edge: with 2 to 5 selected,
      // Left goes to 2 and Right to 5.
      if (isMarked && !marks) return move(back ? std::min(caret, anchor) : std::max(caret, anchor));
      move(MovedCaret(value, caret, label.get(), back));
    };
    switch (static_cast<Key>(event.code)) {
      case Key::Backspace:
      case Key::Delete:
        // Without a selection, the neighbouring character is selected and then removed in the same
        // way.
        if (!isMarked)
          anchor = MovedCaret(value, caret, label.get(), event.code == static_cast<int>(Key::Backspace));
        ReplaceSelection("");
        break;
      case Key::Left:
      case Key::Right:
        step(event.code == static_cast<int>(Key::Left));
        break;
      case Key::Up:
      case Key::Down:
        if (multiline && label)
          move(IndexRowsBelow(label.get(), caret, event.code == static_cast<int>(Key::Up) ? -1 : 1));
        break;
      case Key::Home:
        move(0);
        break;
      case Key::End:
        move(static_cast<int>(Utf16Length(value)));
        break;
      case Key::Tab: {
        InputField* next = NextField(this, marks);
        if (next == this) break;
        // Set before the focus, which copies the caret to the anchor.
        next->caret = static_cast<int>(Utf16Length(next->value));
        next->SetFocus(true);
        return next->Update();
      }
      case Key::Return:
        if (multiline) {
          ReplaceSelection("\n");
        } else if (SecondTaps::AcceptKeyPress(node)) {
          // Commits IME text first, so the submit handler sees the final value and may focus
          // another field.
          SetFocus(false);
          Submit();
          if (focused) focused->Update();  // the next field gets the remaining keys
          return;
        }
        break;
      default:
        break;
    }
  }
  const bool composes = std::exchange(composed, Keyboard::ComposedText()) != Keyboard::ComposedText();
  // Restarting the blink keeps the caret visible while it moves or text is composed.
  if (caret != before || anchor != marked || composes) caretSince = Time::Real(), Show();
  if (!caretWidget) return;
  Keyboard::ShowCandidatesAt(ScreenRectOf(caretWidget.get()));
  // Visible for the first 0.55 of each second.
  caretWidget->SetAlpha(std::fmod(Time::Real() - caretSince, 1.0) < 0.55 ? 1 : 0);
}

void InputField::Show() {
  // Other code may have left the caret inside a character or behind the end of a shorter text.
  caret = EndOfGraphemeAround(value, caret);
  if (!label) return;
  const bool writing = HasFocus();
  std::string shown = value;
  int shownCaret = caret, shownAnchor = caret;
  if (writing) {
    anchor = shownAnchor = EndOfGraphemeAround(value, anchor);
    // IME text is shown but not stored in the value. With "abcd", the caret at 2 and "xy"
    // composed, the label gets "abxycd" and the range 2 to 4 is underlined.
    shown = Cut(value, 0, static_cast<std::size_t>(caret)) + composed +
            Cut(value, static_cast<std::size_t>(caret));
    if (!composed.empty()) shownAnchor = caret;
    shownCaret += static_cast<int>(Utf16Length(composed));
  }
  const bool empty = shown.empty();
  if (kind == InputKind::Password) {
    std::string dots;
    // One dot for each UTF-16 unit keeps the caret's index valid, as the dot itself is one unit.
    for (std::size_t i = 0; i < Utf16Length(shown); ++i) dots += "●";
    shown = dots;
  }
  // A single line that is too long scrolls to the caret.
  firstShown = 0;
  label->UpdateWidgetText();
  if (!multiline && !empty) {
    // The end of the text before the caret is kept visible: if the caret is at 20 and the last 12
    // units fit, the first 8 are hidden. Without the focus the line shows its beginning.
    std::string start = writing ? Cut(shown, 0, static_cast<std::size_t>(shownCaret)) : std::string();
    std::string visible = WidgetText::FittingEnd(start);
    firstShown = static_cast<int>(Utf16Length(start) - Utf16Length(visible));
    shown = WidgetText::FittingStart(Cut(shown, static_cast<std::size_t>(firstShown)));
  }
  label->SetText(empty && !writing ? placeholder : shown);
  label->SetColor((empty && !writing ? placeholderColor : activeColor).Faded(1));

  // A selection that starts in the hidden part is drawn from the left edge.
  Highlight(label.get(), label->Text(), std::max(0, shownAnchor - firstShown),
            std::max(0, shownCaret - firstShown), !composed.empty());
  if (!writing) {
    if (caretWidget) caretWidget->node->SetActive(false);
    return;
  }
  if (!caretWidget) {
    auto* line = Widget::AddChild(label->node)->Add<Sprite>();
    line->node->name = "Caret";
    line->SetSprite("white");
    line->SetPivot(Pivot::Top);
    line->SetDepth(label->Depth() + 1);
    caretWidget = line;
  }
  caretWidget->node->SetActive(true);
  caretWidget->SetSize(2, label->FontSize());
  caretWidget->SetColor(activeColor);
  label->UpdateWidgetText();
  std::vector<Vector3> place{Vector3(WidgetText::CaretAt(shown, shownCaret - firstShown), 0)};
  label->ApplyOffset(place);
  if (shown.empty()) {  // an empty text has no height
    Rect room = label->LocalRect();
    // The caret hangs from its top, so half the font size above the middle centres it.
    place[0].y = room.Center().y + static_cast<float>(label->FontSize()) / 2;
  }
  caretWidget->node->SetLocalPosition(place[0]);
}

void InputField::OnDisable() {
  if (HasFocus()) Keyboard::SetTextInput(false);  // discards uncommitted IME text
  SetFocus(false);
}
