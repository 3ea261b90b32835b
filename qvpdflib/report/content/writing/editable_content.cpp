/*
 * Reads a content stream into objects and later writes it again for a changed list of them. Read
 * keeps an element for each object, with its byte range and its clip, layer and marks of that
 * time; the ranges ascend, and FindElement leads by them from an object to its element. Write
 * makes a Plan that compares the new list with the elements: unchanged objects that keep their
 * order keep their bytes, the rest becomes cuts and insertions for a splicer. The splicer calls
 * back into the plan to draw the insertions, so the plan must outlive the splicing.
 */
#include "report/content/writing/editable_content.h"

#include <algorithm>
#include <unordered_set>

#include "core/text/text_scan.h"
#include "fonts/glyph_text.h"
#include "pdf/document/layers/optional_content.h"
#include "pdf/document/pages/unused_resources.h"
#include "platform/page_work.h"
#include "platform/text.h"
#include "report/content/targets/actual_words.h"
#include "report/content/targets/content_objects.h"
#include "report/content/writing/content_splicer.h"
#include "report/content/writing/drawing_order.h"
#include "report/document/report_doc.h"
#include "report/pages/strip_joiner.h"
#include "report/text/object/text.h"

// ---- Reading ---------------------------------------------------------------------------

namespace {

using MarkRef = std::shared_ptr<const qvContentMark>;

bool HasActualText(const qvContentMark* mark) {
  return mark && mark->actual_text;
}

bool HasNumber(const qvContentMark* mark) {
  while (mark && mark->mcid < 0)
    mark = mark->outer.get();
  return mark;
}

// Objects without a text give 0 each time, so a picture never seems to have changed its words.
std::size_t HashWords(const qvPDFObject& object) {
  const qvString* const text = object.GetText();
  return text ? std::hash<std::u16string>()(text->ToWide()) : 0;
}

bool HasRoomFor(std::size_t objects, const qvContentContext& context) {
  constexpr std::size_t usual_size = 512;
  qvPDFDocument* const document = context.GetDocument();
  return !document || document->GetLimits().Allows(objects * usual_size);
}

// Follows the marks that are open at the operator just read. A mark is a shared constant that
// points to the one around it, so elements can keep the innermost one after it has closed.
class OpenMarks {
 public:
  OpenMarks(const qvEditableContent::Source& source, qvReportDoc* document)
      : source_(source), document_(document) {}

  void Follow(const qvContentOperator& op) {
    if (op.name == "BMC" || op.name == "BDC") {
      // Marks deeper than 256 are only counted: the 257th makes no entry, and its EMC sees depth
      // 257, goes back to 256 and leaves innermost_ alone. Without the count it would close a mark
      // that is still open.
      if (++depth_ <= deepest) Begin(op);
    } else if (op.name == "EMC" && depth_ > 0 && depth_-- <= deepest) {
      // The words must be its own: a mark inherits those of the one around it, and only an
      // ActualText in its own operands sets actual_text_end.
      const bool says_words = innermost_->actual_text_end != 0 && innermost_->actual_text;
      if (std::exchange(is_empty_, false) && says_words) {
        said_before_ = innermost_;
        letters_to_come_ = qvCountLetters(*innermost_->actual_text);
      }
      innermost_ = innermost_->outer;
    }
  }
  const MarkRef& Innermost() const { return innermost_; }
  // One that held nothing says how the line behind it was typed, which may take several texts.
  MarkRef FindSaidBefore(const qvPDFObject& object) {
    is_empty_ = false;
    const qvString* const text = object.GetText();
    if (letters_to_come_ == 0 || !text) return nullptr;
    // For 10 letters said before, texts of 6 and 4 letters both get the mark and the next one gets
    // none. Objects without a text use up no letters.
    letters_to_come_ -= std::min(letters_to_come_, qvCountLetters(text->ToWide()));
    return said_before_;
  }

 private:
  static constexpr std::size_t deepest = 256;

