#include "engine/widgets/input_field.hpp"

#include <SDL2/SDL.h>

#include "engine/widgets/panel.hpp"
#include "engine/widgets/sprite.hpp"

CLASS(InputField, Component);
PRIVATE_FIELDS(InputField, value, placeholder, characterLimit, label, kind, multiline, activeColor,
               placeholderColor, whenFocused);
METHODS(InputField, Value, SetValue, CharacterLimit, SetCharacterLimit, HasFocus, SetFocus, Placeholder,
        SetPlaceholder, Submit, AddChange, SetChange, AddSubmit);

static Ref<InputField> current, focused;

// The keys of a frame are read once, also when Tab hands them on to another field.
static std::int64_t keysFrame = -1;
static std::size_t keysRead = 0;

// The field after or before this one on its panel, round and round.
static InputField* Neighbour(InputField* field, bool before) {
  const auto panel = field->node->GetInParents<Panel>();
  if (!panel) return field;
  auto fields = panel->node->AllInChildren<InputField>();
  std::erase_if(fields, [](InputField* other) { return !other->node->IsActive(); });
  const auto at = static_cast<std::size_t>(std::ranges::find(fields, field) - fields.begin());
  return fields[(at + (before ? fields.size() - 1 : 1)) % fields.size()];
}

// Where the caret stands after one step. A symbol of the label is one character.
static int Stepped(const std::string& text, int caret, const Label* label, bool back) {
  const std::u32string all = Decode(text);
  int from = 0;
  for (std::size_t at = 0; at < all.size();) {
    const auto symbol = label ? label->MatchSymbol(all, at) : nullptr;
    const std::size_t length = symbol ? std::max<std::size_t>(1, Decode(symbol->sequence).size()) : 1;
    const int to = from + static_cast<int>(Units(Encode(all.substr(at, length))));
    if (back ? to >= caret : to > caret) return back ? from : to;
    from = to, at += length;
  }
  return from;
}

Maybe<InputField> InputField::Current() { return current.get(); }
Maybe<InputField> InputField::Focused() { return focused.get(); }

void InputField::Wake() {
  if (!label) label = node->GetInChildren<Label>();
  if (!label) return;
  if (placeholder.empty()) placeholder = label->Text();
  label->SetMarkup(false);  // what players write is no mark-up
  Show();
}

void InputField::Start() { Show(); }

std::string InputField::Allowed(std::string text) const {
  if (kind == InputKind::Number)
    std::erase_if(text, [](char c) { return (c < '0' || c > '9') && c != '-' && c != '.'; });
  std::ranges::replace(text, '\t', ' ');
  return multiline ? text : Replace(Replace(std::move(text), "\r", ""), "\n", " ");
}

void InputField::SetValue(const std::string& text) {
  std::string next = Allowed(text);
  if (characterLimit > 0) next = Cut(next, 0, static_cast<std::size_t>(characterLimit));
  if (next == value) return;
  value = std::move(next);
  if (!HasFocus()) caret = static_cast<int>(Units(value));
  Show();
  Ref<InputField> self = this;
  auto before = std::exchange(current, self);
  onChange.Run(Place("change"));
  current = before;
}

void InputField::SetPlaceholder(const std::string& text) {
  placeholder = text;
  Show();
}

void InputField::SetFocus(bool on) {
  if (on == HasFocus()) return;
  if (on && focused) focused->SetFocus(false);
  focused = on ? this : nullptr;
  caretSince = Time::Real();
  if (whenFocused) whenFocused->SetActive(on);
  if (SDL_WasInit(SDL_INIT_VIDEO))
    on ? SDL_StartTextInput() : SDL_StopTextInput();  // phones show their keyboard
  Show();
}

void InputField::Submit() {
  auto before = std::exchange(current, Ref<InputField>(this));
  onSubmit.Run(Place("submit"));
  current = before;
}

void InputField::OnPress(bool down) {
  if (!down) return;
  SetFocus(true);
  const auto touch = InterfaceCamera::CurrentTouch();
  const auto camera = InterfaceCamera::Current();
  if (!touch || !camera || !label || value.empty()) return;
  caret = firstShown + label->PlaceAt(camera->GetCamera()->ScreenToWorld(Vector3(touch->position, 0)));
  Show();
}

