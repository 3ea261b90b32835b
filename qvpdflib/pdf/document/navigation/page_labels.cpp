/*
 * Works out the label ranges for a file that takes some pages of a document in a given order.
 * FileLabels tells what a page was called at its old index in one source. qvMakePageLabels asks it
 * for each page at its new place and writes a range only where a label doesn't follow from the one
 * before.
 */
#include "pdf/document/navigation/page_labels.h"

#include <algorithm>
#include <limits>
#include <map>
#include <numeric>
#include <unordered_map>

#include "pdf/document/document.h"
#include "pdf/document/pages/page_list.h"
#include "pdf/syntax/reading/source.h"

namespace {

// A style with a number, which a prefix may stand before; without a style, the prefix alone.
struct Label {
  qvVariant style = qvVariant::Name("D");
  qvVariant prefix = {};
  std::int64_t number = 1;

  Label Next() const { return {style, prefix, number + 1}; }
  bool Continues(const Label& before) const {
    // Without a style no number is shown, so different numbers don't end the range.
    return style == before.style && prefix == before.prefix &&
           (style.IsEmpty() || number == before.number + 1);
  }
};

// The pages of one file as they stood there, and what they were called.
class FileLabels {
 public:
  FileLabels(qvPDFDocument& document, qvPDFSource& source)
      : source_(source), tree_(document.GetPageList().FindLabels(source)) {
    const std::vector<std::uint32_t>& pages = document.GetPageList().ListAsInFile(source);
    // From the object number of a page to its index; a page that is listed twice keeps the first.
    for (std::size_t index = 0; index < pages.size(); ++index)
      indices_.emplace(pages[index], index);
  }

  std::optional<Label> Find(std::uint32_t page) const {
    const auto found = indices_.find(page);
    if (found == indices_.end()) return {};
    const auto index = static_cast<std::int64_t>(found->second);
    Label label{.number = index + 1};
    if (!tree_) return label;
    // The range of a page is the last one that starts at or before it: with ranges at 0, 4 and 10,
    // index 6 finds 10 and steps back to 4. Before the first range, the plain number stays.
    auto range = tree_->GetEntries().upper_bound(index);
    if (range == tree_->GetEntries().begin()) return label;
    --range;
    if (range->first.number < 0) return label;
    const qvVariant value = source_.Resolve(range->second);
    const qvDictionary* const keys = value.GetDictionary();
    if (!keys) return label;
    label.style = source_.Resolve((*keys)["S"]);
    label.prefix = source_.Resolve((*keys)["P"]);
    constexpr std::int64_t largest = std::numeric_limits<std::int32_t>::max();
    const std::int64_t start = source_.Resolve((*keys)["St"]).ToInteger64(1);
    // A range from index 4 that starts with 5 gives index 6 the number 7. The limits keep this sum
    // from overflowing, whatever start the file has.
    label.number = std::clamp(start, -largest, largest) + index - range->first.number;
    return label;
  }

 private:
  qvPDFSource& source_;
  qvRef<qvPDFTree> tree_;
  std::unordered_map<std::uint32_t, std::size_t> indices_;
};

}  // namespace

qvRef<qvPDFTree> qvMakePageLabels(qvPDFDocument& document, std::span<const std::size_t> pages) {
  const qvPDFPageList& list = document.GetPageList();
  bool is_in_order = list.IsAsInFile() && pages.size() == list.GetCount();
  for (std::size_t i = 0; is_in_order && i < pages.size(); ++i)
    is_in_order = pages[i] == i;
  if (is_in_order || !list.HasLabels()) return nullptr;

  std::map<const qvPDFSource*, FileLabels> files;
  auto labels = qvMakeRef<qvPDFTree>();
  std::optional<Label> before;
  for (std::size_t place = 0; place < pages.size(); ++place) {
    std::optional<Label> label;
    // 0 stands for a page without a place in a file, or an index past the end of the list.
    const std::uint32_t number =
        pages[place] < list.GetCount() ? list.GetSourceNumber(pages[place]) : 0;
    if (number != 0) {
      qvPDFSource& source = *list.GetSource(pages[place]);
      // The index of a source is built when its first page comes up and serves all later ones.
      label = files.try_emplace(&source, document, source).first->second.Find(number);
    }
    // A new page goes on with the range before it.
    if (!label) label = before ? before->Next() : Label();
    // Pages once called iii, iv and 1 give two ranges: one at 0 with St 3, and one at 2 without
    // St, as 1 is the default.
    if (!before || !label->Continues(*before)) {
      qvDictionary keys;
      if (!label->style.IsEmpty()) keys.Append("S", label->style);
      if (!label->prefix.IsEmpty()) keys.Append("P", label->prefix);
      if (label->number != 1) keys.Append("St", qvVariant::Integer(label->number));
      labels->Set(static_cast<std::int64_t>(place), qvVariant::Dictionary(std::move(keys)));
    }
    before = std::move(label);
  }
  return labels;
}
