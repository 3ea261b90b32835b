/*
 * Rewrites a content stream without what an area takes. Run feeds the bytes to an interpreter; for
 * each operator the drawing callbacks first decide what goes, then Follow turns their decision
 * into edits, which are byte ranges with the text that replaces them. The bytes themselves stay
 * untouched until TakeContent, called after Run, applies all edits at once, and TakeResources
 * hands out the map with the names added on the way. Forms and soft masks get an inner redactor
 * each, and all of them share one Job that gathers losses, failures and finished copies.
 */
#include "report/redaction/content_redactor.h"

#include <algorithm>

#include "fonts/missing_face.h"
#include "pdf/document/layers/optional_content.h"
#include "platform/text.h"
#include "report/content/targets/tiny_text.h"
#include "report/redaction/picture_redaction.h"
#include "report/redaction/text_redaction.h"

namespace {

constexpr std::string_view keys_with_words[] = {"ActualText", "Alt", "E"};
constexpr std::string_view clip_to_nothing = "\n0 0 0 0 re W n\n";

// As much of the box as the clip lets through; all of it where that is nothing.
qvRectF WithinClip(const qvRectF& box, const qvClip* clip) {
  qvRectF shown = box;
  // Only the rectangles of the clips are intersected: a box from 0 to 100 under edges 20 to 60 and
  // 50 to 90 leaves 50 to 60.
  for (; clip; clip = clip->GetParent().get()) {
    const qvRectF& edge = clip->GetRectangle();
    shown = {std::max(shown.left, edge.left), std::max(shown.top, edge.top),
             std::min(shown.right, edge.right), std::min(shown.bottom, edge.bottom)};
  }
  return shown.left <= shown.right && shown.top <= shown.bottom ? shown : box;
}

// What the maker's program has noted between the operators.
void DropComments(Bytes& content) {
  if (std::ranges::find(content, '%') == content.end()) return;
  Bytes result;
  result.reserve(content.size());
  const auto copy = [&](std::int64_t from, std::int64_t to) {
    result.insert(result.end(), content.begin() + from, content.begin() + to);
  };
  qvPDFLexer lexer{ByteView(content)};
  std::int64_t end = 0;
  PDFToken last = PDFToken::End;
  for (PDFToken token = lexer.NextToken(); token != PDFToken::End; token = lexer.NextToken()) {
    // Between two tokens stand only blanks and comments. A percent sign inside a string belongs to
    // the token and is copied with it. A gap with a comment shrinks to a line end, which still
    // parts its neighbours; the gap behind image data is copied as it is.
    const auto first = content.begin() + end, next = content.begin() + lexer.GetTokenPos();
    if (last != PDFToken::ImageData && std::find(first, next, '%') != next)
      result.push_back('\n');
    else
      copy(end, lexer.GetTokenPos());
    copy(lexer.GetTokenPos(), lexer.GetPos());
    end = lexer.GetPos();
    last = token;
  }
  result.push_back('\n');
  content = std::move(result);
}

}  // namespace

qvContentRedactor::qvContentRedactor(Job& job, const qvResourceMap& resources,
                                     const qvContentState& start, const qvPDFImage* form)
    : job_(job),
      resources_(resources),
      form_(form),
      interpreter_(job.context, *this, resources, start) {
  // The callbacks must see hidden layers too, or what these hold would stay in the bytes unjudged.
  interpreter_.ShowAllLayers();
  // Without patterns each operator is one element, and a stencil a picture.
  interpreter_.KeepColors();
}

void qvContentRedactor::Run(ByteView content) {
  // Only a view: the bytes must outlive the call to TakeContent, which copies from them.
  content_ = content;
  interpreter_.Run(content, [this](const qvContentOperator& op) { Follow(op); });
  // TakeContent cuts off what lies behind the last operator followed. Where the job leaves out
  // unread content this is a loss, otherwise the job has failed.
  if (!interpreter_.IsComplete() || interpreter_.HasSkippedDamage()) NoteUnread();
  for (const PatternChoice& choice : choices_) {
    // Can only be decided at the end, as a later operator may still paint with the pattern. Its
    // setter goes when everything painted with it went; a single thing that stays keeps it.
    if (!choice.has_lost || choice.is_needed) continue;
    edits_.push_back({choice.bytes, "\n"});
    job_.losses.resources.push_back(choice.pattern);
  }
}

