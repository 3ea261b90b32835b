/*
 * Writes a copy of a file that keeps to the standard for archives of a given part. It goes through
 * the objects twice with the same cleaning methods. The first pass follows references from the
 * catalog and the pages, gives objects their roles and gathers what is used, what must be added
 * and what can't be mended. Then the added objects get numbers behind those of the file, and the
 * second pass reads each needed object again, cleans and writes it. is_writing_ tells the passes
 * apart, and many choices of the second rest on what the first has found.
 */
#include "pdf/document/conformance/archive_copy.h"

#include <algorithm>
#include <cmath>

#include "core/filters/filters.h"
#include "pdf/document/annotations/appearance_forms.h"
#include "pdf/document/conformance/archive_operators.h"
#include "pdf/document/conformance/archive_outlines.h"
#include "pdf/document/conformance/output_intent.h"
#include "pdf/document/metadata/metadata.h"
#include "pdf/document/saving/copy_bytes.h"
#include "pdf/document/saving/xref_section.h"

// What an object is for, as told by the way that leads to it; it decides which keys are cleaned.
// Other must stay first, because roles_ is filled with the value zero and Note takes that for "not
// known yet".
enum class qvPDFArchiveCopy::Role : std::uint8_t {
  Other,
  Catalog,
  Info,
  Names,
  Metadata,
  Form,  // of fields
  Layers,
  LayerConfiguration,
  Page,
  LostPage,  // not in the file's list, but something leads there
  Annotation,
  Content,
  Glyphs,
  Resources,
  ColorSpaces,
  States,
  State,
  Font,
  TrueTypeFont,  // whose codes lead to glyphs by a table of the program
  FontDescriptor,
  SymbolicProgram,
  Profile,
  File,
  FileForms,
  FileData,
};

// Finds the role of what a key leads to, given the role of the dictionary that has it. Lists hand
// their own role on to their items, so "Annots" of a page makes every item an Annotation.
qvPDFArchiveCopy::Role qvPDFArchiveCopy::RoleBehind(Role role, std::string_view key) {
  using enum Role;
  struct Step {
    Role from;
    std::string_view key;
    Role to;
  };
  static constexpr Step steps[] = {{Catalog, "Names", Names},
                                   {Catalog, "Metadata", Metadata},
                                   {Catalog, "AcroForm", Form},
                                   {Catalog, "OCProperties", Layers},
                                   {Layers, "D", LayerConfiguration},
                                   {Layers, "Configs", LayerConfiguration},
                                   {Page, "Annots", Annotation},
                                   {Page, "Contents", Content},
                                   {LostPage, "Contents", Content},
                                   {TrueTypeFont, "FontDescriptor", FontDescriptor},
                                   {FontDescriptor, "FontFile2", SymbolicProgram},
                                   {File, "EF", FileForms},
                                   {FileForms, "F", FileData},
                                   {FileForms, "UF", FileData},
                                   {Resources, "ColorSpace", ColorSpaces},
                                   {Resources, "ExtGState", States}};
  // These keys mean the same in any dictionary, so they are asked before the role. Below States
  // and Glyphs the keys are names of free choice, so each of them leads to the same role:
  // "CharProcs" gives Glyphs, and any glyph in it gives Content.
  if (key == "Resources" || key == "DR") return Resources;
  if (key == "CharProcs") return Glyphs;
  if (role == States) return State;
  if (role == Glyphs) return Content;
  const auto* const step = std::ranges::find_if(
      steps, [&](const Step& known) { return known.from == role && known.key == key; });
  return step != std::end(steps) ? step->to : Other;
}

// Of an object that no such key leads to.
qvPDFArchiveCopy::Role qvPDFArchiveCopy::RoleOf(const qvDictionary& keys) {
  using enum Role;
  // Pages of the file's list have their role before anything is looked at, so a page that is only
  // recognized here is outside the list.
  const qvVariant& type = keys["Type"];
  const bool is_truetype = keys["Subtype"].IsName("TrueType") && !keys.Find("Encoding");
  return type.IsName("Page")                ? LostPage
         : type.IsName("Font")              ? (is_truetype ? TrueTypeFont : Font)
         : keys["Subtype"].IsName("Widget") ? Annotation
         : keys.Find("EF")                  ? File
                                            : Other;
}

// The tables have one place for each number of the file. last_number_ begins with the highest of
// these, and AddObjects counts on from there.
qvPDFArchiveCopy::qvPDFArchiveCopy(const PlainFile& file, int part) : file_(file), part_(part) {
  const std::uint32_t size = file_.source.GetXref().GetXrefSize();
  roles_.resize(size);
  is_needed_.resize(size);
  is_unclean_.resize(size);
  last_number_ = size - 1;
}

// The filter may be a name or a list, and the list as well as each name in it may be a reference.
bool qvPDFArchiveCopy::HasFilter(const qvPDFContent& content, FilterId filter) {
  const qvVariant filters = file_.source.Resolve(content.body->GetFilter());
  const auto is_wanted = [&](const qvVariant& entry) {
    const qvVariant name = file_.source.Resolve(entry);
    return name.IsName() && qvFilterIdFromName(name.Bytes()) == int(filter);
  };
  const CVariantArray* const list = filters.GetArray();
  return list ? std::ranges::any_of(*list, is_wanted) : is_wanted(filters);
}

// For values that may be references. Where the number of an object is wanted, callers take
// keys[key] as it stands.
qvVariant qvPDFArchiveCopy::Get(const qvDictionary& keys, std::string_view key) {
  return file_.source.Resolve(keys[key]);
}

// The pictures are looked for in what the first step wrote, so that the result has both changes.
// It is empty if neither step changed anything. Both also leave notes in left_out_ and colors_,
// which is why the first pass calls this and throws the result away.
std::optional<Bytes> qvPDFArchiveCopy::CleanContent(ByteView content) {
  std::optional<Bytes> operators = qvCleanOperators(content, left_out_);
  std::optional<Bytes> all = qvCleanPictures(operators ? *operators : content, colors_);
  return all ? std::move(all) : std::move(operators);
}