  void Begin(const qvContentOperator& op) {
    // Begins at op.start, so the lexer counts from there, and adding op.start turns its positions
    // into places in the content.
    const ByteView operands = source_.bytes.subspan(op.start, op.end - op.name.size() - op.start);
    qvContentMark mark;
    mark.end = op.end;
    mark.outer = innermost_;
    if (innermost_) {
      mark.layer = innermost_->layer;
      mark.visibility = innermost_->visibility;
      mark.actual_text = innermost_->actual_text;
    }
    qvPDFLexer lexer(operands);
    if (lexer.NextToken() == PDFToken::Name) mark.tag = lexer.GetText();
    // The raw bytes behind the tag, so that the plan can write the mark again just as it was.
    if (op.name == "BDC") mark.properties.assign(operands.begin() + lexer.GetPos(), operands.end());
    if (lexer.NextToken() == PDFToken::Name) ReadProperties(lexer.GetText(), mark);
    while (lexer.NextToken() != PDFToken::End) {
      if (lexer.GetToken() != PDFToken::Name) continue;
      const auto key = static_cast<std::size_t>(lexer.GetTokenPos());
      if (lexer.GetText() == "MCID") {
        if (lexer.NextToken() == PDFToken::Integer) mark.mcid = ReadInteger(lexer.GetText());
      } else if (lexer.GetText() == "ActualText" && lexer.NextToken() == PDFToken::String) {
        TakeActualText(qvVariant::ByteString(lexer.GetText()), mark);
        mark.actual_text_start = op.start + key;
        mark.actual_text_end = op.start + static_cast<std::size_t>(lexer.GetPos());
      }
    }
    innermost_ = std::make_shared<const qvContentMark>(std::move(mark));
    is_empty_ = true;
  }

  void TakeActualText(const qvVariant& text, qvContentMark& mark) const {
    // Outer words go first: they already stand for all that lies within, so inner ones are passed
    // over.
    if (mark.actual_text) return;
    if (std::optional<std::u16string> read = source_.context->ReadActualText(text))
      mark.actual_text = std::make_shared<const std::u16string>(std::move(*read));
  }

  // For properties called by name, from the content's own resources or else from the context's.
  // Words found here leave actual_text_end at 0, as they don't stand in the content and can't be
  // cut out of it.
  void ReadProperties(std::string_view name, qvContentMark& mark) const {
    qvPDFResource* found = source_.resources.Lookup(name, ResourceType::Properties);
    if (!found) found = source_.context->GetResources().Lookup(name, ResourceType::Properties);
    const auto* const properties = dynamic_cast<const qvPDFProperties*>(found);
    if (!properties) return;
    mark.mcid = properties->Get("MCID").ToInteger(-1);
    if (const qvVariant& text = properties->Get("ActualText"); text.IsString())
      TakeActualText(text, mark);
    // Only a mark with the tag OC sets layers. A visibility that can be read takes the place of a
    // layer; otherwise the layer joins that of the outer marks.
    if (mark.tag != "OC" || !document_) return;
    if (const std::optional<qvVisibility> visibility = qvReadVisibility(*properties)) {
      mark.visibility = visibility;
    } else {
      mark.layer = document_->JoinLayerIds(mark.layer, document_->GetLayerId(*properties));
    }
  }

  const qvEditableContent::Source& source_;
  qvReportDoc* document_;
  MarkRef innermost_;
  MarkRef said_before_;
  std::size_t letters_to_come_ = 0;
  bool is_empty_ = false;  // the innermost one, so far
  std::size_t depth_ = 0;
};

}  // namespace

