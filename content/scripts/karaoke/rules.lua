-- Points and prices for singing. The server reads them, too.

GlobalConfig.Tune {
  SING_SCORE = 0,  -- points before the first line
  SING_PERFECT2 = 1000,  -- points for a perfect line
  SING_RANK_S = 9300,  -- ten-thousandths of the highest score at which the bar is full
  SING_PRAISE = 2,  -- popularity for a like
  COMMENT_CD = 10,  -- seconds from one like or dislike to the next

  ANCHOR_STARS = 6,  -- karaoke stars that give a player a room of their own
  ANCHOR_SONGS_PER_LEVEL = 10,
}
GlobalConfig.Add {
  ANCHOR_COST_limit = 10, ANCHOR_COST_1 = 30, ANCHOR_COST_2 = 60, ANCHOR_COST_3 = 100,  -- minimum; maximum by level
  SING_MONEY_POPULAR = 2,  -- popularity for each diamond of a request that is sung
}

-- A tap on the stars counts as a tap on the song's cell.
function SingSongItem:OnClickStar() self:OnClickItem() end

-- Makes the song the player's choice in the room.
function SingSongData:Select()
  local room = Room.CurrentRoom()
  if room then (room.anchorInfo and Room.AnchorSelectSongReq or Room.SelectSongReq)(self:ID()) end
end