Bytes qvContentRedactor::TakeContent() {
  // Closes whatever is still open where the last operator ended: a path, a text object, marks and
  // saved states. These closings replace all bytes from there on.
  std::string end = path_.empty() ? "\n" : "\nn\n";
  if (in_text_) end += "ET\n";
  for (std::size_t i = 0; i < marks_.size(); ++i)
    end += "EMC\n";
  // The first entry stands for the outer state. Two q without their Q leave three entries and get
  // two Q, or three when a q is also put in front below.
  for (std::size_t i = changes_outer_state_ ? 0 : 1; i < patterns_.size(); ++i)
    end += "Q\n";
  edits_.push_back({{position_, content_.size()}, std::move(end)});
  // Keeps changes made outside of any q from reaching what is drawn after this content.
  if (changes_outer_state_) edits_.push_back({{0, 0}, "q\n"});

  // Edits come out of order, since marks and patterns are changed long after they were passed. An
  // empty range sorts before one that removes bytes from the same start. The ranges must not
  // overlap, as the loop below copies only forwards.
  std::ranges::stable_sort(
      edits_, {}, [](const Edit& edit) { return std::pair(edit.removed.start, edit.removed.end); });
  Bytes result;
  result.reserve(content_.size());
  std::size_t copied = 0;
  for (const Edit& edit : edits_) {
    result.insert(result.end(), content_.data() + copied, content_.data() + edit.removed.start);
    result.insert(result.end(), edit.added.begin(), edit.added.end());
    copied = edit.removed.end;
  }
  DropComments(result);
  return result;
}

qvResourceMap qvContentRedactor::TakeResources() {
  return new_resources_ ? *std::exchange(new_resources_, {}) : resources_;
}

// ---- What the present operator shows ----

void qvContentRedactor::DrawPath(const qvContentState& state, const qvPathRef& path, FillRule,
                                 bool fills, bool strokes) {
  // Judged by the part within the clip, so a huge path goes when the little of it that can show is
  // taken.
  const bool goes =
      job_.area.CountsAll() && job_.area.Takes(WithinClip(path->Bounds(), state.clip.get()));
  if (goes) replacement_ = "\n";
  NotePaint(fills, strokes, !goes);
}

void qvContentRedactor::DrawText(const qvContentState& state, const qvContentText& text) {
  const qvRedactionArea& area = job_.area;
  job_.has_failed |= qvLacksFace(text.font);
  std::vector<bool> goes(text.codes.size());
  places_.Begin(text, state.text_mode);
  // An area that leaves what is shown takes only text in a hidden layer or too small to see.
  const bool counts = area.CountsText() &&
                      (!area.LeavesWhatIsShown() || IsInHiddenLayer() || qvIsTooSmallToSee(text));
  for (std::size_t i = 0; i < goes.size() && counts; ++i) {
    const qvGlyphPlace place = places_.Of(text, i);
    goes[i] = area.Holds(place.GetMiddle());
    // Where the area takes what it touches, one touching glyph takes the whole run along.
    if (!area.TakesWhatTouches() || !area.Touches(place.GetBox())) continue;
    goes.assign(goes.size(), true);
    break;
  }
  const auto count = static_cast<std::size_t>(std::ranges::count(goes, true));
  NotePaint(true, true, count < goes.size());
  // Remembered until ET, where FollowNesting must know whether any glyph is left to clip with.
  if (qvClipsToText(state.text_mode))
    (count < goes.size() ? kept_clipping_glyphs_ : lost_clipping_glyphs_) = true;
  for (std::size_t i = 0; count > 0 && i < goes.size(); ++i) {
    if (goes[i]) job_.losses.glyphs.push_back(places_.Of(text, i).GetMiddle());
  }
  // Left to Follow, because cutting single glyphs needs the operator's bytes.
  if (count > 0) glyphs_that_go_ = std::move(goes);
}

void qvContentRedactor::DrawImage(const qvContentState& state, qvPDFImage& image,
                                  const qvResourceMap& resources) {
  const qvRedactionArea& area = job_.area;
  const qvRectF box = state.ctm.BoundsOf({0, 0, 1, 1});
  const bool goes = area.CountsAll() && area.Takes(WithinClip(box, state.clip.get()));
  // Only a stencil is painted with the fill colour, so other pictures need no pattern.
  NotePaint(image.IsStencil(), false, !goes);
  if (goes) return GiveWay(image, nullptr);
  if (!area.CountsAll() || !area.Touches(box)) return;
  const qvRef<qvPDFImage> redacted = qvRedactPicture(image, resources, state.ctm, area);
  // Without a result the picture is taken out whole by the next line. The same picture coming back
  // means that nothing in it changed.
  if (!redacted) NoteUnread();
  if (redacted != &image) GiveWay(image, redacted);
}