// ---- Looking through the file ------------------------------------------------------------

// An object that was reached before it was known what it is, is looked at again.
void qvPDFArchiveCopy::Note(std::uint32_t number, Role role) {
  // In the second pass this does nothing, so Clean can serve both. A role that is known once is
  // never replaced. An object thus comes into open_ at most twice: first as Other, and again when
  // a way with a role is found.
  if (is_writing_ || !file_.source.GetXref().hasOffsetEntry(number)) return;
  const bool is_news = role != Role::Other && roles_[number] == Role::Other;
  if (is_needed_[number] && !is_news) return;
  is_needed_[number] = true;
  if (is_news) roles_[number] = role;
  open_.push_back(number);
}

void qvPDFArchiveCopy::LookThrough() {
  const qvPDFXrefSection& section = file_.section;
  const qvVariant catalog = file_.source.Resolve(qvVariant::Reference(section.root));
  // Bookmarks are mended before the walk, since the cleaning of the catalog and of each bookmark
  // asks for the result.
  if (const qvDictionary* const keys = catalog.GetDictionary())
    bookmarks_ = qvMendOutlines(file_.source, (*keys)["Outlines"]);
  Note(section.root, Role::Catalog);
  for (const std::uint32_t page : file_.pages)
    Note(page, Role::Page);
  Note(section.info, Role::Info);
  Note(section.private_data, Role::Other);
  // A stack in place of recursion: Clean only notes the references that it meets, so long chains
  // of objects don't deepen the calls.
  while (!open_.empty()) {
    const std::uint32_t number = open_.back();
    open_.pop_back();
    qvPDFContent content;
    file_.source.ReadContent(number, content);
    LookAt(number, std::move(content));
  }
  // Known only when every object has been seen, and needed before anything is written: CleanGroup
  // and CleanBody ask whether forbidden_ is empty.
  if (part_ == 1 && is_translucent_) forbidden_.insert("opacity");
}

// The changes to this copy of the object are lost at the end. What counts is what the cleaning
// notes on its way: references, colours, and things left out or forbidden.
void qvPDFArchiveCopy::LookAt(std::uint32_t number, qvPDFContent content) {
  if (content.body) {
    const qvDictionary& keys = *content.value.GetDictionary();
    // Forms and tiling patterns hold operators, too, whatever way led to them.
    const bool is_content = roles_[number] == Role::Content || keys["Subtype"].IsName("Form") ||
                            keys["PatternType"].ToInteger() == 1;
    if (is_content) {
      const std::optional<Bytes> data = content.body->GetData();
      // Remembered so that the second pass unpacks and packs anew only those contents that do
      // change.
      is_unclean_[number] = data && CleanContent(*data);
    }
    // References among the filters and their parameters must be followed as well, or the copy
    // would lack those objects.
    for (qvVariant part : {content.body->GetFilter(), content.body->GetDecodeParms()})
      Clean(part, Role::Other);
    // A trial: CleanBody unpacks the picture again when it writes. Whether it works must be known
    // now, because it decides what the metadata may claim. The unpacked picture is counted as one
    // in RGB.
    if (part_ == 1 && HasFilter(content, FilterId::JPX)) {
      colors_.rgb = true;
      if (!UnpackPicture(number)) forbidden_.insert("JPEG 2000");
    }
    // This takes keys away before Clean follows those that are left, so what only the removed ones
    // lead to isn't copied. The same holds for MendBookmark. WriteObject keeps this order, too.
    CleanStream(number, content);
  }
  MendBookmark(number, content.value);
  Clean(content.value, roles_[number]);
}

// ---- Without what is forbidden -----------------------------------------------------------

void qvPDFArchiveCopy::Clean(qvVariant& value, Role role) {
  // References are only noted and never entered, while lists and dictionaries that stand here
  // directly are cleaned in place. Every name is tried as a colour space, since such names may
  // occur in many places.
  if (value.IsReference()) return Note(value.GetNumber(), role);
  if (value.IsName()) return colors_.NoteSpace(value.Bytes());
  // The oldest standard allows whole numbers only beyond these.
  constexpr double largest = 32767;
  // 40000.6 becomes the whole number 40001, while 12.5 stays as it is.
  if (value.IsNumber() && value.GetTag() != qvVariant::Tag::Integer &&
      std::fabs(value.ToDouble()) > largest)
    value = qvVariant::Integer(std::llround(value.ToDouble()));
  if (CVariantArray* const array = value.GetArray()) {
    CleanList(*array, role);
  } else if (qvDictionary* const keys = value.GetDictionary()) {
    if (role == Role::Other) role = RoleOf(*keys);
    // Lost keys go first, so that the tests in CleanKeys for missing keys also see those that led
    // nowhere.
    DropLostKeys(*keys);
    CleanKeys(*keys, role);
    constexpr std::int64_t is_symbolic = 4;
    // Only the program of a symbolic font is to lose code tables. For other fonts the role ends
    // here, and "FontFile2" then leads to Other.
    if (role == Role::FontDescriptor && !(Get(*keys, "Flags").ToInteger64() & is_symbolic))
      role = Role::Other;
    // Comes after CleanKeys, so keys that were just added are cleaned with their own roles, too.
    for (auto& [name, item] : *keys)
      Clean(item, RoleBehind(role, name));
  }
}

