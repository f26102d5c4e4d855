/*
 * Checks from Lua that a message survives writing, dispatching and reading, without any server.
 */
#include <gtest/gtest.h>

#include "client/net/client.hpp"
#include "engine/script/script.hpp"

// Scripts create, read and receive messages like the client.
TEST(ScriptMessages, CanBeCreatedReadAndReceived) {
  Script::Start([](std::string_view) { return std::nullopt; });
  Client::Instance();
  // Hear is called only because 0 and 6 match the message's id1 and id2. The second dispatch
  // follows UnregisterMessage, so heard must keep its single 7. Nothing was connected, so
  // SendBuffer must return false.
  Script::Run(R"(
    local request = Messages.New 'CS_PacketEnterGameRes'
    request.gsid = 7
    local bytes = Messages.Write(request)
    heard = {}
    function Hear(stream) heard[#heard + 1] = Messages.Read('CS_PacketEnterGameRes', stream).gsid end
    LuaCallHostFunctions.RegisterMessage(0, 6, Hear)
    local dispatcher = Client.Instance.tcpClient.Dispatcher
    dispatcher:Dispatch(request.id1, request.id2, bytes)
    LuaCallHostFunctions.UnregisterMessage(0, 6, Hear)
    dispatcher:Dispatch(request.id1, request.id2, bytes)
    assert(#heard == 1 and heard[1] == 7)
    assert(not LuaCallHostFunctions.SendBuffer(bytes)))",
              "test");
  EXPECT_THROW(Script::Run("Messages.New 'CS_PacketNobody'", "test"), std::runtime_error);
  Script::Stop();
  Singletons::Clear();
}