qvEditableContent::Objects qvEditableContent::Read(const Source& source, qvReportDoc* document,
                                                   std::int32_t page) {
  *this = {};
  qvContentObjects maker(document, page, source.context);
  qvContentInterpreter interpreter(source.context, maker, source.resources, source.start);
  interpreter.ShowAllLayers();
  OpenMarks marks(source, document);
  std::size_t path_start = none;
  interpreter.Run(source.bytes, [&](const qvContentOperator& op) {
    using enum qvContentOperator::Kind;
    const qvContentOperator::Kind kind = op.GetKind();
    if (kind == BuildsPath) path_start = std::min(path_start, op.start);
    if (kind == Other) marks.Follow(op);
    // The range of a path begins at its first operator, not at the one that paints it. The
    // exchange also forgets a path that makes no object, so the next one starts afresh.
    const std::size_t start = kind == EndsPath ? std::exchange(path_start, none) : op.start;
    qvRef<qvPDFObject> object = maker.TakeObject();
    if (!object) return;
    // What gets no object stays in the content.
    if (!HasRoomFor(elements_.size() + 1, *source.context)) {
      return source.context->Report(qvContentProblem::TooMuch, {});
    }
    // Ranges don't overlap, even where something is painted in the midst of a path.
    const std::size_t free = elements_.empty() ? 0 : elements_.back().range.end;
    const Range range{static_cast<std::uint32_t>(std::max(start, free)),
                      static_cast<std::uint32_t>(op.end)};
    object->SetSourceRange(range);
    if (const MarkRef& mark = marks.Innermost(); mark && !mark->layer.IsEmpty()) {
      object->SetLayer(document->JoinLayerIds(mark->layer, object->GetLayer()));
    }
    if (const MarkRef& mark = marks.Innermost(); mark && mark->visibility)
      qvSetVisibility(*object, *mark->visibility);
    // Clip, layer and visibility are kept as they are now, so that DrawInPlace can tell later what
    // has changed about the object.
    elements_.push_back({object, range, object->GetClip(), object->GetLayer(),
                         qvVisibilityOf(*object), marks.Innermost()});
    if (HasActualText(marks.Innermost().get())) elements_.back().words = HashWords(*object);
    if (HasNumber(marks.Innermost().get())) elements_.back().shown = qvShownContent(*object);
    const MarkRef said_before = marks.FindSaidBefore(*object);
    // The new element is already in the list, so the one before it stands at -2. A text whose
    // predecessor has the same mark doesn't get the line again.
    const bool begins_line = elements_.size() < 2 || elements_.end()[-2].said_before != said_before;
    elements_.back().said_before = said_before;
    if (said_before && begins_line && object->GetType() == qvObjectTypeText)
      static_cast<qvText&>(*object).SetTypedLine(said_before->actual_text);
  });
  JoinStrips(*source.context);
  // Set behind JoinStrips, as Join takes the flag back.
  is_as_read_ = true;
  Objects objects;
  objects.reserve(elements_.size());
  for (const Element& element : elements_)
    objects.push_back(element.object);
  return objects;
}

void qvEditableContent::JoinStrips(const qvContentContext& context) {
  if (!context.GetDocument()) return;
  qvStripJoiner joiner(context.GetDocument()->GetLimits());
  for (std::size_t i = 0; i < elements_.size(); ++i) {
    // A joined element has only one mark as its own, so a series ends where the mark changes.
    if (i > 0 && elements_[i].mark != elements_[i - 1].mark) joiner.EndSeries();
    joiner.Add(*elements_[i].object);
  }
  joiner.EndSeries();
  if (!joiner.joins.empty()) Join(joiner.joins);
}

qvActualTexts qvEditableContent::FindActualTexts(const Objects& objects) const {
  std::unordered_set<const qvPDFObject*> present;
  for (const qvRef<qvPDFObject>& object : objects)
    present.insert(object.get());
  qvActualTexts texts;
  std::unordered_set<const std::u16string*> outdated;
  for (const Element& element : elements_) {
    if (!HasActualText(element.mark.get()) || qvSaysNothing(*element.mark->actual_text)) continue;
    texts.emplace(element.object.get(), element.mark->actual_text);
    // One object that is gone or reads otherwise makes the words wrong for all that share them.
    // The shared pointer tells which do, as inner marks inherit it.
    if (!present.contains(element.object.get()) || HashWords(*element.object) != element.words)
      outdated.insert(element.mark->actual_text.get());
  }
  std::erase_if(texts, [&](const auto& entry) { return outdated.contains(entry.second.get()); });
  return texts;
}

// The words are dealt out over all neighbouring texts that share them, so the run must be whole.
// With more than 256 in it, with a picture among them or with a text that was changed, the answer
// is empty.
qvGlyphWords qvEditableContent::FindGlyphWords(const qvText& text) const {
  const std::size_t index = FindElement(text);
  if (index == none || !HasActualText(elements_[index].mark.get())) return {};
  const std::shared_ptr<const std::u16string>& words = elements_[index].mark->actual_text;
  if (qvSaysNothing(*words)) return {};
  const auto stands_for_them = [&](const Element& element) {
    return element.mark && element.mark->actual_text == words;
  };
  constexpr std::size_t most = 256;  // a file may set thousands under one, and each asks for all
  std::size_t first = index;
  while (first > 0 && index - first < most && stands_for_them(elements_[first - 1]))
    --first;
  std::vector<const qvText*> together;
  for (std::size_t i = first; i < elements_.size() && stands_for_them(elements_[i]); ++i) {
    if (together.size() == most) return {};
    const qvPDFObject& object = *elements_[i].object;
    if (object.GetType() != qvObjectTypeText || HashWords(object) != elements_[i].words) return {};
    together.push_back(static_cast<const qvText*>(&object));
  }
  std::vector<qvGlyphWords> dealt = qvDealOutWords(*words, together);
  return dealt.empty() ? qvGlyphWords() : std::move(dealt[index - first]);
}

