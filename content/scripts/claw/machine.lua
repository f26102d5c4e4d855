-- Puts the claw machine before the camera of the 3D interface, and wires its window.

local kTaps = {
  ['TopLeft/Back'] = 'OnClickClose', ['TopLeft/MyToys'] = 'OnClickMyWaWa', ['TopLeft/Ranking'] = 'OnClickRank',
  ['TopLeft/Swap'] = 'OnClickJiFen', ['TopRight/Event'] = 'OnClickGotoActivity', ['TopRight/Rules'] = 'OnClickOpenTip',
  ['BottomRight/Start'] = 'OnClickStart', ['BottomRight/Grab'] = 'OnClickGrap',
}

local kWiderView = 1.26  -- widens the camera's angle, so that the machine's roof is in view

local function takeCamera(self)
  local camera = ThreeDUI.Instance.Camera3D
  self.CameraGo = camera
  self.CameraOriPos, self.CameraOriRotation = camera.node.localPosition, camera.node:LocalAngles()
  self.CameraOriClipOfFar, self.CameraOriFOV = camera.farClip, camera.fieldOfView
  camera.node:SetLocalPosition(self.CameraStartPos)
  camera.node:SetLocalAngles(self.CameraStartRotation)
  camera.farClip, camera.fieldOfView = self.CameraStartClipOfFar, self.CameraStartFOV * kWiderView
end

local function fingersOf(node, found)
  if node.name:find '^touch_finger' then found[#found + 1] = node:GetComponent 'Collider' end
  for i = 0, node:ChildCount() - 1 do fingersOf(node:Child(i), found) end
  return found
end

local function placeMachine(self)
  local stage = ThreeDUI.Instance.node
  local machine = PrefabManager.Load('wawaji/machine', stage)
  Helper.SetLayer(machine, stage.layer)
  local claw = machine:Find 'claw'
  self.WawaJi, self.ZhuaZi, self.WaWaJiRotationPos = machine, claw, machine:Find 'pivot'
  self.zhuaziOriPos, self.ZhuaZiAnim = claw.localPosition, claw:GetComponent 'Animator'
  self.zhuaZiBoxCollider = fingersOf(claw, {})
  self.checkIfGetWawa = claw:Find 'grip':AddComponent 'CatchWaWa'
  self.mGotWaWaControl = machine:Find 'chute':AddComponent 'GotWaWa'
end

function WaWaJiWindow:InitElement()
  takeCamera(self)
  placeMachine(self)
  self.timeCoundDown = self:Part('WaWaJiCountDown', 'TopRight/Refill/Time')
  self.sprStart, self.btnStartEffect = self:Part('Sprite', 'BottomRight/Start'), self:Part('EffectTarget', 'BottomRight/Start/Glow')
  self.sprGrap, self.btnGrapEffect = self:Part('Sprite', 'BottomRight/Grab'), self:Part('EffectTarget', 'BottomRight/Grab/Glow')
  self.coinSpr = { self:GetChild 'Coin1', self:GetChild 'Coin2', self:GetChild 'Coin3' }
  for path, operation in pairs(kTaps) do self:OnTap(path, function() self[operation](self) end) end
  self:ListenerOf 'Machine':SetDrag(function(area, delta) self:OnDargWawaJi(area, delta) end)
end

local update = body(WaWaJiWindow, 'OnUpdate')
function WaWaJiWindow:OnUpdate(seconds)
  self:GetChild 'TopRight/Event/RedDot':SetActive(Events.HaveReward())
  self:GetChild 'TopLeft/Swap/Dot':SetActive(ClawRewards.Wait())
  return update(self, seconds)
end