void qvPDFArchiveCopy::CleanList(CVariantArray& list, Role role) {
  const std::string_view kind = list.IsEmpty() ? std::string_view() : list[0].Bytes();
  // The second item of such a list is the stream of the profile, and CleanBody checks it by this
  // role.
  if (kind == "ICCBased" && list.GetCount() > 1) role = Role::Profile;
  // What describes the colours of a device also describes the inks that are shown by these, but not
  // every reader knows.
  const std::size_t base = kind == "Separation" || kind == "DeviceN" ? 2
                           : kind == "Indexed"                       ? 1
                                                                     : 0;
  // There are no default spaces in the first pass, so lists change only while writing. Without its
  // first seven letters "DefaultCMYK" is "CMYK", so "DeviceCMYK" at the place of the base becomes
  // a reference to the described space. A base of 0 means that the list is of no such kind.
  for (const DefaultSpace& space : default_spaces_) {
    if (base && base < list.GetCount() &&
        list[base].IsName("Device" + std::string(space.name.substr(7))))
      list[base] = qvVariant::Reference(space.number);
  }
  for (qvVariant& item : list)
    Clean(item, role);
}

// What leads to no object is as good as not there.
void qvPDFArchiveCopy::DropLostKeys(qvDictionary& keys) {
  const auto is_lost = [&](const qvDictionary::Entry& entry) {
    const std::uint32_t number = entry.value.GetNumber();
    // Added objects have numbers from roles_.size() on and no entry in the table of the file.
    // Without this bound, new references, such as the one to the empty look, would be dropped
    // again when Clean comes to them.
    return number != 0 && number < roles_.size() && !file_.source.GetXref().hasOffsetEntry(number);
  };
  if (std::ranges::none_of(keys, is_lost)) return;
  const qvDictionary all = keys;
  keys.RemoveAll();
  for (const qvDictionary::Entry& entry : all) {
    if (!is_lost(entry)) keys.Append(entry.name, entry.value);
  }
}

void qvPDFArchiveCopy::MendBookmark(std::uint32_t number, qvVariant& value) const {
  // qvMendOutlines has said for each number which links change; an empty link means that the key
  // goes. This must come before Clean, or bookmarks that were taken out of the chain would still
  // be followed.
  const auto known = bookmarks_.find(number);
  qvDictionary* const keys = value.GetDictionary();
  if (!keys || known == bookmarks_.end()) return;
  for (const auto& [name, link] : known->second) {
    if (link.IsEmpty())
      keys->Remove(name);
    else
      keys->Set(name, link);
  }
}

// Some say which page, but not how it is shown: as it was before.
void qvPDFArchiveCopy::MendPlace(qvDictionary& keys, const char* name) {
  // [5 0 R] becomes [5 0 R /XYZ null null null], where null keeps the position and zoom that the
  // reader has. Places given by name are no lists and stay, as do lists whose second item is a
  // name already.
  const qvVariant place = Get(keys, name);
  const CVariantArray* const parts = place.GetArray();
  if (!parts || parts->IsEmpty() ||
      (parts->GetCount() > 1 && file_.source.Resolve((*parts)[1]).IsName()))
    return;
  keys.Set(name, qvVariant::Array({(*parts)[0], qvVariant::Name("XYZ"), {}, {}, {}}));
}

// A link or bookmark to a page that isn't there leads nowhere; validators want a page.
void qvPDFArchiveCopy::DropLostPlaces(qvDictionary& keys) {
  // Only lists are judged here; a place that is given by a name counts as there.
  const auto is_lost = [&](const qvVariant& place) {
    const CVariantArray* const parts = place.GetArray();
    return parts && (parts->IsEmpty() || file_.source.Resolve((*parts)[0]).IsEmpty());
  };
  if (keys.Find("Dest") && is_lost(Get(keys, "Dest"))) keys.Remove("Dest");
  if (keys.Find("Dest")) MendPlace(keys, "Dest");
  // This dictionary is the action itself, which can't remove itself. Whatever holds it under one
  // of the two keys below drops it when its place is lost.
  if (Get(keys, "S").IsName("GoTo")) MendPlace(keys, "D");
  for (const char* const name : {"A", "OpenAction"}) {
    const qvVariant action = keys.Find(name) ? Get(keys, name) : qvVariant();
    const qvDictionary* const parts = action.GetDictionary();
    if (parts && Get(*parts, "S").IsName("GoTo") && is_lost(Get(*parts, "D"))) keys.Remove(name);
  }
}

