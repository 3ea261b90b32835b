/*
 * Looks for a text wherever a copy of the document, written as for saving, may hold it, and lists
 * each place with a page number, a description and the words found. The copy is opened as a
 * document of its own; its drawn pages are searched first, then its objects are walked from the
 * trailer on. That order matters, because a drawing met in the walk is left out where a page
 * already says the same. The walk keeps a queue of object numbers and a set of those seen, so
 * shared and circular references come to an end. Attached documents go through the same two steps,
 * one level deeper. Where time runs out, a place beginning with "perhaps" is added instead of a
 * find.
 */
#include "report/search/text_places.h"

#include <algorithm>
#include <deque>
#include <memory>
#include <set>

#include "pdf/document/catalog.h"
#include "pdf/document/pages/page_list.h"
#include "pdf/syntax/reading/lexer.h"
#include "pdf/syntax/reading/source.h"
#include "platform/formats/zip.h"
#include "platform/page_work.h"
#include "platform/text.h"
#include "report/content/reading/content_interpreter.h"
#include "report/content/reading/page_content.h"
#include "report/content/targets/content_drawing.h"
#include "report/content/targets/text_target.h"
#include "report/document/files/file_kinds.h"
#include "report/document/report_doc.h"
#include "report/document/saving/document_saver.h"
#include "report/layers/document_layers.h"
#include "report/search/content_notes.h"
#include "report/search/picture_words.h"
#include "report/search/plain_text.h"
#include "report/search/searchable_page.h"
#include "report/search/wanted_text.h"

namespace {

using Places = std::vector<qvTextPlace>;

// Places that begin with "perhaps" carry the wanted text itself in place of a quote, since nothing
// was read there.
constexpr std::string_view too_long = "perhaps in what takes too long to read";

// ---- Pages -------------------------------------------------------------------------------------

void FindOnPages(qvReportDoc& document, const qvWantedText& wanted, Places& places) {
  // The page before is kept for one more round, so that a text broken by the page end can be put
  // together.
  std::unique_ptr<qvSearchablePage> before;
  for (std::size_t index = 0; index < document.GetPageCount(); ++index) {
    const qvPageWork work(index);
    const auto number = static_cast<std::int32_t>(index + 1);
    const auto add = [&](std::int32_t page, std::string place,
                         const std::optional<qvQuote>& quote) {
      if (quote) places.push_back({page, std::move(place), quote->text, quote->has_same_capitals});
    };
    auto page =
        std::make_unique<qvSearchablePage>(document, index, qvSearchablePage::Extent::Everything);
    add(number, {}, wanted.FindOn(*page));
    // A match across two pages is listed under the one where it begins: at index 1, number is 2
    // and the place gets page 1.
    if (before) add(number - 1, "perhaps across its end", wanted.FindAcross(*before, *page));
    if (page->IsPictureOfText() || page->HasUnreadWords(document))
      places.push_back({number, "perhaps in its picture", wanted.Get(), true});
    if (qvPageWork::IsOver()) places.push_back({number, std::string(too_long), wanted.Get(), true});
    before = std::move(page);
  }
}

// False when the file can't be opened.
bool FindInFile(qvReportDoc& owner, std::shared_ptr<qvIOBasic> file, const qvWantedText& wanted,
                int depth, Places& places);

// ---- Everything else ---------------------------------------------------------------------------

// Goes through the file's own objects, from the trailer on.
class FileTexts {
 public:
  // The source is dereferenced here, so a document without one must not come this far; FindInFile
  // asks for it first.
  FileTexts(qvReportDoc& document, const qvWantedText& wanted, int depth, Places& places)
      : document_(document),
        source_(*document.Pdf().GetSource()),
        wanted_(wanted),
        depth_(depth),
        places_(places) {}

  void Find() {
    constexpr auto no_page = static_cast<std::size_t>(-1);
    const qvPageWork work(no_page);
    FindInObjects();
    // Follow and Check just stop when time is over and leave no sign of it. This line tells of it
    // for them all, and has to run while work still lives.
    if (qvPageWork::IsOver()) Add({0, std::string(too_long), wanted_.Get(), true});
  }

