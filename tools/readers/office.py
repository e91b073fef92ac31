"""Keeps one connection to a running office program: a path comes in on a line, what that document shows goes out as JSON.

Of a text that is its text, of a presentation the text and the number of tables, pictures and objects of each slide, of a workbook the
values of its cells, all calculated anew. With "cells", "references" or "features" after a tab it is these values, where everything in the
workbook points to, or what it holds beside its cells, once the program has made the changes of rows and columns that follow. With "print" it is the
document as PDF, with "tags" after it a PDF that names its paragraphs, and what the program knows of it."""

import base64
import json
import os
import sys
import tempfile
import time
from xml.etree import ElementTree
from zipfile import ZipFile

import uno
from com.sun.star.beans import PropertyValue

from workbook_features import features_in, features_of

OFFICE = "{urn:oasis:names:tc:opendocument:xmlns:office:1.0}"
TEXT = "{urn:oasis:names:tc:opendocument:xmlns:text:1.0}"
TABLE = "{urn:oasis:names:tc:opendocument:xmlns:table:1.0}"
DRAW = "{urn:oasis:names:tc:opendocument:xmlns:drawing:1.0}"
CALCEXT = "{urn:org:documentfoundation:names:experimental:calc:xmlns:calcext:1.0}"
ABOUT_CELL = (
    "formula",
    "number-matrix-columns-spanned",
    "number-matrix-rows-spanned",
    "number-columns-spanned",
    "number-rows-spanned",
)
SLIDE_CONTENT = (("tables", TABLE + "table"), ("pictures", DRAW + "image"), ("objects", DRAW + "object"))
MARKS = {TEXT + "tab": "\t", TEXT + "line-break": "\n"}
DUBLIN_CORE = "{http://purl.org/dc/elements/1.1/}"
NOTE = TEXT + "note"
SKIPPED = (OFFICE + "annotation", OFFICE + "binary-data", DUBLIN_CORE + "creator", DUBLIN_CORE + "date")


def settings(**values):
    properties = []
    for name, value in values.items():
        # Given to the constructor, the name and the value alone make no valid property.
        item = PropertyValue()
        item.Name, item.Value = name, value
        properties.append(item)
    return tuple(properties)


def connect(pipe):
    local = uno.getComponentContext()
    resolver = local.ServiceManager.createInstanceWithContext("com.sun.star.bridge.UnoUrlResolver", local)
    for _ in range(300):
        try:
            return resolver.resolve(f"uno:pipe,name={pipe};urp;StarOffice.ComponentContext")
        except Exception:
            time.sleep(0.1)
    raise SystemExit("the office program did not start")


def opened(desktop, path):
    document = desktop.loadComponentFromURL(uno.systemPathToFileUrl(path), "_blank", 0, settings(Hidden=True))
    if document is None:
        raise ValueError("not opened")
    return document


def cells_of(desktop, path, *changes):
    document = opened(desktop, path)
    try:
        change_lines(document, changes)
        document.calculateAll()
        sheets = {}
        for sheet in document.Sheets:
            cursor = sheet.createCursor()
            cursor.gotoEndOfUsedArea(False)
            end = cursor.RangeAddress
            area = sheet.getCellRangeByPosition(0, 0, end.EndColumn, end.EndRow)
            # Some results are no numbers, which the answer could not hold.
            sheets[sheet.Name] = [[None if value != value else value for value in row] for row in area.getDataArray()]
        return sheets
    finally:
        document.close(True)


