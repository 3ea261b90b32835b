// Printing through CUPS: what arrives at the printer.
#include <sstream>

#include "tests/managed/printing/printed_file.h"
#include "tests/managed/printing/test_printer.h"

namespace {

// "p1|p2 21000x29700 manual two-sided-long-edge 3 collated", without what is the printer's default.
std::vector<std::string> DescribeJobs(std::vector<ArrivedJob> jobs) {
  // The jobs come by value because looking up an option that didn't arrive adds it as an empty
  // string.
  std::vector<std::string> lines;
  for (ArrivedJob& job : jobs) {
    const std::string& media = job.options["IPP_MEDIA_COL"];
    // A value ends at the next space or brace: from "{x-dimension=21000 y-dimension=29700}" the
    // first name gives "21000". A name that doesn't occur gives an empty string.
    const auto member = [&](const std::string& name) {
      const std::size_t at = media.find(name + "=");
      const std::size_t begin = at + name.size() + 1;
      return at == media.npos ? "" : media.substr(begin, media.find_first_of(" }", at) - begin);
    };
    std::string& line = lines.emplace_back(WordsOnSheets(job.file));
    line += " " + member("x-dimension") + "x" + member("y-dimension");
    for (const std::string& word : {member("media-source"), member("media-type"),
                                    job.options["IPP_SIDES"], job.options["IPP_COPIES"]}) {
      if (!word.empty() && word != "one-sided" && word != "1") line += " " + word;
    }
    // Collating is worth a word only with several copies, so a single one doesn't mention it.
    const bool collates =
        job.options["IPP_MULTIPLE_DOCUMENT_HANDLING"].ends_with("-collated-copies");
    if (collates && std::atoi(job.options["IPP_COPIES"].c_str()) > 1) line += " collated";
  }
  return lines;
}

TEST(Spooler, GetsPaperTraysSidesAndCopies) {
  TestPrinter printer;
  ASSERT_TRUE(printer.IsReady());
  printer.Use([&] {
    // The second page is turned, yet has to arrive upright on the same portrait sheet as the
    // first. A job needs one paper for both.
    IqvDocument document = OpenToPrint({"", "/Rotate 90"}, "/Title(Invoice 7)/Collate 1");
    document.SetCopies(3);
    document.SetDuplex(IqvDuplexPrinting::qvDuplexPrintingVertical);
    ASSERT_TRUE(document.Print("office")) << document.PrintErrorText();
    std::vector<ArrivedJob> jobs = printer.TakeJobs();
    ASSERT_THAT(DescribeJobs(jobs),
                ElementsAre("p1|p2 21000x29700 two-sided-long-edge 3 collated"));
    EXPECT_EQ(jobs[0].options["IPP_JOB_NAME"], "Invoice 7");
    EXPECT_EQ(DescribeSheets(jobs[0].file), "595x842 p1@72,122*100 | 595x842 p2@72,122*100");

    // The first page has its own tray, sides and media, so each set is split into two jobs and the
    // pair is sent twice. The four copies of the third page are spread over the two sets, two in
    // each. "First" finds its entry "first" in the map whatever the case of its letters.
    document = OpenToPrint({"/OutputBin 4/Duplex 3/MediaType/First", "", "/Copies 4"},
                           "/Copies 2/Collate 1/MediaMap((stationery-letterhead)(first))");
    // Without a name the job goes to the default printer, which is Office.
    ASSERT_TRUE(document.Print()) << document.PrintErrorText();
    const char* const first = "p1 21000x29700 manual stationery-letterhead two-sided-short-edge";
    const char* const rest = "p2|p3|p3 21000x29700";
    EXPECT_THAT(DescribeJobs(printer.TakeJobs()), ElementsAre(first, rest, first, rest));

    // Letter, with margins of a quarter of an inch.
    document = OpenToPrint({"/MediaBox[0 0 1152 792]"}, "/Copies 2");
    // Between margins of 18 points, 576 of the 612 are left, so a page 1152 wide is halved. The
    // word's 72 points become 36, and with the margin 54, both across and down.
    document.SetScaleToPrinter(IqvScaleType::qvScaleBoth);
    ASSERT_TRUE(document.Print()) << document.PrintErrorText();
    jobs = printer.TakeJobs();
    // Copies that aren't collated travel as a number with one job, so the file has the page once.
    ASSERT_THAT(DescribeJobs(jobs), ElementsAre("p1 21590x27940 2"));
    EXPECT_EQ(DescribeSheets(jobs[0].file), "612x792 p1@54,54*50");

    // An address is not taken for a printer's name, not even one that ends in it.
    EXPECT_FALSE(document.Print("ipp://localhost/printers/Office"));
    EXPECT_EQ(document.PrintErrorText(), "there is no such printer");
    document.Attribute("MediaMap").SetValue("(vellum) (First)");
    EXPECT_FALSE(document.Print());
    EXPECT_EQ(document.PrintErrorText(), "the printer has nothing for the media First");
    // This comes last, since the queue takes no more jobs afterwards. The command below is a
    // process of its own and finds the spooler by the variable that Use has set.
    printer.Run("cupsreject Office");
    const CommandResult refused = Folvane("print examples/letter.pdf --printer Office");
    EXPECT_EQ(refused.status, 1);
    EXPECT_THAT(refused.output, HasSubstr("Office: the job was refused"));
  });
}

TEST(Spooler, GetsWhatTheUserChoseInTheDialogs) {
  struct User : IqvPanel {
    bool SetUpPrinter(IqvPrinterChoice& choice) override {
      choice.paper = "na_legal_8.5x14in";
      choice.media_type = "transparency";
      return true;
    }
    bool ChoosePrint(IqvPrintChoice& choice) override {
      EXPECT_THAT(choice.printers, ElementsAre("Office"));
      // The trays are assigned twice to show that the printer's entry in the map is replaced and
      // not added again.
      choice.assign_trays(choice.printer);
      choice.assign_trays(choice.printer);
      choice.trays = IqvPrintChoice::Trays::Manual;
      // Pages 2 to 4 remain, two beside each other, which gives "p2 p3|p4". Zero rows count as
      // one.
      choice.first_page = 2;
      choice.fit_to_paper = true;
      choice.columns = 2;
      choice.rows = 0;
      return true;
    }
    // This answers each call of assign_trays above: Legal paper gets the last tray in the list,
    // the 259 that the map shows later.
    bool ChooseTrays(IqvTrayChoice& choice) override {
      constexpr int legal = 5;
      choice.tray_of_paper[legal] = choice.trays.back().number;
      return true;
    }
  };
  TestPrinter printer;
  ASSERT_TRUE(printer.IsReady());
  printer.Use([&] {
    User user;
    IqvDocument document(user);
    std::istringstream file(MakePdfToPrint({"", "/OutputBin 1", "", ""}));
    ASSERT_TRUE(document.Open(file));
    // For each printer the map has its name and then pairs of paper and tray. OFFICE is matched
    // without regard to case and keeps its pair 0 4, while the entry of another printer, with
    // escaped brackets in its name, stays untouched.
    document.Attribute("FormToBinMap").SetValue(R"((OFFICE) 0 4 (a\(b\)) 9 1 )");
    ASSERT_TRUE(document.PrinterSetup()) << document.PrintErrorText();
    ASSERT_TRUE(document.DoCommandTool(IqvCommandTool::qvCommandToolPrint));
    EXPECT_EQ(document.Attribute("FormToBinMap").Value().ToString(),
              R"((a\(b\)) 9 1 (Office) 0 4 5 259 )");
    // The second page asks for a bin of its own, but the choice made in the dialog wins and
    // everything stays one job.
    EXPECT_THAT(DescribeJobs(printer.TakeJobs()),
                ElementsAre("p2 p3|p4 21590x35560 by-pass-tray transparency"));
  });
}

TEST(Spooler, TellsWhichPagesAreLargerThanItsPaper) {
  struct User : IqvPanel {
    bool ChoosePrint(IqvPrintChoice& choice) override {
      // The list follows the choice as it stands at the call: pages 2 and 4 exceed the paper of
      // the first page until fitting is switched on, then none does.
      cut = choice.list_cut_pages(choice);
      choice.fit_to_paper = true;
      EXPECT_THAT(choice.list_cut_pages(choice), ElementsAre());
      return true;
    }
    std::vector<int> cut;
  };
  TestPrinter printer;
  ASSERT_TRUE(printer.IsReady());
  const TemporaryFolder folder;
  const std::string file =
      MakePdfToPrint({"", "/MediaBox[0 0 842 1191]", "", "/MediaBox[0 0 1191 842]"});
  WriteFileBytes(folder / "large.pdf", file);
  printer.Use([&] {
    User user;
    IqvDocument document(user);
    ASSERT_TRUE(document.Open(folder / "large.pdf"));
    ASSERT_TRUE(document.Print()) << document.PrintErrorText();
    // What was cut belongs to the latest print, so the list is empty again after the fitted one.
    EXPECT_THAT(document.PagesCutOff(), ElementsAre(2, 4));
    ASSERT_TRUE(document.Print({}, true)) << document.PrintErrorText();
    EXPECT_THAT(user.cut, ElementsAre(2, 4));
    EXPECT_THAT(document.PagesCutOff(), ElementsAre());
    const CommandResult printed =
        Folvane("print " + ShellQuote(folder / "large.pdf") + " --printer Office");
    EXPECT_THAT(printed.output, HasSubstr("pages 2, 4 are larger than the paper"));
    // The jobs themselves don't matter here. The call waits until the spooler has passed them on,
    // before the printer is taken down.
    printer.TakeJobs();
  });
}

TEST(Spooler, IsAskedOnlyForPrinters) {
  const TemporaryFolder folder;
  // The path names a socket that doesn't exist, so no spooler of the machine can answer instead.
  setenv("CUPS_SERVER", (folder / "nobody").c_str(), 1);
  EXPECT_EQ(Folvane("print examples/letter.pdf --printer Office").output,
            "folvane: Office: no spooler is running\n");
  unsetenv("CUPS_SERVER");
  const std::string to_file = " print examples/letter.pdf --to " + ShellQuote(folder / "out.pdf");
  // LD_DEBUG=libs makes the loader name the libraries it looks for. Finding libfolvane shows that
  // the listing works, so the missing libcups means that printing to a file doesn't load it.
  EXPECT_THAT(RunCommand("LD_DEBUG=libs " + ShellQuote(FOLVANE_PROGRAM) + to_file).output,
              AllOf(HasSubstr("libfolvane"), Not(HasSubstr("libcups"))));
}

}  // namespace