// Relies on ends that ascend and on the object still carrying the range that was set here. Objects
// from elsewhere may carry the same range, so the object itself is compared too.
std::size_t qvEditableContent::FindElement(const qvPDFObject& object) const {
  const auto found = std::ranges::lower_bound(elements_, object.GetSourceRange().end, {},
                                              [](const Element& e) { return e.range.end; });
  if (found == elements_.end() || found->object != &object) return none;
  return static_cast<std::size_t>(found - elements_.begin());
}

const qvContentMark* qvEditableContent::GetMark(const qvPDFObject& object) const {
  const std::size_t index = FindElement(object);
  return index == none ? nullptr : elements_[index].mark.get();
}

void qvEditableContent::Join(const Joins& joins) {
  is_as_read_ = false;
  for (Element& element : std::exchange(elements_, {})) {
    const auto join = joins.find(element.object.get());
    if (join == joins.end()) {
      elements_.push_back(std::move(element));
      continue;
    }
    // Taken out before the object is replaced, as the old address is the key.
    auto marks = joined_marks_.extract(element.object.get());
    element.object = join->second;
    if (!marks.empty()) {
      auto& all = joined_marks_[element.object.get()];
      all.insert(all.end(), marks.mapped().begin(), marks.mapped().end());
    }
    if (!element.object->GetText()) element.shown = qvShownContent(*element.object);
    if (!elements_.empty() && elements_.back().object == element.object) {
      if (element.mark != elements_.back().mark)
        joined_marks_[element.object.get()].push_back(elements_.back().mark);
      if (element.object->GetText()) {
        elements_.back().shown.Append(element.shown);
        element.shown = elements_.back().shown;
      }
      std::vector<std::uint32_t>& ends = elements_.back().earlier_ends;
      // The ends stay in ascending order. Strips that end at 10, 20 and 30 become one element with
      // the end 30 and the earlier ends 10 and 20; if it goes, the plan cuts all three.
      ends.push_back(elements_.back().range.end);
      ends.insert(ends.end(), element.earlier_ends.begin(), element.earlier_ends.end());
      element.earlier_ends = std::move(ends);
      element.range.start = elements_.back().range.start;
      elements_.pop_back();
    }
    element.object->SetSourceRange(element.range);
    elements_.push_back(std::move(element));
  }
}

// FindElement goes by the range in the object, so the ranges must be set again when something else
// has overwritten them.
void qvEditableContent::ClaimObjects() const {
  for (const Element& element : elements_)
    element.object->SetSourceRange(element.range);
}

std::size_t qvEditableContent::CountOperators(const qvPDFObject& object) const {
  const std::size_t index = FindElement(object);
  return index == none ? 0 : elements_[index].earlier_ends.size() + 1;
}

// ---- What has changed ------------------------------------------------------------------

bool qvEditableContent::IsChanged(const Objects& objects) const {
  // Both lists must run in step: a new object or one at another place is a change at once, and
  // elements left over at the end are those that were removed.
  std::size_t next = 0;
  for (const qvRef<qvPDFObject>& object : objects) {
    if (object->IsAnnotation()) continue;
    if (next == elements_.size() || elements_[next++].object != object) return true;
    if (object->IsWrittenAnew()) return true;
  }
  return next != elements_.size();
}

