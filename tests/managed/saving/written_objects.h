// What a saved document holds, as a text in which tests can look for words and keys.
#pragma once

#include <string>

#include "tests/managed/host.h"

inline std::string ReadWrittenObjects(const SavedFile& file) {
  return file.Ask("qpdf --qdf --object-streams=disable {} - | strings");
}
inline std::string ReadWrittenObjects(IqvDocument& document) {
  return ReadWrittenObjects(SavedFile(document));
}