void InputField::Write(std::string_view typed) {
  auto at = static_cast<std::size_t>(caret);
  std::size_t before = Units(value);
  std::size_t room = characterLimit > 0 ? static_cast<std::size_t>(characterLimit) -
                                              std::min(before, static_cast<std::size_t>(characterLimit))
                                        : typed.size();
  std::string part = Cut(Allowed(std::string(typed)), 0, room);
  caret += static_cast<int>(Units(part));
  SetValue(Cut(value, 0, at) + part + Cut(value, at));
}

void InputField::Update() {
  if (!HasFocus()) return;
  // A press anywhere else ends the writing.
  for (auto& touch : Input::Touches())
    if (touch.phase == TouchPhase::Began) {
      Node* pressed = InterfaceCamera::GetTouch(touch.finger).pressed.get();
      if (!pressed || !pressed->IsBelow(node)) return SetFocus(false);
    }
  int length = static_cast<int>(Units(value)), before = caret;
  if (std::exchange(keysFrame, Time::Frames()) != Time::Frames()) keysRead = 0;
  while (keysRead < Input::Events().size()) {
    const InputEvent& event = Input::Events()[keysRead++];
    if (event.kind == InputEvent::Kind::Text) Write(event.text);
    if (event.kind != InputEvent::Kind::Key || !event.down) continue;
    auto at = static_cast<std::size_t>(caret);
    length = static_cast<int>(Units(value));
    switch (static_cast<Key>(event.code)) {
      case Key::Backspace:
        caret = Stepped(value, caret, label.get(), true);
        SetValue(Cut(value, 0, static_cast<std::size_t>(caret)) + Cut(value, at));
        break;
      case Key::Delete:
        SetValue(Cut(value, 0, at) +
                 Cut(value, static_cast<std::size_t>(Stepped(value, caret, label.get(), false))));
        break;
      case Key::Left:
        caret = Stepped(value, caret, label.get(), true);
        break;
      case Key::Right:
        caret = Stepped(value, caret, label.get(), false);
        break;
      case Key::Home:
        caret = 0;
        break;
      case Key::End:
        caret = length;
        break;
      case Key::Tab: {
        InputField* next = Neighbour(this, Input::KeyHeld(Key::Shift));
        if (next == this) break;
        next->caret = static_cast<int>(Units(next->value));
        next->SetFocus(true);
        return next->Update();
      }
      case Key::Return:
        if (multiline) {
          Write("\n");
        } else {
          SetFocus(false);
          Submit();
          return;
        }
        break;
      default:
        break;
    }
  }
  if (caret != before) caretSince = Time::Real(), Show();
  if (caretWidget) caretWidget->SetAlpha(std::fmod(Time::Real() - caretSince, 1.0) < 0.55 ? 1 : 0);
}

void InputField::Show() {
  // The caret never stands within a character.
  caret = static_cast<int>(Units(Cut(value, 0, static_cast<std::size_t>(caret))));
  if (!label) return;
  bool writing = HasFocus(), empty = value.empty();
  std::string shown = value;
  if (kind == InputKind::Password) {
    shown.clear();
    for (std::size_t i = 0; i < Units(value); ++i) shown += "●";
  }
  // A line that is too long shows the part around the caret.
  firstShown = 0;
  label->UpdateWidgetText();
  if (!multiline && !empty) {
    std::string start = writing ? Cut(shown, 0, static_cast<std::size_t>(caret)) : std::string();
    std::string visible = WidgetText::FitEnd(start);
    firstShown = static_cast<int>(Units(start) - Units(visible));
    shown = WidgetText::FitStart(Cut(shown, static_cast<std::size_t>(firstShown)));
  }
  label->SetText(empty && !writing ? placeholder : shown);
  label->SetColor((empty && !writing ? placeholderColor : activeColor).Faded(1));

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
  std::vector<Vector3> place{Vector3(WidgetText::CaretAt(shown, caret - firstShown), 0)};
  label->ApplyOffset(place);
  if (shown.empty()) {  // an empty text has no height of its own
    Rect room = label->LocalRect();
    place[0].y = room.Center().y + static_cast<float>(label->FontSize()) / 2;
  }
  caretWidget->node->SetLocalPosition(place[0]);
}

void InputField::OnDisable() { SetFocus(false); }
