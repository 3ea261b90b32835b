// The functions of CUPS that printing calls, under their own names.
#pragma once

#include <cups/cups.h>
#include <cups/pwg.h>

#include "platform/system/shared_library.h"

#define FOLVANE_CUPS_FUNCTION(name) decltype(&::name) name = Find<decltype(::name)>(#name)

class qvCupsLibrary {
  template <class Function>
  Function* Find(const char* name) {
    Function* function = nullptr;
    library_.Find(function, name);
    return function;
  }
  qvSharedLibrary library_{"libcups.so.2"};

 public:
  static const qvCupsLibrary& Get() {
    static const qvCupsLibrary library;
    return library;
  }
  // None of them may be called otherwise.
  bool IsComplete() const { return library_.IsComplete(); }

  FOLVANE_CUPS_FUNCTION(cupsAddOption);
  FOLVANE_CUPS_FUNCTION(cupsCancelDestJob);
  FOLVANE_CUPS_FUNCTION(cupsCopyDestInfo);
  FOLVANE_CUPS_FUNCTION(cupsCreateDestJob);
  FOLVANE_CUPS_FUNCTION(cupsFindDestDefault);
  FOLVANE_CUPS_FUNCTION(cupsFindDestSupported);
  FOLVANE_CUPS_FUNCTION(cupsFinishDestDocument);
  FOLVANE_CUPS_FUNCTION(cupsFreeDestInfo);
  FOLVANE_CUPS_FUNCTION(cupsFreeDests);
  FOLVANE_CUPS_FUNCTION(cupsFreeOptions);
  FOLVANE_CUPS_FUNCTION(cupsGetDestMediaByIndex);
  FOLVANE_CUPS_FUNCTION(cupsGetDestMediaCount);
  FOLVANE_CUPS_FUNCTION(cupsGetDestMediaDefault);
  FOLVANE_CUPS_FUNCTION(cupsGetDests2);
  FOLVANE_CUPS_FUNCTION(cupsLastErrorString);
  FOLVANE_CUPS_FUNCTION(cupsServer);
  FOLVANE_CUPS_FUNCTION(cupsStartDestDocument);
  FOLVANE_CUPS_FUNCTION(cupsWriteRequestData);
  FOLVANE_CUPS_FUNCTION(httpClose);
  FOLVANE_CUPS_FUNCTION(httpConnect2);
  FOLVANE_CUPS_FUNCTION(ippGetCount);
  FOLVANE_CUPS_FUNCTION(ippGetRange);
  FOLVANE_CUPS_FUNCTION(ippGetResolution);
  FOLVANE_CUPS_FUNCTION(ippGetString);
  FOLVANE_CUPS_FUNCTION(ippPort);
  FOLVANE_CUPS_FUNCTION(pwgMediaForPWG);
};

#undef FOLVANE_CUPS_FUNCTION