void qvPDFArchiveCopy::CleanKeys(qvDictionary& keys, Role role) {
  DropLostPlaces(keys);
  switch (role) {
    case Role::Catalog:
      // The outlines stay only if mending left the root a first bookmark.
      if (const auto root = bookmarks_.find(keys["Outlines"].GetNumber());
          root == bookmarks_.end() || !root->second.Find("First"))
        keys.Remove("Outlines");
      keys.Remove("Requirements");
      keys.Remove("NeedsRendering");
      break;
    case Role::Info:
      CleanInfo(keys);
      break;
    case Role::Names:
      keys.Remove("AP");  // pictures that only scripts show
      break;
    case Role::Form:
      // Readers would otherwise draw the fields anew in place of the looks that the file has.
      keys.Remove("NeedAppearances");
      if (!keys.Take("XFA").IsEmpty())
        left_out_.insert("the description of the form in XML, which few readers know");
      break;
    case Role::Layers:
      // Kept for ListAllLayers. The configurations lie beneath this dictionary, so the first pass
      // comes here before them. In the second, objects are written by number and a configuration
      // may come first, but then the list from the first pass is still there.
      if (const qvVariant layers = Get(keys, "OCGs"); layers.GetArray())
        layers_ = *layers.GetArray();
      break;
    case Role::LayerConfiguration:
      if (!keys.Find("Name")) keys.Set("Name", qvVariant::ByteString("Layers"));
      ListAllLayers(keys);
      break;
    case Role::LostPage:
      // Gone before Clean follows the keys, so annotations that only this page has don't get into
      // the copy. Otherwise it is treated like any page.
      keys.Remove("Annots");
      keys.Remove("AA");
      [[fallthrough]];
    case Role::Page:
      keys.Remove("PresSteps");
      CleanGroup(keys);
      if (!default_spaces_.empty() && !keys.Find("Resources"))
        keys.Set("Resources", qvVariant::Dictionary({}));
      break;
    case Role::Annotation:
      CleanAnnotation(keys);
      break;
    case Role::State:
      CleanState(keys);
      break;
    case Role::Resources:
      // Default spaces need a dictionary to stand in. An empty one is enough, since Clean goes
      // into it next with the role ColorSpaces, which adds "DefaultRGB" or "DefaultCMYK" to it.
      if (!default_spaces_.empty() && !Get(keys, "ColorSpace").GetDictionary())
        keys.Set("ColorSpace", qvVariant::Dictionary({}));
      break;
    case Role::ColorSpaces:
      for (const DefaultSpace& space : default_spaces_) {
        // A default space that the file has itself is kept.
        if (Get(keys, space.name).IsEmpty())
          keys.Set(space.name, qvVariant::Reference(space.number));
      }
      break;
    case Role::Font:
      // This is what readers assume without the key, but archives want it said.
      if (Get(keys, "Subtype").IsName("CIDFontType2") && !keys.Find("CIDToGIDMap"))
        keys.Set("CIDToGIDMap", qvVariant::Name("Identity"));
      if (part_ == 1 && Get(keys, "Subtype").IsName("Type0")) EmbedMapOf(keys);
      break;
    case Role::File:
      // Each of the two names stands in for the other, so that older and newer readers both find
      // one.
      for (const auto& [missing, other] : {std::pair("F", "UF"), std::pair("UF", "F")}) {
        if (!keys.Find(missing)) keys.Set(missing, qvVariant(keys[other]));
      }
      if (!keys.Find("AFRelationship")) keys.Set("AFRelationship", qvVariant::Name("Unspecified"));
      break;
    case Role::FileData:
      DescribeFile(keys);
      break;
    default:
      break;
  }
}

// Later parts know the maps that fonts only name.
void qvPDFArchiveCopy::EmbedMapOf(qvDictionary& font) {
  const qvVariant name = Get(font, "Encoding");
  if (!name.IsName() || name.IsName("Identity-H") || name.IsName("Identity-V")) return;
  // The maps got their numbers between the passes, so the fonts can refer to them only now. A map
  // that wasn't found leaves the font as it is, and the first pass has noted the reason.
  if (is_writing_) {
    const auto map = maps_.find(name.Bytes());
    if (map != maps_.end()) font.Set("Encoding", qvVariant::Reference(map->second.number));
    return;
  }
  // A map may build on another, which must be embedded as well. The loop ends at one without a
  // base or at one that is known already, so maps that name each other can't keep it going.
  for (std::string next(name.Bytes()); !next.empty() && !maps_.contains(next);) {
    std::optional<qvEmbeddedMap> map = qvEmbedMap(next);
    if (!map) {
      forbidden_.insert("the character map " + next + " without its text");
      return;
    }
    const std::string base = map->base;
    maps_.emplace(next, AddedMap{std::move(*map)});
    next = base;
  }
}

// The metadata say the same in other words. They have no empty texts, and "Z" is all that they say
// of the zone.
void qvPDFArchiveCopy::CleanInfo(qvDictionary& info) {
  // A copy to go through, since entries are removed and set on the way.
  const qvDictionary all = info;
  for (const auto& [name, value] : all) {
    const qvVariant text = file_.source.Resolve(value);
    if (!text.IsString()) continue;
    std::u16string words = text.PDFText().ToWide();
    // Older readers know no UTF-8, and XML no such signs.
    std::erase_if(words, [](char16_t sign) {
      return sign < u' ' && sign != u'\t' && sign != u'\n' && sign != u'\r';
    });
    if (words.empty()) {
      info.Remove(name.View());
    } else if (text.Bytes().starts_with("\xEF\xBB\xBF") || words != text.PDFText().ToWide()) {
      info.Set(name.View(), qvVariant::WideText(words));
    }
    const std::string_view date = text.IsString() ? text.Bytes() : std::string_view();
    // A date that ends in "Z00'00'" is cut to end in "Z". The original bytes are read here, not
    // the text that may have been set above.
    const std::size_t zone = date.starts_with("D:") ? date.find('Z') : date.npos;
    if (zone != date.npos) info.Set(name.View(), qvVariant::ByteString(date.substr(0, zone + 1)));
  }
}

// In the list that readers show.
void qvPDFArchiveCopy::ListAllLayers(qvDictionary& configuration) {
  const qvVariant order = Get(configuration, "Order");
  if (!order.GetArray()) return;
  std::set<std::uint32_t> listed;
  // Layers may stand in groups within groups. Numbers that were met before are skipped, which also
  // ends a group that contains itself by reference.
  std::vector<qvVariant> open{order};
  while (!open.empty()) {
    const qvVariant group = std::move(open.back());
    open.pop_back();
    for (const qvVariant& item : *group.GetArray()) {
      if (item.IsReference() && !listed.insert(item.GetNumber()).second) continue;
      qvVariant members = file_.source.Resolve(item);
      if (members.GetArray()) open.push_back(std::move(members));
    }
  }
  // With layers 5, 6 and 7 and the order [5 [6]], the result is [5 [6] 7]. If none is missing, the
  // configuration isn't touched, so an order that is an object of its own stays one.
  CVariantArray all = *order.GetArray();
  for (const qvVariant& layer : layers_) {
    if (layer.IsReference() && !listed.contains(layer.GetNumber())) all.Add(layer);
  }
  if (all.GetCount() != order.GetArray()->GetCount())
    configuration.Set("Order", qvVariant::Array(std::move(all)));
}