 private:
  void FindInObjects() {
    qvPDFPageList& pages = document_.Pdf().GetPageList();
    for (std::size_t index = 0; index < pages.GetCount(); ++index)
      pages_.insert(pages.GetSourceNumber(index));
    // All pages count as seen from the start. Otherwise a bookmark or a structure element that
    // points to one would lead into it, and what it holds would be listed without its page number.
    seen_ = pages_;
    // In this order: a field also stands among the annotations of a page.
    const qvDictionary& trailer = document_.Pdf().GetTrailer();
    TakeInfo(source_.Resolve(trailer["Info"]));
    // A field reached from here passes AcroForm and is called "form field". Reached from its page
    // first, it would pass Annots and be called a "note", and seen_ would keep that.
    Follow(trailer["Root"], "document");
    for (std::size_t index = 0; index < pages.GetCount(); ++index) {
      page_number_ = static_cast<std::int32_t>(index + 1);
      // Take queues only what it can insert into seen_, so the page has to be removed from it
      // before its own turn comes.
      seen_.erase(pages.GetSourceNumber(index));
      // The drawn text is known from FindOnPages. Of the content itself only the notes are still
      // wanted, and Take leaves out a page's "Contents" for the same reason.
      if (qvPDFPage* const page = document_.Pdf().GetPagePtr(index)) TakeNotes(page->GetContent());
      Follow(qvVariant::Reference(pages.GetSourceNumber(index)), "page's data");
    }
    // Such a page came along with a field that stands on several.
    page_number_ = 0;
    // Counted by index, since Follow may add to parents_ while this runs and iterators would not
    // survive that. Parents that have been seen already cost nothing: Take does not queue them
    // again.
    for (std::size_t i = 0; i < parents_.size(); ++i)
      Follow(qvVariant::Reference(parents_[i].number), parents_[i].place);
  }

  struct Object {
    std::uint32_t number;
    // Only a view, which may wait in the queue for long. Whatever is passed to Follow or Take as a
    // place must therefore be a literal or a constant, never a string built on the way.
    std::string_view place;
  };

  // What a key leads to, as a user would call it; the place above it counts for all others.
  static std::string_view PlaceOf(std::string_view key, std::string_view above) {
    // From the root, "AcroForm" gives "form field"; "Fields" below it is not listed and keeps
    // that; an "AP" further down changes it to the look of a note or field.
    constexpr std::pair<std::string_view, std::string_view> places[] = {
        {"AcroForm", "form field"},
        {"Annots", "note"},
        {"AP", appearance},
        {"Dests", named_place},
        {"EmbeddedFiles", attachment},
        {"EF", attachment},
        {"JS", script},
        {"JavaScript", script},
        {"Metadata", metadata},
        {"OCProperties", "layer"},
        {"Outlines", "bookmark"},
        {"PageLabels", "page label"},
        {"Pattern", "pattern"},
        {"StructTreeRoot", "structure"},
        {"PieceInfo", "private data"},
        {"Resources", "page's data"},
        {"URI", "link"},
        {"XObject", "form that no page shows"}};
    const auto* const found =
        std::ranges::find(places, key, &std::pair<std::string_view, std::string_view>::first);
    return found == std::end(places) ? above : found->second;
  }

  // Places and the states of buttons may have a name in place of a text.
  static bool IsGivenName(std::string_view key, std::string_view place) {
    // These keys belong to the structure of such dictionaries and are not names that somebody
    // gave. In an appearance with N holding On and Off, the two states are checked and N is not.
    constexpr std::string_view own_keys[] = {"D", "Kids", "Limits", "N", "Names", "R"};
    return (place == appearance || place == named_place) && std::ranges::count(own_keys, key) == 0;
  }
  static bool IsChosenName(std::string_view key, const qvVariant& value) {
    return value.IsName() && (key == "AS" || key == "DV" || key == "V");
  }

