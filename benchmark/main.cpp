// Measures the hot paths: ./bench [NAME-PATTERN]
#include "benchmark/compare.h"

int main(int count, char** arguments) {
  return scenix::bench::RunAll(count > 1 ? arguments[1] : "") ? 0 : 1;
}
