/*
 * Judges the voice against the notes and fills the cells that it hits. A note is sized by SetNote
 * and then updated with the song time and the voice's lane until it reports that it is judged; its
 * hits can then be counted. Bars can also be pooled: the bag resets a bar when handing it out, and
 * a positioned note borrows one only while shown, setting its data anew each time.
 */
#include "client/karaoke/round/sing_note.hpp"

CLASS(SingNote, LuaBehaviour);
FIELDS(SingNote, _background, _fillAll, _fillLeft, _fillCenter, _fillRight, missedSprite, _note, _width,
       _length, _shortDuration, _posx, _hited);
METHODS(SingNote, AllNoteNum, HitNoteNum);
RECORD(SingNoteBag);
CONSTRUCTOR(SingNoteBag, Node*, Node*, bool, int);
RECORD(SingNoteCon);
CONSTRUCTOR(SingNoteCon, std::shared_ptr<SingNoteBag>, float, float);

namespace {
// Lanes are 1 apart, so their ranges overlap: a voice at 2.5 hits both lane 2 and lane 3.
constexpr float kLaneTolerance = 0.8f;
constexpr int kCentersInAdvance = 10;
}  // namespace

void SingNote::StoreInitialLook() {
  // Runs once, before the first change to the bar; later calls would store altered widths as the
  // initial ones.
  if (std::exchange(_init, true)) return;
  bgwidth = _background->Width();
  centerwidth = _fillAll->Need<Sprite>()->Width();
  firstSprite = _background->SpriteName();
}

void SingNote::SetNote(BmsNote note, float shortDuration, int width) {
  SCRIPTED(SingNote, SetNote, note, shortDuration, width);
  StoreInitialLook();
  _note = note;
  _shortDuration = shortDuration;
  _width = width;
  // Rounds to whole cells, since the quotient may fall just short: 0.374 s in sixteenths of 0.125
  // s is 2.99, which gives 3.
  _length = static_cast<int>(note.FDuration() / shortDuration + 0.5f);
  _background->SetWidth(width * _length);
}

bool SingNote::UpdateNote(float musicTime, float voice) {
  SCRIPTED(SingNote, UpdateNote, musicTime, voice);
  // A note is judged from half a sixteenth before its start to half a sixteenth after its end.
  // Before that it waits; after it, the note is over whether hit or not.
  const float half = _shortDuration / 2;
  if (musicTime < _note.Time() - half) return false;
  if (musicTime > _note.FEnd() + half) {
    if (_hited.empty() && !missedSprite.empty()) _background->SetSprite(missedSprite);
    return true;
  }
  // Level 0 is lane 1, because 0 is the bottom of the scale.
  if (std::abs(static_cast<float>(_note.Level() + 1) - voice) > kLaneTolerance) return false;
  // A single cell is complete with its first hit, so the note needn't wait for its end.
  if (_length == 1) {
    _hited = {0};
    _fillAll->Need<Sprite>()->SetWidth(_width);
    _fillAll->SetActive(true);
    return true;
  }
  // Marks the cells at both edges of the tolerance. For a note at 2.0 with four cells of 0.25 s,
  // the time 2.5 gives 2.375 and 2.625, which fill cells 1 and 2.
  Mark(musicTime - half);
  Mark(musicTime + half);
  return false;
}

void SingNote::Mark(float time) {
  const auto cell = static_cast<int>((time - _note.Time()) / _shortDuration);
  // The cast rounds towards zero, so a time just before the note would also give cell 0; the first
  // test rejects it. Skipping cells already hit keeps the hits from exceeding the length.
  if (time <= _note.Time() || cell >= _length || std::ranges::count(_hited, cell)) return;
  _hited.push_back(cell);
  FillLongNote(cell);
}

