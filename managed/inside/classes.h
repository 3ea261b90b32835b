// The one place where the engine's folders are plugged together.
#pragma once

class qvPDFClassTable;

// The classes of all folders, for every document of the process.
const qvPDFClassTable& qvEngineClasses();
