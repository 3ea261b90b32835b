/*
 * Joins the loose texts of pages into lines and, from level 2 on, into paragraphs, and lets one
 * undo step take it back. Optimize goes over the pages of the template document first and then
 * over its own; for each page JoinTexts opens the forms, works out a rewrite and then either
 * applies it or closes the forms again. What was applied gathers in an OptimizerRun, which goes to
 * the undo manager at the end. The level that a page reached is kept in levels_, and it counts
 * only until the page gets a text that wasn't joined.
 */
#include "report/optimizer/document_optimizer.h"

#include <algorithm>
#include <limits>
#include <numeric>
#include <ranges>
#include <set>

#include "report/document/report_doc.h"
#include "report/optimizer/document_words.h"
#include "report/optimizer/opened_page.h"
#include "report/optimizer/optimized_doc.h"
#include "report/signing/unasked_changes.h"

namespace {

// All that one call did.
class OptimizerRun : public qvUndoManager::qvStackItem {
 public:
  using OpenedForms = std::vector<std::unique_ptr<qvOpenedPage>>;
  // The forms must be open and the rewrite applied by now: is_done_ starts as true, so the first
  // Replay takes them back.
  void Add(OpenedForms forms, qvPageRewrite rewrite) {
    pages_.push_back({std::move(forms), std::move(rewrite)});
  }
  void SetLevel(qvReportPage& page, int level) {
    qvDocumentOptimizer& optimizer = page.GetDocument()->GetOptimizer();
    levels_.push_back({&page, optimizer.GetLevel(page), level});
    optimizer.SetLevel(page, level);
  }
  bool HasChangedPages() const { return !pages_.empty(); }

  // Switches between done and undone. The forms were opened before the rewrite was applied, so
  // undoing goes backwards: with two forms it replays the rewrite, form 1, form 0; redoing replays
  // form 0, form 1, the rewrite.
  void Replay() override {
    for (auto& [forms, rewrite] : pages_) {
      if (is_done_) rewrite.Replay();
      for (std::size_t i = 0; i < forms.size(); ++i)
        forms[is_done_ ? forms.size() - 1 - i : i]->Replay();
      if (!is_done_) rewrite.Replay();
    }
    // Flipped before the levels are set, so that below it tells the new state: after an undo it is
    // false and a page gets the level it had before.
    is_done_ = !is_done_;
    for (const auto& [page, before, level] : levels_) {
      if (!page || !page->GetDocument()) continue;
      page->GetDocument()->GetOptimizer().SetLevel(*page.get(), is_done_ ? level : before);
    }
  }

  // Pages whose rewrite answers true are dropped together with their forms. The result is true
  // once no page is left; remembered levels alone don't keep the step.
  bool Forget(qvUndoManager::Lost& lost) override {
    std::erase_if(pages_, [&](Page& page) { return page.rewrite.Forget(lost); });
    return pages_.empty();
  }

