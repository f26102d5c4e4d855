#pragma once
// A chart's notes, with the widgets that display them. Charts measure time in lines: eighths of a beat.
#include "engine/base/held.hpp"
#include "engine/common.hpp"

ENUM(DanceKeyIndex, DKI_Left4, DKI_Left3, DKI_Left2, DKI_Left1, DKI_Right4, DKI_Right3, DKI_Right2,
     DKI_Right1);
ENUM(NOTESTATE, NOTESTATE_UNJUDGED, NOTESTATE_JUDGED, NOTESTATE_INJUDGE, NOTESTATE_MISSED = -1,
     NOTESTATE_OVER = -2);
// Same values as Qm::PANJUNG, so judgements are sent unconverted.
ENUM(DanceScore, DS_Miss, DS_Bad, DS_Cool, DS_Great, DS_Perfect, DS_Num, DS_TaiguHit);

constexpr int kDanceKeys = 8, kLinesPerBeat = 8;
constexpr int kBombNote = 255, kRollNote = 7;  // numbers of a short and of a long note

// A note to tap, or a bomb to avoid.
class ShortNote : public Object {
 public:
  ShortNote(DanceKeyIndex index, int line, int num, float x = 0, float y = 0)
      : keyIndex(index), noteNum(num), noteLine(line), notePos(x, y) {}

  DanceKeyIndex keyIndex;
  int noteNum, noteLine;
  Ref<Node> noteObj, judgeObj, fingerObj;
  Vector2 notePos;       // in a bubble chart's playfield
  float judgedLine = 0;  // position of the judge line at the hit
  NOTESTATE notestate = NOTESTATE::NOTESTATE_UNJUDGED;

  DanceKeyIndex KeyIndex() const { return keyIndex; }
  int NoteNum() const { return noteNum; }
  int Line() const { return noteLine; }
  Maybe<Node> NoteObject() const { return noteObj.get(); }
  Maybe<Node> JudgeObject() const { return judgeObj.get(); }
  Maybe<Node> FingerObject() const { return fingerObj.get(); }
  Vector2 NotePos() const { return notePos; }
  float JudgedLine() const { return judgedLine; }

  void SetObj(Node* go, Node* go1);  // sets the note's widget and its ring; either may be null
  void SetFinger(Node* go);
  void OnMiss();
};

// A held note or, in drum mode, a roll; in bubble mode, it may slide along a path. Segments may form a chain,
// also across keys: its head owns the rest.
class LongNote : public Object {
 public:
  LongNote(DanceKeyIndex index, int start, int end, int num, float x = 0, float y = 0,
           std::vector<Vector2> longpos = {})
      : keyIndex(index),
        noteNum(num),
        startLine(start),
        endLine(end),
        notePos(x, y),
        longPos(std::move(longpos)) {}

  DanceKeyIndex keyIndex;
  int noteNum, startLine, endLine;
  Vector2 notePos;
  std::vector<Vector2> longPos;  // empty without a path
  Held<LongNote> nextLongNote;
  Ref<LongNote> lastLongNote;
  Ref<Node> noteObj, lineObj1, lineObj2, pointObj1, pointObj2, arrowObj, judgeObj, holdBarObj;
  std::vector<Ref<Node>> pointObjs, lineObjs;
  Ref<Node> endObj, startObj, fingerObj, fingerObj2;
  int touchID = 0;   // finger that holds the note
  int judgeNum = 0;  // path points already passed
  NOTESTATE notestate = NOTESTATE::NOTESTATE_UNJUDGED;
  bool _setVisible = true;

