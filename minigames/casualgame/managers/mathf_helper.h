#pragma once

#include <cstdint>
#include <string>

namespace CasualGame::lib_Pelvar {

class MathfHelper {
 public:
  // Above 1,000 in thousands and above 1,000,000 in millions, cut to so many decimals, which follow
  // a comma: "1,23M". The variant has a blank before the letter.
  static std::string KMFormart0(float value);
  static std::string KMFormart1(float value);
  static std::string KMFormart2(float value);
  static std::string KMFormart2Vriant(float value);

  // value * mult, brought down to a multiple of Section.
  static int32_t NumFormat(float value, float mult, int32_t Section);
  static float Root(float d, float intensity);  // with the sign of d
};

}  // namespace CasualGame::lib_Pelvar
