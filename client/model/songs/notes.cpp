/*
 * Lists the fields and methods of the chart's note types for the engine's record macros, and holds
 * the two operations on notes that need more than a line: freeing a chain of long notes and
 * ordering a chart's notes. A chain is linked through nextLongNote, so it is freed from its head
 * onwards.
 */
#include "client/model/songs/notes.hpp"

#include "engine/base/sort.hpp"

RECORD(ShortNote);
CONSTRUCTOR(ShortNote, DanceKeyIndex, int, int, float, float);
FIELDS(ShortNote, keyIndex, noteNum, noteLine, noteObj, judgeObj, fingerObj, notePos, judgedLine, notestate);
METHODS(ShortNote, KeyIndex, NoteNum, Line, NoteObject, JudgeObject, FingerObject, NotePos, JudgedLine);
RECORD(LongNote);
CONSTRUCTOR(LongNote, DanceKeyIndex, int, int, int, float, float, std::vector<Vector2>);
FIELDS(LongNote, keyIndex, noteNum, startLine, endLine, notePos, longPos, nextLongNote, lastLongNote, noteObj,
       lineObj1, lineObj2, pointObj1, pointObj2, arrowObj, judgeObj, holdBarObj, pointObjs, lineObjs, endObj,
       startObj, fingerObj, fingerObj2, touchID, judgeNum, notestate, _setVisible);
METHODS(LongNote, KeyIndex, NoteNum, StartLine, EndLine, NextNote, LastNote, NotePos, LongPos, TouchID,
        JudgeNum, NoteObject, LineObject1, LineObject2, PointObject1, PointObject2, ArrowObject, JudgeObject,
        HoldBarObject, PointObjects, LineObjects, EndObject, StartObject, FingerObject, FingerObject2,
        SetNextNote, SetLastNote);
RECORD(BpmNote);
CONSTRUCTOR(BpmNote, int, float);
FIELDS(BpmNote, noteLine, noteBpm);
METHODS(BpmNote, Line, Bpm);
RECORD(BreakNote);
CONSTRUCTOR(BreakNote, int, int, bool);
FIELDS(BreakNote, startLine, endLine, isShowTime);
METHODS(BreakNote, StartLine, EndLine, IsShowTime);
RECORD(NotesInfo);
FIELDS(NotesInfo, shortNotes, longNotes, bpmNotes, breakNotes);
METHODS(NotesInfo, AddShortNote, AddLongNote, AddBpmNote, SetBreaks, SortNotes, GetShorNotes, GetLongNotes,
        GetBpmNotes, GetBreaks);

// Iterative: recursion over a long chain could overflow the stack.
LongNote::~LongNote() {
  // The successor's own link is taken over before the successor is released, so it dies with an
  // empty link. In A-B-C, A first takes C from B and B is freed, then C. The loop stops at a
  // segment with another owner, which keeps its tail.
  while (nextLongNote && nextLongNote.use_count() == 1)
    nextLongNote = std::exchange(nextLongNote->nextLongNote, {});
}

// Compares lines alone, so it sets no order between notes on the same line. The comparisons
// dereference their entries, which must not be null.
void NotesInfo::SortNotes() {
  Sort(shortNotes, [](auto& a, auto& b) { return a->noteLine <=> b->noteLine; });
  Sort(longNotes, [](auto& a, auto& b) { return a->startLine <=> b->startLine; });
  Sort(bpmNotes, [](auto& a, auto& b) { return a->noteLine <=> b->noteLine; });
  Sort(breakNotes, [](auto& a, auto& b) { return a->startLine <=> b->startLine; });
}