namespace {

// Which of the numbers belong to a longest ascending series; `none` never does.
std::vector<bool> FindAscending(const std::vector<std::size_t>& numbers, std::size_t none) {
  std::vector<std::size_t> ends;  // of the best series of each length
  std::vector<std::size_t> before(numbers.size(), none);
  for (std::size_t i = 0; i < numbers.size(); ++i) {
    if (numbers[i] == none) continue;
    // Each number extends the best series that ends below it, and before links it to its
    // forerunner. For 2, 0, 1, 3, the 0 displaces the 2, then 1 and 3 extend its series, so 0, 1
    // and 3 belong and only the 2 has to move.
    const auto end = std::ranges::lower_bound(ends, numbers[i], {},
                                              [&](std::size_t last) { return numbers[last]; });
    if (end != ends.begin()) before[i] = *std::prev(end);
    end == ends.end() ? ends.push_back(i) : void(*end = i);
  }
  std::vector<bool> belongs(numbers.size());
  for (std::size_t i = ends.empty() ? none : ends.back(); i != none; i = before[i])
    belongs[i] = true;
  return belongs;
}

// True also for the same clip, and for any clip when wider is null, since a chain of parents that
// never meets wider ends there.
bool Narrows(const qvClip* clip, const qvClip* wider) {
  while (clip && clip != wider)
    clip = clip->GetParent().get();
  return clip == wider;
}

}  // namespace

// As many objects as possible keep their place, changed or not; the others are drawn between them.
class qvEditableContent::Plan {
 public:
  // The order of steps matters: strangers are known only once it is settled which objects keep
  // their place, tags must be counted before strangers take them along, and words are dropped
  // last, when is_kept_ and keeps_words_ are final.
  Plan(const qvEditableContent& content, const Objects& all, qvContentSplicer& splicer)
      : content_(content),
        splicer_(splicer),
        is_kept_(content.elements_.size()),
        keeps_words_(is_kept_) {
    std::vector<qvPDFObject*> objects;
    std::vector<std::size_t> indexes;
    for (const qvRef<qvPDFObject>& object : all) {
      if (object->IsAnnotation()) continue;
      objects.push_back(object.get());
      indexes.push_back(content.FindElement(*object));
    }
    const std::vector<bool> keeps_place = FindAscending(indexes, none);
    std::vector<bool> stays_in_tag(objects.size());
    const bool is_in_order = std::ranges::find(keeps_place, false) == keeps_place.end();
    if (!is_in_order) stays_in_tag = FindThoseInTags(objects, indexes, keeps_place);
    // If all objects keep their order and none is missing, no tag loses an element and there are
    // no strangers to ask for the counts.
    if (!is_in_order || objects.size() < content.elements_.size()) {
      CountTagged(indexes, keeps_place, stays_in_tag);
      KeepBlanksInTags(indexes);
    }
    for (std::size_t i = 0; i < objects.size(); ++i) {
      if (keeps_place[i])
        AddInPlace(indexes[i]);
      else if (stays_in_tag[i])
        DrawInPlace(indexes[i]);
      else
        AddStranger(*objects[i], indexes[i]);
    }
    AddStrangers(qvContentSplicer::at_end, qvContentSplicer::at_end);
    // Elements drawn in their tags come out of turn above, while the splicer takes the list from
    // the front only. Insertions for the same place keep their order.
    std::ranges::stable_sort(insertions, {}, &qvContentSplicer::Insertion::latest);
    for (std::size_t i = 0; i < is_kept_.size(); ++i) {
      if (is_kept_[i]) continue;
      // A joined object was painted by several operators, and each needs a cut of its own.
      for (const std::uint32_t end : content.elements_[i].earlier_ends)
        cuts.push_back(end + content.shift_);
      cuts.push_back(RangeOf(i).end);
    }
    std::ranges::sort(cuts);
    DropActualTexts();
  }

  bool OnlyAppends() const {
    // Without cuts all elements are kept, so no ActualText was removed either and the old bytes
    // can stay untouched.
    return cuts.empty() && insertions.size() == 1 &&
           insertions.front().earliest == qvContentSplicer::at_end;
  }

  // False when time was over before all objects were drawn.
  bool IsComplete() const { return is_complete_; }

  // Once the splicer is done.
  void FindRanges(Written& written) const {
    for (const auto& [object, range] : drawn_) {
      // The splicer knows these places only after it has put the result together.
      const auto start = static_cast<std::uint32_t>(splicer_.FindAdded(range.start));
      written.ranges[object] = {start, start + static_cast<std::uint32_t>(range.end - range.start)};
    }
  }

  std::vector<std::size_t> cuts;
  std::vector<qvContentSplicer::Insertion> insertions;

