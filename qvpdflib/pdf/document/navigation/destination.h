// A place in the document: a page, and how a viewer shows it. Links, bookmarks, actions and the
// names of a document lead to destinations.
#pragma once

#include <initializer_list>
#include <optional>

#include "pdf/syntax/objects/core_object.h"
#include "platform/geometry.h"

class qvPDFDocument;
class qvPDFPage;

class qvPDFDestination : public qvPDFCoreObject {
 public:
  qvPDFDestination() { ReadValue({}); }  // a new one stands where it is used

  // Null when the page isn't there any more, or belongs to another file.
  qvPDFPage* GetPage() const;
  void SetPage(qvPDFPage* page);
  // Some files call the page by its place in them, which means another one once pages come or go.
  // From here on it is called by its object, as usual.
  void ReferToPage();
  // What leads to it, also when it has left the document; empty once it is gone.
  qvVariant GetPageValue() const;

  // How the page is shown: "XYZ", "Fit", "FitH", "FitV", "FitR", "FitB", "FitBH", "FitBV".
  std::string GetKind() const;
  // In points, the zoom of XYZ as a factor; none where the view stays as it is.
  std::optional<double> GetParameter(std::size_t index) const;
  using Parameters = std::initializer_list<std::optional<double>>;
  void Set(qvPDFPage* page, std::string_view kind, Parameters parameters = {});

  // The corner of an XYZ destination in twips, else 0.
  std::int32_t GetXYZLeft() const { return GetXYZ(0); }
  std::int32_t GetXYZTop() const { return GetXYZ(1); }
  // Each makes the destination XYZ without a zoom; the other side stays as it is.
  void SetLeft(std::int32_t twips) { SetXYZ(0, twips); }
  void SetTop(std::int32_t twips) { SetXYZ(1, twips); }
  // Leads to where the same content is once it has moved; in points. The zoom stays.
  void Follow(const qvMatrix& move);

  bool CopyFrom(qvPDFCoreObject& other) override;
  bool WriteContent(StreamWrapper& stream) override;

 private:
  CVariantArray GetValues() const;
  void SetValues(CVariantArray values);
  std::int32_t GetXYZ(std::size_t index) const;
  void SetXYZ(std::size_t index, std::int32_t twips);

  // The page that the program set. Pages hold links, so a destination must not hold the page.
  qvWeak<qvPDFPage> page_;
  bool has_page_ = false;
};

// The destination that has a name in the document; null when there is none.
qvRef<qvPDFDestination> qvFindDestination(qvPDFDocument& document, std::string_view name);
// All of them, for who changes some.
std::vector<qvRef<qvPDFDestination>> qvFindNamedDestinations(qvPDFDocument& document);
