// A document written out in a test: pages of 200 by 100 points with the font /F, and objects of the
// test's own from number 10 on.
#pragma once

#include "tests/managed/host.h"
#include "tests/support/make_pdf.h"

struct SamplePage {
  std::string content = {};
  std::string resources = {};
  std::string page_keys = {};
  std::string catalog_keys = {};
  std::vector<std::string> objects = {};
  std::string second_content = {};  // of a second page, which shares the resources
  std::string fonts = {};           // beside /F

  std::string Bytes() const;
  IqvDocument Open() const { return OpenBytes(Bytes()); }
};

// As large as the page.
std::string SampleForm(const std::string& content, const std::string& keys = {});
// One whose data are damaged before the content, of fewer than 200 bytes.
std::string DamagedForm(const std::string& content);
// Set in 10 points of Courier, so that each glyph is 120 twips wide.
std::string SampleText(int x, int y, const std::string& operators);
