// Large documents for benchmarks, in the temporary folder as long as the program runs. With
// FOLVANE_KEEP=FOLDER they stay there instead, for comparing with other programs:
//   qpdf --check FILE; qpdf FILE OUT; pdfinfo -l -1 FILE; folvane info FILE
#pragma once

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

#include "core/streams/stream.h"
#include "platform/system/files.h"

// Writes a PDF object by object straight into a file, then its table of offsets and the trailer.
// The constructor does all the work, and Path() then names a finished file. An object's number
// comes from the order of the calls to Object, while references are calculated ahead from the same
// layout: catalog, root, nodes, pages with their contents, other objects. Whoever changes the
// order in WriteAll must change those sums too.
class BigPDF {
 public:
  // Pages hang in nodes of 250. The other objects refer to each other in a chain.
  BigPDF(int pages, int other_objects) {
    const char* const folder = std::getenv("FOLVANE_KEEP");
    path_ = folder
                ? std::filesystem::path(folder) / (std::to_string(pages) + "-pages-" +
                                                   std::to_string(other_objects) + "-objects.pdf")
                : temporary_.Path();
    out_.OpenFile(path_, StreamAccess::Write);
    out_.Write("%PDF-1.5\n");
    WriteAll(pages, other_objects);
    // Closed here, not in the destructor, so that the file is complete when others open the path.
    out_.Close();
  }
  const std::filesystem::path& Path() const { return path_; }

 private:
  static constexpr int pages_per_node = 250;

  void Object(const std::string& text) {
    // The offset is taken before the header is written, since the table must point at the object's
    // number. The first object gets number 1, because the list has already grown by one.
    offsets_.push_back(out_.GetPos());
    out_.Write(std::to_string(offsets_.size()) + " 0 obj\n" + text + "\nendobj\n");
  }

  void WriteAll(int pages, int other_objects) {
    // Rounds up: 250 pages need one node, 251 need two.
    const int nodes = (pages + pages_per_node - 1) / pages_per_node;
    const int first_page = 3 + nodes;  // behind the catalog, the root and the nodes
    // Each page takes two numbers, one for itself and one for its content. With 300 pages there
    // are 2 nodes, the first page is 5, the last is 603 with its content in 604, and the others
    // start at 605.
    const int first_other = first_page + 2 * pages;
    const auto reference = [](int number) { return std::to_string(number) + " 0 R "; };

    // Without other objects the entry is left out, as its reference would lead past the last
    // object.
    Object("<</Type/Catalog/Pages 2 0 R" +
           (other_objects ? "/Others " + reference(first_other) : std::string()) + ">>");
    std::string kids;
    for (int node = 0; node < nodes; ++node)
      kids += reference(3 + node);
    Object("<</Type/Pages/MediaBox[0 0 612 792]/Count " + std::to_string(pages) + "/Kids[" + kids +
           "]>>");
    for (int node = 0; node < nodes; ++node) {
      kids.clear();
      // The last node takes what is left: of 300 pages, node 1 ends at 300 and counts 50.
      const int end = std::min(pages, (node + 1) * pages_per_node);
      for (int page = node * pages_per_node; page < end; ++page)
        kids += reference(first_page + 2 * page);
      Object("<</Type/Pages/Parent 2 0 R/Count " + std::to_string(end - node * pages_per_node) +
             "/Kids[" + kids + "]>>");
    }
    const std::string content = "BT /F1 12 Tf 72 720 Td (A page) Tj ET" + std::string(200, ' ');
    for (int page = 0; page < pages; ++page) {
      const int number = first_page + 2 * page;
      Object("<</Type/Page/Parent " + reference(3 + page / pages_per_node) + "/Contents " +
             reference(number + 1) + "/Resources<</Font<</F1<</Type/Font>>>>>>>>");
      Object("<</Length " + std::to_string(content.size()) + ">>\nstream\n" + content +
             "\nendstream");
    }
    for (int i = 0; i < other_objects; ++i) {
      // The last object points back to the catalog, so no link leads to a missing object.
      const int next = i + 1 < other_objects ? first_other + i + 1 : 1;
      Object("<</Type/Thing/Value " + std::to_string(i) + "/Text(some text)/Next " +
             reference(next) + ">>");
    }

    // Object 0, the head of the free list, counts too.
    const std::string size = std::to_string(offsets_.size() + 1);
    const std::int64_t table = out_.GetPos();
    out_.Write("xref\n0 " + size + "\n0000000000 65535 f \n");
    for (const std::int64_t offset : offsets_) {
      char row[32];
      // A row must have exactly 20 bytes, with the space before the line break, because readers
      // find an entry by multiplying its number.
      std::snprintf(row, sizeof row, "%010lld 00000 n \n", static_cast<long long>(offset));
      out_.Write(row);
    }
    out_.Write("trailer\n<</Size " + size + "/Root 1 0 R>>\nstartxref\n" + std::to_string(table) +
               "\n%%EOF\n");
  }

  qvTemporaryFile temporary_;
  std::filesystem::path path_;
  // Declared after the temporary file, so the stream is destroyed before it.
  qvFileStream out_;
  std::vector<std::int64_t> offsets_;
};
