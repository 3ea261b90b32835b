// What the engine calls of lcms2, which is opened on first use.
#pragma once

#include <lcms2.h>

#include "platform/system/shared_library.h"

class LcmsLibrary {
 public:
  LcmsLibrary() { library_.MustBeComplete(); }

 private:
  qvSharedLibrary library_{"liblcms2.so.2"};

 public:
  FOLVANE_FUNCTION(cmsChannelsOf);
  FOLVANE_FUNCTION(cmsCloseProfile);
  FOLVANE_FUNCTION(cmsCreateTransform);
  FOLVANE_FUNCTION(cmsCreate_sRGBProfile);
  FOLVANE_FUNCTION(cmsDeleteTransform);
  FOLVANE_FUNCTION(cmsDoTransform);
  FOLVANE_FUNCTION(cmsFormatterForColorspaceOfProfile);
  FOLVANE_FUNCTION(cmsGetColorSpace);
  FOLVANE_FUNCTION(cmsOpenProfileFromMem);
  FOLVANE_FUNCTION(cmsSaveProfileToMem);
  FOLVANE_FUNCTION(cmsSetProfileVersion);
};

// Throws when it isn't installed.
inline const LcmsLibrary& Lcms() {
  static const LcmsLibrary library;
  return library;
}
