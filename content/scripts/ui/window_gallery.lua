-- Boxes, tips, a banner, a menu, lists and moving texts, for a look: ./gallery WindowGallery

WindowGallery = class(WindowScript)

local function open(name, ...) return Qm.UIManager.OpenWindow(name, { ... }) end
local function tip(text) TopUI.Instance:ShowTip(text, 0.5, nil) end
local function answered(yes) tip(yes and 'Yes!' or 'Not now') end

local boxes = {}
function boxes.Notice() open('MessageBoxWindow', 'The lanterns are lit.') end
function boxes.Question() open('MessageBoxWindow', 'Dance with Noor?', 'She has saved you the yellow place.', answered) end
function boxes.CountDown() open('MessageBoxCountDownWindow', 'Everybody is ready. Shall we start?', 9, answered) end
function boxes.Above() open('MessageBoxWindow2', 'This one lies above everything.', function() tip 'Closed' end) end
function boxes.Price() open('MessageBoxChatSettingWindow', '25', 'Sunset bubble', '30', answered) end
function boxes.Short() open('MessagePersonalTip', 'Kofi has sent you a lantern.') end
function boxes.Quit() open('QuitAppWindow', Text(268), answered) end
function boxes.Tip() tip 'Not everyone is ready yet' end
function boxes.Tips() tip 'One' tip 'Two' tip 'Three' end
function boxes.Wait()
  open 'MaskWindow'
  TimerManager.Instance:AddTimer(2, function() Qm.UIManager.CloseWindow('MaskWindow', true) end, {})
end
function boxes.Menu(button)
  local entries = {}
  for i, name in ipairs { 'Whisper', 'Invite', 'Visit' } do
    entries[i] = MenuButton { _name = name, _callBack = function(who) tip(name .. ' ' .. who) end }
  end
  local found, place = Helper.TryGetClickButtonPosition(button, Vector2(0, 0))
  open('PopupMenuWindow', found and place or Vector2(300, 300), entries, 'Noor')
end
function boxes.Banner()
  TopUI.BannerId, TopUI.BannerType, TopUI.RollTimes, TopUI.BanerVipLv = 0, Qm.HENGFU_TYPE.HENGFU_SYSTEM_GM, 2, 4
  TrottingHorseLamp.ins:AddContent(HorseLampMsg { _msg = 'Mika and Sol are getting married on the harbour stage!' })
end

function WindowGallery:OnInit()
  self:On('TopLeft/Back', function() Qm.UIManager.ReturnOpenWindow() end)
  for name, step in pairs(boxes) do self:On('Pages/Boxes/' .. name, step) end
  self:FillLists()
  self:FillTexts()
  self:FillSwitches()
end

function WindowGallery:FillLists()
  local lists = self.window:GetChild 'Pages/Lists'
  local bar = lists:Part('ScrollBar', 'Long/ScrollBar')
  bar:SetBarSize(0.12)
  self.list = LongList(self.window:GetChild 'Pages/Lists/Long/View/Board/element', bar)
  self.list:setData(10000, { function(cell)
    cell.root:Part('Label', 'Name').text = 'Dancer ' .. cell.slot + 1
    cell.root:Part('Label', 'Note').text = 'Lv. ' .. 1 + cell.slot * 7 % 60
  end })

  local toys = {}
  for i = 1, 40 do toys[i] = ({ 'shop', 'bag', 'tasks', 'friends', 'mail', 'pet', 'present' })[i % 7 + 1] end
  lists:Part('UIScrollViewLoop', 'Loop/View'):Init(self.window:GetChild 'Pages/Lists/LoopItem', toys, function(item, toy)
    item:Part('Sprite', 'Icon').sprite = 'menu_' .. toy
    item:Part('Label', 'Label').text = toy
  end)

  -- Dots below the slides. The dot of the visible slide is bright.
  self:Listen(MsgHandle.MH_Dot, MsgAction.MA_Dot, function(pars)
    FillRows(self.window:GetChild 'Pages/Lists/Dots/Dot', { 0, 1, 2 }, function(dot, slide)
      dot:GetComponent('Sprite').color = slide == pars[1] and Color(0.85, 0.51, 0.03, 1) or Color(0.9, 0.8, 0.62, 1)
    end)
  end)
end

function WindowGallery:OnDestroy() destroy(self.list) end

function WindowGallery:FillTexts()
  local texts = self.window:GetChild 'Pages/Texts'
  local talk = texts:Part('MyUILabel', 'Talk/Label')
  talk.text = 'Hello [:(1)] [url=noor][c23a1d]Noor[-][/url] gives you 25[:(102)] and dances [:(2)][:(4)] until the morning [:(9)]'
  talk:SetUserStr 'the text'
  talk:SetCallBack(function(what) tip('You touched ' .. what) end)

  local colors = MultiColorLabelTool()
  colors:SetLabel(texts:Part('Label', 'Colors'), true)
  colors:Begin()
  colors:addStr('Sun ', 'd98307')
  colors:addStr('and ', '74425a')
  colors:addStr('lagoon', '0d6f68')
  colors:End()
  OutLineMultiLabel.setString(texts:Part('Label', 'Outlines/Text'), { 'd20c30', 'Red team ', '316aef', 'Blue team' })

  local months = { 'January', 'February', 'March', 'April', 'May', 'June', 'July', 'August', 'September', 'October',
    'November', 'December' }
  self.drum = RollBorad()
  self.drum:Init(self.window:GetChild 'Pages/Texts/Drum', function(month) tip(month) end)
  self.drum:SetStrList(months, 'June')

  local lines, line = { 'Is this place free?', 'It is yours.', 'What a song!', 'Once more!' }, 0
  self:On('Pages/Texts/Say', function()
    line = line % #lines + 1
    texts:Part('TweenBoard', 'Lines'):AddContent(lines[line])
  end)
end

function WindowGallery:FillSwitches()
  local child = function(path) return self.window:GetChild('Pages/Switches/' .. path) end
  child('Slider'):GetComponent('SliderButton'):SetClickBack(function(on) tip(on and 'On' or 'Off') end)
  child('Pop'):GetComponent('UIButton').scaleOnClick = true
  self:On('Pages/Switches/Brief', function() child('Hint'):SetActive(true) end)
  self:On('Pages/Switches/Walk', function()
    MovePipeLine.Begin(child 'Walker', { Vector3(-130, -150, 0), Vector3(-40, -60, 0), Vector3(-130, 0, 0), Vector3(-130, -150, 0) },
      { 0.6, 0.6, 0.6, 0 }, function() tip 'There and back' end, nil)
  end)
end

function WindowGallery:OnOpen() self.window:StartUpdate() end
function WindowGallery:OnUpdate(seconds) self.drum:Update(seconds) end
