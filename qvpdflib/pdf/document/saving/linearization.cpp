/*
 * Rewrites a file so that its first page can be shown before the rest has arrived. Planning
 * follows the references to find out which pages need an object, then puts the objects into units,
 * in a new order and with new numbers. Writing puts all objects once into a side stream, repeats
 * dry runs until the layout no longer changes, and then copies the objects into the real file. It
 * relies on the units, numbers and hint lists of the plan, so planning has to succeed first.
 */
#include "pdf/document/saving/linearization.h"

#include <algorithm>
#include <limits>

#include "pdf/document/metadata/private_data.h"
#include "pdf/document/saving/copy_bytes.h"
#include "pdf/document/saving/xref_section.h"

namespace {

// Walking through what each page shares takes time that can grow with the square of the pages.
constexpr std::uint64_t most_steps = 200'000'000;

constexpr std::size_t most_in_object_stream = 200;
// Objects that are much longer go into no object stream.
constexpr std::int64_t longest_in_stream = 1 << 15;

}  // namespace

qvPDFLinearizer::qvPDFLinearizer(PlainFile file, XrefMode mode)
    : file_(std::move(file)), mode_(mode) {}

// ---- Who needs what ----------------------------------------------------------------------

bool qvPDFLinearizer::Plan() {
  if (file_.pages.empty()) return false;
  ReadObjects();
  // The order matters: what the document claims first is left alone by the pages, and the catalog
  // then takes back what looked like a later page's own. Units and numbers need the final places.
  PlaceDocumentObjects();
  PlacePageObjects();
  PlaceCatalogObjects();
  // A walk that ran out of steps has left places unset, so no units may be built on them. Listing
  // the shared units walks again, hence the second check at the end.
  if (steps_ > most_steps) return false;
  MakeUnits();
  ListSharedUnits();
  return steps_ <= most_steps;
}

void qvPDFLinearizer::AddReferences(const qvVariant& value, Numbers& references) const {
  // A reference is noted but not followed here; direct arrays and dictionaries are searched to any
  // depth. References to objects without an offset entry are dropped, and repeated ones stay in
  // the list.
  if (const std::uint32_t number = value.GetNumber()) {
    if (file_.source.GetXref().hasOffsetEntry(number)) references.push_back(number);
  } else if (const CVariantArray* array = value.GetArray()) {
    for (const qvVariant& item : *array)
      AddReferences(item, references);
  } else if (const qvDictionary* keys = value.GetDictionary()) {
    for (const auto& [name, item] : *keys)
      AddReferences(item, references);
  }
}

void qvPDFLinearizer::ReadObjects() {
  const std::uint32_t size = file_.source.GetXref().GetXrefSize();
  is_alone_.resize(size);
  is_page_.resize(size);
  ends_walk_.resize(size);
  // A place is either the index of a page or a special value such as this one. All these tables
  // are indexed by the old object number.
  places_.assign(size, elsewhere);
  visited_.assign(size, 0);
  for (const std::uint32_t page : file_.pages)
    is_page_[page] = true;

  first_reference_.reserve(size + 1);
  for (std::uint32_t number = 0; number < size; ++number) {
    // The references of all objects lie in one list, and those of object n end where those of n +
    // 1 begin. Four objects with 0, 2, 0 and 3 references give the starts 0, 0, 2, 2 and the end
    // 5. An object without an entry must add its start too, or all later ones would shift.
    first_reference_.push_back(static_cast<std::uint32_t>(references_.size()));
    if (!file_.source.GetXref().hasOffsetEntry(number)) continue;
    qvPDFContent content;
    file_.source.ReadContent(number, content);
    qvDictionary* const keys = content.value.GetDictionary();
    if (keys && is_page_[number]) {
      // These lead away from the page; small pictures of pages are for later.
      keys->Remove("Parent");
      keys->Remove("Thumb");
    }
    // Widgets may still know a page that the document lost. No viewer looks there.
    ends_walk_[number] = is_page_[number] || (keys && (*keys)["Type"].IsName("Page"));
    AddReferences(content.value, references_);
    // Reading has moved the main stream on, so its distance from the object's offset serves as the
    // length.
    const std::int64_t length =
        file_.source.GetMainStream().GetPos() - file_.source.GetXref().Get(number).offset;
    // An object with a body is a stream itself, and the format allows no stream inside an object
    // stream.
    is_alone_[number] = content.body || length > longest_in_stream;
    if (!content.body) continue;
    // The body holds these apart from the keys, and they may lead to other objects as well.
    AddReferences(content.body->GetFilter(), references_);
    AddReferences(content.body->GetDecodeParms(), references_);
  }
  first_reference_.push_back(static_cast<std::uint32_t>(references_.size()));
}

