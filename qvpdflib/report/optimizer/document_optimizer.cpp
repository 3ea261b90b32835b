// How a document has its pages optimised.
#include <algorithm>
#include <numeric>

#include "report/document/report_doc.h"
#include "report/optimizer/optimized_doc.h"

namespace {

constexpr std::u16string_view applied_level = u"OptimizationLevel";

std::int32_t GetAppliedLevel(const qvReportDoc& document) {
  const AttributeValue* const level = document.FindSetting(applied_level);
  return level ? level->ToInteger() : 0;
}

// All that one call did.
class OptimizerRun : public qvUndoManager::qvStackItem {
 public:
  void Add(qvPageRewrite rewrite) { pages_.push_back(std::move(rewrite)); }
  void SetLevel(qvReportDoc& document, std::int32_t level) {
    levels_.push_back({&document, GetAppliedLevel(document)});
    document.KeepSetting(applied_level, level);
  }
  bool HasChangedPages() const { return !pages_.empty(); }

  void Replay() override {
    for (qvPageRewrite& page : pages_)
      page.Replay();
    for (auto& [document, other] : levels_) {
      if (document)
        document->KeepSetting(applied_level,
                              std::exchange(other, GetAppliedLevel(*document.get())));
    }
  }

  bool Forget(qvUndoManager::Lost& lost) override {
    std::erase_if(pages_, [&](qvPageRewrite& page) { return page.Forget(lost); });
    return pages_.empty();
  }

 private:
  std::vector<qvPageRewrite> pages_;
  std::vector<std::pair<qvWeak<qvReportDoc>, std::int32_t>> levels_;
};

// Each once: those of "PageSequence" where there is one.
std::vector<std::size_t> ChooseOptimizedPages(qvReportDoc& document, std::int32_t page) {
  const AttributeValue* const setting = document.FindSetting(u"PageSequence");
  const auto* const sequence = setting ? setting->As<AttributeValue::Integers>() : nullptr;
  std::vector<std::size_t> pages;
  if (page != qvPDFObject::no_page) {
    pages.push_back(static_cast<std::size_t>(page));
  } else if (sequence && !sequence->empty()) {
    for (const std::int32_t number : std::set(sequence->begin(), sequence->end()))
      pages.push_back(static_cast<std::size_t>(number) - 1);
  } else {
    pages.resize(document.GetPageCount());
    std::iota(pages.begin(), pages.end(), 0);
  }
  std::erase_if(pages, [&](std::size_t index) { return index >= document.GetPageCount(); });
  return pages;
}

void OptimizePages(qvReportDoc& document, int level, std::int32_t only,
                   qvOptimizedDoc::Options options, OptimizerRun& run) {
  const std::int32_t applied = GetAppliedLevel(document);
  if (level <= applied) return;
  options.joins_lines = applied < 1;
  options.builds_paragraphs = level >= 2 && applied < 2;
  const qvContainerRef& host = document.topDocument().GetContainer();
  const std::vector<std::size_t> pages = ChooseOptimizedPages(document, only);
  for (std::size_t done = 0; done < pages.size() && applied < 2; ++done) {
    host->Fire_ProcessingProgress(nullptr, std::ssize(pages), static_cast<std::int64_t>(done + 1));
    qvReportPage* const page = document.GetPage(pages[done]);
    if (!page) continue;
    qvPageRewrite rewrite = qvOptimizedDoc(options).Optimize(*page);
    if (!rewrite.ChangesPage()) continue;
    rewrite.Replay();
    if (document.GetUndoManager()) run.Add(std::move(rewrite));
  }
  if (only == qvPDFObject::no_page && !options.area && pages.size() == document.GetPageCount())
    run.SetLevel(document, level);
  host->Fire_ProcessingProgress(nullptr, -1, 0);
}

}  // namespace

HRESULT qvReportDoc::OptimizeDocument(int level, std::int32_t page, const qvRect* area) {
  if (page != no_page && static_cast<std::size_t>(page) >= GetPageCount()) return E_INVALIDARG;
  if (level <= GetAppliedLevel(*this)) return S_OK;
  const qvRef<qvReportDoc> alive(this);
  DisactivateAllObjects();
  SelectAllObjects(false);
  optimization_flags_ |= level;
  const qvOptimizedDoc::Options options{.flags = optimization_flags_,
                                        .area = area ? std::optional(*area) : std::nullopt};

  OptimizerRun run;
  if (const qvRef<qvReportDoc> below = template_document_)
    OptimizePages(*below, level, page, options, run);
  OptimizePages(*this, level, page, options, run);
  qvUndoManager* const undo = GetUndoManager();
  if (undo && run.HasChangedPages()) undo->Record<OptimizerRun>(std::move(run));
  RefreshContainerEx(Reason::qvRefreshReasonUnknown);
  return S_OK;
}

std::vector<qvPDFObject*> qvReportDoc::OptimizeCopies(std::span<qvPDFObject* const> objects,
                                                      const qvRect& area) {
  optimized_copies_.clear();
  std::vector<qvPDFObject*> lines;
  const qvOptimizedDoc optimizer({.flags = optimization_flags_, .area = area});
  for (const qvTextPiece& line : optimizer.OptimizeCopies(objects)) {
    // A row that reaches into the area has cells that don't.
    if (line.text->IntersectsRect(area))
      lines.push_back(optimized_copies_.emplace_back(line.text).get());
  }
  return lines;
}
