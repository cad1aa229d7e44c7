/*
 * Runs the generator from the command line: a wrong argument count exits with 2, an exception with
 * 1.
 */
#include <cstdio>
#include <exception>

#include "annotations/reference.h"

int main(int count, char** arguments) try {
  if (count != 3) {
    std::fputs("annotations SOURCES OUTPUT\n", stderr);
    return 2;
  }
  scenix::annotations::WriteReference(arguments[1], arguments[2]);
  return 0;
} catch (const std::exception& error) {
  std::fprintf(stderr, "annotations: %s\n", error.what());
  return 1;
}