  DanceKeyIndex KeyIndex() const { return keyIndex; }
  int NoteNum() const { return noteNum; }
  int StartLine() const { return startLine; }
  int EndLine() const { return endLine; }
  Maybe<LongNote> NextNote() const { return nextLongNote.get(); }
  Maybe<LongNote> LastNote() const { return lastLongNote.get(); }
  Vector2 NotePos() const { return notePos; }
  const std::vector<Vector2>& LongPos() const { return longPos; }
  int TouchID() const { return touchID; }
  int JudgeNum() const { return judgeNum; }
  Maybe<Node> NoteObject() const { return noteObj.get(); }
  Maybe<Node> LineObject1() const { return lineObj1.get(); }
  Maybe<Node> LineObject2() const { return lineObj2.get(); }
  Maybe<Node> PointObject1() const { return pointObj1.get(); }
  Maybe<Node> PointObject2() const { return pointObj2.get(); }
  Maybe<Node> ArrowObject() const { return arrowObj.get(); }
  Maybe<Node> JudgeObject() const { return judgeObj.get(); }
  Maybe<Node> HoldBarObject() const { return holdBarObj.get(); }
  const std::vector<Ref<Node>>& PointObjects() const { return pointObjs; }
  const std::vector<Ref<Node>>& LineObjects() const { return lineObjs; }
  Maybe<Node> EndObject() const { return endObj.get(); }
  Maybe<Node> StartObject() const { return startObj.get(); }
  Maybe<Node> FingerObject() const { return fingerObj.get(); }
  Maybe<Node> FingerObject2() const { return fingerObj2.get(); }

  void SetNextNote(std::shared_ptr<LongNote> note) { nextLongNote = std::move(note); }
  void SetLastNote(const std::shared_ptr<LongNote>& note) { lastLongNote = note.get(); }

  // Each setter but the fingers' shows its widget, coloured white; null is allowed.
  void SetNoteObj(Node* go);
  void SetLineObj1(Node* go);
  void SetLineObj2(Node* go);
  void SetPointObj1(Node* go);
  void SetPointObj2(Node* go);
  void SetArrowObj(Node* go);
  void SetEndObj(Node* go);
  void SetStartObj(Node* go);
  void SetJudgeObj(Node* go);
  void SetHoldObj(Node* go);
  void SetPointObjs(std::vector<Ref<Node>> gos);
  void SetLineObjs(std::vector<Ref<Node>> gos);
  void SetFinger(Node* go);
  void SetFinger2(Node* go);

  void OnMiss();               // marks this segment and all after it
  void setVisible(bool show);  // applies to the whole chain

  ~LongNote() override;

 private:
  template <class F>
  void ForEachPart(F visit) const;
};

struct BpmNote : Object {
  BpmNote(int line, float bpm) : noteLine(line), noteBpm(bpm) {}
  int noteLine;
  float noteBpm;
  int Line() const { return noteLine; }
  float Bpm() const { return noteBpm; }
};

// A stretch without notes: a pause or a show time.
struct BreakNote : Object {
  BreakNote(int startline, int endline, bool isshowtime)
      : startLine(startline), endLine(endline), isShowTime(isshowtime) {}
  int startLine, endLine;
  bool isShowTime;
  int StartLine() const { return startLine; }
  int EndLine() const { return endLine; }
  bool IsShowTime() const { return isShowTime; }
};

using ShortNotes = std::vector<std::shared_ptr<ShortNote>>;
using LongNotes = std::vector<std::shared_ptr<LongNote>>;
using BpmNotes = std::vector<std::shared_ptr<BpmNote>>;
using BreakNotes = std::vector<std::shared_ptr<BreakNote>>;

// Notes of a chart, as its reader passes them to the note controller.
struct NotesInfo : Object {
  ShortNotes shortNotes;
  LongNotes longNotes;  // the heads of the chains
  BpmNotes bpmNotes;
  BreakNotes breakNotes;

  void AddShortNote(std::shared_ptr<ShortNote> note) { shortNotes.push_back(std::move(note)); }
  void AddLongNote(std::shared_ptr<LongNote> note) { longNotes.push_back(std::move(note)); }
  void AddBpmNote(std::shared_ptr<BpmNote> note) { bpmNotes.push_back(std::move(note)); }
  void SetBreaks(BreakNotes breaks) { breakNotes = std::move(breaks); }
  void SortNotes();  // each list by its lines
  const ShortNotes& GetShorNotes() const { return shortNotes; }
  const LongNotes& GetLongNotes() const { return longNotes; }
  const BpmNotes& GetBpmNotes() const { return bpmNotes; }
  const BreakNotes& GetBreaks() const { return breakNotes; }
};