 private:
  // An object that comes to stand between those that keep their place.
  struct Stranger {
    qvPDFObject* object;
    std::size_t index;  // of its element, if it was read from here
    const qvContentMark* tag;
    qvRef<qvPDFObject> spoken;  // drawn in its place, with what its glyphs stand for
  };

  qvContentSplicer::Range RangeOf(std::size_t index) const {
    const Range& range = content_.elements_[index].range;
    return {range.start + content_.shift_, range.end + content_.shift_};
  }

  void AddInPlace(std::size_t index) {
    const auto [start, end] = RangeOf(index);
    AddStrangers(std::exchange(last_end_, end), start);
    is_kept_[index] = !content_.elements_[index].object->IsWrittenAnew();
    // A changed object gives up its bytes, which makes a cut, and is drawn again at the same spot.
    is_kept_[index] ? void(keeps_words_[index] = true) : DrawInPlace(index);
  }

  void DrawInPlace(std::size_t index) {
    const Element& element = content_.elements_[index];
    qvPDFObject* const object = element.object.get();
    const std::size_t end = RangeOf(index).end;
    keeps_words_[index] = HasOldWords(element);
    // Pictures and forms may name their layer themselves, and a border would stand outside of it.
    const bool has_all_in_layers = object->GetLayer().IsEmpty() || object->GetBorder().width == 0;
    const bool stays_in_layers = has_all_in_layers && object->GetLayer() == element.layer &&
                                 qvVisibilityOf(*object) == element.visibility;
    // The splicer may leave the old clip in force only if the object's own clip lies within it;
    // null makes it draw outside of that clip.
    const bool is_within = Narrows(object->GetClip().get(), element.clip.get());
    // Earliest and latest are the same, so it goes right there even within open marks, which keeps
    // it in its tag.
    insertions.push_back({end, end, is_within ? element.clip : nullptr, stays_in_layers,
                          [=, this](qvPdfDC& dc) { Draw(dc, *object, !stays_in_layers); }});
  }

  // The innermost mark by which the structure of the document knows an element.
  static const qvContentMark* FindTag(const Element& element) {
    const qvContentMark* mark = element.mark.get();
    while (mark && mark->mcid < 0)
      mark = mark->outer.get();
    return mark;
  }

  // The structure goes on knowing the words of these.
  std::vector<bool> FindThoseInTags(const std::vector<qvPDFObject*>& objects,
                                    const std::vector<std::size_t>& indexes,
                                    const std::vector<bool>& keeps_place) const {
    // Objects that don't keep their place count as drawn behind the last one that does: after
    // element 4, drawn is 5.
    std::vector<qvOrderedObject> ordered;
    std::size_t drawn = 0;
    for (std::size_t i = 0; i < objects.size(); ++i) {
      if (keeps_place[i]) drawn = indexes[i] + 1;
      ordered.push_back({objects[i], drawn, {}});
      const bool is_tagged =
          !keeps_place[i] && indexes[i] != none && FindTag(content_.elements_[indexes[i]]);
      if (is_tagged) ordered.back().home = indexes[i];
    }
    return qvFindThoseAtHome(std::move(ordered));
  }

  void CountTagged(const std::vector<std::size_t>& present, const std::vector<bool>& keeps_place,
                   const std::vector<bool>& stays_in_tag) {
    for (const Element& element : content_.elements_) {
      for (const qvContentMark* tag = element.mark.get(); tag; tag = tag->outer.get())
        ++tagged_[tag].all;
    }
    for (std::size_t i = 0; i < present.size(); ++i) {
      if (!keeps_place[i] && !stays_in_tag[i]) continue;
      const qvContentMark* tag = content_.elements_[present[i]].mark.get();
      for (; tag; tag = tag->outer.get())
        tagged_[tag].stays = true;
    }
  }

  // Between words that are drawn one by one, these are all that parts them for whoever goes by the
  // structure. No page needs them as objects once its lines are joined.
  void KeepBlanksInTags(const std::vector<std::size_t>& present) {
    std::vector<bool> is_present(content_.elements_.size());
    for (const std::size_t index : present) {
      if (index != none) is_present[index] = true;
    }
    for (std::size_t i = 0; i < is_present.size(); ++i) {
      const Element& element = content_.elements_[i];
      const qvContentMark* const tag = is_present[i] ? nullptr : FindTag(element);
      // Blanks are drawn only where their tag stays in the content. As is_kept_ stays false for
      // them, their old bytes are cut and they are written anew.
      if (!tag || !tagged_[tag].stays || element.object->GetType() != qvObjectTypeText) continue;
      if (qvIsAllBlanks(*element.object->GetText())) DrawInPlace(i);
    }
  }