// What the standard says of files that nobody knows more of.
void qvPDFArchiveCopy::DescribeFile(qvDictionary& keys) {
  if (Get(keys, "Subtype").IsEmpty())
    keys.Set("Subtype", qvVariant::Name("application/octet-stream"));
  // "Params" may be an object of its own, so a changed copy takes its place in this dictionary.
  const qvVariant known = Get(keys, "Params");
  qvDictionary parameters = known.GetDictionary() ? *known.GetDictionary() : qvDictionary();
  if (parameters.Find("ModDate")) return;
  const qvVariant info = file_.source.Resolve(qvVariant::Reference(file_.section.info));
  const qvVariant made = Get(parameters, "CreationDate");
  if (made.IsEmpty() && !info.GetDictionary()) return;
  // The day when the file was made is the nearest known; without it, the date of the whole
  // document serves.
  parameters.Set("ModDate", made.IsEmpty() ? Get(*info.GetDictionary(), "ModDate") : made);
  keys.Set("Params", qvVariant::Dictionary(std::move(parameters)));
}

void qvPDFArchiveCopy::CleanAnnotation(qvDictionary& keys) {
  const qvVariant subtype = Get(keys, "Subtype");
  // What only the screen shows must not be lost, so paper shows it, too. The icon of a note always
  // keeps its size and stands upright, and the flags should say so.
  constexpr std::int64_t printed = 4, like_an_icon = 8 | 16, switches_under_mouse = 256;
  const std::int64_t all_flags = Get(keys, "F").ToInteger64();
  constexpr std::int64_t unseen = 1 | 2 | 32;
  // The bits for invisible, hidden and not on the screen go. A hidden field with the flags 2 has 0
  // left and is printed with 4, but its empty rectangle and missing look keep it from showing
  // anything.
  const std::int64_t flags = all_flags & ~unseen;
  // No page has it any more, but its field is still there.
  if (subtype.IsName("Widget") && flags != all_flags) {
    keys.Set("Rect", qvVariant::ArrayOfDoubles(std::vector<double>(4)));
    keys.Remove("AP");
  }
  const std::int64_t added = printed | (subtype.IsName("Text") ? like_an_icon : 0);
  // A note with the flags 2 ends up with 28, that is 4 + 8 + 16.
  keys.Set("F", qvVariant::Integer((flags | added) & ~switches_under_mouse));
  if (subtype.IsName("Popup")) return;
  // Both passes come here, so only one of them may count.
  if (is_writing_ && !(flags & printed) && !subtype.IsName("Link")) ++newly_printed_;
  if (subtype.IsName("Widget")) {
    // Taken in a statement of its own: as the right side of the "or" below it would stay in the
    // dictionary whenever there is an "AA", too.
    const bool had_action = !keys.Take("A").IsEmpty();
    if (!keys.Take("AA").IsEmpty() || had_action) left_out_.insert("actions of fields");
  }
  if (subtype.IsName("Link")) return;
  if (subtype.IsName("FileAttachment") && keys["FS"].IsReference() && !keys.Find("AF"))
    keys.Set("AF", qvVariant::Array({keys["FS"]}));
  if (part_ == 1) keys.Remove("CA");  // the look has it
  // Only the look at rest is allowed, and one that shows nothing must be there, too.
  const qvVariant looks = Get(keys, "AP");
  qvVariant at_rest = looks.GetDictionary() ? (*looks.GetDictionary())["N"] : qvVariant();
  // The first pass only learns that the empty look is needed, for it has no number yet. Once
  // AddObjects has given it one, the second pass puts it in.
  if (file_.source.Resolve(at_rest).IsEmpty()) {
    needs_empty_look_ = true;
    if (!empty_look_) return;
    at_rest = qvVariant::Reference(empty_look_);
  }
  // That of a button is one of several states, also when it has no others.
  if (subtype.IsName("Widget") && IsButton(keys) &&
      !qvAppearanceForms::HasStates(at_rest, &file_.source)) {
    constexpr const char* only_state = "On";
    at_rest = qvVariant::Dictionary({{only_state, std::move(at_rest)}});
    // With several states a reader needs to be told which one to show.
    keys.Set("AS", qvVariant::Name(only_state));
  }
  // A new dictionary with the look at rest alone, so those for a pointer above or a pressed button
  // are gone, and in the first pass they aren't followed either.
  keys.Set("AP", qvVariant::Dictionary({{"N", std::move(at_rest)}}));
}

// A field may have its type from one of its parents, so the nearest one counts. The limit ends
// chains that lead back into themselves.
bool qvPDFArchiveCopy::IsButton(const qvDictionary& widget) {
  constexpr int most_parents = 64;
  qvVariant field = qvVariant::Dictionary(widget);
  for (int i = 0; i < most_parents && field.GetDictionary(); ++i) {
    const qvVariant type = Get(*field.GetDictionary(), "FT");
    if (!type.IsEmpty()) return type.IsName("Btn");
    field = Get(*field.GetDictionary(), "Parent");
  }
  return false;
}

void qvPDFArchiveCopy::CleanState(qvDictionary& keys) {
  const auto is_plain = [&](const qvVariant& value) {
    return value.IsEmpty() || value.IsName("Default") || value.IsName("Identity");
  };
  const qvVariant former = file_.source.Resolve(keys.Take("TR"));
  // The newer key goes before the older one where both are there. Only what would really have
  // changed colours is worth a line in the log.
  const qvVariant newer = Get(keys, "TR2");
  if (!is_plain(newer.IsEmpty() ? former : newer))
    left_out_.insert("transfer functions, which change colours on one device");
  if (!newer.IsName("Default")) keys.Remove("TR2");
  keys.Remove("HTP");
  // It would ask for ink on the device itself.
  if (!default_spaces_.empty()) keys.Remove("OPM");
  CleanMask(keys);

  const qvVariant mode = Get(keys, "BM");
  const CVariantArray* const modes = mode.GetArray();
  // A list of blend modes is an order of preference; its first entry stands for all.
  const qvVariant first = modes && !modes->IsEmpty() ? file_.source.Resolve((*modes)[0]) : mode;
  // One such state anywhere is enough for the whole file. A missing opacity counts as 1. A soft
  // mask of "None" is a name and no dictionary, so it doesn't count.
  is_translucent_ |= Get(keys, "CA").ToDouble(1) < 1 || Get(keys, "ca").ToDouble(1) < 1 ||
                     Get(keys, "SMask").GetDictionary() ||
                     !(first.IsEmpty() || first.IsName("Normal") || first.IsName("Compatible"));
}

