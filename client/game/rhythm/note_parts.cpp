// Objects of a mode's notes: reset, greyed after a miss, hidden.
#include "client/model/songs/notes.hpp"
#include "engine/widgets/bars.hpp"
#include "engine/widgets/sprite.hpp"

namespace {

constexpr Color kWhite{}, kMissed{0.42f, 0.4f, 0.46f, 0.6f};
constexpr int kRingSize = 257;
constexpr float kFingerScale = 0.7f, kSecondFingerAlpha = 0.5f;

// Null for a missing node as well as for one without a widget, so callers need a single check.
Widget* WidgetOf(Node* go) { return go ? go->Get<Widget>() : nullptr; }

void Paint(Node* go, Color color) {
  if (auto* widget = WidgetOf(go)) widget->SetColor(color);
}

// A bar is coloured through its two parts, either of which may be missing.
void PaintBar(Node* go, Color color) {
  const auto bar = go ? go->Get<ProgressBar>() : nullptr;
  if (!bar) return;
  for (Widget* part : {bar->Background(), bar->Foreground()})
    if (part) part->SetColor(color);
}

// Hands the node back, null included, so that a setter can reset and store it in one statement. An
// object used before may still be grey from a miss, or inactive.
Node* ResetColorAndShow(Node* go) {
  Paint(go, kWhite);
  if (go) go->SetActive(true);
  return go;
}

void ResetRingSize(Node* go) {
  if (auto* ring = WidgetOf(go)) ring->SetSize(kRingSize, kRingSize);
}

// The picture is set before MakePixelPerfect, which takes the size from it. Colour and activity
// are left alone.
Node* Finger(Node* go, const char* picture) {
  if (const auto sprite = go ? go->Get<Sprite>() : nullptr) {
    sprite->SetSprite(picture);
    sprite->MakePixelPerfect();
    go->SetLocalScale(Vector3(kFingerScale));
  }
  return go;
}

}  // namespace

// Sets up the note and its ring but activates neither, unlike the setters of LongNote. Only the
// note's scale and only the ring's size are reset.
void ShortNote::SetObj(Node* go, Node* go1) {
  SCRIPTED(ShortNote, SetObj, go, go1);
  noteObj = go;
  judgeObj = go1;
  Paint(go, kWhite);
  if (go) go->SetLocalScale(Vector3(1));
  Paint(go1, kWhite);
  ResetRingSize(go1);
}

void ShortNote::SetFinger(Node* go) {
  SCRIPTED(ShortNote, SetFinger, go);
  fingerObj = Finger(go, "pic_yingdao_shouzhi");
}

void ShortNote::OnMiss() {
  SCRIPTED(ShortNote, OnMiss);
  notestate = NOTESTATE::NOTESTATE_MISSED;
  Paint(noteObj.get(), kMissed);
  Paint(judgeObj.get(), kMissed);
}

void LongNote::SetNoteObj(Node* go) {
  SCRIPTED(LongNote, SetNoteObj, go);
  noteObj = ResetColorAndShow(go);
}

void LongNote::SetLineObj1(Node* go) {
  SCRIPTED(LongNote, SetLineObj1, go);
  lineObj1 = ResetColorAndShow(go);
}

void LongNote::SetLineObj2(Node* go) {
  SCRIPTED(LongNote, SetLineObj2, go);
  lineObj2 = ResetColorAndShow(go);
}

void LongNote::SetPointObj1(Node* go) {
  SCRIPTED(LongNote, SetPointObj1, go);
  pointObj1 = ResetColorAndShow(go);
}

void LongNote::SetPointObj2(Node* go) {
  SCRIPTED(LongNote, SetPointObj2, go);
  pointObj2 = ResetColorAndShow(go);
}

void LongNote::SetArrowObj(Node* go) {
  SCRIPTED(LongNote, SetArrowObj, go);
  arrowObj = ResetColorAndShow(go);
}

void LongNote::SetEndObj(Node* go) {
  SCRIPTED(LongNote, SetEndObj, go);
  endObj = ResetColorAndShow(go);
}

void LongNote::SetStartObj(Node* go) {
  SCRIPTED(LongNote, SetStartObj, go);
  startObj = ResetColorAndShow(go);
}

void LongNote::SetJudgeObj(Node* go) {
  SCRIPTED(LongNote, SetJudgeObj, go);
  ResetRingSize(go);
  judgeObj = ResetColorAndShow(go);
}

void LongNote::SetHoldObj(Node* go) {
  SCRIPTED(LongNote, SetHoldObj, go);
  PaintBar(go, kWhite);
  if (go) go->SetActive(true);
  holdBarObj = go;
}

void LongNote::SetPointObjs(std::vector<Ref<Node>> gos) {
  SCRIPTED(LongNote, SetPointObjs, gos);
  // Must run before the move, which leaves gos empty. Null entries are allowed and stay in the
  // list.
  for (auto& go : gos) ResetColorAndShow(go.get());
  pointObjs = std::move(gos);
}

void LongNote::SetLineObjs(std::vector<Ref<Node>> gos) {
  SCRIPTED(LongNote, SetLineObjs, gos);
  for (auto& go : gos) ResetColorAndShow(go.get());
  lineObjs = std::move(gos);
}

void LongNote::SetFinger(Node* go) {
  SCRIPTED(LongNote, SetFinger, go);
  fingerObj = Finger(go, "pic_yingdao_shouzhi");
}

void LongNote::SetFinger2(Node* go) {
  SCRIPTED(LongNote, SetFinger2, go);
  fingerObj2 = Finger(go, "pic_yingdao_shouzhi2");
  if (auto* finger = WidgetOf(go)) finger->SetAlpha(kSecondFingerAlpha);
}

// Visits all objects but the bar and the fingers.
template <class F>
void LongNote::ForEachPart(F visit) const {
  for (auto& part : {noteObj, lineObj1, lineObj2, pointObj1, pointObj2, arrowObj, judgeObj, endObj, startObj})
    if (part) visit(part.get());
  for (auto* parts : {&pointObjs, &lineObjs})
    for (auto& part : *parts)
      if (part) visit(part.get());
}

// Greys this note and those that follow it in the chain, leaving earlier ones as they are: in A,
// B, C a miss on B greys B and C. NextNote must end in null, or the loop would not stop.
void LongNote::OnMiss() {
  SCRIPTED(LongNote, OnMiss);
  for (LongNote* note = this; note; note = note->NextNote()) {
    note->notestate = NOTESTATE::NOTESTATE_MISSED;
    note->ForEachPart([](Node* part) { Paint(part, kMissed); });
    PaintBar(note->holdBarObj.get(), kMissed);
  }
}

// Shows or hides the whole chain, whichever of its notes is asked. Hiding C in A, B, C, D changes
// C, then D, then B and A. This relies on linked notes sharing one state, because each walk stops
// at the first note that already has it.
void LongNote::setVisible(bool show) {
  SCRIPTED(LongNote, setVisible, show);
  auto change = [show](LongNote* note) {
    // False ends a walk, either at the end of the chain or at a note already in the wanted state.
    // The second case would also stop a chain that closes in a ring.
    if (!note || note->_setVisible == show) return false;
    note->_setVisible = show;
    note->ForEachPart([show](Node* part) { part->SetActive(show); });
    // ForEachPart leaves these three out.
    for (auto& part : {note->holdBarObj, note->fingerObj, note->fingerObj2})
      if (part) part->SetActive(show);
    return true;
  };
  if (!change(this)) return;
  for (LongNote* note = NextNote(); change(note);) note = note->NextNote();
  for (LongNote* note = LastNote(); change(note);) note = note->LastNote();
}
