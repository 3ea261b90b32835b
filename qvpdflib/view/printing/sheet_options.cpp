/*
 * Turns a printer's capabilities and a job's settings into the paper, tray, sides, media and
 * copies of a single sheet. The constructor settles once what holds for the whole job. ForPage and
 * ForBlankSheet work on a copy of that, so the wishes of one page can't reach the next. Within a
 * copy the steps run in a fixed order, since the tray map goes by the paper already chosen, and a
 * later step overrides an earlier one.
 */
#include "view/printing/sheet_options.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "core/settings/paper_number.h"
#include "platform/text.h"

qvSheetOptions::qvSheetOptions(const qvPrinter& printer, const qvJobSetup& job)
    : printer_(printer.GetCapabilities()),
      job_(job),
      assignment_(job.tray_map, printer.GetName()),
      media_map_(ParseMediaMap(job.media_map)) {
  // Comes before any option is settled, so a job that can't be served fails here and not halfway
  // through its pages.
  if (!job.media_map.empty()) CheckMediaMap();
  const qvPrinterSettings& settings = job.settings;
  qvJobOptions& options = usual_.options;
  // Must stand before ChoosePaper is called, which starts from usual_ and falls back on its paper.
  options.paper = printer_.default_paper;
  // Only the paper is taken from the result. Whether it is turned is for the settings to say, in
  // the next step.
  if (settings.paper_width > 0 && settings.paper_length > 0)
    options.paper = ChoosePaper(settings.paper_width, settings.paper_length).options.paper;
  usual_.landscape = settings.landscape;
  // A tray or media type that this printer doesn't have is passed over, and the option keeps its
  // initial value.
  if (std::ranges::count(printer_.trays, settings.tray, &qvPrinterTray::name))
    options.tray = settings.tray;
  if (std::ranges::count(printer_.media_types, settings.media_type))
    options.media_type = settings.media_type;
  if (printer_.has_two_sides) options.sides = settings.sides;
  options.copies = job.copies;
  options.collate = job.collate;
}

qvSheetSetup qvSheetOptions::ForPage(const qvPageToPrint& page) const {
  qvSheetSetup sheet = job_.layout.PaperIsPage() ? ChoosePaper(page.width, page.length) : usual_;
  // Across the page, which suits two of them side by side.
  if (job_.layout.turns_paper && !job_.layout.tiles) sheet.landscape = page.width < page.length;
  qvJobOptions& options = sheet.options;
  // Needs the paper chosen above. On a printer without media types the media map names a tray too
  // and overrides this one; the page's own tray comes last, unless trays go by paper.
  ApplyFormToBinMap(options);
  if (page.sides >= 0 && printer_.has_two_sides) options.sides = qvToPrintSides(page.sides);
  ApplyMediaMap(page.media_type, options);
  ApplyPageTray(page.tray, options);
  // Here CountRepeats answers all of the page's copies, so the printer must not multiply them
  // again.
  if (!UsesPrinterCopies(page)) options.copies = 1;
  return sheet;
}

// Sides, copies and media are the job's, even if the sheet before had others. The tray is looked
// up again because it may depend on the paper taken over.
qvSheetSetup qvSheetOptions::ForBlankSheet(const qvSheetSetup* before) const {
  qvSheetSetup sheet = usual_;
  if (before) {
    sheet.options.paper = before->options.paper;
    sheet.landscape = before->landscape;
  }
  ApplyFormToBinMap(sheet.options);
  return sheet;
}

// ---- Copies ----

bool qvSheetOptions::UsesPrinterCopies(const qvPageToPrint& page) const {
  // The job's copies must not be 0, as they divide here. A page without a number of its own goes
  // along with the printer's copies.
  return page.copies <= 0 || page.copies % job_.copies == 0;
}

// With 2 copies from the printer, a page that wants 4 is laid down 2 times; one that wants 3 can't
// be made up that way, so it is laid down 3 times and printed once.
int qvSheetOptions::CountRepeats(const qvPageToPrint& page) const {
  if (page.copies <= 0) return 1;
  return UsesPrinterCopies(page) ? page.copies / job_.copies : page.copies;
}

// ---- Paper ----