// Visits everything that the objects lead to, each once; `visit` answers whether to go on behind
// an object.
template <class Visit>
void qvPDFLinearizer::Walk(const Numbers& from, const Visit& visit) {
  // A new walk number makes the marks of all former walks stale at once, so visited_ is not
  // cleared for each page.
  ++walks_;
  Numbers open;
  const auto add = [&](std::uint32_t number) {
    // This counts every reference followed, even to an object already seen, and adds up over all
    // walks.
    ++steps_;
    // The mark is set when the number is put into the list, not when it is taken out, so no object
    // gets in twice.
    if (std::exchange(visited_[number], walks_) != walks_) open.push_back(number);
  };
  std::for_each(from.begin(), from.end(), add);
  while (!open.empty() && steps_ <= most_steps) {
    const std::uint32_t number = open.back();
    open.pop_back();
    if (!visit(number)) continue;
    for (std::uint32_t i = first_reference_[number]; i < first_reference_[number + 1]; ++i)
      add(references_[i]);
  }
}

// What viewers need before they show a page, and the bookmarks.
void qvPDFLinearizer::PlaceDocumentObjects() {
  places_[file_.section.root] = with_document;
  if (file_.section.encrypt) places_[file_.section.encrypt] = with_document;
  qvPDFContent catalog;
  file_.source.ReadContent(file_.section.root, catalog);
  const qvDictionary* keys = catalog.value.GetDictionary();
  if (!keys) return;
  shows_outlines_ = file_.source.Resolve((*keys)["PageMode"]).IsName("UseOutlines");
  const auto place = [&](std::initializer_list<const char*> names, std::uint32_t where) {
    Numbers needed;
    for (const char* name : names)
      AddReferences((*keys)[name], needed);
    Walk(needed, [&](std::uint32_t number) {
      // The first to claim an object keeps it: what the form needs stays with the document even
      // when the bookmarks lead there too. Pages end the walk, or an OpenAction with a destination
      // would draw in all that its page needs.
      if (ends_walk_[number] || places_[number] != elsewhere) return false;
      places_[number] = where;
      return true;
    });
  };
  place({"ViewerPreferences", "PageMode", "Threads", "OpenAction", "AcroForm"}, with_document);
  place({"Outlines"}, outlines);
  const std::uint32_t root = (*keys)["Outlines"].GetNumber();
  // A root that is a direct dictionary, is out of range or was claimed by the keys above isn't
  // recorded.
  if (root >= places_.size() || places_[root] != outlines) return;
  outline_root_ = root;
  // It stands by itself and is added before the other bookmarks, which makes it the first unit of
  // its range.
  is_alone_[root] = true;
}

void qvPDFLinearizer::PlacePageObjects() {
  for (std::uint32_t page = 0; page < file_.pages.size(); ++page) {
    const std::uint32_t own = file_.pages[page];
    Walk({own}, [&](std::uint32_t number) {
      if (number != own && ends_walk_[number]) return false;
      std::uint32_t& place = places_[number];
      if (place == with_document || place == outlines) return false;
      // An object reached from page 2 gets the place 2, and becomes shared when page 5 reaches it
      // too. What page 0 needs stays with page 0, since that page must be complete early; the
      // hints name it for the other pages.
      if (place == elsewhere)
        place = page;
      else if (place != 0 && place != page)
        place = shared;
      // The walk also goes on behind objects that are placed already, as what hangs on them is
      // needed by this page too.
      return true;
    });
  }
}

// What the catalog leads to as well, such as a layer, is no later page's own.
void qvPDFLinearizer::PlaceCatalogObjects() {
  Walk({file_.section.root}, [&](std::uint32_t number) {
    if (ends_walk_[number]) return false;
    // Objects of the first page and those with a special place keep it. The walk still goes on
    // behind them, because an object of a later page may hang there.
    if (places_[number] == 0 || places_[number] >= file_.pages.size()) return true;
    places_[number] = elsewhere;
    is_alone_[number] = true;  // a stream of such would be shared by their pages
    return true;
  });
}

// ---- The new order -----------------------------------------------------------------------

