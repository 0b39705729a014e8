# Starts LibreOffice and makes book.xlsx, a large workbook, and small.xlsx, one of 1,000
# cells. Then it measures the large one each time a line comes in: opening it until its
# window is drawn, and saving it after one cell was changed, in milliseconds. Arguments: an
# empty folder and the program.

import json
import os
import sys
import time

sys.dont_write_bytecode = True  # beside the sources
sys.path.append(os.path.join(os.path.dirname(__file__), "../.."))
from running_office import option, running_office

folder, program = sys.argv[1:]
excel = (option("FilterName", "Calc MS Excel 2007 XML"),)
hidden = option("Hidden", True)


def address(name):
    return "file://%s/%s.xlsx" % (folder, name)


def cells_of(row):
    values = ["T%d" % row, row, row % 9, "I%d" % (row % 40), row * 3, "N%d" % row, row % 97, row / 4]
    return (*map(str, values), "=B%d+C%d" % (row, row), "=E%d*$Sheet1.H%d" % (row, row))


def make(desktop, name, sheets, rows):
    """Worksheets of ten columns, two of them with formulas."""
    book = desktop.loadComponentFromURL("private:factory/scalc", "_blank", 0, (hidden,))
    # The look that costs the model nothing: 90,000 cells just fit into it.
    look = book.StyleFamilies.getByName("CellStyles").getByName("Default")
    look.CharFontName, look.CharHeight = "Arial", 11
    for position in range(1, sheets):
        book.Sheets.insertNewByName("Sheet%d" % (position + 1), position)
    for position in range(sheets):
        place = book.Sheets.getByIndex(position).getCellRangeByPosition(0, 0, 9, rows - 1)
        place.setFormulaArray(tuple(cells_of(row + 1) for row in range(rows)))
    book.storeToURL(address(name), excel)
    book.close(True)


with running_office(folder, program, windows=True) as desktop:
    make(desktop, "small", 1, 100)
    make(desktop, "book", 5, 1800)
    print("ready", flush=True)
    for run, _ in enumerate(sys.stdin):
        start = time.perf_counter()
        book = desktop.loadComponentFromURL(address("book"), "_blank", 0, ())
        book.CurrentController.Frame.ContainerWindow.Toolkit.processEventsToIdle()
        opened = time.perf_counter()
        book.Sheets.getByIndex(0).getCellByPosition(1, 1).setValue(run)
        changed = time.perf_counter()
        book.storeToURL(address("saved"), excel)
        saved = time.perf_counter()
        book.close(True)
        print(json.dumps({"open": (opened - start) * 1000, "save": (saved - changed) * 1000}), flush=True)