  // Scripts make new pages from templates.
  static bool IsPage(const qvDictionary& keys) {
    return keys["Type"].IsName("Page") || keys["Type"].IsName("Template");
  }

  // Streams whose bytes are drawn or computed with, so they must not be read as text. The box also
  // tells of forms and patterns that have no such subtype. Take asks this as well, so as not to
  // check the keys of such a stream as given names.
  static bool IsDrawn(const qvDictionary& keys) {
    const qvVariant& subtype = keys["Subtype"];
    return subtype.IsName("Image") || subtype.IsName("Form") || keys.Find("BBox") ||
           keys.Find("FunctionType") || keys.Find("ShadingType");
  }

  // References are queued, not followed by recursion, so a long chain such as bookmarks linked one
  // to the next does not deepen the stack. Only values nested directly in each other make Take
  // call itself.
  void Follow(const qvVariant& value, std::string_view place) {
    Take(value, place);
    while (!waiting_.empty() && !qvPageWork::IsOver()) {
      const Object object = waiting_.front();
      waiting_.pop_front();
      qvPDFContent content;
      if (!source_.ReadContent(object.number, content)) continue;
      const qvDictionary* const keys = content.value.GetDictionary();
      if (keys && (*keys)["Type"].IsName("Font")) TakeFont(*keys, object.number);
      // Fonts have had their turn in TakeFont. Going on would lead through the descriptor to the
      // font file, whose bytes would then be read as text.
      if (keys && ((*keys)["Type"].IsName("Font") || (*keys)["Type"].IsName("FontDescriptor")))
        continue;
      if (keys && IsPage(*keys) && !pages_.contains(object.number))
        TakeLostPage(*keys, object.number);
      Take(content.value, object.place);
      if (!content.body) continue;
      // What is not drawn is read as text or as an attachment. Functions and shadings without a
      // box match none of the three branches and are passed over.
      if (!keys || !IsDrawn(*keys))
        TakeStream(*content.body, object.place);
      else if (keys->Find("BBox"))
        TakeDrawing(*keys, object, *content.body);
      else if ((*keys)["Subtype"].IsName("Image"))
        TakePicture(*content.body);
    }
  }

  void TakeInfo(const qvVariant& info) {
    // The entries don't go through Take, since here each key is the name of its own place: a find
    // under "Title" is listed as "title".
    if (!info.GetDictionary()) return;
    for (const auto& [name, value] : *info.GetDictionary()) {
      std::string place(name.View());
      std::ranges::transform(place, place.begin(), [](char letter) {
        return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter + 32) : letter;
      });
      Check(source_.Resolve(value).PDFText().ToWide(), place);
    }
  }

  void Take(const qvVariant& value, std::string_view place) {
    if (value.IsString()) return Check(value.PDFText().ToWide(), place);
    // An object is marked when it is queued, not when it is read, so one met twice before its turn
    // waits only once. The first way to reach it decides what its place is called.
    if (value.IsReference() && seen_.insert(value.GetNumber()).second)
      waiting_.push_back({value.GetNumber(), place});
    if (const CVariantArray* const members = value.GetArray()) {
      TakeInks(*members);
      for (const qvVariant& member : *members)
        Take(member, place);
    }
    if (const qvDictionary* const keys = value.GetDictionary()) {
      const bool is_page = IsPage(*keys);
      const bool is_drawn = IsDrawn(*keys);
      for (const auto& [name, member] : *keys) {
        const std::string_view key = name.View();
        if (!is_drawn && IsGivenName(key, place)) Check(UTF8ToWide(key), place);
        if (IsChosenName(key, member)) Check(UTF8ToWide(member.Bytes()), place);
        if (key == "Resources") TakeResourceNames(member);
        const bool is_content = is_page && key == "Contents";
        // Going up at once would reach the rest of the tree under the place and page of this
        // object. Parents are put off until everything else has been named by its proper way down.
        if (key == "Parent" && member.IsReference())
          parents_.push_back({member.GetNumber(), place});
        else if (!is_content)
          Take(member, PlaceOf(key, place));
      }
    }
  }

