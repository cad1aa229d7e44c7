/*
 * Turns the language named in the device's profile into a SystemLanguage by looking the name up
 * among the constants registered at the bottom of the file. A name that isn't registered there
 * gives Unknown.
 */
#include "engine/device/system_language.h"

#include "engine/device/device.h"
#include "engine/object/register.h"

namespace scenix {

SystemLanguage GetSystemLanguage() {
  const Constant* named = ClassOf<SystemLanguage>().FindConstant(Device::Profile().language);
  return named == nullptr ? SystemLanguage::Unknown : FromValue<SystemLanguage>(named->value);
}

namespace {
using enum SystemLanguage;
const bool kLanguages =
    RegisterEnum<SystemLanguage, Unknown, Arabic, Chinese, ChineseSimplified, ChineseTraditional,
                 Dutch, English, French, German, Indonesian, Italian, Japanese, Korean, Polish,
                 Portuguese, Russian, Spanish, Thai, Turkish, Vietnamese>();
}  // namespace

}  // namespace scenix
