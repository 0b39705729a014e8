# Starts LibreOffice and measures how long it calculates a column of formulas. Each line that
# comes in holds the rows as {"values": [[…]], "formulas": […]}; the answer is the best time in
# milliseconds. Arguments: an empty folder and the program.

import json
import os
import sys
import time

sys.dont_write_bytecode = True  # beside the sources
sys.path.append(os.path.join(os.path.dirname(__file__), "../.."))
from running_office import option, running_office

folder, program = sys.argv[1:]

with running_office(folder, program) as desktop:
    print("ready", flush=True)
    for line in sys.stdin:
        rows = json.loads(line)
        book = desktop.loadComponentFromURL("private:factory/scalc", "_blank", 0, (option("Hidden", True),))
        book.enableAutomaticCalculation(False)
        sheet = book.Sheets.getByIndex(0)
        last = len(rows["formulas"]) - 1
        width = len(rows["values"][0])
        sheet.getCellRangeByPosition(0, 0, width - 1, last).setDataArray(tuple(map(tuple, rows["values"])))
        formulas = tuple((formula.replace(",", ";"),) for formula in rows["formulas"])
        sheet.getCellRangeByPosition(width, 0, width, last).setFormulaArray(formulas)
        times = []
        for _ in range(5):
            start = time.perf_counter()
            book.calculateAll()
            times.append((time.perf_counter() - start) * 1000)
        error = sheet.getCellByPosition(width, last).getError()
        book.close(True)
        print(json.dumps(None if error else min(times)), flush=True)
