// The small parts that describe the document as a whole: who made it and when, how many pages it
// has, and how a word processor is to treat it.
#pragma once

class DocxPackage;
class qvReportDoc;
class zwDocxWriter;

zwDocxWriter zwDocxWriteCoreProperties(qvReportDoc& document);
zwDocxWriter zwDocxWriteAppProperties(int page_count);
// After the last page: it tells what the pages turned out to have.
zwDocxWriter zwDocxWriteSettingsPart(const DocxPackage& package, qvReportDoc& document);
