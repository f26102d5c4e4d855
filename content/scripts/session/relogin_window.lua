-- The opening of the window that signs in over a new connection. Its request is sent once the new key is there.

function ReloginWindow:OnOpen(pars)
  self.mode, self.server, self.username, self.passwd = pars[1], pars[2], pars[3], pars[4]
  self.callback, self.json = pars[5], pars[6] or ''
  Connection.Forget()
  local function isWaiting() return Qm.UIManager.GetWindow 'ReloginWindow' == self end  -- while this one is open
  local function connect()
    Connection.Open(function(unreachable)
      if not isWaiting() then return end
      if unreachable and not self.callback then  -- a box, since the player may have to ask the operator for help
        self.callback = function() Box.Tell(Text 'server_unreachable', Text('server_unreachable_why', unreachable)) end
      end
      self:NobodyAnswers()
    end)
  end
  if not (sdkhelper.Instance:Issdklogin() and self.mode == 1) then return connect() end

  -- The platform vouches for the player: its reply goes to the server, which takes `json` as the sign of that.
  ExcuNativeInterface.ExcuNative(SdkLoginCmd.login(self.json), function(reply)
    if not isWaiting() then return end
    if reply.res ~= '0' then return self:NobodyAnswers() end
    Settings.SetInt('lastLoginType', tonumber(reply.logintype) or 0)  -- editions abroad use it next time
    self.username, self.passwd, self.json = reply.username, reply.password or '', reply.result
    Settings.SetText('LOGINJSON', string.format('{"userid":%q}', reply.username))  -- for payments; no secret
    connect()
  end)
end