// A stream, the catalog or a page stands by itself; small objects share streams when the file
// has such.
qvPDFLinearizer::Range qvPDFLinearizer::AddUnits(const Numbers& objects) {
  // New units go to the end of units_, and their old object numbers to the end of order_. The
  // range answered is half open; within it, objects that stand alone come before the groups of
  // small ones.
  const Range range{units_.size(), 0};
  Numbers small;
  for (const std::uint32_t number : objects) {
    const bool is_alone = mode_ != XrefMode::ObjectStreams || is_alone_[number] ||
                          is_page_[number] || number == file_.section.root ||
                          number == file_.section.encrypt;
    if (!is_alone) {
      small.push_back(number);
      continue;
    }
    // The number stays 0 until all units are known and can be counted through.
    units_.push_back({0, static_cast<std::uint32_t>(order_.size()), 1, false});
    order_.push_back(number);
  }
  // 450 small objects become three units with 200, 200 and 50 objects.
  for (std::size_t i = 0; i < small.size(); i += most_in_object_stream) {
    const std::size_t count = std::min(most_in_object_stream, small.size() - i);
    units_.push_back(
        {0, static_cast<std::uint32_t>(order_.size()), static_cast<std::uint32_t>(count), true});
    order_.insert(order_.end(), small.begin() + static_cast<std::ptrdiff_t>(i),
                  small.begin() + static_cast<std::ptrdiff_t>(i + count));
  }
  return {range.begin, units_.size()};
}

void qvPDFLinearizer::MakeUnits() {
  std::vector<Numbers> pages(file_.pages.size());
  Numbers document;
  Numbers several;
  Numbers bookmarks;
  Numbers others;
  // The page goes in ahead of all it needs. As it also stands alone, the first unit of each range
  // is the page itself.
  for (std::size_t i = 0; i < pages.size(); ++i)
    pages[i].push_back(file_.pages[i]);
  if (outline_root_) bookmarks.push_back(outline_root_);
  // Objects without an offset entry come into no list, so their new number remains 0.
  for (std::uint32_t number = 1; number < places_.size(); ++number) {
    if (is_page_[number] || number == outline_root_ ||
        !file_.source.GetXref().hasOffsetEntry(number))
      continue;
    const std::uint32_t place = places_[number];
    (place == with_document ? document
     : place == shared      ? several
     : place == outlines    ? bookmarks
     : place == elsewhere   ? others
                            : pages[place])
        .push_back(number);
  }
  // These units come before the range of the first page: they are written in the first part, but
  // don't count as the page's own.
  AddUnits(document);
  for (const Numbers& page : pages) {
    page_units_.push_back(AddUnits(page));
    // Where they are shown at once, they come with the first page.
    if (shows_outlines_ && page_units_.size() == 1) {
      outline_units_ = AddUnits(bookmarks);
      page_units_[0].end = outline_units_.end;
    }
  }
  shared_units_ = AddUnits(several);
  if (!shows_outlines_) outline_units_ = AddUnits(bookmarks);
  AddUnits(others);

  // What comes behind the first page has the low numbers. In both parts, small objects inside
  // streams have the last ones.
  new_numbers_.resize(places_.size());
  unit_of_.resize(places_.size());
  // Say units 3 and 4 follow the first page, and unit 4 is a stream with two objects. The units
  // get 1 and 2, the main table 3, the two objects 4 and 5, and the parameters 6. The table of the
  // first part then takes 7, and the units 0 to 2 begin with 8.
  std::uint32_t next = 1;
  const auto number_units = [&](std::size_t begin, std::size_t end, std::uint32_t& extra) {
    for (std::size_t i = begin; i < end; ++i)
      units_[i].number = next++;
    extra = next++;
    for (std::size_t i = begin; i < end; ++i) {
      const Unit& unit = units_[i];
      for (std::uint32_t k = unit.first; k < unit.first + unit.count; ++k) {
        new_numbers_[order_[k]] = unit.is_stream ? next++ : unit.number;
        unit_of_[order_[k]] = static_cast<std::uint32_t>(i);
      }
    }
  };
  number_units(page_units_[0].end, units_.size(), main_table_number_);
  parameters_number_ = next++;
  // It must be the number right behind the parameters, because writing continues from there. A
  // classic table is no object and needs none.
  if (mode_ != XrefMode::Table) ++next;  // the table of the first part
  number_units(0, page_units_[0].end, hint_number_);
  end_number_ = next;
}

