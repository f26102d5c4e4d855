-- How many recordings a player may share at a time, for the server too.
GlobalConfig.Tune { SHARED_SONGS_MAX = 20, SHARED_DANCES_MAX = 20 }
