"""What a workbook holds beside its cells: a text for each thing, by its kind and place, such as "filter Data!A1:C9". Most of it stands in
the flat OpenDocument form that the office program gives a workbook; the program tells the rest itself."""

import re

OFFICE = "{urn:oasis:names:tc:opendocument:xmlns:office:1.0}"
TABLE = "{urn:oasis:names:tc:opendocument:xmlns:table:1.0}"
TEXT = "{urn:oasis:names:tc:opendocument:xmlns:text:1.0}"
STYLE = "{urn:oasis:names:tc:opendocument:xmlns:style:1.0}"
FO = "{urn:oasis:names:tc:opendocument:xmlns:xsl-fo-compatible:1.0}"
CHART = "{urn:oasis:names:tc:opendocument:xmlns:chart:1.0}"
DRAW = "{urn:oasis:names:tc:opendocument:xmlns:drawing:1.0}"
XLINK = "{http://www.w3.org/1999/xlink}"
CALCEXT = "{urn:org:documentfoundation:names:experimental:calc:xmlns:calcext:1.0}"
SHEET = re.compile(r"\$?('(?:[^']|'')*'|[^.:$']*)\.")
# The name of a filter that belongs to no table.
ANONYMOUS = "__Anonymous_Sheet_DB__"
PAGE_SETTINGS = {
    "orientation": STYLE + "print-orientation",
    "scale": STYLE + "scale-to",
    "pages wide": STYLE + "scale-to-X",
    "left margin": FO + "margin-left",
    "printed": STYLE + "print",
}
ROW_GROUPS = [TABLE + name for name in ("table-row-group", "table-header-rows", "table-rows")]
# Cells beyond are formatted at most.
MOST_ROWS = 5000
MOST_COLUMNS = 200


def features_of(document):
    """What only the opened document tells."""
    found = {}
    view = document.CurrentController
    for sheet in document.Sheets:
        view.setActiveSheet(sheet)
        if view.hasFrozenPanes():
            found[f"frozen {sheet.Name}"] = f"{view.SplitRow} rows, {view.SplitColumn} columns"
    return found


def features_in(root):
    spreadsheet = root.find(OFFICE + "body").find(OFFICE + "spreadsheet")
    conditions = {rule.get(TABLE + "name"): rule.get(TABLE + "condition") for rule in spreadsheet.iter(TABLE + "content-validation")}
    found = dict([*names_in(spreadsheet, ""), *filters_in(spreadsheet), *pivots_in(spreadsheet)])
    for sheet in spreadsheet.findall(TABLE + "table"):
        name = sheet.get(TABLE + "name")
        found[f"protected {name}"] = sheet.get(TABLE + "protected")
        found[f"print area {name}"] = cells(sheet.get(TABLE + "print-ranges") or "")
        found.update(names_in(sheet, name + "!"))
        found.update(page_settings(root, sheet, name))
        found.update(charts_in(sheet, name))
        found.update(about_cells(sheet, name, conditions))
        for rule in sheet.iter(CALCEXT + "conditional-format"):
            said = [condition.get(CALCEXT + "value") or condition.tag.split("}")[1] for condition in rule]
            found[f"format {name}!{cells(rule.get(CALCEXT + 'target-range-address'))}"] = "; ".join(said)
        for line in sheet.iter(CALCEXT + "sparkline"):
            found[f"sparkline {name}!{cells(line.get(CALCEXT + 'cell-address'))}"] = cells(line.get(CALCEXT + "data-range"))
    return {place: text for place, text in found.items() if text}


def cells(address):
    """Without the sheet, which most programs would put into apostrophes by rules of their own."""
    return SHEET.sub("", address)


def sheet_of(address):
    sheet = SHEET.match(address)[1]
    return sheet[1:-1].replace("''", "'") if sheet.startswith("'") else sheet


def names_in(parent, sheet):
    for names in parent.findall(TABLE + "named-expressions"):
        for name in names:
            area = name.get(TABLE + "cell-range-address")
            yield f"name {sheet}{name.get(TABLE + 'name')}", cells(area) if area else name.get(TABLE + "expression")


def filters_in(spreadsheet):
    for area in spreadsheet.iter(TABLE + "database-range"):
        address, name = area.get(TABLE + "target-range-address"), area.get(TABLE + "name")
        criteria = []
        for condition in area.iter(TABLE + "filter-condition"):
            values = [item.get(TABLE + "value") for item in condition] or [condition.get(TABLE + "value")]
            criteria.append(f"{condition.get(TABLE + 'field-number')} {condition.get(TABLE + 'operator')} {','.join(values)}")
        kind = "filter" if name.startswith(ANONYMOUS) else f"table {name} in"
        yield f"{kind} {sheet_of(address)}!{cells(address)}", "; ".join(criteria) or "everything"