void qvPDFLinearizer::ListSharedUnits() {
  hints_.pages.resize(page_units_.size());
  const std::size_t first_count = page_units_[0].end - page_units_[0].begin;
  for (std::uint32_t page = 0; page < page_units_.size(); ++page) {
    const Range& units = page_units_[page];
    // Units count here, not the objects within them: a stream with 200 small objects is one.
    hints_.pages[page].objects = static_cast<std::uint32_t>(units.end - units.begin);
    if (page == 0) continue;
    const std::uint32_t own = file_.pages[page];
    Numbers& list = hints_.pages[page].shared;
    Walk({own}, [&](std::uint32_t number) {
      const bool is_outline = places_[number] == outlines;
      if ((number != own && ends_walk_[number]) || places_[number] == with_document ||
          (is_outline && !shows_outlines_))
        return false;
      // Indices run through the units of the first page and then through the shared ones. If the
      // first page has the units 3 to 7 and the shared ones begin at 20, unit 4 has the index 1
      // and unit 21 has 21 - (20 - 5) = 6.
      if (places_[number] == 0 || is_outline)
        list.push_back(unit_of_[number] - static_cast<std::uint32_t>(page_units_[0].begin));
      else if (places_[number] == shared)
        list.push_back(unit_of_[number] -
                       static_cast<std::uint32_t>(shared_units_.begin - first_count));
      return true;
    });
    // Several objects of one stream give the same index, and a unit should be listed once for each
    // page.
    std::sort(list.begin(), list.end());
    list.erase(std::unique(list.begin(), list.end()), list.end());
  }
}

// ---- Writing -----------------------------------------------------------------------------

void qvPDFLinearizer::WriteObject(qvPDFTarget& target, std::uint32_t old_number, bool in_stream) {
  if (old_number == file_.section.private_data) {
    // It is encrypted in a way of its own.
    const auto data = qvReadPrivateData(file_.source, old_number);
    if (data) qvWritePrivateData(*data, target, new_numbers_[old_number]);
    return;
  }
  qvPDFContent content;
  file_.source.ReadContent(old_number, content);
  // A reader needs this dictionary before it can decrypt anything, so it is written without the
  // cipher, which is set again at the end.
  if (old_number == file_.section.encrypt) target.SetCipher(nullptr);
  StreamWrapper& stream = target.BeginObject(new_numbers_[old_number], !in_stream);
  if (content.body) {
    stream.WriteString("<<\n");
    stream.WriteKeys(*content.value.GetDictionary(), &file_.source);
    content.body->Write(stream, (*content.value.GetDictionary())["Type"].Bytes());
  } else {
    stream.WriteValue(content.value, &file_.source);
  }
  target.EndObject();
  target.SetCipher(file_.cipher);
}

void qvPDFLinearizer::WriteUnits(qvPDFTarget& target, std::size_t begin, std::size_t end) {
  for (std::size_t i = begin; i < end; ++i) {
    const Unit& unit = units_[i];
    // The stream takes the next number when the first object goes into it.
    if (unit.is_stream) target.SetCurrentXrefID(unit.number - 1);
    for (std::uint32_t k = unit.first; k < unit.first + unit.count; ++k)
      WriteObject(target, order_[k], unit.is_stream);
    // Closing the stream with its unit keeps objects of the next unit out of it.
    if (unit.is_stream) target.saveContainerObjects();
  }
}

// The objects lie where they were measured, behind what comes first; those behind the first page
// make room for the hint stream.
void qvPDFLinearizer::SetPositions(XrefManager& xref, const Layout& layout) const {
  // The measured places count from the start of the side stream. With the objects at 900 and a
  // hint stream of 300 bytes, a first page object at 100 moves to 1000, and a later one at 5000
  // moves to 6200. Numbers below that of the parameters belong to the later part.
  for (std::uint32_t number = 0; number < places_in_objects_.GetXrefSize(); ++number) {
    XREF_ELEMENT place = places_in_objects_.Get(number);
    // An object inside a stream is found by that stream and an index, so its entry doesn't move.
    if (place.type == XREF_ELEMENT::Type::InFile) {
      place.offset += layout.objects;
      if (number < parameters_number_) place.offset += layout.hint_length;
    }
    xref.SetXRef(number, place.offset, place.type, place.index);
  }
}

