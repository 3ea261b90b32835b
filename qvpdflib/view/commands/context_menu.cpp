#include "view/commands/context_menu.h"

#include "view/commands/object_clipboard.h"
#include "view/window/report_view_wnd.h"

void qvTrackContextMenu(qvReportViewWnd& view, qvPoint point) {
  using enum qvReportView::Command;
  using Varkel::Folvane::IqvMenuItem;
  qvReportDoc& document = view.GetDocument();
  const auto item = [&](qvReportView::Command command, const char* text) {
    const bool is_enabled =
        Has(document.GetCommandStatus(command), qvReportView::Status::qvCommandToolStatusEnabled);
    return IqvMenuItem{static_cast<int>(command), text, is_enabled};
  };
  std::vector<IqvMenuItem> items{item(qvCommandToolActivate, "&Activate"),
                                 item(qvCommandToolProperties, "&Properties"),
                                 {},
                                 item(qvCommandToolDocumentProperties, "&Document Properties"),
                                 item(qvCommandToolPageProperties, "Pa&ge Properties")};
  const IqvMenuItem copy = item(qvCommandToolCopy, "&Copy");
  const IqvMenuItem paste = item(qvCommandToolPaste, "Pas&te");
  if (copy.enabled || paste.enabled) items.emplace_back();
  if (copy.enabled) items.push_back(copy);
  if (paste.enabled) items.push_back(paste);

  const auto chosen = qvReportView::Command(view.ShowMenu(items, point));
  if (chosen == qvCommandToolPaste) {
    qvPasteFromClipboard(view, point);
  } else if (chosen != qvCommandToolUnknown) {
    document.DoCommandTool(chosen);
  }
}
