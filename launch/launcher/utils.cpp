#include "launch/launcher/utils.h"

#include "core/config/game_config.h"
#include "core/crypto/crc32.h"
#include "engine/base/gzip.h"
#include "engine/object/json.h"
#include "engine/object/register.h"
#include "engine/scene/stored_fields.h"
#include "launch/launcher/log.h"

namespace Launch {

using scenix::Bytes;
using scenix::Class;
using scenix::TypeInfo;
using scenix::Value;

namespace {

constexpr int kDeepest = 64;  // objects may lead back to themselves

Value WithFields(const Value& value, int depth) {
  if (depth > kDeepest) throw scenix::Error("can't write JSON of an object that holds itself");
  const auto convert = [depth](const TypeInfo&, const Value& item) -> Value {
    const auto* shared = item.As<scenix::SharedObject>();
    if (shared == nullptr || item.AsScript() != nullptr) return item;
    if (const TypeInfo* container = shared->type->GetContainer()) {
      return WithFields(container->toValue(shared->object.get()), depth + 1);
    }
    scenix::ValueMap members;
    for (const Class* type = shared->type; type != nullptr; type = type->GetBase()) {
      void* const object = shared->type->Upcast(shared->object.get(), *type);
      for (const scenix::FieldInfo& field : type->GetFields()) {
        if (field.isStored) members.Set(field.name, WithFields(field.Get(object), depth + 1));
      }
    }
    return members;
  };
  return scenix::ConvertItems(scenix::TypeOf<Value>(), value.ToData(), convert);
}

Value ReadRecord(const TypeInfo& type, const Value& item) {
  if (type.form != TypeInfo::Form::Record) return item;
  if (item.AsMap() == nullptr) scenix::ThrowWrongValue(type.GetName().c_str(), item);
  const scenix::SharedObject record = type.type->CreateShared();
  for (const auto& [name, member] : *item.AsMap()) {
    const scenix::FieldInfo* field = type.type->FindField(name);
    if (field == nullptr || !field->isStored || member.IsNone()) continue;
    field->Set(type.type->Upcast(record.object.get(), *field->owner),
               scenix::ConvertItems(*field->type, member, &ReadRecord));
  }
  return record;
}

}  // namespace

std::string Utils::ToJson(const Value& data) {
  return scenix::WriteJson(WithFields(data, 0));
}

Value Utils::Read(std::string_view json, const TypeInfo& type) {
  return scenix::ConvertItems(type, scenix::ParseJson(json), &ReadRecord);
}

int64_t Utils::Bytes2CRC32(const std::optional<Bytes>& data) {
  if (data) return Druv::Common::Crc32(*data);
  Log::LogError("can't compute the CRC-32 of no bytes");
  return 0;
}

Bytes Utils::Compress(const Bytes& bytes) {
  return scenix::Gzip(bytes);
}

Bytes Utils::Decompress(const Bytes& bytes) {
  return scenix::Gunzip(bytes);
}

std::string Utils::AssetBundleEncryptKey() {
  return AlgorithmUtils::HashUtf8MD5(
      Druv::Base::GameConfig::TryGetString("LAUNCH_PASS_PHRASE").value_or(""));
}

Bytes Utils::Encryptor(const Bytes& data, const std::string& assetKey) {
  return Aes::Encryptor(data, AssetBundleEncryptKey(), Aes::IvOfName(assetKey));
}

Bytes Utils::Decryptor(const Bytes& data, const std::string& assetKey) {
  return Aes::Decryptor(data, AssetBundleEncryptKey(), Aes::IvOfName(assetKey));
}

namespace {

const auto kAes = scenix::Register<Aes, Druv::Common::Aes>().NoHotfix();
const auto kAlgorithms =
    scenix::Register<AlgorithmUtils, Druv::Common::AlgorithmUtils>().NoHotfix();
const auto kUtils = scenix::Register<Utils>()
                        .NoHotfix()
                        .Constant<&Utils::FILES_NAME>()
                        .Constant<&Utils::LAUNCH_UPDATE_NAME>()
                        .Property<&Utils::AssetBundleEncryptKey>()
                        .Method<&Utils::ToJson>()
                        .MethodNamed<&Utils::ToObj<Value>>("ToObj")
                        .Method<&Utils::Bytes2CRC32>()
                        .Method<&Utils::Compress>()
                        .Method<&Utils::Decompress>()
                        .Method<&Utils::Encryptor>()
                        .Method<&Utils::Decryptor>();

}  // namespace

}  // namespace Launch
