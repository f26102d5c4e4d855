#pragma once
#include "engine/animation/pose.hpp"

// Plays single clips by name on its node's tree.
class ClipPlayer : public Component {
 public:
  std::vector<std::shared_ptr<AnimationClip>> clips;  // from a template, named after their files
  std::string playOnShow;

  void AddClip(std::shared_ptr<AnimationClip> clip, std::string name);
  bool HasClip(std::string name) const;
  std::shared_ptr<AnimationClip> GetClip(std::string name) const;  // null for an unknown name
  void Play(std::string name = {});                                // the first clip if no name
  void Stop(std::string name = {});                                // all clips if no name
  bool IsPlaying(std::string name = {}) const;
  void SetSpeed(std::string name, float speed);
  float GetSpeed(std::string name) const;
  void SetTime(std::string name, float seconds);

  void Wake() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  struct Entry {
    std::string name;
    std::shared_ptr<AnimationClip> clip;
    float speed = 1, time = 0;
    bool playing = false, fresh = false;
  };
  void Advance(float seconds);
  Entry* Find(std::string_view name);  // the first if no name
  const Entry* Find(std::string_view name) const { return const_cast<ClipPlayer*>(this)->Find(name); }
  static void AdvanceAll();

  std::vector<Entry> entries;
  Pose pose;
};
