#include "report/pages/reportpage.h"

void qvReportPage::WriteContent() {}