bool qvContentRedactor::PlaceForm(const qvContentState& state, qvPDFImage& form,
                                  const qvResourceMap&) {
  // A form may paint with the colours set outside, so the present patterns count as needed.
  NotePaint(true, true, true);
  const bool is_hidden =
      IsInHiddenLayer() || !job_.context->IsShown(form.Get("OC"), form.GetSource());
  // Kept in the job, because an inner redactor doesn't see the marks around its form. Put back
  // below for what follows the form.
  const bool was_hidden = std::exchange(job_.is_in_hidden_form, is_hidden);
  // A form that calls itself shows nothing by that, but would keep its old self in the file.
  if (std::ranges::find(job_.open_forms, &form) != job_.open_forms.end()) {
    // Removes the call, but Follow doesn't count an empty replacement as a loss, so this alone
    // makes no copy of the form.
    replacement_ = "";
  } else if (const qvRef<qvPDFImage> redacted = RedactForm(form, state)) {
    GiveWay(form, redacted);
  }
  job_.is_in_hidden_form = was_hidden;
  return true;
}

// Text outside of its box is read like any other.
qvRef<qvPDFImage> qvContentRedactor::RedactForm(qvPDFImage& form, qvContentState state) {
  state.ctm = form.GetMatrix().Then(state.ctm);
  const qvRectF box = state.ctm.BoundsOf(form.GetBBox());
  const qvContentContext::Running running(*job_.context, form);
  const auto content = running ? job_.context->GetContent(form) : nullptr;
  // Where the job leaves out unread content, an unreadable stream goes on and ends up as a form
  // without content. Otherwise it stays, and is a failure if its box touches the area or is empty
  // and so tells nothing of its place.
  if (!content && !(form.IsStream() && job_.leaves_out_unread)) {
    job_.has_failed |= form.IsStream() && (box.IsEmpty() || job_.area.Touches(box));
    return nullptr;
  }
  if (!box.IsEmpty()) state.clip = qvClip::Rectangle(state.clip, box);
  // A form without resources of its own uses those of the content that calls it.
  qvContentRedactor inner(job_, form.GetResources().HasValue() ? form.GetResources() : resources_,
                          state, &form);
  job_.open_forms.push_back(&form);
  content ? inner.Run(*content) : inner.NoteUnread();
  job_.open_forms.pop_back();
  if (!inner.HasRemoved()) return nullptr;

  Bytes bytes = inner.TakeContent();
  std::vector<const qvPDFResource*> calls;
  for (const qvRef<qvPDFResource>& added : inner.added_resources_)
    calls.push_back(added.get());
  // Calls of one form with the same outcome share a copy. The area may cut the form differently at
  // another place on the page, which gives other bytes or added resources and so another entry.
  const auto [known, is_new] = job_.redacted_forms.try_emplace(
      RedactionOfForm(&form, &inner.resources_, bytes, std::move(calls)));
  qvRef<qvPDFImage>& copy = known->second.form;
  if (!is_new) return copy;

  // The key holds bare pointers to these resources; keeping them alive stops a later one from
  // getting the same address and matching by mistake.
  known->second.calls = std::move(inner.added_resources_);
  copy = qvMakeRef<qvPDFImage>();
  job_.has_failed |= !copy->CopyFrom(form);
  // Such entries can repeat, or point to, what the form used to show.
  for (const char* const key : {"PieceInfo", "Metadata", "OPI"})
    copy->Remove(key);
  copy->GetResources() = inner.TakeResources();
  // Needs the bytes before they move into the body, to see which names are still called.
  qvRemoveUnusedResources(bytes, copy->GetResources());
  copy->RemoveBody();
  copy->GetBody().SetData(std::move(bytes));
  return copy;
}