 private:
  struct Page {
    OpenedForms forms;  // one after the other
    qvPageRewrite rewrite;
  };
  std::vector<Page> pages_;
  bool is_done_ = true;
  struct Level {
    // Weak, so that the undo step doesn't keep a page alive; Replay passes over those that are
    // gone.
    qvWeak<qvReportPage> page;
    int before;
    int now;
  };
  std::vector<Level> levels_;
};

// Those in forms, too, where they lie in some themselves.
OptimizerRun::OpenedForms OpenForms(qvReportPage& page) {
  constexpr std::size_t deepest = 8;
  OptimizerRun::OpenedForms forms;
  while (forms.size() < deepest) {
    std::unique_ptr<qvOpenedPage> opened = qvOpenedPage::Open(page);
    if (!opened) break;
    forms.push_back(std::move(opened));
  }
  return forms;
}

// Each once: those of "PageSequence" where there is one.
std::vector<std::size_t> ChooseOptimizedPages(qvReportDoc& document, std::int32_t page) {
  const AttributeValue* const setting = document.FindSetting(u"PageSequence");
  const auto* const sequence = setting ? setting->As<AttributeValue::Integers>() : nullptr;
  std::vector<std::size_t> pages;
  if (page != qvPDFObject::no_page) {
    pages.push_back(static_cast<std::size_t>(page));
  } else if (sequence && !sequence->empty()) {
    // The setting counts from 1. The set drops repeated numbers and sorts them: 3, 1, 3 gives the
    // indexes 0 and 2. A 0 wraps to the largest index and is dropped below.
    for (const std::int32_t number : std::set(sequence->begin(), sequence->end()))
      pages.push_back(static_cast<std::size_t>(number) - 1);
  } else {
    pages.resize(document.GetPageCount());
    std::iota(pages.begin(), pages.end(), 0);
  }
  // Optimize checks the page against its own document only. A template of two pages that is asked
  // for index 5 ends up with an empty list here.
  std::erase_if(pages, [&](std::size_t index) { return index >= document.GetPageCount(); });
  return pages;
}

void JoinTexts(qvReportPage& page, const qvOptimizedDoc::Options& options, OptimizerRun& run) {
  qvReportDoc& document = *page.GetDocument();
  // Spans the opening of the forms and, where nothing changes, their closing. It has to end before
  // the rewrite is applied, for that change is wanted.
  std::optional<qvUnaskedChanges> looks_the_same(document.topDocument());
  OptimizerRun::OpenedForms forms = options.area ? OptimizerRun::OpenedForms() : OpenForms(page);
  qvPageRewrite rewrite = qvOptimizedDoc(options).Optimize(page);
  if (!rewrite.ChangesPage()) {
    for (const auto& opened : forms | std::views::reverse)
      opened->Replay();
    return;
  }
  looks_the_same.reset();
  rewrite.Replay();
  if (document.GetUndoManager()) run.Add(std::move(forms), std::move(rewrite));
}

void OptimizePages(qvReportDoc& document, int level, std::int32_t only,
                   qvOptimizedDoc::Options options, OptimizerRun& run) {
  qvDocumentWords words(document);
  options.words = &words;
  const qvContainerRef& host = document.topDocument().GetContainer();
  const std::vector<std::size_t> pages = ChooseOptimizedPages(document, only);
  for (std::size_t done = 0; done < pages.size(); ++done) {
    host->Fire_ProcessingProgress(&document, std::ssize(pages),
                                  static_cast<std::int64_t>(done + 1));
    const qvRef<qvReportPage> page(document.GetPage(pages[done]));
    // A missing page counts as finished, so that the next line skips it before anything uses it.
    const int applied = page ? document.GetOptimizer().GetLevel(*page) : level;
    if (level <= applied) continue;
    // A page at level 1 has its lines already, so going to level 2 only builds paragraphs. From
    // level 2 on nothing is joined any more, and a higher level is merely noted.
    options.joins_lines = applied < 1;
    options.builds_paragraphs = level >= 2;
    if (applied < 2) JoinTexts(*page, options, run);
    // Work on a single page or an area doesn't raise the noted level, even where texts were
    // joined.
    const bool is_whole = only == qvPDFObject::no_page && !options.area;
    if (is_whole && page->IsInDocument()) run.SetLevel(*page, level);
  }
  host->Fire_ProcessingProgress(&document, -1, 0);
}

}  // namespace

// The map is keyed by address, which a later page may get again; the weak reference then shows
// that the entry belonged to another one. A single text still marked No, unless it is an
// annotation, takes a page from 2 to 0.
int qvDocumentOptimizer::GetLevel(const qvReportPage& page) const {
  const auto known = levels_.find(&page);
  const auto is_loose = [](const qvRef<qvPDFObject>& object) {
    return object->GetType() == qvObjectTypeText && !object->IsAnnotation() &&
           static_cast<const qvText&>(*object).GetOptimized() == qvText::Optimized::No;
  };
  const bool is_joined = known != levels_.end() && known->second.first && page.IsInterpreted() &&
                         std::ranges::none_of(page.PeekObjects(), is_loose);
  return is_joined ? known->second.second : 0;
}

