#pragma once

#include <memory>

#include "engine/lua/lua_env.h"
#include "net/transport/socket_client.h"

namespace Druv::Base {

// A component as the sink of a client. Its memory stays as long as the client holds it.
scenix::SharedRef<ISocketSink> SinkOfComponent(scenix::Ref<scenix::Object> component);

// What a script gives to a client of its own: nil, a component that is a sink, or a table with any
// of the sink's functions. These are called on the main thread, each frame in the order of the
// events:
//
//   client:SetSink{OnReceive = function(self, id, buffer, offset, size) ... end}
//
// Throws Error for anything else.
scenix::SharedRef<ISocketSink> SinkFromScript(const scenix::LuaReference& sink);

}  // namespace Druv::Base