void qvContentRedactor::GiveWay(qvPDFResource& former, const qvRef<qvPDFResource>& successor) {
  replacement_ = successor ? "\n" + AddResource(successor) + " Do\n" : "\n";
  job_.losses.objects.emplace_back(qvRef<qvPDFCoreObject>(&former), successor);
  job_.losses.resources.emplace_back(&former);
}

void qvContentRedactor::NotePaint(bool fills, bool strokes, bool stays) {
  const Patterns& now = patterns_.back();
  // Both flags of a choice may get set over time; Run then lets the need win.
  for (const std::size_t index :
       {fills ? now.fill : no_pattern, strokes ? now.stroke : no_pattern}) {
    if (index != no_pattern) (stays ? choices_[index].is_needed : choices_[index].has_lost) = true;
  }
}

// ---- Behind it ----

void qvContentRedactor::Follow(const qvContentOperator& op) {
  const Range bytes{op.start, op.end};
  // Pieces of a path collected so far go with the damaged operator, as nothing would paint or end
  // them any more.
  if (op.name.empty()) {  // damaged, and read as sound once it is written anew
    path_.push_back(bytes);
    for (const Range piece : std::exchange(path_, {}))
      edits_.push_back({piece, "\n"});
    path_clips_ = false;
    position_ = op.end;
    return NoteLoss();
  }
  const qvContentOperator::Kind kind = op.GetKind();
  if (!glyphs_that_go_.empty()) {
    replacement_ =
        qvRedactGlyphs(BytesOf(bytes), interpreter_.GetState(), std::exchange(glyphs_that_go_, {}));
  }
  // Must look at the depth before FollowNesting changes it.
  changes_outer_state_ |= patterns_.size() == 1 && op.name != "q";
  if (replacement_ && !replacement_->empty()) NoteLoss();
  // Path operators come first, since a decision made at the painting operator concerns all the
  // pieces before it.
  if (kind != qvContentOperator::Kind::Other && kind != qvContentOperator::Kind::ShowsText) {
    FollowPath(op);
  } else if (replacement_) {
    edits_.push_back({bytes, std::move(*replacement_)});
  } else if (op.name == "gs") {
    FollowMask(bytes);
  } else if (kind == qvContentOperator::Kind::Other) {
    FollowNesting(op);
    FollowPattern(op);
  }
  replacement_.reset();
  position_ = op.end;
}

void qvContentRedactor::FollowPath(const qvContentOperator& op) {
  if (op.GetKind() != qvContentOperator::Kind::EndsPath) {
    path_clips_ |= op.GetKind() == qvContentOperator::Kind::ClipsToPath;
    // Other operators may stand in between.
    if (path_.empty() || path_.back().end != op.start) path_.push_back({op.start, op.start});
    // Operators that follow directly grow one range: 10 to 20 and 20 to 30 become 10 to 30. One at
    // 40 starts a second range, and the bytes from 30 to 40 stay.
    path_.back().end = op.end;
    return;
  }
  // The outline of a clip may be a word as well.
  const qvClip* const clip = path_clips_ ? interpreter_.GetState().clip.get() : nullptr;
  // The state already has the new clip, as this runs after the operator took effect.
  const bool loses_clip = clip && job_.area.CountsAll() && !clip->GetRectangle().IsEmpty() &&
                          job_.area.Holds(clip->GetRectangle());
  // A path that only paints goes whole. One that also clips must stay for what follows, so just
  // its painting becomes n. If the clip itself goes, an empty one takes its place, or all that it
  // held back would appear.
  if (loses_clip || (replacement_ && !path_clips_)) {
    for (const Range piece : path_)
      edits_.push_back({piece, "\n"});
    edits_.push_back({{op.start, op.end}, std::string(loses_clip ? clip_to_nothing : "\n")});
    NoteLoss();
  } else if (replacement_) {
    edits_.push_back({{op.start, op.end}, "\nn\n"});
  }
  path_.clear();
  path_clips_ = false;
}