void qvPDFLinearizer::WriteParameters(qvPDFTarget& target, const Layout& layout) const {
  // Room for the longest numbers, so that nothing moves when the right ones are known.
  constexpr std::size_t room = 157;
  // The hint stream stands right behind the first page, so one position serves both as its start
  // and as the end of that page.
  std::string text = "<<\n/Linearized 1\n/L " + std::to_string(layout.end) + "\n/H [ " +
                     std::to_string(layout.first_end) + ' ' + std::to_string(layout.hint_length) +
                     " ]\n/O " + std::to_string(new_numbers_[file_.pages[0]]) + "\n/E " +
                     std::to_string(layout.first_end) + "\n/N " +
                     std::to_string(file_.pages.size()) + "\n/T " +
                     std::to_string(layout.first_row) + "\n>>";
  text.resize(std::max(room, text.size()), ' ');
  target.BeginObject(parameters_number_).WriteString(text);
  target.EndObject();
}

void qvPDFLinearizer::WriteHints(qvPDFTarget& target, const Layout& layout) {
  const auto position_of = [&](const Unit& unit) {
    // The length of the hint stream is left out on purpose, even for units that really lie behind
    // it, since the tables count that way.
    return static_cast<std::uint32_t>(places_in_objects_.Get(unit.number).offset + layout.objects);
  };
  // Units were written in this order without gaps, so each ends where the next begins, and the
  // last one at the end of the side stream.
  const auto end_of = [&](std::size_t unit) {
    return unit + 1 < units_.size() ? position_of(units_[unit + 1])
                                    : static_cast<std::uint32_t>(whole_length_ + layout.objects);
  };
  const auto length_of = [&](std::size_t unit) { return end_of(unit) - position_of(units_[unit]); };

  hints_.first_page_position = position_of(units_[page_units_[0].begin]);
  for (std::size_t page = 0; page < page_units_.size(); ++page)
    hints_.pages[page].length =
        end_of(page_units_[page].end - 1) - position_of(units_[page_units_[page].begin]);
  // This runs once for each pass, so the list of the pass before has to go. It is filled in the
  // order that the page indices assume: first page, then shared units.
  hints_.shared.clear();
  for (const Range& range : {page_units_[0], shared_units_}) {
    for (std::size_t unit = range.begin; unit < range.end; ++unit)
      hints_.shared.push_back(length_of(unit));
  }
  hints_.shared_on_first_page = hints_.pages[0].objects;
  if (shared_units_.begin < shared_units_.end) {
    hints_.first_shared_number = units_[shared_units_.begin].number;
    hints_.first_shared_position = position_of(units_[shared_units_.begin]);
  }
  const Range& bookmarks = outline_units_;
  if (bookmarks.begin < bookmarks.end) {
    hints_.outlines = {units_[bookmarks.begin].number, position_of(units_[bookmarks.begin]),
                       static_cast<std::uint32_t>(bookmarks.end - bookmarks.begin),
                       end_of(bookmarks.end - 1) - position_of(units_[bookmarks.begin])};
  }
  const qvPDFHintTables::Packed packed = hints_.Pack();
  qvPDFCoreObject object;
  object.GetBody().SetData(packed.bytes);
  object.Set("S", qvVariant::Integer(packed.shared));
  if (packed.outlines) object.Set("O", qvVariant::Integer(packed.outlines));
  object.WriteContent(target.BeginObject(hint_number_));
  target.EndObject();
}

