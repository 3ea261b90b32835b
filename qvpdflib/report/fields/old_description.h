// The description of a form in XML has the words of its pages, too, and readers that know it show
// them in place of what the pages say now.
#pragma once

class qvReportDoc;

// For a save whose settings lie in the document: its file goes without that description when this
// still says a word that has left a page.
void qvLeaveOutDescriptionOfLostWords(qvReportDoc& document);
