"""Prints what an independent reader finds in a workbook: a line for each cell that holds something.

  0 2 1 'Total'       sheet, row, column; a text, or a number with its format
With a second argument each line also tells the cell's look. Long texts are told by their length
and their ends.
"""

import sys

import xlrd

book = xlrd.open_workbook(sys.argv[1], formatting_info=True, verbosity=0)


def color(index):
    return "%02x%02x%02x" % book.colour_map[index]


def value_of(cell, style):
    if cell.ctype == xlrd.XL_CELL_NUMBER:
        return "%.15g %s" % (cell.value, book.format_map[style.format_key].format_str)
    text = cell.value
    return repr(text) if len(text) < 60 else "%d %r" % (len(text), text[:3] + text[-3:])


def look_of(sheet, row, column, style):
    font, border = book.font_list[style.font_index], style.border
    words = [font.name, "%dpt" % (font.height // 20), color(font.colour_index)]
    words += ["bold"] * (font.weight == 700) + ["italic"] * font.italic
    if style.background.fill_pattern:
        words.append("on " + color(style.background.pattern_colour_index))
    words += [s for s in ("left", "right", "top", "bottom") if getattr(border, s + "_line_style")]
    words.append("align %d" % style.alignment.hor_align)
    words += ["from the right"] * (style.alignment.text_direction == 2)
    words.append("width %d" % (sheet.computed_column_width(column) // 256))
    for top, bottom, left, right in sheet.merged_cells:
        if (top, left) == (row, column):
            words.append("%dx%d" % (bottom - top, right - left))
    for start, index in sheet.rich_text_runlist_map.get((row, column), []):
        words.append("from %d %s" % (start, "bold" if book.font_list[index].weight == 700 else "plain"))
    return words


for sheet in book.sheets():
    for row in range(sheet.nrows):
        for column, cell in enumerate(sheet.row(row)):
            if cell.value == "":
                continue
            style = book.xf_list[cell.xf_index]
            look = look_of(sheet, row, column, style) if len(sys.argv) > 2 else []
            print(sheet.number, row, column, value_of(cell, style), *look)
