-- Puts facts about players into words and pictures, for all windows.

Profile = { firstDaysOfSigns = { 20, 19, 21, 20, 21, 21, 23, 23, 23, 23, 22, 22 } }  -- by the month in which each begins

local kSigns = { 'aquarius', 'pisces', 'aries', 'taurus', 'gemini', 'cancer', 'leo', 'virgo', 'libra', 'scorpio',
                 'sagittarius', 'capricorn' }
local kLevelTables = { Charm = '_charmLevelExpDatas', Popularity = '_popularLevelExpDatas', Riches = '_consumeLevelExpDatas' }
local kUnknown, kMedals = '-', 3
local kRoomForThrone = Vector3(0, -0.25, 2.2)
local kTurned = { width = 230, height = 300 }  -- size of the area in which a finger turns the avatar

-- Returns the parts of a text that are separated by "|".
function Profile.Choices(key)
  local choices = {}
  for choice in Text(key):gmatch '[^|]+' do choices[#choices + 1] = choice end
  return choices
end

function Profile.Grouped(number)
  return (tostring(number):reverse():gsub('%d%d%d', '%0,'):reverse():gsub('^(%-?),', '%1'))
end

function Profile.IsOwn(usersn) return usersn == RoleManager.Instance:UID() end

-- Shows a medal for the first three places, else the number. 0 is no place.
function Profile.ShowPlace(medal, label, place)
  local hasMedal = place >= 1 and place <= kMedals
  medal:SetSprite(hasMedal and 'rank_' .. place or '')
  label.text = hasMedal and '' or place > 0 and tostring(place) or kUnknown
end

-- Returns all points of Charm, Popularity or Riches: records have the level, and the points within it.
function Profile.Amount(kind, level, points)
  local sizes = DataManager.Instance[kLevelTables[kind]]:GetUnits()
  for below = 1, math.min(level - 1, #sizes) do points = points + sizes[below] end
  return Profile.Grouped(points)
end

function Profile.SignOf(day, month)  -- returns 1 for the sign that begins in January
  return day >= Profile.firstDaysOfSigns[month] and month or (month + 10) % 12 + 1
end

-- Returns a star sign's name and its sprite.
function Profile.StarSign(sign)
  if not kSigns[sign] then return kUnknown, '' end
  return Profile.Choices 'page_star_signs'[sign], 'zodiac_' .. kSigns[sign]
end

-- Returns a birthday as noon in UTC, which is the same day nearly everywhere. The 31st of February is a day in March.
function Profile.BirthdayOf(year, month, day)
  local date = { year = year, month = month, day = day, hour = 12 }
  os.time(date)  -- sets `date.yday`
  local days = (date.year - 1970) * 365 + (date.year - 1969) // 4 + date.yday - 1
  return days * 24 * 3600 + 12 * 3600
end

-- Returns the date of a birthday, or nil if the birthday is not given, or is no date.
function Profile.Date(seconds)
  local isDate, date = pcall(os.date, '!*t', seconds)
  return seconds ~= 0 and isDate and date or nil
end

function Profile.Birthday(seconds)
  local date = Profile.Date(seconds)
  return date and Text('page_date', date.day, Profile.Choices 'page_months'[date.month]) or kUnknown
end

function Profile.City(city) return city ~= '' and city or kUnknown end
function Profile.Motto(motto) return motto ~= '' and motto or Text 'page_no_motto' end

-- Returns the nick of a player's partner, or nil.
function Profile.Partner(usersn, couple)
  if not couple or couple.coupleid == 0 then return end
  return couple.malesn == usersn and couple.femalenick or couple.malenick
end

local kBoy, kGirl = Color(0.05, 0.56, 0.53, 1), Color(0.63, 0.25, 0.77, 1)
local kBoyOnDark, kGirlOnDark = Color(0.31, 0.88, 0.79, 1), Color(0.8, 0.6, 0.96, 1)

function Profile.ShowGender(sprite, gender, isOnDark)
  local isGirl = gender == Gender.Girl
  sprite:SetSprite(isGirl and 'sign_female' or 'sign_male')
  sprite:SetColor(isOnDark and (isGirl and kGirlOnDark or kBoyOnDark) or isGirl and kGirl or kBoy)
end

-- Moves the avatar of RoleBoardWindow into `frame`, between its children TopLeft and BottomRight. `data` changes the player.
function Profile.ShowFigure(frame, data)
  if data then
    Qm.UIManager.CloseWindow('RoleBoardWindow', true)
    Qm.UIManager.OpenWindow('RoleBoardWindow', { data })
  end
  local board, drag = Qm.UIManager.GetWindow 'RoleBoardWindow', Qm.UIManager.GetWindow 'DragRoleBoardWindow'
  if not board or not drag then return end
  board:Part('Role', 'Role'):ShowName(false, true)
  if data and data:BaozuoID() ~= 0 then board.Root:SetLocalPosition(kRoomForThrone) end
  local picture, size = board.Root:Parent():GetComponent 'Viewport', frame:GetComponent 'Widget'
  picture.topLeft, picture.bottomRight = frame:Find 'TopLeft', frame:Find 'BottomRight'
  local aside, above = (size:Width() - kTurned.width) // 2, (size:Height() - kTurned.height) // 2
  drag:Part('Widget', 'Mask/DragPanel'):SetAnchor(frame, aside, above, -aside, -above)
end