bool qvPDFArchiveCopy::BlendsInks(const qvDictionary& content) {
  const qvVariant group = Get(content, "Group");
  return group.GetDictionary() && Get(*group.GetDictionary(), "CS").IsName("DeviceCMYK");
}

// Where nothing is transparent, a group shows the same as what it holds. Blending turns colours
// into those of the group, but our profile of inks only leads away from them: then it blends in
// those of what is around it.
void qvPDFArchiveCopy::CleanGroup(qvDictionary& content, std::uint32_t number) {
  // The first pass can't decide this: whether anything is transparent, whether inks get a profile
  // and which forms serve as masks of lightness are settled only at its end.
  if (!is_writing_) return;
  // In part 1, an empty list of reasons also says that nothing transparent was found.
  if (part_ == 1 && forbidden_.empty()) {
    content.Remove("Group");
  } else if (describes_inks_ && BlendsInks(content) && !luminosity_masks_.contains(number)) {
    qvDictionary group = *Get(content, "Group").GetDictionary();
    group.Remove("CS");
    content.Set("Group", qvVariant::Dictionary(std::move(group)));
  }
}

// A mask of lightness must name its colours. It begins with black, but of inks with a profile some
// readers take the lightest.
void qvPDFArchiveCopy::CleanMask(qvDictionary& state) {
  const qvVariant value = Get(state, "SMask");
  if (!value.GetDictionary() || !Get(*value.GetDictionary(), "S").IsName("Luminosity")) return;
  qvDictionary mask = *value.GetDictionary();
  const qvVariant content = Get(mask, "G");
  if (!content.GetDictionary() || !BlendsInks(*content.GetDictionary())) return;
  // Noted for CleanGroup, which must leave the colours of this form alone. The first pass gathers
  // them all, because the form may be written before the state that uses it.
  luminosity_masks_.insert(mask["G"].GetNumber());
  if (!describes_inks_ || mask.Find("BC")) return;
  // Full black and no other ink. Before AddObjects describes_inks_ isn't set, so this happens only
  // while writing.
  mask.Set("BC", qvVariant::ArrayOfDoubles(std::vector<double>{0, 0, 0, 1}));
  state.Set("SMask", qvVariant::Dictionary(std::move(mask)));
}

void qvPDFArchiveCopy::CleanStream(std::uint32_t number, qvPDFContent& content) {
  qvDictionary& keys = *content.value.GetDictionary();
  // In the dictionary of a stream this key names an outer file. Its data aren't fetched, so the
  // copy can't claim the standard.
  if (!keys["F"].IsEmpty()) forbidden_.insert("data in other files");
  const qvVariant subtype = Get(keys, "Subtype");
  if (subtype.IsName("PS")) {
    // Contents may still draw this object by its name, so it becomes an empty form and doesn't
    // vanish.
    keys = {{"Type", qvVariant::Name("XObject")},
            {"Subtype", qvVariant::Name("Form")},
            {"BBox", qvVariant::ArrayOfDoubles(std::vector<double>{0, 0, 1, 1})}};
    content.body->SetData({});
    left_out_.insert("PostScript for printers");
  } else if (subtype.IsName("Form")) {
    for (const char* const name : {"OPI", "PS", "Subtype2", "Ref"})
      keys.Remove(name);
    CleanGroup(keys, number);
  } else if (subtype.IsName("Image")) {
    for (const char* const name : {"OPI", "Alternates"})
      keys.Remove(name);
    if (Get(keys, "Interpolate").ToBoolean()) keys.Remove("Interpolate");
    // A stencil is painted in the current colour, so it has no colours of its own.
    if (Get(keys, "ImageMask").ToBoolean()) {
      keys.Remove("ColorSpace");
      keys.Remove("Mask");
    }
    if (part_ == 1) HardenMask(number, keys);
    // Asked after HardenMask: a soft mask that could be replaced is gone by now and no longer
    // counts as opacity.
    is_translucent_ |= !Get(keys, "SMask").IsEmpty() || Get(keys, "SMaskInData").ToInteger() != 0;
  }
}

void qvPDFArchiveCopy::HardenMask(std::uint32_t picture, qvDictionary& keys) {
  if (!keys["SMask"].IsReference()) return;
  // Pictures may share a mask, so what is found out is kept by the number of the mask. The picture
  // that leads to it first is the one that is read, and its mask is made hard later.
  const auto [known, is_new] = soft_masks_.try_emplace(keys["SMask"].GetNumber());
  SoftMask& mask = known->second;
  if (is_new) {
    mask.picture = qvMakeRef<qvPDFImage>();
    const bool is_read = mask.picture->Read(file_.source, picture);
    // A picture that can't be read keeps its soft mask, which then counts as opacity.
    mask.kind = is_read ? qvFindMaskKind(*mask.picture) : qvMaskKind::Soft;
  }
  if (mask.kind == qvMaskKind::Soft) return;
  keys.Remove("SMask");
  keys.Remove("Mask");  // the soft one went before it
  // There is no successor in the first pass, nor for masks that aren't hard. The former mask is
  // removed either way, so it isn't followed by this way.
  if (mask.successor != 0) keys.Set("Mask", qvVariant::Reference(mask.successor));
}

