/*
 * Fills one table of function pointers into Tesseract's C interface, by name, when Find is first
 * called. All callers share that table until the program ends, and get null instead when the
 * library isn't complete.
 */
#include "imaging/ocr/tesseract_library.h"

// The members take their types from the declarations in capi.h, while the names here are plain
// strings: a name that belongs to another function would be called with the wrong arguments.
TesseractLibrary::TesseractLibrary() {
  library_.Find(create, "TessBaseAPICreate");
  library_.Find(destroy, "TessBaseAPIDelete");
  library_.Find(init, "TessBaseAPIInit2");
  library_.Find(set_variable, "TessBaseAPISetVariable");
  library_.Find(set_layout, "TessBaseAPISetPageSegMode");
  library_.Find(set_pixels, "TessBaseAPISetImage");
  library_.Find(set_pix, "TessBaseAPISetImage2");
  library_.Find(set_resolution, "TessBaseAPISetSourceResolution");
  library_.Find(set_rectangle, "TessBaseAPISetRectangle");
  library_.Find(clear, "TessBaseAPIClear");
  library_.Find(recognize, "TessBaseAPIRecognize");
  library_.Find(create_monitor, "TessMonitorCreate");
  library_.Find(destroy_monitor, "TessMonitorDelete");
  library_.Find(set_cancel, "TessMonitorSetCancelFunc");
  library_.Find(set_cancel_context, "TessMonitorSetCancelThis");
  library_.Find(iterate, "TessBaseAPIGetIterator");
  library_.Find(end_iteration, "TessResultIteratorDelete");
  library_.Find(next, "TessResultIteratorNext");
  library_.Find(as_place, "TessResultIteratorGetPageIterator");
  library_.Find(get_text, "TessResultIteratorGetUTF8Text");
  library_.Find(get_confidence, "TessResultIteratorConfidence");
  library_.Find(get_font, "TessResultIteratorWordFontAttributes");
  library_.Find(begins, "TessPageIteratorIsAtBeginningOf");
  library_.Find(get_box, "TessPageIteratorBoundingBox");
  library_.Find(get_baseline, "TessPageIteratorBaseline");
  library_.Find(free_text, "TessDeleteText");
  // A build without OpenMP may lack these two, so callers can't count on them as on those above.
  library_.FindOptional(get_parallel_levels, "omp_get_max_active_levels");
  library_.FindOptional(set_parallel_levels, "omp_set_max_active_levels");
}

const TesseractLibrary* TesseractLibrary::Find() {
  // Set up once, even when several threads come here first.
  static const TesseractLibrary tesseract;
  return tesseract.library_.IsComplete() ? &tesseract : nullptr;
}
