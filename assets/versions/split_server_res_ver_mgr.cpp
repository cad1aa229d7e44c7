#include "assets/versions/split_server_res_ver_mgr.h"

namespace Druv::Base {

std::string SplitServerResVerMgr::UseSeMark() {
  return {};
}
std::optional<std::string> SplitServerResVerMgr::GetLocalUpdateJson() {
  return std::nullopt;
}

}  // namespace Druv::Base
