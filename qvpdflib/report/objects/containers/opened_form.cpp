/*
 * Replaces the calls of forms in a content stream by the content of the forms, where these show
 * text. qvShownByForms counts the letters and objects behind a form and remembers the result for
 * each; qvOpenedForms::Open() uses this to choose, cuts out the bytes of the call and puts in what
 * Write() makes of the form. The resource names, the opened forms and the knowledge that marked
 * content numbers are in use carry on from one call of Open() to the next, so one qvOpenedForms
 * belongs to one target content.
 */
#include "report/objects/containers/opened_form.h"

#include <algorithm>
#include <map>

#include "colorspace/shadings/pattern.h"
#include "dc/pdf/content.h"
#include "pdf/syntax/reading/content_lexer.h"
#include "report/content/reading/page_content.h"
#include "report/content/writing/content_splicer.h"
#include "report/objects/containers/form_xobject.h"
#include "report/objects/containers/group.h"

namespace {

// A plain search of the bytes: the word inside of a string counts as well.
bool HasNumbers(ByteView content) {
  return !std::ranges::search(content, std::string_view("/MCID")).empty();
}

using NewNames = std::map<qvResourceMap::Key, std::string>;

// Tells in which category of resources an operator looks up its name: Tf in the fonts, Do in the
// XObjects. Other operators give nothing, and their names are left as they are.
std::optional<ResourceType> TypeCalledBy(std::string_view word) {
  using enum ResourceType;
  constexpr std::pair<std::string_view, ResourceType> operators[] = {
      {"Do", XObject},     {"gs", ExtGState}, {"Tf", Font},       {"sh", Shading},
      {"scn", Pattern},    {"SCN", Pattern},  {"cs", ColorSpace}, {"CS", ColorSpace},
      {"BDC", Properties}, {"DP", Properties}};
  const auto found = std::ranges::find(operators, word, [](const auto& one) { return one.first; });
  return found == std::end(operators) ? std::nullopt : std::optional(found->second);
}

// Calls the resources by other names.
void AppendRenamed(ByteView content, const NewNames& names, Bytes& result) {
  std::size_t end = 0;
  const auto copy_to = [&](std::size_t to) {
    result.insert(result.end(), content.begin() + static_cast<std::ptrdiff_t>(end),
                  content.begin() + static_cast<std::ptrdiff_t>(to));
    end = to;
  };
  qvContentLexer lexer(content);
  std::string name;
  std::size_t first = 0, last = 0;
  // Without new names nothing has to be parsed, and the content is copied whole at the end.
  for (PDFToken token; !names.empty() && (token = lexer.NextToken()) != PDFToken::End;) {
    if (token == PDFToken::Name) {
      // A name comes before its operator, and only the operator tells its type, so its place is
      // kept until then. For "/F1 12 Tf" with F1 renamed to F7, the bytes before /F1 are copied,
      // "/F7" is written and copying goes on at " 12 Tf".
      name = lexer.GetText();
      first = static_cast<std::size_t>(lexer.GetTokenPos());
      last = static_cast<std::size_t>(lexer.GetPos());
    }
    if (token != PDFToken::Keyword || name.empty()) continue;
    const std::optional<ResourceType> type = TypeCalledBy(lexer.GetText());
    const auto found = type ? names.find({*type, name}) : names.end();
    // A name belongs to the next operator only; kept longer, it could be renamed for one that
    // follows.
    name.clear();
    if (found == names.end()) continue;
    copy_to(first);
    const std::string now = '/' + found->second;
    result.insert(result.end(), now.begin(), now.end());
    end = last;
  }
  copy_to(content.size());
}

}  // namespace

qvShownByForms::Count qvShownByForms::CountIn(const qvMembers& objects) {
  constexpr std::size_t most = std::size_t{1} << 32;  // their sum is no number any more
  Count count;
  const auto add = [&](const Count& more) {
    // Both sides are at most about this limit before they are added, so the sum can't overflow
    // however deeply the forms multiply it.
    count.letters = std::min(count.letters + more.letters, most);
    count.objects = std::min(count.objects + more.objects, most);
    count.has_endless |= more.has_endless;
  };
  for (const qvRef<qvPDFObject>& object : objects) {
    if (object->IsAnnotation()) continue;
    if (auto* const form = dynamic_cast<qvFormXObject*>(object.get()))
      add(CountIn(*form));
    else if (const auto* const group = dynamic_cast<const qvGroup*>(object.get()))
      add(CountIn(group->GetMembers()));
    else if (object->GetType() == qvObjectTypeText)
      add({static_cast<std::size_t>(object->GetText()->GetLength()), 1});
    else
      add({0, 1});
  }
  return count;
}

