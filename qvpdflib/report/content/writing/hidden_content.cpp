/*
 * Cuts out of a page what its layers keep from being shown. The content is interpreted twice, once
 * with all layers and once with those that show, and the operators that paint in the first run
 * alone are spliced away. Forms met in the second run go through the same steps and get
 * alternates, while the page gets prepared content that is dropped again later.
 */
#include "report/content/writing/hidden_content.h"

#include <algorithm>
#include <unordered_set>

#include "pdf/document/pages/unused_resources.h"
#include "report/content/reading/page_content.h"
#include "report/content/writing/content_splicer.h"

namespace {

class HiddenContent : private IqvContentTarget {
 public:
  HiddenContent(qvPDFPage& page, qvContentContextRef context)
      : page_(page), context_(std::move(context)) {}

  // Nothing when all of it is shown. Forms that it shows are looked at as well.
  std::optional<Bytes> Cut(ByteView content, qvResourceMap& resources,
                           const qvContentState& start) {
    const std::vector<std::size_t> all = FindPainting(content, resources, start, true);
    forms_.clear();
    const std::vector<std::size_t> shown = FindPainting(content, resources, start, false);
    // The list leaves the member first, since CutForm may come back to Cut, which clears and fills
    // it again.
    for (const qvRef<qvPDFImage>& form : std::exchange(forms_, {}))
      CutForm(*form, resources, start);
    std::vector<std::size_t> hidden;
    // Both lists ascend because the content is read forwards, and set_difference relies on that.
    // With ends 10, 25 and 40 in all and 10 and 40 in shown, the operator that ends at 25 is
    // hidden.
    std::ranges::set_difference(all, shown, std::back_inserter(hidden));
    if (hidden.empty()) return {};
    qvContentSplicer splicer(context_, content, resources, start, resources,
                             page_.GetPageFormat().Length);
    std::optional<Bytes> rest = splicer.Splice(hidden, {});
    if (rest) qvRemoveUnusedResources(*rest, resources);
    return rest;
  }

 private:
  // Ends of the operators.
  std::vector<std::size_t> FindPainting(ByteView content, const qvResourceMap& resources,
                                        const qvContentState& start, bool all) {
    std::vector<std::size_t> ends;
    qvContentInterpreter interpreter(context_, *this, resources, start);
    interpreter.KeepColors();  // without patterns each operator is one element
    if (all) interpreter.ShowAllLayers();
    paints_ = false;
    interpreter.Run(content, [&](const qvContentOperator& op) {
      // The drawing callbacks raise the flag and it is taken down here, so an operator that paints
      // several things is still listed once.
      if (std::exchange(paints_, false)) ends.push_back(op.end);
    });
    return ends;
  }

  void CutForm(qvPDFImage& form, const qvResourceMap& outer, const qvContentState& start) {
    // A form is cut once however often it is placed, which also ends the recursion when forms
    // place each other.
    if (!known_forms_.insert(&form).second) return;
    const qvContentContext::Running running(*context_, form);
    const auto content = running ? context_->GetContent(form) : nullptr;
    if (!content) return;
    // A form without resources of its own draws with those around it, so its alternate is given
    // what it uses of them.
    qvResourceMap resources = form.GetResources().HasValue() ? form.GetResources() : outer;
    std::optional<Bytes> rest = Cut(*content, resources, start);
    if (!rest) return;
    qvPDFImage& written = page_.GetDocument()->GetSaveSettings().alternates.Of(form);
    written.GetResources() = std::move(resources);
    written.RemoveBody();
    written.GetBody().SetData(std::move(*rest));
  }

  void DrawPath(const qvContentState&, const qvPathRef&, FillRule, bool, bool) override {
    paints_ = true;
  }
  void DrawText(const qvContentState&, const qvContentText&) override { paints_ = true; }
  void DrawImage(const qvContentState&, qvPDFImage&, const qvResourceMap&) override {
    paints_ = true;
  }
  bool PlaceForm(const qvContentState&, qvPDFImage& form, const qvResourceMap&) override {
    // The operator that places a form counts as painting; what the form itself hides is left to
    // CutForm.
    forms_.emplace_back(&form);
    return paints_ = true;
  }

  qvPDFPage& page_;
  qvContentContextRef context_;
  bool paints_ = false;
  std::vector<qvRef<qvPDFImage>> forms_;
  std::unordered_set<const qvPDFImage*> known_forms_;
};

}  // namespace

void qvCutHiddenContent(qvPDFPage& page) {
  const auto copy = qvMakeRef<qvPDFPage>(*page.GetDocument());
  copy->CopyFrom(page);
  const Bytes content = copy->GetContent();
  qvResourceMap resources = copy->GetResourceMap();
  qvContentState start;
  start.ctm = qvPageToTwips(page);
  const auto context = std::make_shared<qvContentContext>(*copy);
  const qvContentContext::Running running(*context, content.size());
  std::optional<Bytes> rest = HiddenContent(page, context).Cut(content, resources, start);
  if (!rest) return;
  page.PrepareInstead(std::move(*rest), std::move(resources));
  qvPDFSaveSettings& settings = page.GetDocument()->GetSaveSettings();
  // The captured reference keeps the page alive until its prepared content is dropped.
  settings.alternates.PutBackLater(
      [page = qvRef<qvPDFPage>(&page)] { page->DropPreparedContent(); });
  constexpr std::string_view line = "Info: Left out what the layers hide on the pages\r\n";
  if (settings.log.find(line) == settings.log.npos) settings.log += line;
}
