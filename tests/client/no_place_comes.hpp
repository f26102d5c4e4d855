#pragma once

// A client script that simulates missing places: only the square is packaged, and downloads fail.
inline constexpr const char* kNoPlaceComes = R"(
  local fetch = body(OptionalFiles, 'Fetch')
  function OptionalFiles.Fetch(owner, path, done, progress)
    if path == 'Community2.scene' then return fetch(owner, path, done, progress) end
    TimerManager.Instance:AddTimer(0.5, function() done(false) end, {})
  end)";