// Texts still marked No become Line, for otherwise GetLevel would give 0 right away. Setting 0, as
// an undo may do, leaves the marks as they are.
void qvDocumentOptimizer::SetLevel(qvReportPage& page, int level) {
  levels_[&page] = {&page, level};
  if (level == 0) return;
  // Those that joining leaves alone are no new ones, either.
  for (const qvRef<qvPDFObject>& object : page.PeekObjects()) {
    auto* const text =
        object->GetType() == qvObjectTypeText ? static_cast<qvText*>(object.get()) : nullptr;
    if (text && text->GetOptimized() == qvText::Optimized::No)
      text->SetOptimized(qvText::Optimized::Line);
  }
}

// The lowest level of all pages: 2, 1, 2 gives 1. A document without pages gives 0, and so does a
// page for which PeekPage has nothing.
int qvDocumentOptimizer::GetLevel() const {
  int lowest = document_.GetPageCount() > 0 ? std::numeric_limits<int>::max() : 0;
  for (std::size_t index = 0; index < document_.GetPageCount() && lowest > 0; ++index) {
    const qvReportPage* const page = document_.PeekPage(index);
    lowest = std::min(lowest, page ? GetLevel(*page) : 0);
  }
  return lowest;
}

HRESULT qvDocumentOptimizer::Optimize(int level, std::int32_t page, const qvRect* area) {
  if (page != qvPDFObject::no_page && static_cast<std::size_t>(page) >= document_.GetPageCount())
    return E_INVALIDARG;
  // Comes before anything is deactivated or deselected, so a needless call leaves the selection
  // alone. A request for level 0 ends here, too.
  if (level <= GetLevel()) return S_OK;
  // The document owns this object, and the container is called while the pages are worked on; the
  // reference keeps both alive until the end.
  const qvRef<qvReportDoc> alive(&document_);
  document_.DisactivateAllObjects();
  document_.SelectAllObjects(false);
  // The bits add up: 1 and later 2 leave 3, which OptimizeCopies uses as well.
  flags_ |= level;
  const qvOptimizedDoc::Options options{.flags = flags_,
                                        .area = area ? std::optional(*area) : std::nullopt};

  qvUndoManager* const undo = document_.GetUndoManager();
  const qvUndoManager::RecordedChange as_a_whole(undo);
  OptimizerRun run;
  if (const qvRef<qvReportDoc> below{document_.GetTemplateDocument()})
    OptimizePages(*below, level, page, options, run);
  OptimizePages(document_, level, page, options, run);
  // Pages that only had their level noted, with no text changed, make no undo step.
  if (undo && run.HasChangedPages()) undo->Record<OptimizerRun>(std::move(run));
  document_.RefreshContainerEx(qvReportDoc::Reason::qvRefreshReasonUnknown);
  return S_OK;
}

std::vector<qvPDFObject*> qvDocumentOptimizer::OptimizeCopies(std::span<qvPDFObject* const> objects,
                                                              const qvRect& area) {
  // Pointers returned by the previous call lose their owner here, as they do in Forget.
  copies_.clear();
  std::vector<qvPDFObject*> lines;
  const qvOptimizedDoc optimizer({.flags = flags_, .area = area});
  for (const qvTextPiece& line : optimizer.OptimizeCopies(objects)) {
    // A row that reaches into the area has cells that don't.
    if (line.text->IntersectsRect(area)) lines.push_back(copies_.emplace_back(line.text).get());
  }
  return lines;
}

void qvDocumentOptimizer::Forget() {
  copies_.clear();
  flags_ = 0;
  levels_.clear();
}

// ---- The document's side ----

qvDocumentOptimizer& qvReportDoc::GetOptimizer() {
  if (!optimizer_) optimizer_ = std::make_unique<qvDocumentOptimizer>(*this);
  return *optimizer_;
}

HRESULT qvReportDoc::OptimizeDocument(int level, std::int32_t page, const qvRect* area) {
  return GetOptimizer().Optimize(level, page, area);
}
