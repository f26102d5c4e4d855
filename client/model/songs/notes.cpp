#include "client/model/songs/notes.hpp"

#include "engine/base/sort.hpp"

RECORD(ShortNote);
FIELDS(ShortNote, keyIndex, noteNum, noteLine, noteObj, judgeObj, fingerObj, notePos, judgedLine, notestate);
METHODS(ShortNote, KeyIndex, NoteNum, Line, NoteObject, JudgeObject, FingerObject, NotePos, JudgedLine);
RECORD(LongNote);
FIELDS(LongNote, keyIndex, noteNum, startLine, endLine, notePos, longPos, nextLongNote, lastLongNote, noteObj,
       lineObj1, lineObj2, pointObj1, pointObj2, arrowObj, judgeObj, holdBarObj, pointObjs, lineObjs, endObj,
       startObj, fingerObj, fingerObj2, touchID, judgeNum, notestate, _setVisible);
METHODS(LongNote, KeyIndex, NoteNum, StartLine, EndLine, NextNote, LastNote, NotePos, LongPos, TouchID,
        JudgeNum, NoteObject, LineObject1, LineObject2, PointObject1, PointObject2, ArrowObject, JudgeObject,
        HoldBarObject, PointObjects, LineObjects, EndObject, StartObject, FingerObject, FingerObject2,
        SetNextNote, SetLastNote);
FIELDS(BpmNote, noteLine, noteBpm);
FIELDS(BreakNote, startLine, endLine, isShowTime);
RECORD(NotesInfo);
FIELDS(NotesInfo, shortNotes, longNotes, bpmNotes, breakNotes);

// Link by link: a chart from outside may chain more segments than the stack has room for.
LongNote::~LongNote() {
  while (nextLongNote && nextLongNote.use_count() == 1)
    nextLongNote = std::exchange(nextLongNote->nextLongNote, {});
}

void NotesInfo::SortNotes() {
  Sort(shortNotes, [](auto& a, auto& b) { return a->noteLine <=> b->noteLine; });
  Sort(longNotes, [](auto& a, auto& b) { return a->startLine <=> b->startLine; });
  Sort(bpmNotes, [](auto& a, auto& b) { return a->noteLine <=> b->noteLine; });
  Sort(breakNotes, [](auto& a, auto& b) { return a->startLine <=> b->startLine; });
}