// One of the printer's; or of that very size; or the smallest on which nothing is cut off.
qvSheetSetup qvSheetOptions::ChoosePaper(double width, double length) const {
  qvSheetSetup sheet = usual_;
  if (MatchStandardPaper(width, length, sheet)) return sheet;
  // From here on width is the shorter side, as papers are compared upright: 20000 by 10000 becomes
  // a turned paper of 10000 by 20000.
  sheet.landscape = width > length;
  if (sheet.landscape) std::swap(width, length);
  const auto holds = [&](const qvPrinterPaper& paper) {
    return paper.width >= width && paper.length >= length;
  };
  const qvPrinterPaper& least = printer_.smallest_paper;
  // A size of its own must lie between the printer's smallest and largest paper in both
  // directions. It has no known margins, so it borrows those of the default paper.
  if (holds(printer_.largest_paper) && width >= least.width && length >= least.length) {
    sheet.options.paper = {width, length, printer_.default_paper.margins};
    return sheet;
  }
  // The paper that lies in the printer is better than an envelope that happens to fit.
  if (holds(sheet.options.paper)) return sheet;
  // The smallest area wins, and of equal ones the first in the list. If no paper holds the page,
  // the usual one stays, turned as the page is.
  const qvPrinterPaper* best = nullptr;
  for (const qvPrinterPaper& paper : printer_.papers) {
    if (holds(paper) && (!best || paper.width * paper.length < best->width * best->length))
      best = &paper;
  }
  if (best) sheet.options.paper = *best;
  return sheet;
}

// The first paper in the printer's order wins, even when it fits turned and a later one would fit
// upright. The sheet is changed only on a match.
bool qvSheetOptions::MatchStandardPaper(double width, double length, qvSheetSetup& sheet) const {
  const auto is_near = [](double a, double b) { return std::fabs(a - b) <= qvPaperTolerance; };
  for (const qvPrinterPaper& paper : printer_.papers) {
    const bool is_upright = is_near(paper.width, width) && is_near(paper.length, length);
    if (!is_upright && !(is_near(paper.width, length) && is_near(paper.length, width))) continue;
    sheet.options.paper = paper;
    sheet.landscape = !is_upright;
    return true;
  }
  return false;
}

// ---- Trays and media ----

void qvSheetOptions::ApplyFormToBinMap(qvJobOptions& options) const {
  if (!job_.trays_by_paper) return;
  const int paper = qvFindPaperNumber(options.paper.width, options.paper.length);
  const int number = assignment_.FindTray(paper);
  if (number == qvPrinterTray::None) return;
  // A number that the printer doesn't know clears the usual tray instead of keeping it.
  const auto tray = std::ranges::find(printer_.trays, number, &qvPrinterTray::number);
  options.tray = tray != printer_.trays.end() ? tray->name : std::string();
}

void qvSheetOptions::ApplyPageTray(int number, qvJobOptions& options) const {
  const std::vector<qvPrinterTray>& trays = printer_.trays;
  if (job_.trays_by_paper || trays.empty() || number == qvPrinterTray::None) return;
  auto tray = std::ranges::find(trays, number, &qvPrinterTray::number);
  // A number that no tray bears is then read as a place in the list, and one past the end means
  // the last tray. With 3 trays, FirstOfPrinter + 1 is the second, and FirstOfPrinter + 5 the
  // third.
  if (tray == trays.end() && number >= qvPrinterTray::FirstOfPrinter) {
    const std::ptrdiff_t place = number - qvPrinterTray::FirstOfPrinter;
    tray = trays.begin() + std::min(place, std::ssize(trays) - 1);
  }
  options.tray = tray != trays.end() ? tray->name : std::string();
}

std::vector<std::string> qvSheetOptions::ListMediaNames() const {
  if (!printer_.media_types.empty()) return printer_.media_types;
  std::vector<std::string> names;
  for (const qvPrinterTray& tray : printer_.trays)
    names.push_back(tray.name);
  return names;
}

void qvSheetOptions::CheckMediaMap() const {
  const std::vector<std::string> names = ListMediaNames();
  if (names.empty())
    throw qvPrintError("the media map needs a printer with media types or trays", E_INVALIDARG);
  // Two rounds, because several printer names may stand for the same media of the document, and it
  // is enough that the printer has one of them.
  std::set<std::string> served;
  for (const auto& [of_printer, of_document] : media_map_) {
    if (std::ranges::count(names, of_printer)) served.insert(of_document);
  }
  for (const auto& [of_printer, of_document] : media_map_) {
    if (!served.contains(of_document))
      throw qvPrintError("the printer has nothing for the media " + of_document, E_INVALIDARG);
  }
}

void qvSheetOptions::ApplyMediaMap(const std::string& media_type, qvJobOptions& options) const {
  if (media_type.empty() || job_.media_map.empty()) return;
  for (const std::string& name : ListMediaNames()) {
    const auto mapped = media_map_.find(name);
    // A name without an entry stands for itself; one with an entry answers only to the document's
    // name for it. The first match wins, and without one the options stay as they are.
    if (!IsEqualIgnoringCase(mapped != media_map_.end() ? mapped->second : name, media_type))
      continue;
    (printer_.media_types.empty() ? options.tray : options.media_type) = name;
    return;
  }
}
