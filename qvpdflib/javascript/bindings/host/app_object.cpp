// `app`, through which scripts speak to the host.
#include "javascript/bindings/conversions.h"
#include "javascript/bindings/host/host_objects.h"
#include "javascript/bindings/script_context.h"
#include "platform/window.h"
#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"

namespace {

std::string TextForHost(JSValue value, JSLocalRoots& roots) {
  return JSKeptText(value, roots).ToUTF8();
}

// An argument left out becomes an empty text rather than the word "undefined". Null isn't caught
// here and is converted like other values.
std::string TextOrNothing(JSValue value, JSLocalRoots& roots) {
  return value.IsUndefined() ? std::string() : TextForHost(value, roots);
}

// The arguments are converted before the document is asked for, as converting an object can run
// script of its own. The answer of the host goes back to the script.
JSValue Alert(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  const std::string message = TextForHost(arguments[0], roots);
  const std::string title = TextOrNothing(arguments[3], roots);
  const int icon = JSToInt(arguments[1], roots);
  const int buttons = JSToInt(arguments[2], roots);
  return JSNeedDocumentToAsk(roots)->GetContainer()->Fire_Alert(message, icon, buttons, title, 0);
}

// Windows have one sound for all kinds, and without one there is none.
JSValue Beep(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  // The number is dropped, but the conversion still runs, with whatever effects it has on an
  // object.
  arguments[0].ToInteger(roots);
  // The cast gives null when there is no view or it is no window; the script then gets undefined
  // without a sound.
  const auto* const window = dynamic_cast<qvWindow*>(JSNeedDocumentToAsk(roots)->ResolveView());
  if (window && window->IsWindow()) window->GetHooks().Beep();
  return JSValue();
}

// Only passes the address to the host as a clicked link; what comes of it isn't reported to the
// script.
JSValue LaunchURL(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  const std::string address = TextForHost(arguments[0], roots);
  JSNeedDocumentToAsk(roots)->GetContainer()->Fire_ClickHyperlink({}, address);
  return JSValue();
}

JSValue MailMsg(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  // The braces guarantee evaluation from left to right, so the arguments are converted in the
  // order in which the script gave them.
  const IqvControlContainer::Mail mail{
      arguments[0].ToBoolean(),           TextOrNothing(arguments[1], roots),
      TextOrNothing(arguments[2], roots), TextOrNothing(arguments[3], roots),
      TextOrNothing(arguments[4], roots), TextOrNothing(arguments[5], roots)};
  return JSNeedDocumentToAsk(roots)->GetContainer()->Fire_SendEmail(mail, 0);
}

}  // namespace

JSObject* JSCreateAppObject(JSLocalRoots& roots) {
  // Keeps scripts from overwriting or deleting the constants, on each level of the nesting.
  constexpr unsigned fixed = JSReadOnly | JSDontDelete;
  constexpr JSMethod methods[] = {
      {"alert", 4, Alert}, {"mailMsg", 6, MailMsg}, {"launchURL", 1, LaunchURL}, {"beep", 1, Beep}};
  // Built from the inside out: scripts read app.constants.align.center and get 1.
  JSObject* const align = roots.NewObject();
  JSPutProperties(*align, {{"left", 0}, {"center", 1}, {"right", 2}, {"top", 3}, {"bottom", 4}},
                  roots, fixed);
  JSObject* const constants = roots.NewObject();
  constants->Put("align", align, roots, fixed);
  JSObject* const app = roots.NewObject();
  JSPutMethods(app, methods, 0, roots);
  app->Put("constants", constants, roots, fixed);
  return app;
}

JSValue JSConsolePrintLn(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  // Converted first, as in the functions of app, so that script run by the conversion is done
  // before the document is asked for.
  const std::string text = JSStringToQvString(arguments[0], roots).ToUTF8();
  JSNeedDocument(roots);
  JSScriptContext::Of(roots).PrintLine(text);
  return JSValue();
}

// The object has println alone.
JSObject* JSCreateConsoleObject(JSLocalRoots& roots) {
  return JSNewObject({{"println", roots.Make<JSNativeFunction>(JSConsolePrintLn, 1)}}, roots);
}
