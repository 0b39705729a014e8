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

from com.sun.star.lang import DisposedException
from com.sun.star.util import URL

folder, program = sys.argv[1:]


def do(step, document):
    frame = document.CurrentController.Frame
    if step.startswith("@"):
        command(frame, ".uno:GoToCell", option("ToPoint", step[1:].replace("!", ".")))
    elif step.startswith(".uno:"):
        command(frame, step)
    else:
        press(frame, step)
        # A cut and its paste are taken back together, as they are here.
        while step in ("Control+z", "Control+y") and last_action(document) == "Cut":
            press(frame, step)
    frame.ContainerWindow.Toolkit.processEventsToIdle()


def last_action(document):
    history = document.UndoManager
    return history.CurrentUndoActionTitle if history.isUndoPossible() else None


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
    name = sheet.Name
    cursor = sheet.createCursor()
    cursor.gotoEndOfUsedArea(False)
    end = cursor.RangeAddress
    used = sheet.getCellRangeByPosition(0, 0, end.EndColumn, end.EndRow)
    has_merged = used.IsMerged  # asking each cell takes long
    for row, (formulas, values) in enumerate(zip(used.FormulaArray, used.DataArray)):
        for column, (formula, value) in enumerate(zip(formulas, values)):
            if not formula:
                continue
            place = "%s %s" % (name, name_of(column, row))
            content = {"value": "#" if value is None else value, "text": ""}  # an error
            if formula.startswith("="):
                content["formula"] = as_in_excel(formula)
            elif isinstance(value, float):
                content["text"] = used.getCellByPosition(column, row).String
            yield place, content
            if has_merged:
                cursor = sheet.createCursorByRange(used.getCellByPosition(column, row))
                cursor.collapseToMergedArea()
                last = cursor.RangeAddress
                if last.EndColumn > column:
                    yield "%s:%s" % (place, name_of(last.EndColumn, row)), {"value": "merged", "text": ""}


def as_in_excel(formula):
    formula = re.sub(r":\$\w+\.", ":", formula.replace(";", ","))  # One.B2:One.B4
    return re.sub(r"\$?(\w+)\.(?=\D)", r"\1!", formula)


def states_after(desktop, each):
    url = "file://%s/%s.xlsx" % (folder, each["workbook"])
    document = desktop.loadComponentFromURL(url, "_blank", 0, ())
    document.CurrentController.Frame.ComponentWindow.setFocus()
    states = []
    for steps in each["actions"]:
        for step in steps:
            do(step, document)
        states.append(state_of(document))
    document.close(True)
    return states


with open(os.path.join(folder, "series.json"), encoding="utf-8") as file:
    series = json.load(file)
results = []
while len(results) < len(series):
    with running_office(folder, program) as desktop:
        for each in series[len(results) :]:
            try:
                results.append(states_after(desktop, each))
            except DisposedException:  # the program has crashed
                results.append(None)
                break
json.dump(results, sys.stdout)
