// A page that this engine reads and an independent program draws, to see the same colours.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "pdf/syntax/objects/resource.h"
#include "tests/pdf/syntax/open_pdf.h"
#include "tests/support/page_picture.h"

class BothPages {
 public:
  // Objects from number 5 on stand in `others`; the page is so many points large.
  BothPages(int width, int height, const std::string& resources, const std::string& content,
            const std::vector<std::string>& others = {});

  const qvResourceMap& Resources() const { return resources_; }
  template <class T>
  T* Find(std::string_view name, ResourceType type) const {
    return dynamic_cast<T*>(resources_.Lookup(name, type));
  }
  // At one pixel a point.
  const PagePicture& DrawnElsewhere() const { return drawn_; }

 private:
  TestPDF pdf_;
  qvResourceMap resources_;
  PagePicture drawn_;
};

// A stream object; the data goes in as hexadecimal digits.
std::string HexStream(std::string_view keys, std::string_view data,
                      std::string_view next_filter = {});

// The text of an object between "obj" and "endobj".
std::string Written(qvPDFCoreObject& object);
