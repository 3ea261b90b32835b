// The named streams of pdfmark. Named arrays and dictionaries reach no output, and aren't kept.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "psinterpreter/objects/memory.h"

struct psMarkNamespaces {
  struct Namespace {
    std::map<const psName*, std::string> streams;
    psCharge charge;
  };
  std::vector<Namespace> stack;
  bool is_implicit = false;  // the topmost was opened by an OBJ request, and ends by itself
};
