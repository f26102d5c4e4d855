/*
 * Enabled players sit in a shared list that one callback in the world's Animate phase walks,
 * moving each playing entry on by the frame time multiplied by its speed. A step samples the clip
 * into the player's own pose, writes the nodes that the clip touched and then raises the events
 * passed on the way. Play marks one entry and clears the others, so a new clip replaces the old
 * one without a blend.
 */
#include "engine/animation/clip_player.hpp"

#include "engine/base/missing.hpp"
#include "engine/objects/world.hpp"

CLASS(ClipPlayer, Component);
FIELDS(ClipPlayer, clips, playOnShow);
METHODS(ClipPlayer, AddClip, HasClip, GetClip, Play, Stop, IsPlaying, SetSpeed, GetSpeed, SetTime);

namespace {
// Holds raw pointers, so a player has to leave in OnDisable before it is destroyed.
std::vector<ClipPlayer*> active;
}

void ClipPlayer::AdvanceAll() {
  // An index stays valid if an event raised by Advance enables another player and the list grows;
  // an iterator would not.
  for (std::size_t i = 0; i < active.size(); ++i) active[i]->Advance(Time::Frame());
}

void ClipPlayer::Wake() {
  for (auto& clip : clips) {
    // For "ui/Open.anim", `from` is 3 and the last dot is at 7, which gives "Open". Without a
    // slash, npos + 1 wraps to 0 and the name starts at the first character.
    auto from = clip->path.find_last_of('/') + 1;
    AddClip(clip, clip->path.substr(from, clip->path.find_last_of('.') - from));
  }
}

void ClipPlayer::OnEnable() {
  // The static makes the first enabled player register the callback for all of them.
  static const bool joined = (World::On(World::Phase::Animate, "clips", AdvanceAll), true);
  static_cast<void>(joined);
  active.push_back(this);
  if (!playOnShow.empty()) Play(playOnShow);
}
void ClipPlayer::OnDisable() {
  std::erase(active, this);
  Stop();
}

ClipPlayer::Entry* ClipPlayer::Find(std::string_view name) {
  for (auto& entry : entries)
    if (name.empty() || entry.name == name) return &entry;
  return nullptr;
}

void ClipPlayer::AddClip(std::shared_ptr<AnimationClip> clip, std::string name) {
  // An empty name has to bypass Find, which would return the first entry and have its clip
  // replaced.
  if (Entry* known = name.empty() ? nullptr : Find(name))
    known->clip = std::move(clip);
  else
    entries.push_back({std::move(name), std::move(clip)});
}
bool ClipPlayer::HasClip(std::string name) const { return Find(name) != nullptr; }
std::shared_ptr<AnimationClip> ClipPlayer::GetClip(std::string name) const {
  auto* entry = Find(name);
  return entry ? entry->clip : nullptr;
}

void ClipPlayer::Play(std::string name) {
  Entry* entry = Find(name);
  if (!entry) return Missing::Report("clip", name + " at " + node->name);
  for (auto& other : entries) other.playing = &other == entry;
  // A clip played backwards starts from its end.
  entry->time = entry->speed < 0 ? entry->clip->length : 0;
  entry->fresh = true;
}
void ClipPlayer::Stop(std::string name) {
  for (auto& entry : entries)
    if (name.empty() || entry.name == name) entry.playing = false;
}
bool ClipPlayer::IsPlaying(std::string name) const {
  return std::any_of(entries.begin(), entries.end(), [&](const Entry& entry) {
    return entry.playing && (name.empty() || entry.name == name);
  });
}
void ClipPlayer::SetSpeed(std::string name, float speed) {
  if (Entry* entry = Find(name)) entry->speed = speed;
}
float ClipPlayer::GetSpeed(std::string name) const {
  auto* entry = Find(name);
  return entry ? entry->speed : 0;
}
void ClipPlayer::SetTime(std::string name, float seconds) {
  // Events between the old and the new time are not raised, as the next step counts from the new
  // time.
  if (Entry* entry = Find(name)) entry->time = seconds;
}

void ClipPlayer::Advance(float seconds) {
  for (std::size_t i = 0; i < entries.size(); ++i) {
    if (!entries[i].playing) continue;
    // This copy keeps the clip alive if an event replaces it in its entry.
    auto clip = entries[i].clip;
    float before = entries[i].time, length = clip->length, now = before + seconds * entries[i].speed;
    bool loops = clip->loop && length > 0, over = !loops && (now >= length || now < 0);
    // Adding `length` first brings a small negative time into range: with length 2, -0.1 becomes
    // 1.9 and 2.1 becomes 0.1.
    entries[i].time = loops ? std::fmod(now + length, length) : std::clamp(now, 0.0f, length);
    // Set before the events are raised, so that a Play called by one of them is not undone.
    entries[i].playing = !over;
    pose.SetRoot(node);
    pose.Begin();
    pose.Add(clip, entries[i].time);
    pose.Write(false);
    // RaiseEvents leaves out its lower bound, so the first step after Play starts slightly earlier
    // to include an event at time 0.
    Pose::RaiseEvents(*node, *clip, std::exchange(entries[i].fresh, false) ? before - 0.001f : before, now);
    // After a wrap the start of the clip is still due: with length 1, a step from 0.9 to 1.1
    // raises (0.9, 1.1] and then (-1, 0.1].
    if (loops && now >= length) Pose::RaiseEvents(*node, *clip, -1, now - length);
  }
}