qvShownByForms::Count qvShownByForms::CountIn(qvFormXObject& form) {
  const auto count = [&] {
    const qvMembers& objects = form.GetObjects();
    read_objects_ += objects.size();
    return CountIn(objects);
  };
  // Asked before its objects are counted, as going down into such a form would not come to an end.
  if (form.LiesInItself()) return {.has_endless = true};
  if (form.HasContentDocument()) return count();  // they may have changed
  const qvPDFImage* const shown = form.GetForm();
  // The entry is made, with zeros, before the form is read, and replaced when the count is known.
  // A form with 5 letters that is called twice adds 10 letters, but its objects are read once.
  // Having no form at all gives zeros.
  if (!shown || !known_.try_emplace(shown).second) return known_[shown];
  const Count counted = count();
  return known_[shown] = counted;
}

// Opens one level only: forms called by the content of an opened form remain calls, and members of
// groups are not looked into. With a shift of 20, an object read from bytes 100 to 110 is cut out
// at 120 to 130.
Bytes qvOpenedForms::Open(ByteView content, const qvMembers& objects, std::size_t shift) {
  has_numbers_ |= HasNumbers(content);
  Bytes result;
  std::size_t end = 0;
  const auto copy_to = [&](std::size_t to) {
    result.insert(result.end(), content.begin() + static_cast<std::ptrdiff_t>(end),
                  content.begin() + static_cast<std::ptrdiff_t>(to));
    end = to;
  };
  for (const qvRef<qvPDFObject>& object : objects) {
    auto* const form = dynamic_cast<qvFormXObject*>(object.get());
    const qvPDFObject::SourceRange range = object->GetSourceRange();
    // An end of 0 means that the object has no place in the content.
    if (!form || range.end == 0) continue;
    const qvShownByForms::Count inside = shown_.CountIn(*form);
    if (inside.letters == 0 || inside.has_endless) continue;
    const std::optional<Bytes> opened = Write(*form);
    if (!opened) continue;
    // Copies from the end of the last replaced call up to this one, so the objects must come in
    // the order of their ranges, and these must not overlap.
    copy_to(range.start + shift);
    // These positions count in the result, not in the content that was passed in.
    opened_.push_back({form, result.size(), result.size() + opened->size()});
    result.insert(result.end(), opened->begin(), opened->end());
    end = range.end + shift;
  }
  copy_to(content.size());
  return result;
}

bool qvOpenedForms::MayTakeNumbers(const qvPDFImage& form, ByteView content) {
  if (!HasNumbers(content)) return true;
  // The first content with numbers takes the only place, be it the surrounding one or a form;
  // further forms with numbers remain calls.
  if (std::exchange(has_numbers_, true)) return false;
  if (form.Get("StructParents").ToInteger(-1) >= 0)
    tagged_ = qvRef<qvPDFImage>(const_cast<qvPDFImage*>(&form));
  return true;
}

std::optional<Bytes> qvOpenedForms::Write(const qvFormXObject& form) {
  std::optional<qvFormXObject::Content> shown = form.GetContentToOpen();
  // MayTakeNumbers() changes the state, so it is asked only once there is content to open. A form
  // that can't be opened doesn't use up the place for numbers.
  if (!shown || !MayTakeNumbers(*shown->form, shown->bytes)) return std::nullopt;

  // What it calls gets names here; patterns count from the page.
  StreamWrapper unused;
  qvPdfContent names(unused, names_);
  NewNames new_names;
  qvTransformPatterns(shown->resources, shown->to_page);
  for (const auto& [key, link] : qvResourceMap::Links(shown->resources.GetLinks())) {
    const qvRef<qvPDFResource> resource(link.Get());
    if (!resource) continue;
    // A free name is taken over as it is, and one that already means the same resource needs
    // nothing. Only where F1 is one font here and another in the form does the form's F1 get a new
    // name.
    if (!names_.Knows(key.name, key.type)) {
      names_.SetAt(key.name, resource);
    } else if (names_.Lookup(key.name, key.type) != resource.get()) {
      if (const std::string& now = names.NameOf(resource); now != key.name) new_names[key] = now;
    }
  }

  // q and Q keep the form's changes of the graphics state from what follows, and the line breaks
  // keep its first and last words from running into their neighbours.
  const std::string before = "\nq\n" + shown->placement;
  Bytes result(before.begin(), before.end());
  AppendRenamed(shown->bytes, new_names, result);
  constexpr std::string_view behind = "\nQ\n";
  result.insert(result.end(), behind.begin(), behind.end());
  return result;
}
