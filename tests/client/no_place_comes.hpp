#pragma once

// A script for the game: as if the package had no place but the square, and the update server gave none.
inline constexpr const char* kNoPlaceComes = R"(
  local fetch = body(OptionalFiles, 'Fetch')
  function OptionalFiles.Fetch(owner, path, done, progress)
    if path == 'Community2.scene' then return fetch(owner, path, done, progress) end
    TimerManager.Instance:AddTimer(0.5, function() done(false) end, {})
  end)";
