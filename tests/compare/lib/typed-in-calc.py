# Does the same in worksheets in LibreOffice Calc as people do, and prints their cells after each action.
# Arguments: a folder with series.json and the workbooks, which also takes the profile, and the program.

import json
import os
import re
import sys

sys.dont_write_bytecode = True  # beside the sources
sys.path.append(os.path.join(os.path.dirname(__file__), "../.."))
from pressed_keys import press
from running_office import option, running_office

from com.sun.star.table.CellContentType import EMPTY, FORMULA, TEXT
from com.sun.star.util import URL

folder, program = sys.argv[1:]


def do(step, frame):
    if step.startswith("@"):
        command(frame, ".uno:GoToCell", option("ToPoint", step[1:].replace("!", ".")))
    elif step.startswith(".uno:"):
        command(frame, step)
    else:
        press(frame, step)
    frame.ContainerWindow.Toolkit.processEventsToIdle()


def command(frame, name, *options):
    main, _, arguments = name.partition("?")
    url = URL(Complete=name, Main=main, Protocol=".uno:", Path=main[5:], Arguments=arguments)
    frame.queryDispatch(url, "_self", 0).dispatch(url, options)


def state_of(document):
    document.calculateAll()  # some formulas would still show what they read before cells moved
    controller = document.CurrentController
    cells = {name: cell for sheet in document.Sheets for name, cell in cells_of(sheet)}
    return {"at": active_cell(controller), "cells": cells}


def name_of(column, row):
    return "%s%d" % (chr(ord("A") + column), row + 1)


def active_cell(controller):
    _, number, _, *places = controller.ViewData.split(";")
    column, row = places[int(number)].replace("+", "/").split("/")[:2]
    return "%s %s" % (controller.ActiveSheet.Name, name_of(int(column), int(row)))


def cells_of(sheet):
    used = sheet.createCursor()
    used.gotoEndOfUsedArea(False)
    end = used.RangeAddress
    for row in range(end.EndRow + 1):
        for column in range(end.EndColumn + 1):
            cell = sheet.getCellByPosition(column, row)
            place = "%s %s" % (sheet.Name, name_of(column, row))
            if cell.Type == EMPTY:
                continue
            yield place, content_of(cell)
            if cell.IsMerged:
                merged = sheet.createCursorByRange(cell)
                merged.collapseToMergedArea()
                last = merged.RangeAddress
                yield "%s:%s" % (place, name_of(last.EndColumn, last.EndRow)), {"value": "merged", "text": ""}


def content_of(cell):
    is_text = cell.Type == TEXT or cell.Type == FORMULA and cell.FormulaResultType2 != 1
    content = {"value": cell.String if is_text else cell.Value, "text": cell.String}
    if not cell.Formula.startswith("="):  # an error may stand there by itself
        return content
    formula = re.sub(r":\$\w+\.", ":", cell.Formula)  # One.B2:One.B4
    return {"formula": re.sub(r"\$?(\w+)\.(?=\D)", r"\1!", formula), **content}


with running_office(folder, program) as desktop:
    with open(os.path.join(folder, "series.json"), encoding="utf-8") as file:
        series = json.load(file)
    results = []
    for each in series:
        url = "file://%s/%s.xlsx" % (folder, each["workbook"])
        document = desktop.loadComponentFromURL(url, "_blank", 0, ())
        frame = document.CurrentController.Frame
        frame.ComponentWindow.setFocus()
        states = []
        for steps in each["actions"]:
            for step in steps:
                do(step, frame)
            states.append(state_of(document))
        results.append(states)
        document.close(True)
    json.dump(results, sys.stdout)