  void AddStranger(qvPDFObject& object, std::size_t index) {
    // An object whose words were changed lets its tag go, as the words said there no longer fit
    // it.
    const bool is_same = index != none && HasOldWords(content_.elements_[index]);
    strangers_.push_back(
        {&object, index, is_same ? FindTag(content_.elements_[index]) : nullptr, nullptr});
  }

  void AddStrangers(std::size_t earliest, std::size_t latest) {
    if (strangers_.empty()) return;
    TakeTagsAlong();
    // The lambda owns these strangers from here on, as it runs only when the splicer reaches the
    // place; strangers_ is empty again for the next gap.
    insertions.push_back(
        {earliest, latest, nullptr, false,
         [this, objects = std::exchange(strangers_, {})](qvPdfDC& dc) { Draw(dc, objects); }});
  }

  // A tag may stand in the content once. It stays with what keeps its place, and else goes with the
  // first strangers that follow each other.
  void TakeTagsAlong() {
    for (auto next = strangers_.begin(); next != strangers_.end();) {
      const auto first = next;
      const qvContentMark* const tag = first->tag;
      next = std::find_if(first, strangers_.end(), [=](const auto& one) { return one.tag != tag; });
      const bool goes_along = tag && TakeAway(*tag, static_cast<std::size_t>(next - first));
      // Cutting the operator that begins the mark makes the splicer drop its EMC too; Draw writes
      // the tag anew around the strangers.
      if (goes_along) cuts.push_back(tag->end + content_.shift_);
      for (Stranger& stranger : std::span(first, next)) {
        if (!goes_along) stranger.tag = nullptr;
        // Words in the tag's own operands go along with it. If they come from elsewhere, such as a
        // mark further out, the strangers leave them behind and must tell through their glyphs
        // what they stand for.
        if (goes_along && (tag->actual_text_end > 0 || !StandsForText(stranger.index)))
          keeps_words_[stranger.index] = true;
        else
          TellWords(stranger);
      }
    }
  }

  bool TakeAway(const qvContentMark& tag, std::size_t count) {
    Tagged& tagged = tagged_[&tag];
    // It may say words for all of them.
    if (tagged.stays || (HasActualText(&tag) && count < tagged.all)) return false;
    return tagged.stays = true;
  }

  bool StandsForText(std::size_t index) const {
    return HasActualText(content_.elements_[index].mark.get());
  }

  // Outside of the mark that says what its glyphs stand for.
  void TellWords(Stranger& stranger) const {
    if (stranger.index == none || stranger.object->GetType() != qvObjectTypeText) return;
    const auto& text = static_cast<const qvText&>(*stranger.object);
    qvGlyphWords words = content_.FindGlyphWords(text);
    if (words.empty()) return;
    // A copy, so that writing doesn't change the object in the caller's list.
    const qvRef<qvText> spoken = text.MakeCopy();
    spoken->SetGlyphWords(std::move(words));
    stranger.spoken = spoken;
  }

  static bool HasOldWords(const Element& element) {
    return !HasActualText(element.mark.get()) || HashWords(*element.object) == element.words;
  }

  // Readers would go on taking them for what is no longer there.
  void DropActualTexts() {
    // Elements share marks, and each mark may lose its operands only once, or two edits would
    // remove the same bytes.
    std::unordered_set<const qvContentMark*> seen;
    for (std::size_t i = 0; i < keeps_words_.size(); ++i) {
      const Element& element = content_.elements_[i];
      const qvContentMark* const said = is_kept_[i] ? nullptr : element.said_before.get();
      if (said && seen.insert(said).second) DropActualText(*said);
      const qvContentMark* mark = keeps_words_[i] ? nullptr : element.mark.get();
      for (; mark && seen.insert(mark).second; mark = mark->outer.get())
        DropActualText(*mark);
    }
  }