  // One that is in the file only because something refers to it.
  void TakeLostPage(const qvDictionary& keys, std::uint32_t number) {
    // It is not in the page list, so it is built from its dictionary and drawn for its text alone.
    // Its finds get page number 0, as there is no page to point to.
    const auto page = qvMakeRef<qvPDFPage>(document_.Pdf());
    page->Read(keys, source_, number);
    TakeNotes(page->GetContent());
    const qvPageWork work;
    qvTextTarget text;
    qvDrawContent(*page, text);
    if (const auto quote = wanted_.FindIn(UTF8ToWide(text.Finish())))
      Add({0, "page that is not shown", quote->text, quote->has_same_capitals});
  }

  // Pages show some of them. What those say is known already.
  void TakeDrawing(const qvDictionary& keys, const Object& object, const qvPDFStreamBody& body) {
    const auto drawn =
        source_.Load<qvPDFResource>(object.number, keys.Find("PatternType") ? "Pattern" : "Image");
    const std::optional<Bytes> content = body.GetData();
    // The first page only lends the drawing a context, and its resources where the drawing has
    // none. In a document without pages nothing is drawn here.
    qvPDFPage* const page = document_.Pdf().GetPagePtr(0);
    if (!drawn || !content || !page) return;
    TakeNotes(*content);
    const auto quote = FindInDrawing(*drawn, *content, *page);
    // A page's own find has a page number and an empty place. It covers this one only if its
    // capitals are as good: where a page says "SMITH" and the form says the wanted "Smith", false
    // >= true fails and the form is listed as well.
    const auto is_said_by_page = [&](const qvTextPlace& said) {
      return said.page_number != 0 && said.place.empty() &&
             said.has_same_capitals >= quote->has_same_capitals;
    };
    if (quote && std::ranges::none_of(places_, is_said_by_page))
      Add({page_number_, std::string(object.place), quote->text, quote->has_same_capitals});
  }

  std::optional<qvQuote> FindInDrawing(qvPDFResource& drawn, const Bytes& content,
                                       qvPDFPage& page) {
    const qvPageWork work;
    const auto context = std::make_shared<qvContentContext>(page);
    // Once one drawing has gone too far, those after it start with limited work, so a file full of
    // them doesn't take the full effort for each.
    if (has_gone_too_far_) context->LimitWork();
    qvTextTarget text;
    {
      qvContentDrawing drawing(text, context);
      const qvResourceMap& own = drawn.GetResources();
      qvContentInterpreter(context, drawing, own.HasValue() ? own : page.GetResourceMap(), {})
          .Run(content);
    }
    if (context->HasGoneTooFar()) {
      has_gone_too_far_ = true;
      Add({0, std::string(too_long), wanted_.Get(), true});
    }
    return wanted_.FindIn(UTF8ToWide(text.Finish()));
  }

  // A glyph may stand for a whole word, or be drawn with the letters of another font.
  void TakeFont(const qvDictionary& keys, std::uint32_t number) {
    // Gives empty bytes for what is no reference to a readable stream, so that the loops below
    // simply find nothing.
    const auto read = [&](const qvVariant& value) {
      qvPDFContent content;
      const bool is_stream = value.IsReference() && source_.ReadContent(value.GetNumber(), content);
      return (is_stream && content.body ? content.body->GetData() : std::nullopt).value_or(Bytes());
    };
    const Bytes meanings = read(keys["ToUnicode"]);
    qvPDFLexer lexer(ViewOf(meanings));
    for (PDFToken token = lexer.NextToken(); token != PDFToken::End; token = lexer.NextToken()) {
      // Three UTF-16 units, or 6 bytes. The "ffi" of a ligature is just that long and is skipped;
      // "Smith" takes 10 bytes and is checked. The mark put before the bytes makes them read as
      // UTF-16.
      constexpr std::size_t longest_ligature = 3 * sizeof(char16_t);
      if (token == PDFToken::String && lexer.GetText().size() > longest_ligature)
        Check(qvString::FromPDFText("\xFE\xFF" + std::string(lexer.GetText())).ToWide(), "font");
    }
    const qvVariant glyphs = source_.Resolve(keys["CharProcs"]);
    const auto font =
        glyphs.GetDictionary() ? source_.Load<qvPDFResource>(number, "Font") : nullptr;
    qvPDFPage* const page = document_.Pdf().GetPagePtr(0);
    if (!font || !page) return;
    for (const auto& [name, glyph] : *glyphs.GetDictionary()) {
      const Bytes content = read(glyph);
      // BT begins text in content. Looking for the two letters is cheap and spares drawing glyphs
      // that are mere outlines.
      if (ViewOf(content).find("BT") == std::string_view::npos || qvPageWork::IsOver()) continue;
      if (const auto quote = FindInDrawing(*font, content, *page))
        Add({page_number_, "font", quote->text, quote->has_same_capitals});
    }
  }

