/*
 * The two annotation steps of a page do nothing here.
 */
#include "report/pages/reportpage.h"

void qvReportPage::ReadAnnotations() {}

void qvReportPage::WriteAnnotations() {}