  void DropActualText(const qvContentMark& mark) {
    // Words from a named resource or an outer mark have no bytes in this one.
    if (mark.actual_text_end == 0) return;
    splicer_.RemoveOperands(
        {mark.actual_text_start + content_.shift_, mark.actual_text_end + content_.shift_});
  }

  void Draw(qvPdfDC& dc, const std::vector<Stranger>& strangers) {
    const qvContentMark* open = nullptr;
    const auto go_to = [&](const qvContentMark* tag) {
      if (tag == open) return;
      if (open) dc.EndLayerOrTag();
      if (tag) dc.BeginTag(tag->tag, tag->properties);
      open = tag;
    };
    for (const Stranger& stranger : strangers) {
      go_to(stranger.tag);
      Draw(dc, *stranger.object, true, stranger.spoken.get());
    }
    go_to(nullptr);
  }

  void Draw(qvPdfDC& dc, qvPDFObject& object, bool with_layer, qvPDFObject* spoken = nullptr) {
    // Once time is over, later draws are skipped as well; Write then returns nothing, so no
    // half-drawn content gets out.
    is_complete_ = is_complete_ && !qvPageWork::IsOver();
    if (!is_complete_) return;
    const std::size_t start = splicer_.GetAddedLength();
    qvReportDoc* const document = with_layer ? object.GetDocument() : nullptr;
    const qvRef<qvPDFResource> layer = document && !object.GetLayer().IsEmpty()
                                           ? document->FindLayerGroup(object.GetLayer())
                                           : nullptr;
    if (layer) dc.BeginLayer(layer);
    // The scope lies within the layer and has to be closed before it, so the reset comes first
    // below.
    std::optional<qvVisibleScope> scope;
    if (with_layer) scope.emplace(dc, object);
    qvPDFObject& drawn = spoken ? *spoken : object;
    // What lies in a group is in the layers that it came with.
    dc.SetBringsOwnLayers(!with_layer || object.GetType() == qvObjectTypeGroup);
    drawn.Draw(dc);
    dc.SetBringsOwnLayers(true);
    drawn.DrawBorder(dc);
    scope.reset();
    if (layer) dc.EndLayerOrTag();
    // Comes before the length is read, so that whatever leaving the mode writes still belongs to
    // the object's range.
    dc.SetContentMode(ContentMode::None);
    // The range goes to the caller's object, even where a copy was drawn in its stead.
    drawn_.push_back({&object, {start, splicer_.GetAddedLength()}});
  }

  const qvEditableContent& content_;
  qvContentSplicer& splicer_;
  std::vector<bool> is_kept_;        // of each element: its bytes stay
  std::vector<bool> keeps_words_;    // the same: it says in its marks what it said
  std::vector<Stranger> strangers_;  // since the last object that keeps its place
  struct Tagged {
    std::size_t all = 0;  // elements within the mark
    bool stays = false;   // with one of them
  };
  std::unordered_map<const qvContentMark*, Tagged> tagged_;
  std::size_t last_end_ = 0;  // of that one
  bool is_complete_ = true;
  std::vector<std::pair<const qvPDFObject*, qvContentSplicer::Range>> drawn_;
};

std::optional<qvEditableContent::Written> qvEditableContent::Write(const Source& source,
                                                                   const Objects& objects,
                                                                   int page_height,
                                                                   Streams streams) const {
  Written written;
  written.resources = source.resources;
  // Must come before the splicer's device begins to add names to the same map.
  qvReserveCalledNames(source.bytes, written.resources);
  qvContentSplicer splicer(source.context, source.bytes, source.resources, source.start,
                           written.resources, page_height);
  // The insertions hold pointers to this plan, so it must neither move nor end before Splice or
  // Append has drawn them.
  Plan plan(*this, objects, splicer);
  // Appending leaves the old bytes alone, so it needs content that has closed all it opened;
  // otherwise what is still open would act on the added part.
  written.is_appended =
      streams == Streams::Many && plan.OnlyAppends() && qvIsBalancedContent(source.bytes);
  std::optional<Bytes> bytes = written.is_appended ? splicer.Append(plan.insertions.front())
                                                   : splicer.Splice(plan.cuts, plan.insertions);
  if (!bytes || !plan.IsComplete()) return std::nullopt;
  written.bytes = std::move(*bytes);
  plan.FindRanges(written);
  return written;
}
