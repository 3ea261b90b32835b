// The printers of the spooler: what they can do, and how a job reaches them.
#include <algorithm>
#include <cmath>

#include "platform/printing/cups_library.h"
#include "platform/printing/printing.h"
#include "platform/system/files.h"
#include "platform/text.h"

namespace {

// Lists the spooler's printers and opens one of them as a qvPrinter. The constructor of
// CupsPrinter finds the destination by its name, fetches what CUPS knows of it and fills the
// capabilities from that. Print lets the caller write a PDF into a temporary file, turns the
// options into words of CUPS, creates a job and sends the file in blocks. Failures on the way are
// thrown as qvPrintError, with the cause that CUPS gives where there is one.
const qvCupsLibrary& Cups() {
  return qvCupsLibrary::Get();
}

// CUPS counts in hundredths of a millimetre.
constexpr double twips_per_unit = 1440 / 2540.0;

// In the order of qvPrintSides.
constexpr std::string_view sides_keywords[] = {"", "one-sided", "two-sided-long-edge",
                                               "two-sided-short-edge"};
constexpr std::string_view collated_copies = "separate-documents-collated-copies";
constexpr std::string_view plain_copies = "separate-documents-uncollated-copies";

// An A4 sheet, 21000 units wide, becomes about 11905.5 twips.
qvPrinterPaper PaperOf(const cups_size_t& size) {
  constexpr double twips = twips_per_unit;
  return {size.width * twips,
          size.length * twips,
          {size.left * twips, size.top * twips, size.right * twips, size.bottom * twips},
          size.media};
}

int TrayNumberOf(std::string_view name, std::size_t place) {
  using enum qvPrinterTray::Number;
  constexpr std::pair<std::string_view, int> numbers[] = {
      {"main", Main}, {"manual", Manual}, {"envelope", Envelope}, {"auto", Auto}};
  for (const auto& [known, number] : numbers) {
    if (known == name) return number;
  }
  // The place in the printer's list keeps unknown trays apart: the one at place 2 gets
  // FirstOfPrinter + 2.
  return FirstOfPrinter + static_cast<int>(place);
}

// For a value inside of an option's braces.
std::string QuotedForOption(std::string_view word) {
  std::string quoted = "\"";
  for (const char letter : word) {
    // Quotes, backslashes and braces are dropped, not escaped, so that a name can't end the value
    // or the collection around it: Tray {1} becomes "Tray 1".
    if (std::string_view("\"\\{}").find(letter) == std::string_view::npos) quoted += letter;
  }
  return quoted + '"';
}

// All that the spooler lists.
class Destinations {
 public:
  Destinations() {
    // Without the library the list stays null and the count 0, so All() is empty and the
    // destructor calls nothing.
    if (Cups().IsComplete()) count_ = Cups().cupsGetDests2(CUPS_HTTP_DEFAULT, &list_);
  }
  ~Destinations() {
    if (list_) Cups().cupsFreeDests(count_, list_);
  }
  Destinations(const Destinations&) = delete;
  Destinations& operator=(const Destinations&) = delete;

  std::span<cups_dest_t> All() const { return {list_, static_cast<std::size_t>(count_)}; }

  cups_dest_t& Need(const std::string& name) const {
    if (!Cups().IsComplete()) throw qvPrintError("CUPS is not installed");
    for (cups_dest_t& one : All()) {
      // An instance is a second set of options for the same printer. By name only the plain
      // printer is found, but the default may be an instance.
      if (name.empty() ? one.is_default : !one.instance && IsEqualIgnoringCase(name, one.name))
        return one;
    }
    // An empty list can mean that there are no printers or that nobody answered; only a connection
    // tells which.
    if (All().empty() && !SpoolerAnswers()) throw qvPrintError("no spooler is running");
    throw qvPrintError(name.empty() ? "there is no default printer" : "there is no such printer");
  }