// ---- Writing -----------------------------------------------------------------------------

// Those of the device that the colours are made for.
int qvPDFArchiveCopy::CountIntentComponents() {
  // Goes from the catalog by three keys to the number of components, and takes the first item
  // wherever there is a list. A missing link on the way gives 0, which fits no device.
  qvVariant value = file_.source.Resolve(qvVariant::Reference(file_.section.root));
  for (const char* const key : {"OutputIntents", "DestOutputProfile", "N"}) {
    if (!value.GetDictionary()) return 0;
    value = Get(*value.GetDictionary(), key);
    const CVariantArray* const list = value.GetArray();
    if (list) value = list->IsEmpty() ? qvVariant() : file_.source.Resolve(qvVariant((*list)[0]));
  }
  return value.ToInteger();
}

// Runs once, between the passes: it needs all that the first has found, and the second writes the
// numbers that are given here. Colours that the file's own output intent covers need no
// description.
void qvPDFArchiveCopy::AddObjects() {
  const int components = CountIntentComponents();
  const auto describe = [&](std::string_view name, Bytes (*make_profile)(), int count) {
    // Each space takes two numbers, one for the list and the next for its profile. After 100
    // objects, RGB gets 101 and 102, and inks get 103 and 104. WriteAddedObjects counts on the
    // profile being one further.
    default_spaces_.push_back({name, last_number_ + 1, make_profile, count});
    last_number_ += 2;
  };
  if (colors_.rgb && components != 3) describe("DefaultRGB", qvMakeScreenProfile, 3);
  describes_inks_ = colors_.cmyk && components != 4;
  if (describes_inks_) describe("DefaultCMYK", qvMakeInkProfile, 4);
  if (needs_empty_look_) empty_look_ = ++last_number_;
  for (auto& [name, map] : maps_)
    map.number = ++last_number_;
  for (auto& [number, mask] : soft_masks_) {
    if (mask.kind == qvMaskKind::Hard) mask.successor = ++last_number_;
  }
}

bool qvPDFArchiveCopy::Write(qvPDFTarget& target) {
  LookThrough();
  AddObjects();
  is_writing_ = true;
  for (std::uint32_t number = 1; number <= last_number_; ++number) {
    // Objects keep the numbers they have in the file, so references need no change. What nothing
    // leads to is left out, and numbers beyond the tables are added objects, all of which are
    // written.
    if (number >= is_needed_.size() || is_needed_[number])
      target.SetNumber(file_.source, number, number);
  }
  target.SetCurrentXrefID(last_number_);
  target.GetMainStream().WriteString(file_.header);
  for (std::uint32_t number = 1; number < is_needed_.size(); ++number) {
    if (is_needed_[number] && !WriteObject(target, number)) return false;
  }
  if (!WriteAddedObjects(target) || !target.saveContainerObjects()) return false;
  return qvWriteXrefSection(target, file_.section);
}

bool qvPDFArchiveCopy::WriteObject(qvPDFTarget& target, std::uint32_t number) {
  qvPDFContent content;
  if (!file_.source.ReadContent(number, content)) return false;
  const qvDictionary* const read = content.value.GetDictionary();
  // Must follow the reading at once, since WriteSigned takes the end of the dictionary from where
  // the reader stands.
  if (read && read->Find("ByteRange") && read->Find("Contents")) return WriteSigned(target, number);
  if (content.body) {
    CleanStream(number, content);
    // Before Clean, because a new body may bring keys of its own, such as those of an unpacked
    // picture, and these have to be cleaned, too.
    if (!CleanBody(number, content)) return false;
  }
  MendBookmark(number, content.value);
  Clean(content.value, roles_[number]);
  StreamWrapper& stream = target.BeginObject(number, content.body != nullptr);
  if (content.body) {
    const qvDictionary& keys = *content.value.GetDictionary();
    stream.WriteString("<<\n");
    stream.WriteKeys(keys, &file_.source);
    if (!content.body->Write(stream, keys["Type"].Bytes())) return false;
  } else {
    stream.WriteValue(content.value, &file_.source);
  }
  target.EndObject();
  return !target.Failed();
}

// The same picture, packed in a way that every part allows; null when it can't be read.
qvRef<qvPDFImage> qvPDFArchiveCopy::UnpackPicture(std::uint32_t number) {
  const auto packed = qvMakeRef<qvPDFImage>();
  // A "Mask" that is a list gives ranges of colours and not a picture. Such pictures are refused
  // like unreadable ones.
  if (!packed->Read(file_.source, number) || packed->Mask.GetArray()) return {};
  const std::shared_ptr<qvPictureRows> rows = packed->OpenRows();
  return rows ? qvPDFImage::MakeFromRows(*rows, {}) : nullptr;
}