void qvContentRedactor::FollowNesting(const qvContentOperator& op) {
  const Range bytes{op.start, op.end};
  if (op.name == "q") {
    // A copy, since the new level starts with the present patterns, and Q returns to those chosen
    // before.
    patterns_.push_back(Patterns(patterns_.back()));
  } else if (op.name == "Q") {
    // One too many would find the state that is saved around it all.
    patterns_.size() > 1 ? patterns_.pop_back() : edits_.push_back({bytes, "\n"});
  } else if (op.name == "BT" || op.name == "ET") {
    in_text_ = op.name == "BT";
    // Without any glyph there would be no clip, and what it held back would cover the page.
    if (!in_text_ && lost_clipping_glyphs_ && !kept_clipping_glyphs_)
      edits_.push_back({{op.end, op.end}, std::string(clip_to_nothing)});
    lost_clipping_glyphs_ = kept_clipping_glyphs_ = false;
  } else if (op.name == "BMC" || op.name == "BDC") {
    marks_.push_back({bytes, IsHiddenLayer(bytes)});
  } else if (op.name == "EMC" && !marks_.empty()) {
    // The bytes between the mark's operator and the name EMC. If they are only blanks, the mark
    // may hold the words for what stands next to it, so it is kept for the next loss to clear.
    const std::string_view inside =
        BytesOf({marks_.back().bytes.end, op.end - std::min(op.end, op.name.size())});
    if (std::ranges::all_of(inside, IsSpace)) said_before_ = marks_.back();
    marks_.pop_back();
  }
}

void qvContentRedactor::FollowPattern(const qvContentOperator& op) {
  constexpr std::string_view setters[] = {"g", "rg", "k", "cs", "sc", "scn"};
  if (op.name.size() > 3 || std::ranges::none_of(setters, [&](std::string_view name) {
        return IsEqualIgnoringCase(op.name, name);
      })) {
    return;
  }
  // Lower case sets the colour for filling, upper case that for strokes.
  std::size_t& chosen = op.name[0] >= 'a' ? patterns_.back().fill : patterns_.back().stroke;
  const Range bytes{op.start, op.end};
  qvPDFResource* const pattern =
      op.name.size() == 3 ? FindCalled(bytes, ResourceType::Pattern) : nullptr;
  // The index that the new entry gets on the next line. Any other colour ends the use of the
  // former pattern.
  chosen = pattern ? choices_.size() : no_pattern;
  if (pattern) choices_.push_back({bytes, qvRef<qvPDFResource>(pattern)});
}

// What a soft mask shows lies on the page like a form.
void qvContentRedactor::FollowMask(Range bytes) {
  auto* const extended = dynamic_cast<qvPDFExtGState*>(FindCalled(bytes, ResourceType::ExtGState));
  qvPDFMask* const mask = extended ? extended->GetSoftMask() : nullptr;
  qvPDFImage* const form = mask ? mask->G.Get() : nullptr;
  if (!form || std::ranges::find(job_.open_forms, form) != job_.open_forms.end()) return;
  // Takes over nothing but the matrix, so the clip around the operator doesn't limit what is
  // judged in the mask.
  qvContentState start;
  start.ctm = interpreter_.GetState().ctm;
  const qvRef<qvPDFImage> redacted = RedactForm(*form, start);
  if (!redacted) return;
  const auto new_mask = qvMakeRef<qvPDFMask>();
  const auto new_state = qvMakeRef<qvPDFExtGState>();
  // Copies are changed rather than the originals, which other operators may still call.
  job_.has_failed |= !new_mask->CopyFrom(*mask) || !new_state->CopyFrom(*extended);
  new_mask->G.Set(redacted);
  new_state->SMask.Set(new_mask);
  edits_.push_back({bytes, "\n" + AddResource(new_state) + " gs\n"});
  job_.losses.resources.emplace_back(extended);
  job_.losses.resources.emplace_back(form);
  NoteLoss();
}

// ---- Marked content ----

bool qvContentRedactor::IsInHiddenLayer() const {
  return job_.is_in_hidden_form || std::ranges::any_of(marks_, &Mark::is_hidden);
}

bool qvContentRedactor::IsHiddenLayer(Range mark) const {
  qvPDFLexer lexer(BytesOf(mark));
  // Only the tag OC names a layer. FindCalled then takes the last name, that of the properties: in
  // "/OC /L1 BDC" it looks up L1.
  if (lexer.NextToken() != PDFToken::Name || lexer.GetText() != "OC") return false;
  const auto* const layer =
      dynamic_cast<qvPDFProperties*>(FindCalled(mark, ResourceType::Properties));
  return layer && !job_.context->IsShown(*layer);
}

void qvContentRedactor::NoteUnread() {
  job_.leaves_out_unread ? NoteLoss() : void(job_.has_failed = true);
}