  // What no page shows but its content says: comments, and what marks are called and hold.
  void TakeNotes(const Bytes& content) {
    for (const std::string& note : qvNotesInContent(ViewOf(content)))
      CheckName(note);
    for (const ByteView picture : qvPhotosInContent(content))
      TakePictureFile(picture, notes_in_picture);
  }
  // What its file says beside the pixels.
  void TakePicture(const qvPDFStreamBody& body) {
    if (const std::optional<Bytes> file = qvReadPictureFile(body))
      TakePictureFile(*file, notes_in_picture);
  }
  void TakePictureFile(ByteView file, std::string_view place) {
    for (const PictureNote& note : img_picture_notes(file)) {
      if (qvPageWork::IsOver()) return;
      if (const auto quote = qvFindInNote(note, wanted_))
        Add({page_number_, std::string(place), quote->text, quote->has_same_capitals});
    }
  }
  // In other capitals they are hardly meant.
  void CheckName(std::string_view name) {
    const auto quote = wanted_.FindIn(ReadText(name));
    if (quote && quote->has_same_capitals && !qvIsUsualName(name))
      Add({page_number_, "page's data", quote->text, true});
  }
  // Inks, and what a page calls its fonts, forms and the like.
  void TakeInks(const CVariantArray& space) {
    // Take calls this for every array, so a colour space is known by its first name alone. With
    // Separation the second member is one ink's name; with DeviceN it is an array of them, and
    // each is checked. The count comes first, as both members are read.
    if (space.GetCount() < 2 || !(space[0].IsName("Separation") || space[0].IsName("DeviceN")))
      return;
    if (space[1].IsName()) CheckName(space[1].Bytes());
    if (const CVariantArray* const inks = space[1].GetArray()) {
      for (const qvVariant& ink : *inks)
        if (ink.IsName()) CheckName(ink.Bytes());
    }
  }
  void TakeResourceNames(const qvVariant& resources) {
    // Either level may be a reference, so both are resolved. The upper keys, such as Font, only
    // sort the names and are not checked. Nothing is added to seen_ here: Take still has to follow
    // the same dictionary for what is in it.
    const qvVariant list = source_.Resolve(resources);
    if (!list.GetDictionary()) return;
    for (const auto& [kind, names] : *list.GetDictionary()) {
      const qvVariant named = source_.Resolve(names);
      if (!named.GetDictionary()) continue;
      for (const auto& [name, resource] : *named.GetDictionary())
        CheckName(name.View());
    }
  }

  void TakeStream(const qvPDFStreamBody& body, std::string_view place) {
    const std::optional<Bytes> data = body.GetData();
    // Data that can't be unpacked to plain bytes may still be a picture with notes in its file.
    if (!data) return TakePicture(body);
    if (place == metadata)  // the names of its marks say nothing
      return Check(UTF8ToWide(qvPlainTextOf(WideToUTF8(ReadText(ViewOf(*data))))), place);
    if (place != attachment) return Check(ReadText(ViewOf(*data)), place);
    if (!TakeFile(*data, 0))
      Add({page_number_, "perhaps in an attachment that can't be read", wanted_.Get(), true});
  }

