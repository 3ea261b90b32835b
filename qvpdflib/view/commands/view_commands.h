// The commands of menus and tool bars that need a view. Both answer nothing for all others.
#pragma once

#include <optional>

#include "core/vocabulary.h"
#include "platform/base.h"

class qvReportViewWnd;

// E_FAIL for one that is disabled.
std::optional<HRESULT> qvDoViewCommand(qvReportViewWnd& view,
                                       Varkel::Folvane::IqvCommandTool command);
std::optional<Varkel::Folvane::IqvCommandToolStatus> qvGetViewCommandStatus(
    qvReportViewWnd& view, Varkel::Folvane::IqvCommandTool command);