void SingNote::FillLongNote(int index) {
  SCRIPTED(SingNote, FillLongNote, index);
  // The pools are made at the first hit of a long note, as many notes may need none. A note of six
  // cells prepares one left end, one right end and four centres.
  if (!_fillleftcon) {
    _fillleftcon = std::make_shared<ObjectPool>(_fillLeft.get(), node, 1);
    _fillrightcon = std::make_shared<ObjectPool>(_fillRight.get(), node, 1);
    _fillcentercon =
        std::make_shared<ObjectPool>(_fillCenter.get(), node, std::clamp(_length - 2, 0, kCentersInAdvance));
  }
  // The pieces overlap by one unit, which closes the seams.
  const bool isFirst = index == 0, isLast = index == _length - 1;
  Node* piece = (isFirst ? _fillleftcon : isLast ? _fillrightcon : _fillcentercon)->GetItem();
  piece->SetLocalPosition({static_cast<float>(index * _width) - (isFirst ? 0 : isLast ? 1 : 0.5f), 0, 0});
  piece->Need<Sprite>()->SetWidth(_width + 1);
}

void SingNote::SetVisible(bool visible) {
  SCRIPTED(SingNote, SetVisible, visible);
  if (node->Active() != visible) node->SetActive(visible);
}

// Restores the bar's look and clears its hits, but keeps the old note, length and cell width, so
// SetNote has to follow before the bar is used again.
void SingNote::ReInit() {
  SCRIPTED(SingNote, ReInit);
  StoreInitialLook();
  _hited.clear();
  _background->SetSprite(firstSprite);
  _background->SetWidth(bgwidth);
  _fillAll->SetActive(false);
  _fillAll->Need<Sprite>()->SetWidth(centerwidth);
  for (auto* pool : {_fillleftcon.get(), _fillcentercon.get(), _fillrightcon.get()})
    if (pool) pool->FreeAll();
}

// The pool of notes

SingNoteBag::SingNoteBag(Node* prab, Node* parent, bool visible, int initdata)
    : _prab(prab), _parent(parent), _visible(visible) {
  for (int i = 0; i < initdata; ++i) CreateItem();
}

void SingNoteBag::CreateItem() {
  SCRIPTED(SingNoteBag, CreateItem);
  Node* bar = PrefabManager::Instantiate(_prab.get(), _parent.get());
  // If the bag doesn't manage visibility, free bars stay active at their parent's origin.
  bar->SetActive(!_visible);
  if (!_visible) bar->SetLocalPosition(Vector3(0));
  _freelist.emplace_back(bar->Get<SingNote>());
}

SingNote* SingNoteBag::GetItem() {
  SCRIPTED(SingNoteBag, GetItem);
  if (_freelist.empty()) {
    CreateItem();
    LogError("create new item");
  }
  const Ref<SingNote> note = _freelist.front();
  _freelist.pop_front();
  if (_visible) note->SetVisible(true);
  note->ReInit();
  return note.get();
}

// The bar goes back as it is; GetItem resets it when it is next taken.
void SingNoteBag::FreeItem(SingNote* note) {
  SCRIPTED(SingNoteBag, FreeItem, note);
  if (_visible) note->SetVisible(false);
  _freelist.emplace_back(note);
}

SingNoteCon::SingNoteCon(std::shared_ptr<SingNoteBag> bag, float posx, float posy)
    : _bag(std::move(bag)), _posx(posx), _posy(posy) {}

void SingNoteCon::SetNote(BmsNote note, float shortDuration, int width) {
  SCRIPTED(SingNoteCon, SetNote, note, shortDuration, width);
  _note = note;
  _shortDuration = shortDuration;
  _width = width;
}

bool SingNoteCon::UpdateNote(float musicTime, float voice) {
  SCRIPTED(SingNoteCon, UpdateNote, musicTime, voice);
  // Judging needs a bar, so one is borrowed first if the note has none.
  SetVisible(true);
  return _singnote->UpdateNote(musicTime, voice);
}

void SingNoteCon::SetVisible(bool visible) {
  SCRIPTED(SingNoteCon, SetVisible, visible);
  // Holding a bar is what being shown means, so repeated calls change nothing. Hiding gives up the
  // bar and its hits: a note shown again starts unhit.
  if (visible == static_cast<bool>(_singnote)) return;
  if (!visible) return _bag->FreeItem(std::exchange(_singnote, nullptr).get());
  _singnote = _bag->GetItem();
  _singnote->SetNote(_note, _shortDuration, _width);
  _singnote->node->SetLocalPosition({_posx, _posy, 0});
}