  static std::string_view ViewOf(const Bytes& data) {
    return {reinterpret_cast<const char*>(data.data()), data.size()};
  }

  static std::u16string ReadText(std::string_view bytes) {
    const bool is_wide = bytes.starts_with("\xFE\xFF") || bytes.starts_with("\xFF\xFE");
    if (is_wide) return qvString::FromPDFText(bytes).ToWide();
    // Bytes that are no UTF-8 show as U+FFFD, and then the whole text is read again as
    // Windows-1252. A lone byte E9 before a blank thus becomes "é".
    std::u16string text = UTF8ToWide(bytes);
    return text.find(u'\uFFFD') == text.npos ? text : Windows1252ToWide(bytes);
  }

  // The words that they show are no text, just as on a page.
  static bool IsPicture(std::string_view bytes) {
    constexpr std::string_view beginnings[] = {"\x89PNG", "\xFF\xD8\xFF", "GIF8", "II*", "MM"};
    return std::ranges::any_of(beginnings,
                               [&](std::string_view first) { return bytes.starts_with(first); });
  }

  // False for one that can't be read.
  bool TakeFile(const Bytes& file, int nesting) {
    const std::string_view bytes = ViewOf(file);
    if (bytes.starts_with("%PDF")) return TakeDocument(file);
    // Nesting counts archives within archives, from 0 for the attachment itself; at 4 they are no
    // longer opened and count as unreadable.
    if (bytes.starts_with("PK\3\4")) return nesting < deepest && TakeArchive(file, nesting);
    const std::u16string text = ReadText(bytes);
    // A null character is the sign that this is no text. Pictures are asked for only after that,
    // so a letter that happens to begin with "MM" is still read as text.
    const bool is_text = text.find(u'\0') == text.npos;
    if (is_text)
      Check(text, attachment);
    else if (IsPicture(bytes))
      TakePictureFile(file, attachment);
    else
      return false;
    // Its own signs may stand between the letters, or for them.
    return !bytes.starts_with("{\\rtf") || TakeDocument(file);
  }

  // Most office documents are archives of texts. What else is in them, as fonts, says nothing.
  bool TakeArchive(const Bytes& file, int nesting) {
    const qvZipArchive archive(file);
    if (!archive.IsOpen()) return false;
    for (const std::string& name : archive.Names()) {
      if (qvPageWork::IsOver()) return false;
      Check(UTF8ToWide(name), attachment);
      Bytes member;
      const auto result = archive.Read(name, member, unpacked_left_);
      // The member may be larger than what is left. With 10 bytes left and 12 read, min takes off
      // 10 and leaves 0, where a plain subtraction would wrap to a huge allowance.
      unpacked_left_ -= std::min<std::uint64_t>(member.size(), unpacked_left_);
      // A member that fails, or no longer fits in the allowance, ends the archive as unreadable.
      // For an attachment that is an archive itself, TakeStream then adds its "perhaps".
      if (result != qvZipArchive::Result::Done) return false;
      TakeFile(member, nesting + 1);
    }
    return true;
  }

  bool TakeDocument(const Bytes& file) {
    // Gathered apart, because page numbers in there count the attachment's pages. Each find is
    // listed again under the page being followed here, as an attachment. What was found before the
    // depth or the file put an end to it is kept either way.
    Places inside;
    const bool is_read =
        depth_ < deepest &&
        FindInFile(document_, qvBasicStream::Owning(Bytes(file)), wanted_, depth_ + 1, inside);
    for (const qvTextPlace& place : inside)
      Add({page_number_, std::string(attachment), place.text, place.has_same_capitals});
    return is_read;
  }

