/*
 * Passes control to runProgram, whose result becomes the exit code.
 */
#include "app/program.h"

int main() {
  return pvw::runProgram();
}