def references_of(desktop, path, out, *changes):
    """Formulas, merged cells, validations, conditional formats, names and tables by their places."""
    document = opened(desktop, path)
    try:
        change_lines(document, changes)
        root = flat_workbook(document, out).find(OFFICE + "body").find(OFFICE + "spreadsheet")
    finally:
        document.close(True)
    found = {}
    validations = {}
    for rule in root.iter(TABLE + "content-validation"):
        validations[rule.get(TABLE + "name")] = rule.get(TABLE + "condition")
    for name in (*root.iter(TABLE + "named-range"), *root.iter(TABLE + "named-expression")):
        found["name " + name.get(TABLE + "name")] = name.get(TABLE + "cell-range-address") or name.get(TABLE + "expression")
    for table in root.iter(TABLE + "database-range"):
        found["table " + table.get(TABLE + "name")] = table.get(TABLE + "target-range-address")
    for table in root.iter(TABLE + "table"):
        name = table.get(TABLE + "name")
        for rules in table.iter(CALCEXT + "conditional-format"):
            for rule in rules:
                found["format " + name] = f"{rule.get(CALCEXT + 'value')} from {rule.get(CALCEXT + 'base-cell-address')}"
        row = 0
        for line in table.iter(TABLE + "table-row"):
            column = 0
            for cell in line:
                about = [cell.get(TABLE + attribute) or "" for attribute in ABOUT_CELL]
                validation = cell.get(TABLE + "content-validation-name")
                repeated = int(cell.get(TABLE + "number-columns-repeated", "1"))
                if (any(about) or validation) and row < 60:
                    for at in range(min(repeated, 60)):
                        found[f"{name}!R{row + 1}C{column + at + 1}"] = " ".join(filter(None, about + [validations.get(validation)]))
                column += repeated
            row += int(line.get(TABLE + "number-rows-repeated", "1"))
    return found


PRINTED = {
    "com.sun.star.text.TextDocument": ("writer_pdf_Export", "OpenDocument Text Flat XML"),
    "com.sun.star.sheet.SpreadsheetDocument": ("calc_pdf_Export", "OpenDocument Spreadsheet Flat XML"),
    "com.sun.star.presentation.PresentationDocument": ("impress_pdf_Export", "OpenDocument Presentation Flat XML"),
}


def printed(desktop, path, folder, *options):
    document = opened(desktop, path)
    try:
        filters = next(names for service, names in PRINTED.items() if document.supportsService(service))
        files = [os.path.join(folder, name) for name in ("print.pdf", "print.xml")]
        for file, name in zip(files, filters):
            data = uno.Any("[]com.sun.star.beans.PropertyValue", settings(UseTaggedPDF="tags" in options))
            document.storeToURL(uno.systemPathToFileUrl(file), settings(FilterName=name, Overwrite=True, FilterData=data))
    finally:
        document.close(True)
    with open(files[0], "rb") as pdf, open(files[1], encoding="utf-8") as content:
        return {"pdf": base64.b64encode(pdf.read()).decode(), "content": content.read()}


def change_lines(document, changes):
    for sheet, kind, index, count in zip(*(changes[at::4] for at in range(4))):
        lines = document.Sheets.getByName(sheet)
        lines = lines.Rows if kind.endswith("rows") else lines.Columns
        (lines.insertByIndex if kind.startswith("insert") else lines.removeByIndex)(int(index), int(count))


def features_by_place(desktop, path, out, *changes):
    document = opened(desktop, path)
    try:
        change_lines(document, changes)
        return {**features_of(document), **features_in(flat_workbook(document, out))}
    finally:
        document.close(True)


def flat_workbook(document, out):
    """The workbook in the program's own format, in which everything has a name."""
    export = settings(FilterName="OpenDocument Spreadsheet Flat XML", Overwrite=True)
    document.storeToURL(uno.systemPathToFileUrl(out), export)
    return ElementTree.parse(out).getroot()


def settle(document, decision):
    """Accepts or rejects all tracked changes, as the user does by the menu."""
    frame = document.CurrentController.Frame
    # The dispatcher belongs to the program, not to this script.
    helper = context.ServiceManager.createInstanceWithContext("com.sun.star.frame.DispatchHelper", context)
    command = {"accepted": "Accept", "rejected": "Reject"}[decision]
    helper.executeDispatch(frame, f".uno:{command}AllTrackedChanges", "", 0, ())
    document.TextFields.refresh()


