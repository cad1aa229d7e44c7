#pragma once

#include <memory>
#include <string>
#include <string_view>

#include <google/protobuf/message.h>

namespace scenix {

// The protocol messages known at run time, from sets of descriptors as the protocol compiler writes
// them. Sets may come in any order; what a message needs must be there when it is first used.
class MessageSchema {
 public:
  MessageSchema();
  ~MessageSchema();

  // Adds the files of a set; a file known already is replaced when it differs. Throws Error for
  // damaged input.
  void Load(std::string_view descriptorSet);

  // The message of a full name ("game.Login"), to make new ones from. Valid until the next Load.
  // Throws Error when there is none, or when something that it needs is missing.
  const google::protobuf::Message& Find(const std::string& name);

 private:
  struct Files;
  std::unique_ptr<Files> files_;
};

}  // namespace scenix