// Writes the file as if all that is still to come stood where the layout says, and answers where
// it came to stand. Without `is_real` the objects are only passed over.
qvPDFLinearizer::Layout qvPDFLinearizer::WriteFile(qvPDFTarget& target, const Layout& known,
                                                   bool is_real) {
  qvIOBasic& stream = target.GetMainStream().GetStream();
  const auto take_objects = [&](std::int64_t begin, std::int64_t end) {
    if (is_real) {
      // Marking the target as failed carries the error out, as the layout alone might still look
      // right.
      if (!qvCopyBytes(*objects_, begin, end - begin, stream)) stream.SetFailed();
      return;
    }
    // A dry run moves just the length and the position, so that everything behind the objects gets
    // the offset it will really have.
    const std::int64_t position = stream.GetPos() + end - begin;
    stream.SetLength(position);
    stream.SetPos(position);
  };
  // The first table stands before the objects it points to, so their places must come from the
  // pass before.
  SetPositions(target.GetXref(), known);
  target.SetCipher(file_.cipher);
  qvPDFXrefSection section = file_.section;
  // Number 0 maps to 0, so an entry that the file lacks stays absent.
  for (std::uint32_t* number :
       {&section.root, &section.info, &section.private_data, &section.encrypt})
    *number = new_numbers_[*number];
  Layout layout;

  stream.Write(file_.header);
  WriteParameters(target, known);
  layout.table = target.GetPos();
  // The first table lists the hint stream too, although it is written only later.
  target.GetXref().SetXRef(hint_number_, known.first_end);
  section.first = parameters_number_;
  section.end = end_number_;
  section.prev = known.main_table;
  target.SetCurrentXrefID(parameters_number_);
  qvWriteXrefSection(target, section);
  // It may have become shorter than it was.
  if (target.GetPos() < known.objects)
    stream.Write(std::string(static_cast<std::size_t>(known.objects - target.GetPos()), ' '));
  // The padding means that this never lies before the position known from the last pass, which
  // helps the passes to settle.
  layout.objects = target.GetPos();
  take_objects(0, first_length_);
  layout.first_end = target.GetPos();
  // The hints get the layout of this pass, since they need just the start of the objects, which is
  // known by now.
  WriteHints(target, layout);
  layout.hint_length = target.GetPos() - layout.first_end;
  take_objects(first_length_, whole_length_);

  layout.main_table = target.GetPos();
  section.first = 0;
  section.end = parameters_number_;
  section.prev = 0;
  // The end of the file names the first table, and that one leads on to this one as its previous
  // table. A reader that starts at the end thus finds both.
  section.startxref = layout.table;
  target.SetCurrentXrefID(main_table_number_ - 1);
  qvWriteXrefSection(target, section);
  // A classic one is known by the line end before its first row.
  layout.first_row = layout.main_table;
  // With a section end of 120 this adds 7 + 3 = 10 bytes. In the other modes the position stays at
  // the start of the table.
  if (mode_ == XrefMode::Table)
    layout.first_row += 7 + static_cast<std::int64_t>(std::to_string(section.end).size());
  layout.end = target.GetPos();
  return layout;
}

// All objects in their new order, with nothing before and between them.
PDFSaveError qvPDFLinearizer::WriteAllObjects() {
  StreamWrapper stream(objects_);
  qvPDFTarget target(stream, mode_);
  // Objects get their cipher and their final numbers here, so the later passes can copy them as
  // plain bytes.
  target.SetCipher(file_.cipher);
  // The target has to know all new numbers before the first object is written, because references
  // may point forward.
  for (std::uint32_t number = 1; number < new_numbers_.size(); ++number) {
    if (new_numbers_[number]) target.SetNumber(file_.source, number, new_numbers_[number]);
  }
  WriteUnits(target, 0, page_units_[0].end);
  // This is where the hint stream will be put in between.
  first_length_ = target.GetPos();
  WriteUnits(target, page_units_[0].end, units_.size());
  whole_length_ = target.GetPos();
  // The offsets in this table count from 0 and are shifted for each pass.
  places_in_objects_ = std::move(target.GetXref());
  if (!objects_->Flush()) return PDFSaveError::CannotWrite;
  return target.Failed() || file_.source.GetMainStream().Failed() ? PDFSaveError::CannotRead
                                                                  : PDFSaveError::None;
}

PDFSaveError qvPDFLinearizer::Write(StreamWrapper& stream, std::shared_ptr<qvIOBasic> room) {
  objects_ = std::move(room);
  if (const PDFSaveError error = WriteAllObjects(); error != PDFSaveError::None) return error;
  Layout known;
  // The tables contain offsets, and their size can depend on these, which moves the offsets again.
  // So each pass assumes the layout that the last one found, until a pass finds just what it
  // assumed.
  for (bool is_settled = false; !is_settled;) {
    // Each pass has a target of its own, so that no entries of the former one are left in its
    // table.
    StreamWrapper counter(qvBasicStream::Counting());
    qvPDFTarget target(counter, mode_);
    const Layout found = WriteFile(target, known, false);
    is_settled = found == known;
    known = found;
  }
  // The hint stream has room for this much.
  if (known.end > std::numeric_limits<std::uint32_t>::max()) return PDFSaveError::TooLong;
  qvPDFTarget target(stream, mode_);
  // The real file has to come out exactly as measured. Otherwise the offsets already written would
  // be wrong, and the save counts as failed.
  const bool is_as_planned = WriteFile(target, known, true) == known;
  // This is asked first, since a side stream that can't be read makes the target fail as well.
  if (objects_->Failed()) return PDFSaveError::CannotRead;
  return is_as_planned && !target.Failed() ? PDFSaveError::None : PDFSaveError::CannotWrite;
}
