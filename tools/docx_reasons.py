# For gdb: while a document is exported to DOCX, prints the paragraphs of each page, why they stand
# where they do, and for each run the rule that joined it to its paragraph or parted it from the one
# nearest to it. How to start it: qvpdflib/export/docx/README.md
import gdb


def items(vector):
    place, end = vector["_M_impl"]["_M_start"], vector["_M_impl"]["_M_finish"]
    while place != end:
        yield place.dereference().dereference()
        place += 1


def text_of(run):
    text = run["text"]
    letters = text["_M_dataplus"]["_M_p"].cast(gdb.lookup_type("char16_t").pointer())
    return letters.string("utf-16", "replace", length=int(text["_M_string_length"]))


class Page(gdb.Breakpoint):
    def stop(self):
        page = gdb.selected_frame().read_var("this").dereference()
        print("\n==== Page %d" % (int(page["page_index"]) + 1))
        for paragraph in items(page["paragraphs"]["items_"]):
            place = str(paragraph["groupTag"]).rpartition(":")[2]
            print("\n%s: %s" % (place, paragraph["place_reason"].string()))
            for index, run in enumerate(items(paragraph["runs"])):
                verb = "joined" if index else "begins"
                print("  %-44.44s %s: %s" % (text_of(run), verb, run["join_reason"].string()))
        return False


gdb.execute("set breakpoint pending on")
gdb.execute("set debuginfod enabled off")
Page("zwDocxPageLayout::WritePage")
gdb.execute("run")
