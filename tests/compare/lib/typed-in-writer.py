# Types keys into documents in LibreOffice Writer and prints the lines of each afterwards.
# Arguments: a folder with series.json and the documents, which also takes the profile, and the program.

import json
import os
import sys

import uno
import unohelper
from com.sun.star.datatransfer import DataFlavor, XTransferable

sys.dont_write_bytecode = True  # beside the sources
sys.path.append(os.path.join(os.path.dirname(__file__), "../.."))
from pressed_keys import press
from running_office import running_office

folder, program = sys.argv[1:]


class Copied(unohelper.Base, XTransferable):
    """HTML that another program has copied."""

    flavor = DataFlavor("text/html", "HTML", uno.getTypeByName("[]byte"))

    def __init__(self, html):
        self.html = uno.ByteSequence(html.encode())

    def getTransferData(self, _):
        return self.html

    def getTransferDataFlavors(self):
        return (self.flavor,)

    def isDataFlavorSupported(self, flavor):
        return flavor.MimeType == self.flavor.MimeType


def paragraphs(text, where=""):
    """Each with "cell " where it stands in a table."""
    for block in text:
        if block.supportsService("com.sun.star.text.TextTable"):
            for name in block.CellNames:
                yield from paragraphs(block.getCellByName(name), "cell ")
        elif not any(part.TextPortionType == "Frame" for part in block):  # a picture
            yield block, where


def line_of(paragraph, where):
    if paragraph.ListId and paragraph.NumberingIsNumber:
        sign = "#" if paragraph.ListLabelString else "•"
        where = "  " * paragraph.NumberingLevel + sign + " "
    if paragraph.ParaStyleName.startswith("Heading"):
        where += "heading "
    return where + "|" + "".join("*" if part.Footnote else part.String for part in paragraph)


with running_office(folder, program) as desktop:
    with open(os.path.join(folder, "series.json"), encoding="utf-8") as file:
        series = json.load(file)
    results = []
    for each in series:
        url = "file://%s/%s.docx" % (folder, each["document"])
        document = desktop.loadComponentFromURL(url, "_blank", 0, ())
        controller = document.CurrentController
        lines = [paragraph for paragraph, _ in paragraphs(document.Text)]
        start, end = each["selected"]
        for line, place in [start] if start == end else [start, end]:
            cursor = lines[line].Text.createTextCursorByRange(lines[line].Start)
            cursor.goRight(place, False)
            controller.ViewCursor.gotoRange(cursor, [line, place] != start)
        controller.Frame.ContainerWindow.Toolkit.processEventsToIdle()
        for key in each["keys"]:
            if key.startswith("<"):
                controller.insertTransferable(Copied(key))
            else:
                press(controller.Frame, key)
        results.append([line_of(*found) for found in paragraphs(document.Text)])
        document.close(True)
    json.dump(results, sys.stdout)