void qvContentRedactor::NoteLoss() {
  has_removed_ = true;
  // Goes from the innermost mark outwards and stops at one that is already cleared, because those
  // around it were cleared at the same time.
  for (auto mark = marks_.rbegin(); mark != marks_.rend() && !mark->has_lost; ++mark) {
    mark->has_lost = true;
    ClearMark(mark->bytes);
  }
  if (said_before_) ClearMark(said_before_->bytes);
  said_before_.reset();
}

// Takes away what its properties say in words, where they stand in place or are called by name.
void qvContentRedactor::ClearMark(Range bytes) {
  qvPDFLexer lexer(BytesOf(bytes));
  // The lexer counts from the start of the mark, edits from the start of the content.
  const auto at = [&](std::int64_t position) {
    return bytes.start + static_cast<std::size_t>(position);
  };
  // Skips the tag. A name after it calls the properties from the resources; otherwise they stand
  // in place.
  lexer.NextToken();
  if (lexer.NextToken() == PDFToken::Name) {
    const Range name{at(lexer.GetTokenPos()), at(lexer.GetPos())};
    qvPDFResource* const properties = FindCalled(name, ResourceType::Properties);
    if (!properties) return;
    // Noted even where there are no words to remove, as the structure may refer to the number.
    NoteMarkNumber(properties->Get("MCID").ToInteger(-1));
    // Other marks may call the same properties, so this one gets a copy under a new name.
    const auto copy = qvMakeRef<qvPDFProperties>();
    job_.has_failed |= !copy->CopyFrom(*properties);
    bool had_words = false;
    for (const std::string_view key : keys_with_words)
      had_words |= copy->Remove(key);
    if (!had_words) return;
    edits_.push_back({name, AddResource(copy)});
    job_.losses.resources.emplace_back(properties);
    return;
  }
  while (lexer.NextToken() != PDFToken::End) {
    if (lexer.GetToken() != PDFToken::Name) continue;
    const std::size_t key = at(lexer.GetTokenPos());
    if (lexer.GetText() == "MCID") {
      if (lexer.NextToken() == PDFToken::Integer) NoteMarkNumber(ReadInteger(lexer.GetText()));
    } else if (std::ranges::count(keys_with_words, lexer.GetText()) != 0) {
      const std::int64_t behind_key = lexer.GetPos();
      if (lexer.NextToken() == PDFToken::String) {
        // Key and string go together, since either alone would upset the pairs of the dictionary.
        edits_.push_back({{key, at(lexer.GetPos())}, " "});
      } else {
        // The value is no string and stays. Reading resumes right behind the key, so that names
        // inside the value are looked at as well.
        lexer.SetPos(behind_key);
      }
    }
  }
}

// Forms without a place of their own in the structure count with the numbers of their page.
void qvContentRedactor::NoteMarkNumber(std::int32_t mcid) {
  if (mcid < 0) return;
  // A null form stands for the page's own content.
  job_.losses.marks.emplace(form_, mcid);
  if (form_ && form_->Get("StructParents").IsEmpty()) job_.losses.marks.emplace(nullptr, mcid);
}

// ---- Bytes and names ----

std::string_view qvContentRedactor::BytesOf(Range range) const {
  return {reinterpret_cast<const char*>(content_.data()) + range.start, range.end - range.start};
}

// By the last name among the bytes, as the interpreter finds it.
qvPDFResource* qvContentRedactor::FindCalled(Range bytes, ResourceType type) const {
  std::string name;
  for (qvPDFLexer lexer(BytesOf(bytes)); lexer.NextToken() != PDFToken::End;) {
    if (lexer.GetToken() == PDFToken::Name) name = lexer.GetText();
  }
  // Searches the original map, as the bytes still hold the original names, and then the resources
  // of the context.
  qvPDFResource* const own = resources_.Lookup(name, type);
  return own ? own : job_.context->GetResources().Lookup(name, type);
}

// Answers its name as an operand.
std::string qvContentRedactor::AddResource(const qvRef<qvPDFResource>& resource) {
  // The map is copied only when the first name is added, so content without any answers its old
  // map.
  if (!new_resources_) new_resources_ = resources_;
  const std::string name = new_resources_->MakeName(resource->GetResourceType());
  new_resources_->SetAt(name, resource);
  // Holds the resource, and lets RedactForm compare what two redactions of a form have added.
  added_resources_.push_back(resource);
  return '/' + name;
}
