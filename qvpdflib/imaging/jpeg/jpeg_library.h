// How the JPEG files here leave libjpeg after an error: by a long jump to where they entered it.
// Functions that call setjmp hold no C++ objects.
#pragma once

#include <csetjmp>
#include <cstdio>

#include <jpeglib.h>

struct JpegErrors : jpeg_error_mgr {
  std::jmp_buf escape;

  JpegErrors() {
    jpeg_std_error(this);
    error_exit = [](j_common_ptr library) {
      std::longjmp(static_cast<JpegErrors*>(library->err)->escape, 1);
    };
    output_message = [](j_common_ptr) {};
  }
};
