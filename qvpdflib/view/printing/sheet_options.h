// On which paper a page goes, from which tray, on how many sides, and how often. Each page begins
// with what the job has: nothing that one of them asks for holds for the next.
#pragma once

#include <string>

#include "platform/printing/printing.h"
#include "view/printing/printer_settings.h"
#include "view/printing/tray_maps.h"

// The document's attributes, as a job finds them at its start.
struct qvPrintLayout {
  enum class Fit { None, Width, Length, Both };
  Fit fit = Fit::None;
  bool turns_paper = false;  // by the shape of each page
  bool tiles = false;
  int columns = 1;
  int rows = 1;

  bool PaperIsPage() const { return fit == Fit::None && !turns_paper && !tiles; }
};

struct qvJobSetup {
  qvPrintLayout layout;
  qvPrinterSettings settings;
  bool trays_by_paper = false;  // instead of those that the pages name
  std::string tray_map;
  std::string media_map;
  int copies = 1;  // that the printer makes
  bool collate = false;
};

// Twips on paper, and what the page asks for itself.
struct qvPageToPrint {
  static constexpr int not_set = -1;
  double width = 0;
  double length = 0;
  int tray = qvPrinterTray::None;
  std::string media_type = {};
  int copies = not_set;
  int sides = not_set;
};

struct qvSheetSetup {
  qvJobOptions options;
  bool landscape = false;  // the paper is turned by a quarter
};

class qvSheetOptions {
 public:
  // Throws qvPrintError for a media map that the printer can't serve.
  qvSheetOptions(const qvPrinter& printer, const qvJobSetup& job);

  qvSheetSetup ForPage(const qvPageToPrint& page) const;
  // On the paper of the sheet before it, if there is one.
  qvSheetSetup ForBlankSheet(const qvSheetSetup* before) const;
  // How often the engine lays the page down, so that the printer's copies make up the page's own.
  int CountRepeats(const qvPageToPrint& page) const;

 private:
  qvSheetSetup ChoosePaper(double width, double length) const;
  bool MatchStandardPaper(double width, double length, qvSheetSetup& sheet) const;
  void ApplyFormToBinMap(qvJobOptions& options) const;
  void ApplyMediaMap(const std::string& media_type, qvJobOptions& options) const;
  void ApplyPageTray(int number, qvJobOptions& options) const;
  // Of its media types, or without any of its trays.
  std::vector<std::string> ListMediaNames() const;
  void CheckMediaMap() const;
  bool UsesPrinterCopies(const qvPageToPrint& page) const;

  const qvPrinterCapabilities& printer_;
  qvJobSetup job_;
  qvTrayAssignment assignment_;
  qvMediaMap media_map_;
  qvSheetSetup usual_;
};
