/*
 * Stores descriptor files as they come and builds message types from them only when one is asked
 * for. Load compares and keeps the files without linking them; Find has the pool look up a name,
 * which draws the needed files from the databases, and the factory then gives the prototype. The
 * pool holds on to what it has built, so replacing a file means a new Files, and the prototypes of
 * the old one go with it.
 */
#include "engine/lua/message_schema.h"

#include <set>
#include <utility>
#include <vector>

#include <google/protobuf/descriptor.pb.h>
#include <google/protobuf/descriptor_database.h>
#include <google/protobuf/dynamic_message.h>

#include "engine/base/error.h"

namespace scenix {

namespace pb = google::protobuf;

namespace {

// Keeps what the library says about a file that it can't use.
class Complaints final : public pb::DescriptorPool::ErrorCollector {
 public:
  void AddError(const std::string& file, const std::string& element, const pb::Message*,
                ErrorLocation, const std::string& message) override {
    text_ += (text_.empty() ? "" : "; ") + file + ": " + element + ": " + message;
  }
  std::string Take() { return std::exchange(text_, {}); }

 private:
  std::string text_;
};

}  // namespace

// The order of the members matters: later ones point to earlier ones, and they are destroyed from
// the last to the first.
struct MessageSchema::Files {
  pb::SimpleDescriptorDatabase loaded;
  pb::DescriptorPoolDatabase common{*pb::DescriptorPool::generated_pool()};  // google/protobuf/...
  // `loaded` is asked first, so a loaded file wins over a built-in one of the same name.
  pb::MergedDescriptorDatabase all{&loaded, &common};
  Complaints complaints;
  pb::DescriptorPool pool{&all, &complaints};
  pb::DynamicMessageFactory messages{&pool};

  // The library can't forget a file that it has read, so this is made anew.
  std::unique_ptr<Files> Without(const std::set<std::string>& dropped) {
    auto rest = std::make_unique<Files>();
    std::vector<std::string> names;
    loaded.FindAllFileNames(&names);
    for (const std::string& name : names) {
      pb::FileDescriptorProto file;
      if (!dropped.contains(name) && loaded.FindFileByName(name, &file)) rest->loaded.Add(file);
    }
    return rest;
  }
};

MessageSchema::MessageSchema() : files_(std::make_unique<Files>()) {}
MessageSchema::~MessageSchema() = default;

void MessageSchema::Load(std::string_view descriptorSet) {
  const pb::LogSilencer silencer;  // what goes wrong is thrown
  pb::FileDescriptorSet set;
  if (!set.ParseFromArray(descriptorSet.data(), static_cast<int>(descriptorSet.size())) ||
      set.file().empty()) {
    throw Error("not a set of protocol descriptors, " + std::to_string(descriptorSet.size()) +
                " bytes");
  }

  std::vector<const pb::FileDescriptorProto*> added;
  std::set<std::string> replaced;
  for (const pb::FileDescriptorProto& file : set.file()) {
    pb::FileDescriptorProto known;
    if (files_->loaded.FindFileByName(file.name(), &known)) {
      // A file that comes again unchanged costs nothing, and the prototypes already given out stay
      // valid.
      if (known.SerializeAsString() == file.SerializeAsString()) continue;
      replaced.insert(file.name());
    }
    added.push_back(&file);
  }
  // The old files go together before a new one is added. Otherwise a message that moved from one
  // replaced file to another would clash with its old declaration.
  if (!replaced.empty()) files_ = files_->Without(replaced);
  for (const pb::FileDescriptorProto* file : added) {
    if (!files_->loaded.Add(*file)) {
      throw Error("protocol file " + file->name() + " declares what another one has declared");
    }
  }
}

const pb::Message& MessageSchema::Find(const std::string& name) {
  const pb::Descriptor* type = files_->pool.FindMessageTypeByName(name);
  if (type == nullptr) {
    // Complaints arise during the lookup above. Taking them also empties the store, so the next
    // failure doesn't repeat them.
    const std::string reason = files_->complaints.Take();
    throw Error("no protocol message " + name + (reason.empty() ? "" : " (" + reason + ")"));
  }
  return *files_->messages.GetPrototype(type);
}

}  // namespace scenix