 private:
  static bool SpoolerAnswers() {
    constexpr int milliseconds = 2000;
    http_t* const connection =
        Cups().httpConnect2(Cups().cupsServer(), Cups().ippPort(), nullptr, AF_UNSPEC,
                            HTTP_ENCRYPTION_IF_REQUESTED, 1, milliseconds, nullptr);
    if (connection) Cups().httpClose(connection);
    return connection != nullptr;
  }

  cups_dest_t* list_ = nullptr;
  int count_ = 0;
};

struct CupsOptions {
  CupsOptions() = default;
  // A copy would free the same list a second time.
  CupsOptions(const CupsOptions&) = delete;
  ~CupsOptions() { Cups().cupsFreeOptions(count, list); }
  void Add(const char* name, std::string_view value) {
    // CUPS may move the list when it grows, and returns the new count; it copies the value, so a
    // temporary string will do.
    count = Cups().cupsAddOption(name, std::string(value).c_str(), count, &list);
  }

  cups_option_t* list = nullptr;
  int count = 0;
};

class CupsPrinter final : public qvPrinter {
 public:
  explicit CupsPrinter(const std::string& name)
      : destination_(&destinations_.Need(name)),
        info_(Cups().cupsCopyDestInfo(CUPS_HTTP_DEFAULT, destination_), Cups().cupsFreeDestInfo) {
    if (!info_) throw LastError("the printer does not answer");
    name_ = destination_->name;
    // This has to come before ReadSizesOfJobs: for a printer without papers it sets a largest
    // size, which the printer's own limit then replaces.
    ReadPapers();
    ReadSizesOfJobs();
    ReadFeatures();
  }

  int Print(const std::string& title, const qvJobOptions& options, const Writer& write) override {
    const qvTemporaryFile file(".pdf");
    write(file.Path());
    const qvMappedFile content(file.Path());
    // Checked before a job exists at the spooler, so there is nothing to cancel yet.
    if (content.Bytes().empty()) throw qvPrintError("the job cannot be read");

    CupsOptions words;
    Describe(options, words);
    int job = 0;
    const std::string name = ShortTitle(title);
    // Lower codes are successes, among them those where the printer ignored or replaced an option.
    // The number is checked as well, since the document can't be sent without a valid one.
    if (Call(Cups().cupsCreateDestJob, &job, name.c_str(), words.count, words.list) >=
            IPP_STATUS_ERROR_BAD_REQUEST ||
        job <= 0) {
      throw LastError("the job was refused");
    }
    if (Send(job, name, content.Bytes())) return job;
    // Taken before the job is cancelled, because that call would put its own message in place of
    // the cause.
    const qvPrintError error = LastError("the job was refused");
    Cups().cupsCancelDestJob(CUPS_HTTP_DEFAULT, destination_, job);
    throw error;
  }

 private:
  // Most functions begin with these three.
  template <class Result, class... Parameters, class... Arguments>
  Result Call(Result (*function)(http_t*, cups_dest_t*, cups_dinfo_t*, Parameters...),
              Arguments... arguments) const {
    // The parameter types come from the function alone, so that arguments such as nullptr convert
    // as in a direct call.
    return function(CUPS_HTTP_DEFAULT, destination_, info_.get(), arguments...);
  }

  static qvPrintError LastError(const std::string& what) {
    const char* const cause = Cups().cupsLastErrorString();
    return qvPrintError(cause && *cause ? what + ": " + cause : what);
  }

  // ---- What it can do ----

  std::vector<std::string> Supported(const char* option) const {
    // Null when the printer says nothing of the option; CUPS then counts 0 values, and the list
    // stays empty.
    ipp_attribute_t* const values = Call(Cups().cupsFindDestSupported, option);
    std::vector<std::string> words;
    for (int i = 0; i < Cups().ippGetCount(values); ++i) {
      if (const char* const word = Cups().ippGetString(values, i, nullptr)) words.push_back(word);
    }
    return words;
  }

