// Tests that a window still works if an operator's script replaces a method that fills its list.
#include "tests/client/playing.hpp"

// The tap at the end works only if the window finds rows through what the script fills:
// allGuildList, and guildsDict with the row's node as key.
TEST_F(Playing, AScriptCanFillTheGuildList) {
  // This has to run before Open, or the window could fill the list with its own method. Each copy
  // hangs 70 below the one before, so rank 3 sits at y - 140.
  Lua(R"(function GuildWindow:showGuildList()
           local row = self:GetChild 'Mask/Bottom/AllGuildActive/Right/guild_list/Grid/GuildInfo'
           for rank, guild in ipairs(self.otherGuilds) do
             local node = row:Copy(row:Parent())
             node.name = 'own_' .. rank
             node.localPosition = Vector3(row.localPosition.x, row.localPosition.y - 70 * (rank - 1), 0)
             node:SetActive(true)
             local cell = GuildInfo(node)
             cell:SetData(guild, rank)
             node:GetComponent('Button'):SetClick(function() self:OnBtnGuildInfoClicked(node) end)
             self.allGuildList:Add(cell)
             self.guildsDict[node] = cell
           end
         end)");
  Open("GuildWindow");
  const std::string row = "GuildWindow/Mask/Bottom/AllGuildActive/Right/guild_list/Grid/own_1/";
  Tap(row + "Functions/btn_apply");
  WaitFor(row + "Functions/btn_unapply");  // the window finds the row that the script made
}

// The first function fills the list and the second takes the answer about one couple, so both are
// replaced before the window opens.
TEST_F(Playing, AScriptCanHandleTheListOfBlessedCouples) {
  Lua(R"(function CoupleRankWindow:onBlessListRes(stream)
           local answer = Messages.Read('CS_PacketBlessListRes', stream)
           local bag = answer.type == 1 and self._coupleBlessInfos or self._friendBlessInfos
           bag:NewPageReach(answer.couplebless, answer.page)
           shown = #bag:data()
           self:setBlessUI(true)
         end
         function CoupleAvatar:onCoupleInfoRes(stream)
           local couple = Messages.Read('CS_PacketCoupleInfoRes', stream).coupleinfo
           self._coupleInfos[couple.coupleid] = couple
           LoversTreeMgr.Ins:setAvatar(couple)
         end)");
  Open("LoversTreeWindow");
  // The script sets the global shown only when it handles an answer, so None means that no answer
  // has come yet.
  Until("the couples", [] { return !Lua("return shown").IsNone(); });
  EXPECT_GT(Lua("return shown").To<int>(), 0);
  const std::string row =
      "LoversTreeWindow/Container/BottomRight/Panel/rank(Clone)/br/boardzhufu/Scroll View/Container/"
      "element(Clone)/Couple";
  Tap(row);
  Until("the two", [&] { return Qm::UIManager::GetWindow("CoupleBoardWindow") != nullptr; });
}
