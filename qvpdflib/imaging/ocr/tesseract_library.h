// What the engine calls of Tesseract, which is opened on first use. For the files of this folder.
#pragma once

#include <tesseract/capi.h>

#include "platform/system/shared_library.h"

struct TesseractLibrary {
  // Null when it isn't installed.
  static const TesseractLibrary* Find();

  decltype(&TessBaseAPICreate) create;
  decltype(&TessBaseAPIDelete) destroy;
  decltype(&TessBaseAPIInit2) init;
  decltype(&TessBaseAPISetVariable) set_variable;
  decltype(&TessBaseAPISetPageSegMode) set_layout;
  decltype(&TessBaseAPISetImage) set_pixels;
  decltype(&TessBaseAPISetImage2) set_pix;
  decltype(&TessBaseAPISetSourceResolution) set_resolution;
  decltype(&TessBaseAPISetRectangle) set_rectangle;
  decltype(&TessBaseAPIClear) clear;
  decltype(&TessBaseAPIRecognize) recognize;
  decltype(&TessMonitorCreate) create_monitor;
  decltype(&TessMonitorDelete) destroy_monitor;
  decltype(&TessMonitorSetCancelFunc) set_cancel;
  decltype(&TessMonitorSetCancelThis) set_cancel_context;
  decltype(&TessBaseAPIGetIterator) iterate;
  decltype(&TessResultIteratorDelete) end_iteration;
  decltype(&TessResultIteratorNext) next;
  decltype(&TessResultIteratorGetPageIterator) as_place;
  decltype(&TessResultIteratorGetUTF8Text) get_text;
  decltype(&TessResultIteratorConfidence) get_confidence;
  decltype(&TessResultIteratorWordFontAttributes) get_font;
  decltype(&TessPageIteratorIsAtBeginningOf) begins;
  decltype(&TessPageIteratorBoundingBox) get_box;
  decltype(&TessPageIteratorBaseline) get_baseline;
  decltype(&TessDeleteText) free_text;
  // Of OpenMP, where it was built with that.
  int (*get_parallel_levels)();
  void (*set_parallel_levels)(int);

 private:
  TesseractLibrary();
  qvSharedLibrary library_{FOLVANE_LIB_TESSERACT};
};