  // A paper is listed for each tray, and once more without margins: the widest ones always hold.
  void ReadPapers() {
    std::vector<qvPrinterPaper>& papers = capabilities_.papers;
    const auto find = [&](const qvPrinterPaper& paper) {
      return std::ranges::find_if(papers, [&](const qvPrinterPaper& known) {
        return known.width == paper.width && known.length == paper.length;
      });
    };
    constexpr unsigned all = CUPS_MEDIA_FLAGS_DEFAULT;
    cups_size_t size;
    for (int i = 0, count = Call(Cups().cupsGetDestMediaCount, all); i < count; ++i) {
      if (!Call(Cups().cupsGetDestMediaByIndex, i, all, &size)) continue;
      const qvPrinterPaper paper = PaperOf(size);
      if (!(paper.width > 0 && paper.length > 0)) continue;
      // Comparing exactly is enough here: equal sizes in whole units give equal twips.
      const auto known = find(paper);
      if (known == papers.end()) {
        papers.push_back(paper);
        continue;
      }
      using Margins = qvPrinterPaper::Margins;
      // A paper listed with a left margin of 300 units and again with 0 keeps the 300, about 170
      // twips.
      for (const auto side : {&Margins::left, &Margins::top, &Margins::right, &Margins::bottom})
        known->margins.*side = std::max(known->margins.*side, paper.margins.*side);
    }
    if (papers.empty()) {  // a queue that hands on what it gets, and knows nothing
      const qvPrinterCapabilities any = qvOpenFilePrinter({})->GetCapabilities();
      capabilities_.default_paper = any.default_paper;
      capabilities_.largest_paper = any.largest_paper;
      return;
    }
    // Looked up in the list so that the default has the merged margins too. If it isn't there, the
    // first paper takes its place.
    const auto usual =
        Call(Cups().cupsGetDestMediaDefault, all, &size) ? find(PaperOf(size)) : papers.end();
    capabilities_.default_paper = usual != papers.end() ? *usual : papers.front();
  }

  void ReadSizesOfJobs() {
    for (const std::string& name : Supported("media")) {
      const bool is_least = name.starts_with("custom_min_");
      if (!is_least && !name.starts_with("custom_max_")) continue;
      // The name itself carries the size: custom_max_215.9x355.6mm gives 12240 by 20160 twips.
      if (const pwg_media_t* const size = Cups().pwgMediaForPWG(name.c_str())) {
        (is_least ? capabilities_.smallest_paper : capabilities_.largest_paper) = {
            size->width * twips_per_unit, size->length * twips_per_unit};
      }
    }
  }

  void ReadFeatures() {
    qvPrinterCapabilities& can = capabilities_;
    for (const std::string& name : Supported("media-source"))
      can.trays.push_back({TrayNumberOf(name, can.trays.size()), name});
    can.media_types = Supported("media-type");
    // The upper end of the range is stored through the pointer; the lower end, which is returned,
    // isn't needed.
    if (ipp_attribute_t* const copies = Call(Cups().cupsFindDestSupported, "copies"))
      Cups().ippGetRange(copies, 0, &can.most_copies);
    can.collates = std::ranges::count(Supported("multiple-document-handling"), collated_copies);
    can.has_two_sides = Supported("sides").size() > 1;

    ipp_attribute_t* const sides = Call(Cups().cupsFindDestDefault, "sides");
    if (const char* const usual = Cups().ippGetString(sides, 0, nullptr)) {
      // The place in the table is the value of the enum, so both must keep the same order. An
      // unknown keyword leaves the default as it was.
      const auto* const known = std::ranges::find(sides_keywords, usual);
      if (known != std::end(sides_keywords))
        can.default_sides = static_cast<qvPrintSides>(known - sides_keywords);
    }

    ipp_attribute_t* const resolution = Call(Cups().cupsFindDestDefault, "printer-resolution");
    int down = 0;
    ipp_res_t unit = IPP_RES_PER_INCH;
    // The coarser direction counts, and dots per centimetre are converted in whole numbers: 118
    // become about 300 per inch.
    const int dots = std::min(Cups().ippGetResolution(resolution, 0, &down, &unit), 1 << 14);
    if (dots > 0 && down > 0)
      can.dots_per_inch = MulDiv(std::min(dots, down), unit == IPP_RES_PER_CM ? 254 : 100, 100);
  }