def text_of(desktop, path, out, decision=None):
    document = opened(desktop, path)
    try:
        if decision is not None:
            settle(document, decision)
        # Plain text would leave out notes, comments and text boxes.
        export = settings(FilterName="OpenDocument Text Flat XML", Overwrite=True)
        document.storeToURL(uno.systemPathToFileUrl(out), export)
        pages = document.CurrentController.PageCount
    finally:
        document.close(True)
    root = ElementTree.parse(out).getroot()
    pieces = []
    if decision is not None:
        # The program forgets the tracked changes of all notes but the first when it reads them.
        for parent in [element for element in root.iter() if element.find(NOTE) is not None]:
            for note in parent.findall(NOTE):
                note.remove(note.find(TEXT + "note-body"))
    # Headers and footers belong to the page styles.
    for part in ("master-styles", "body"):
        collect(root.find(OFFICE + part), pieces)
    # A comment stands where its range begins, which may be a few words further on in a text that says the same. No change of it is tracked.
    for comment in root.iter(OFFICE + "annotation") if decision is None else ():
        for child in comment:
            collect(child, pieces)
    return {"text": "".join(pieces), "pages": pages}


def slides_of(desktop, path, out):
    """With the notes, which belong to their slides."""
    document = opened(desktop, path)
    try:
        # The flat form has no room for films.
        document.storeToURL(uno.systemPathToFileUrl(out), settings(FilterName="impress8", Overwrite=True))
    finally:
        document.close(True)
    slides = []
    for page in ElementTree.fromstring(ZipFile(out).read("content.xml")).iter(DRAW + "page"):
        pieces = []
        collect(page, pieces)
        counted = {name: len(list(page.iter(tag))) for name, tag in SLIDE_CONTENT}
        slides.append({"text": "".join(pieces), **counted})
    return slides


def collect(element, pieces):
    """Every paragraph on a line of its own, whatever holds it."""
    name = element.tag
    if name in SKIPPED:
        return
    if name in (TEXT + "p", TEXT + "h"):
        pieces.append("\n")
    if name == TEXT + "s":
        pieces.append(" " * int(element.get(TEXT + "c", "1")))
    pieces.append(MARKS.get(name) or written(element.text))
    for child in element:
        collect(child, pieces)
        pieces.append(written(child.tail))


def written(text):
    """Line ends only stand between elements, for whoever reads the file; the office puts others behind content controls."""
    return "" if text is None or "\n" in text and not text.strip() else text.replace("\r", "")


context = connect(sys.argv[1])
desktop = context.ServiceManager.createInstanceWithContext("com.sun.star.frame.Desktop", context)
with tempfile.TemporaryDirectory() as folder:
    for line in sys.stdin:
        path, *question = line.rstrip("\n").split("\t")
        try:
            if question[:1] == ["print"]:
                answer = printed(desktop, path, folder, *question[1:])
            elif question in (["accepted"], ["rejected"]):
                answer = text_of(desktop, path, os.path.join(folder, "text.fodt"), *question)
            elif question and question[0] == "cells":
                answer = {"cells": cells_of(desktop, path, *question[1:])}
            elif question:
                kind, *changes = question
                tell = references_of if kind == "references" else features_by_place
                answer = {kind: tell(desktop, path, os.path.join(folder, "cells.fods"), *changes)}
            elif path.endswith((".xlsx", ".xlsm", ".xls")):
                answer = {"cells": cells_of(desktop, path)}
            elif path.endswith((".pptx", ".pptm", ".ppsx")):
                answer = {"slides": slides_of(desktop, path, os.path.join(folder, "slides.odp"))}
            else:
                answer = text_of(desktop, path, os.path.join(folder, "text.fodt"))
        except Exception as error:
            answer = {"error": str(error) or type(error).__name__}
        print(json.dumps(answer), flush=True)
