#include "report/text/layout/long_text.h"

#include "platform/page_work.h"

std::u16string qvCutLongText(std::u16string text) {
  // A page may have any number of such boxes, which all come after its time has ended.
  const std::size_t most = qvPageWork::IsOver() ? 1'000 : 200'000;
  if (text.size() <= most) return text;
  qvPageWork::LeaveOut();
  const bool ends_within_pair = (text[most] & 0xFC00) == 0xDC00;
  text.resize(ends_within_pair ? most - 1 : most);
  return text;
}
