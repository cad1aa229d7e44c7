/*
 * Sets up a Lua `net` bridge and a local server for the connection tests. The message handler
 * checks the fixed source, destination and module, notes each message, and fails on purpose for
 * the body "fail".
 */
#pragma once

#include "engine/scene/scene_object.h"
#include "net/connection/net.h"
#include "net/test_network.h"
#include "net/test_peer.h"

namespace Druv::Script {

// The bridge as the scripts' `net`. Results are noted as "code,reason", messages as
// "action:sid:body".
class ConnectionTest : public NetworkTest {
 protected:
  ConnectionTest() {
    lua.GetGlobals().Set("port", server.GetPort());
    Run(R"(
      net = add(CS.Druv.Script.Net)
      net:RegistMessageFunction(function(source, destination, module, action, sid, body)
        assert(source == 1 and destination == 2 and module == 7)
        assert(body ~= "fail", "the script fails")
        last = body
        note(action .. ":" .. sid .. ":" .. (#body < 20 and body or #body))
      end)
    )");
    net = scenix::SceneObject::FindComponent<Net>();
  }

  // Waits until m_SocketList is empty; it holds the clients that were replaced or disconnected.
  bool AreRetiredClientsClosed() {
    return RunUntil([&] { return lua.Run("return #net.m_SocketList")[0].ToInt() == 0; });
  }

  TestPeer server;
  scenix::Ref<Net> net;
};

}  // namespace Druv::Script
