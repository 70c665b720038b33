/*
 * Hands over to runProgram, whose result becomes the exit code.
 */
#include "program/program.h"

int main() {
  return pvw::runProgram();
}