def pivots_in(spreadsheet):
    """By place, since the program renames those whose names come twice: the source, and what the fields do."""
    for pivot in spreadsheet.iter(TABLE + "data-pilot-table"):
        source = pivot.find(TABLE + "source-cell-range")
        fields = [
            f"{field.get(TABLE + 'source-field-name')} {field.get(TABLE + 'orientation')} {field.get(TABLE + 'function')}"
            for field in pivot.iter(TABLE + "data-pilot-field")
            if field.get(TABLE + "orientation") != "hidden"
        ]
        origin = "" if source is None else cells(source.get(TABLE + "cell-range-address"))
        place = pivot.get(TABLE + "target-range-address")
        yield f"pivot {sheet_of(place)}!{cells(place)}", f"from {origin}: {', '.join(fields)}"


def charts_in(sheet, name):
    """Each chart by its title: its type, its legend, and each series with its type and its cells. Data of its own are told row by row."""
    for frame in sheet.iter(DRAW + "frame"):
        chart = next(frame.iter(CHART + "chart"), None)
        if chart is None:
            continue
        title, legend = chart.find(CHART + "title"), chart.find(CHART + "legend")
        place = "no legend" if legend is None else "legend " + legend.get(CHART + "legend-position")
        series = [f"{one.get(CHART + 'class')} {cells(one.get(CHART + 'values-cell-range-address') or '')}" for one in chart.iter(CHART + "series")]
        about = [chart.get(CHART + "class"), place, *series]
        if any(one.get(CHART + "values-cell-range-address", "").startswith("local-table.") for one in chart.iter(CHART + "series")):
            rows = [[" ".join(text.text or "" for text in cell.iter(TEXT + "p")) for cell in row] for row in chart.iter(TABLE + "table-row")]
            about += ["|".join(row) for row in rows]
        caption = "" if title is None else "".join(title.itertext()).strip()
        yield f"chart {name}: {caption or frame.get(DRAW + 'name')}", "; ".join(about).replace("chart:", "")


def about_cells(sheet, name, conditions):
    """Links, validations and notes by cell, the hidden rows, and what floats over the sheet."""
    row = 0
    for line in rows_of(sheet):
        rows = int(line.get(TABLE + "number-rows-repeated", "1"))
        if row + rows > MOST_ROWS:
            break
        if line.get(TABLE + "visibility"):
            yield f"hidden {name}!R{row + 1}", f"{rows} rows"
        column = 0
        for cell in line:
            columns = int(cell.get(TABLE + "number-columns-repeated", "1"))
            said = {
                "link": " ".join(link.get(XLINK + "href") for link in cell.iter(TEXT + "a")),
                "validation": conditions.get(cell.get(TABLE + "content-validation-name")),
                "note": " ".join("".join(text.itertext()) for note in cell.iter(OFFICE + "annotation") for text in note.iter(TEXT + "p")),
            }
            for item in cell:
                if item.tag.startswith(DRAW) and next(item.iter(CHART + "chart"), None) is None:
                    yield f"object {name} {about_object(item)}", "there"
            for kind in filter(said.get, said):
                for down in range(rows):
                    for across in range(min(columns, MOST_COLUMNS)):
                        yield f"{kind} {name}!R{row + down + 1}C{column + across + 1}", said[kind]
            column += columns
        row += rows


def rows_of(part):
    """Not those of the tables in its charts."""
    for child in part:
        if child.tag == TABLE + "table-row":
            yield child
        elif child.tag in ROW_GROUPS:
            yield from rows_of(child)


def about_object(item):
    """The text of a shape. Where it stands depends on how high the program makes the rows."""
    return " ".join([item.tag[len(DRAW) :], *("".join(text.itertext()) for text in item.findall(TEXT + "p"))])


def page_settings(root, sheet, name):
    """How the sheet is printed. The program gives every sheet a page style of its own."""
    style = named(root, STYLE + "style", sheet.get(TABLE + "style-name"))
    page = named(root, STYLE + "master-page", style.get(STYLE + "master-page-name"))
    if page is None:
        return
    layout = named(root, STYLE + "page-layout", page.get(STYLE + "page-layout-name")).find(STYLE + "page-layout-properties")
    for setting, attribute in PAGE_SETTINGS.items():
        yield f"page {name} {setting}", layout.get(attribute)
    for part in ("header", "footer"):
        yield f"page {name} {part}", " ".join("".join(page.find(STYLE + part).itertext()).split())


def named(root, tag, name):
    return next((element for element in root.iter(tag) if element.get(STYLE + "name") == name), None)