  // In parts, so that no attachment is too long for the clock.
  void Check(std::u16string_view text, std::string_view place) {
    // Has to outlive the loop, since text becomes a view into it for scripts.
    const std::u16string own_words = place == script ? qvWithoutFormFunctions(text) : u"";
    if (place == script) text = own_words;
    // Each part reaches 1024 units into the next, so a match of up to that length is never cut.
    // One of 10 units at 262140 crosses the border at 262144 but lies whole in the first part.
    // What is met twice in the overlap is dropped by Add.
    constexpr std::size_t part = 1 << 18, overlap = 1 << 10;
    for (std::size_t at = 0; at < text.size() && !qvPageWork::IsOver(); at += part)
      CheckPart(text.substr(at, part + overlap), place);
  }

  void CheckPart(std::u16string_view text, std::string_view place) {
    auto quote = wanted_.FindIn(text);
    // The signs of markup and of percent escapes may split or encode what is looked for. The
    // slower second look is taken only where the raw text has nothing and one of these signs
    // occurs.
    if (!quote && text.find_first_of(u"<&%") != text.npos)
      quote = wanted_.FindIn(UTF8ToWide(qvPlainTextOf(WideToUTF8(text))));
    if (quote) Add({page_number_, std::string(place), quote->text, quote->has_same_capitals});
  }

  void Add(qvTextPlace place) {
    // The set takes a copy, so the place can still be moved into the list afterwards.
    if (named_.insert(place).second) places_.push_back(std::move(place));
  }

  static constexpr int deepest = 4;  // files in files
  static constexpr std::string_view attachment = "attachment";
  static constexpr std::string_view metadata = "metadata";
  static constexpr std::string_view notes_in_picture = "notes in a picture";
  static constexpr std::string_view appearance = "look of a note or field";
  static constexpr std::string_view named_place = "named place";
  static constexpr std::string_view script = "script";

  qvReportDoc& document_;
  qvPDFSource& source_;
  const qvWantedText& wanted_;
  int depth_;
  Places& places_;
  // Filled from places_, so it has to be declared after it. Beginning with the pages' finds, it
  // keeps the walk from listing an equal one again.
  std::set<qvTextPlace> named_{places_.begin(), places_.end()};
  // Stays 0 while the walk is not on a page; a find then belongs to the document as a whole.
  std::int32_t page_number_ = 0;
  std::set<std::uint32_t> pages_;  // of the document; others may be in the file, too
  std::set<std::uint32_t> seen_;
  std::deque<Object> waiting_;
  std::vector<Object> parents_;    // of what was followed: they lead to all the rest
  bool has_gone_too_far_ = false;  // a drawing that calls others over and over
  std::uint64_t unpacked_left_ = std::uint64_t{64} << 20;  // bytes, from all archives together
};

bool FindInFile(qvReportDoc& owner, std::shared_ptr<qvIOBasic> file, const qvWantedText& wanted,
                int depth, Places& places) {
  // A fresh document that shares the owner's classes and services, so that neither the owner nor
  // its view of layers is touched by the search.
  const auto document = qvMakeRef<qvReportDoc>(owner.GetClasses());
  document->SetServices(owner.GetServices());
  const PDFOpenResult result = qvReadFile(*document, std::move(file), {}, qvDesignReading::AsSet);
  if (result != PDFOpenResult::Opened) return false;
  // Held until the end of the function: text on hidden layers has to be found by both steps below.
  const qvDocumentLayers::ShowingAll showing_all(document->GetLayers());
  FindOnPages(*document, wanted, places);
  // A file of another kind can be opened as a document and have no PDF source. Its pages have been
  // searched by then, and there are no objects to walk.
  if (document->Pdf().GetSource()) FileTexts(*document, wanted, depth, places).Find();
  return true;
}

}  // namespace

// An empty list means that nothing was found or nothing was asked for; no list at all means that
// the copy could not be opened, so nothing can be said.
std::optional<Places> qvFindEverywhere(qvReportDoc& document, const qvString& text) {
  const qvWantedText wanted(text);
  Places places;
  if (wanted.IsEmpty()) return places;
  if (!FindInFile(document, qvDocumentSaver(document).WriteCopy(), wanted, 0, places))
    return std::nullopt;
  return places;
}