bool qvPDFArchiveCopy::CleanBody(std::uint32_t number, qvPDFContent& content) {
  // The branches exclude each other, so each body is changed for one reason at most. The metadata
  // may keep their claim only if no reason speaks against it, and those were gathered before
  // writing began.
  if (roles_[number] == Role::Metadata && !forbidden_.empty()) {
    qvPDFMetadata metadata;
    if (!metadata.Read(file_.source, number)) return false;
    metadata.DropArchiveClaim();
    content = metadata.CopyContent();
  } else if (is_unclean_[number]) {
    const std::optional<Bytes> data = content.body->GetData();
    std::optional<Bytes> cleaned = data ? CleanContent(*data) : std::nullopt;
    if (!cleaned) return false;
    content.body->SetData(std::move(*cleaned));
  } else if (part_ == 1 && HasFilter(content, FilterId::JPX)) {
    const qvRef<qvPDFImage> picture = UnpackPicture(number);
    if (!picture) return true;  // then nothing is claimed
    qvPDFContent unpacked = picture->CopyContent();
    qvDictionary& keys = *content.value.GetDictionary();
    // Both describe the packed samples. All else that the unpacked picture doesn't set itself
    // stays, such as a mask.
    for (const char* const name : {"Decode", "SMaskInData"})
      keys.Remove(name);
    for (auto& [name, value] : *unpacked.value.GetDictionary())
      keys.Set(name, std::move(value));
    content.body = std::move(unpacked.body);
  } else if (roles_[number] == Role::Profile) {
    const int components = Get(*content.value.GetDictionary(), "N").ToInteger();
    const std::optional<Bytes> profile = content.body->GetData();
    // A profile that can't be read or doesn't fit its number of components is replaced by one of
    // our own: gray for 1, inks for 4 and the screen for others. "N" stays as it is.
    if (!profile || !qvDescribesColors(*profile, components)) {
      Bytes other = components == 1   ? qvMakeGrayProfile()
                    : components == 4 ? qvMakeInkProfile()
                                      : qvMakeScreenProfile();
      content.body->SetData(std::move(other));
    }
  } else if (roles_[number] == Role::SymbolicProgram) {
    std::optional<Bytes> program = content.body->GetData();
    if (program && qvKeepOneCodeTable(*program)) content.body->SetData(std::move(*program));
  } else if (HasFilter(content, FilterId::LZW)) {
    // What lies beneath it may be packed as a picture.
    int last = 0;
    // last tells which filter is still on the data, or 0 if they are wholly unpacked.
    std::optional<Bytes> data = content.body->GetData(&last);
    if (!data) return true;
    if (last == 0) {
      content.body->SetData(std::move(*data));
    } else {
      const qvVariant all = file_.source.Resolve(content.body->GetDecodeParms());
      const CVariantArray* const list = all.GetArray();
      // With LZW around a picture format, only the outer layer is taken off. The inner one stays
      // as the sole filter, with the parameters from the end of the list, which belong to it.
      content.body->SetEncodedData(std::move(*data), qvVariant::Name(qvFilterNameFromId(last)),
                                   list && !list->IsEmpty()
                                       ? file_.source.Resolve((*list)[list->GetCount() - 1])
                                       : qvVariant());
    }
  }
  return true;
}

// A signature that is still to be made knows its room byte by byte.
bool qvPDFArchiveCopy::WriteSigned(qvPDFTarget& target, std::uint32_t number) {
  StreamWrapper& source = file_.source.GetMainStream();
  const std::int64_t end = source.GetTokenPos();  // of what follows the dictionary
  // The copy begins behind the head of the object, which BeginObject writes itself. With a start
  // of 1000, an end of 5000 and a head of 8 bytes, 3992 bytes are copied from 1008 on. This needs
  // a head in the source that is just as long.
  const std::int64_t start = file_.source.GetXref().Get(number).offset;
  StreamWrapper& stream = target.BeginObject(number);
  const std::int64_t head = target.GetPos() - target.GetXref().Get(number).offset;
  const bool is_written =
      qvCopyBytes(source.GetStream(), start + head, end - start - head, stream.GetStream());
  target.EndObject();
  return is_written && !target.Failed();
}

bool qvPDFArchiveCopy::WriteAddedObjects(qvPDFTarget& target) {
  const auto write_stream = [&](std::uint32_t number, qvDictionary keys, Bytes data) {
    qvPDFCoreObject object;
    for (auto& [name, value] : keys)
      object.Set(name, std::move(value));
    object.GetBody().SetData(std::move(data));
    const bool is_written = object.WriteContent(target.BeginObject(number));
    target.EndObject();
    return is_written;
  };
  for (const DefaultSpace& space : default_spaces_) {
    target.BeginObject(space.number, false)
        .WriteString("[/ICCBased " + std::to_string(space.number + 1) + " 0 R]");
    target.EndObject();
    if (!write_stream(space.number + 1, {{"N", qvVariant::Integer(space.components)}},
                      space.make_profile()))
      return false;
  }
  for (const auto& [name, map] : maps_) {
    qvDictionary keys = map.map.keys;
    // All maps have their numbers by now, so it doesn't matter which of the two is written first.
    if (const auto base = maps_.find(map.map.base); base != maps_.end())
      keys.Set("UseCMap", qvVariant::Reference(base->second.number));
    if (!write_stream(map.number, std::move(keys), map.map.text)) return false;
  }
  for (const auto& [number, mask] : soft_masks_) {
    if (mask.successor == 0) continue;
    // Made from the picture that HardenMask read in the first pass and kept for this.
    const qvRef<qvPDFImage> hard = qvMakeHardMask(*mask.picture);
    if (!hard || !hard->WriteContent(target.BeginObject(mask.successor))) return false;
    target.EndObject();
  }
  // A number of 0 means that no annotation lacked a look. Otherwise a form without any operators
  // is written, which shows nothing.
  return !empty_look_ ||
         write_stream(empty_look_,
                      {{"Type", qvVariant::Name("XObject")},
                       {"Subtype", qvVariant::Name("Form")},
                       {"BBox", qvVariant::ArrayOfDoubles(std::vector<double>{0, 0, 1, 1})}},
                      {});
}

// Complete only after Write, since both passes add to what is told here. Things left out are for
// information, while the warning gives the reasons why the claim was dropped.
std::string qvPDFArchiveCopy::GetLog() const {
  std::string log;
  for (const std::string& thing : left_out_)
    log += "Info: Left out " + thing + "\r\n";
  if (newly_printed_) {
    log += "Info: " + std::to_string(newly_printed_) +
           " annotations that were for the screen only are printed from this file\r\n";
  }
  std::string reasons;
  for (const std::string& reason : forbidden_)
    reasons.append(reasons.empty() ? "" : ", ").append(reason);
  if (!reasons.empty())
    log += "Warning: The file doesn't claim PDF/A-" + std::to_string(part_) + ", which forbids " +
           reasons + "\r\n";
  return log;
}
