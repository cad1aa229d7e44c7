#pragma once

namespace scenix {

// The languages that a phone can be set to. The device's profile names one.
enum class SystemLanguage {
  Unknown,
  Arabic,
  Chinese,  // when the phone doesn't tell the script
  ChineseSimplified,
  ChineseTraditional,
  Dutch,
  English,
  French,
  German,
  Indonesian,
  Italian,
  Japanese,
  Korean,
  Polish,
  Portuguese,
  Russian,
  Spanish,
  Thai,
  Turkish,
  Vietnamese
};

SystemLanguage GetSystemLanguage();  // any thread

}  // namespace scenix