  // ---- Jobs ----

  // The protocol takes 255 bytes, and no control characters.
  static std::string ShortTitle(std::string title) {
    // Taken as unsigned, since bytes of UTF-8 letters would be negative as signed chars and count
    // as control characters.
    std::ranges::replace_if(
        title, [](unsigned char byte) { return byte < ' ' || byte == 0x7F; }, ' ');
    std::size_t length = std::min<std::size_t>(title.size(), 255);
    // Steps back while the cut would fall inside of a UTF-8 letter: if a letter of two bytes
    // begins at 254, the title ends after 254 bytes. A title that fits has its closing zero here
    // and stays whole.
    while (length > 0 && (title[length] & 0xC0) == 0x80)
      --length;
    return title.substr(0, length);
  }

  // Tray and media type get lost unless they travel together with the size.
  static void Describe(const qvJobOptions& options, CupsOptions& words) {
    // Back to the units of CUPS, rounded since the twips may be fractions: 12240 become 21590.
    const auto units = [](double twips) {
      return std::to_string(std::llround(twips / twips_per_unit));
    };
    std::string media = "{media-size={x-dimension=" + units(options.paper.width) +
                        " y-dimension=" + units(options.paper.length) + "}";
    if (!options.tray.empty()) media += " media-source=" + QuotedForOption(options.tray);
    if (!options.media_type.empty()) media += " media-type=" + QuotedForOption(options.media_type);
    words.Add("media-col", media + "}");
    // The pages are made for the paper chosen, so the spooler is asked not to fit them to it.
    words.Add("print-scaling", "none");
    words.Add("copies", std::to_string(options.copies));
    if (options.copies > 1) {
      words.Add("multiple-document-handling", options.collate ? collated_copies : plain_copies);
      words.Add("collate", options.collate ? "true" : "false");
    }
    if (options.sides != qvPrintSides::AsPrinterLikes)
      words.Add("sides", sides_keywords[static_cast<int>(options.sides)]);
  }

  bool Send(int job, const std::string& name, std::span<const std::uint8_t> bytes) const {
    constexpr int is_last = 1;
    constexpr std::size_t block = 1 << 16;
    http_status_t status =
        Call(Cups().cupsStartDestDocument, job, name.c_str(), CUPS_FORMAT_PDF, 0, nullptr, is_last);
    // 150000 bytes go out as 65536, 65536 and 18928. Any status but CONTINUE means that the
    // spooler takes no more.
    for (std::size_t at = 0; at < bytes.size() && status == HTTP_STATUS_CONTINUE; at += block) {
      status =
          Cups().cupsWriteRequestData(CUPS_HTTP_DEFAULT, reinterpret_cast<const char*>(&bytes[at]),
                                      std::min(block, bytes.size() - at));
    }
    // Finishing comes first in the condition, so that the request is closed even when a block
    // failed; the job counts as sent only if both went well.
    return Call(Cups().cupsFinishDestDocument) < IPP_STATUS_ERROR_BAD_REQUEST &&
           status == HTTP_STATUS_CONTINUE;
  }

  // The order of these three matters: the destination points into the list, and the info is
  // fetched for that destination. Need also throws when CUPS is missing, before the info is asked
  // for.
  Destinations destinations_;
  cups_dest_t* destination_;
  std::unique_ptr<cups_dinfo_t, void (*)(cups_dinfo_t*)> info_;
};

}  // namespace

std::vector<std::string> qvListPrinters() {
  const Destinations destinations;
  std::vector<std::string> names;
  for (const cups_dest_t& one : destinations.All()) {
    // The default printer goes to the front, the others keep the spooler's order. Instances are
    // left out, as Need doesn't find them by name.
    if (!one.instance) names.insert(one.is_default ? names.begin() : names.end(), one.name);
  }
  return names;
}

std::unique_ptr<qvPrinter> qvOpenPrinter(const std::string& name) {
  return std::make_unique<CupsPrinter>(name);
}
