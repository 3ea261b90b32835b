// folvane save FILE OUT.pdf
#pragma once

#include "apps/folvane/arguments.h"
#include "managed/document.h"

struct SaveOptions {
  Varkel::Folvane::IqvSaveForm form = Varkel::Folvane::IqvSaveForm::Compressed;
  int key_length = 0;  // 0 = as the document was
};

// False when an option has a value that it can't have.
bool ReadSaveOptions(const Arguments& arguments, SaveOptions& options);
// Opens the first file and saves it as the second; answers the program's exit status.
int SaveCopy(const Arguments& arguments, const SaveOptions& options);
