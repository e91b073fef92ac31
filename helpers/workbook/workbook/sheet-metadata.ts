// The layout of a worksheet and what is attached to it: everything but its cells.

import type { ColumnSpan, WorksheetMetadata, WorksheetSparklineGroup } from '../../../main/xlsx/contract'
import { LAST_COLUMN, SPARKLINE_POINTS, SPARKLINE_TYPES } from '../../../main/xlsx/contract'
import { rawAttr, tagEnd } from '../../../main/office-graphics/markup'
import { decodeCellText } from '../../../main/xlsx/package'
import {
  allText,
  child,
  children,
  descendants,
  flagAttribute,
  indexOf,
  numberAttribute,
  type Element,
  type Relationship,
  type WorkbookPackage,
} from '../package'
import { readArea, type Worksheet } from '../sheet'
import { colorOf, type Palette } from '../styles'

/** Part of the record of a sheet that its own part tells. */
type OfFrame = Omit<
  WorksheetMetadata,
  | 'id'
  | 'name'
  | 'hidden'
  | 'sourceXmlBytes'
  | 'tables'
  | 'comments'
  | 'pivotRanges'
  | 'pivotTables'
  | 'cellImages'
  | 'printArea'
  | 'printTitles'
  | 'hasScopedDefinedNames'
>

/**
 * Applied after large groups are split, so it counts the pieces and not the groups of the file.
 */
const MAX_SPARKLINE_GROUPS = 100
const MAX_GROUP_CELLS = 500
/**
 * Takes the tag up to the letters of its column: from <c r="AB12" it keeps <c r="AB. A tag whose
 * address is not its first attribute does not match.
 */
const CELL_START = /^<c r="[A-Z]+/
const DIGIT = /\d/

/**
 * Gathers the record from the parsed frame of the sheet, except for the extent, which the rows
 * have a say in as well. Most switches are set only where they differ from the usual, so a missing
 * key means the default. The palette turns theme and indexed colours into plain ones, and
 * styleCount bounds the formats that columns may name.
 */
export function readSheetMetadata(sheet: Worksheet, palette: Palette, styleCount: number): OfFrame {
  const { frame } = sheet
  const format = child(frame, 'sheetFormatPr')
  const view = child(frame, 'sheetViews', 'sheetView')
  // Serves widths as well as heights. Null stands for a missing or negative number, while zero is
  // kept as a real size.
  const height = (name: string): number | null => {
    const number = numberAttribute(format, name)
    return number !== undefined && number >= 0 ? number : null
  }
  return {
    ...(frame?.name === 'chartsheet' && { hasNoCells: true }),
    // Some programs write an empty one at the very end of the sheet.
    rowCount: (sheet.rows.findLast(({ element }) => element.contentTo > element.contentFrom)?.row ?? 0) + 1,
    columnCount: countColumns(sheet),
    columnWidths: children(child(frame, 'cols'), 'col').flatMap(column => readColumns(column, styleCount) ?? []),
    defaultRowHeight: height('defaultRowHeight'),
    ...(flagAttribute(format, 'customHeight') && { defaultRowHeightFixed: true }),
    defaultColumnWidth: height('defaultColWidth'),
    baseColumnWidth: height('baseColWidth'),
    freeze: readFreeze(child(view, 'pane')),
    tabColor: colorOf(child(frame, 'sheetPr', 'tabColor'), palette) ?? null,
    showGridLines: flagAttribute(view, 'showGridLines', true),
    ...(flagAttribute(view, 'showFormulas') && { showFormulas: true }),
    ...(!flagAttribute(view, 'showRowColHeaders', true) && { showRowColHeaders: false }),
    ...(flagAttribute(view, 'rightToLeft') && { rightToLeft: true }),
    sparklines: readSparklines(frame, palette),
  }
}

/** The names of those who talk stand beside the workbook. */
export async function readComments(
  pack: WorkbookPackage,
  relationships: readonly Relationship[],
  ofWorkbook: readonly Relationship[],
): Promise<WorksheetMetadata['comments']> {
  // Read first, because each note below looks up its conversation by the address of its cell.
  const conversations = await readConversations(pack, relationships, ofWorkbook)
  const path = relationships.find(({ kind }) => kind === 'comments')?.target
  const part = await pack.optionalElement(path)
  // The order must stay that of the part, since a note names its author by position in this list.
  const authors = children(child(part, 'authors'), 'author').map(allText)
  return children(child(part, 'commentList'), 'comment').flatMap(comment => {
    // A note whose address cannot be read is left out. Of a range, the first cell counts.
    const area = readArea(comment.attributes['ref'])
    if (!area) return []
    // The runs are joined before decoding, so an escape that is split between two runs is still
    // understood.
    const text = decodeCellText(descendants(child(comment, 'text'), 't').map(allText).join(''))
    const author = authors[indexOf(comment.attributes['authorId']) ?? -1] ?? ''
    // Both parts must write the address alike, as the lookup compares the bare text.
    const conversation = conversations.get(comment.attributes['ref']!)
    return [{ row: area.startRow, column: area.startColumn, author, text, ...(conversation && { conversation: conversation.join('\n') }) }]
  })
}

/** What was said at each cell. */
async function readConversations(
  pack: WorkbookPackage,
  relationships: readonly Relationship[],
  ofWorkbook: readonly Relationship[],
): Promise<Map<string, string[]>> {
  // The first relationship of a kind wins. Threads hang on the sheet but persons on the workbook,
  // hence the list to search is a parameter.
  const partOf = (kind: string, among: readonly Relationship[]): Promise<Element | undefined> =>
    pack.optionalElement(among.find(one => one.kind === kind)?.target)
  const said = children(await partOf('threadedComment', relationships), 'threadedComment')
  const found = new Map<string, string[]>()
  // Without threads there is nothing to name, so the part with the persons is not read at all.
  if (said.length === 0) return found
  const persons = children(await partOf('person', ofWorkbook), 'person')
  const names = new Map(persons.map(({ attributes: { id, displayName } }) => [id, displayName]))
  for (const comment of said) {
    const { ref = '', personId } = comment.attributes
    const text = allText(child(comment, 'text') ?? comment)
    const name = names.get(personId)
    // Appending keeps the order of the part, so an answer follows its question. An unknown person
    // leaves the text without a name.
    found.set(ref, [...(found.get(ref) ?? []), name ? `${name}: ${text}` : text])
  }
  return found
}

/** The declared range may be too small: programs that do not know the used one write "A1". */
function countColumns({ xml, frame, rows }: Worksheet): number {
  // Starts from the declared range and can only grow from there. Columns count from zero until the
  // return adds one: a range that ends in D gives 3, and so 4 columns.
  let last = readArea(child(frame, 'dimension')?.attributes['ref'])?.endColumn ?? 0
  // Most rows end in the same column, which the beginning of their last cell tells.
  let usual = ''
  for (const { element } of rows) {
    // Cut out: from a row without cells, the way back to the last one may be long.
    const cells = xml.slice(element.contentFrom, element.contentTo)
    const cell = cells.lastIndexOf('<c')
    // A row that ends in the usual column needs no parsing. The digit after the letters matters:
    // the beginning of a cell in column A also fits one in AB, and without the check the wider row
    // would be skipped.
    if (cell < 0 || (usual && cells.startsWith(usual, cell) && DIGIT.test(cells[cell + usual.length]!))) continue
    const tag = cells.slice(cell, tagEnd(cells, cell))
    last = Math.max(last, readArea(rawAttr(tag, 'r'))?.endColumn ?? 0)
    // If the tag does not fit the pattern, this becomes empty and the next row with cells is
    // parsed in full.
    usual = CELL_START.exec(tag)?.[0] ?? ''
  }
  return last + 1
}

/**
 * Turns the one-based, inclusive span of the file into a zero-based one: min 2 and max 16384
 * become 1 and 16383.
 */
function readColumns(column: Element, styleCount: number): ColumnSpan | undefined {
  const { min, max, outlineLevel, style } = column.attributes
  const [first, last] = [indexOf(min), indexOf(max)]
  // The negations also refuse zero, which no one-based column may be. A span that starts past the
  // last column is dropped, whereas one that merely ends there is cut below.
  if (!first || !last || first > last || first > LAST_COLUMN + 1) return undefined
  const width = numberAttribute(column, 'width')
  // Zero means no outline and the default format, so both are left out of the record, just like
  // values that cannot be read.
  const [level, styleIndex] = [indexOf(outlineLevel, 7), indexOf(style, styleCount - 1)]
  return {
    startColumn: first - 1,
    endColumn: Math.min(last - 1, LAST_COLUMN),
    ...(width !== undefined && width >= 0 && { width }),
    ...(flagAttribute(column, 'bestFit') && { isFitted: true }),
    hidden: flagAttribute(column, 'hidden'),
    ...(level && { outlineLevel: level }),
    ...(flagAttribute(column, 'collapsed') && { collapsed: true }),
    ...(styleIndex && { styleIndex }),
  }
}

/**
 * The prefix also covers "frozenSplit". Panes that are merely split are refused, because their
 * xSplit and ySplit are distances and not counts of columns and rows.
 */
function readFreeze(pane: Element | undefined): WorksheetMetadata['freeze'] {
  if (!pane?.attributes['state']?.startsWith('frozen')) return null
  return { frozenColumns: indexOf(pane.attributes['xSplit']) ?? 0, frozenRows: indexOf(pane.attributes['ySplit']) ?? 0 }
}

/** A group of more cells than a record holds is told as several. */
function readSparklines(frame: Element | undefined, palette: Palette): WorksheetSparklineGroup[] {
  const groups = descendants(child(frame, 'extLst'), 'sparklineGroup').flatMap(group => {
    const color = colorOf(child(group, 'colorSeries'), palette)
    // The colours are stored whether they show or not.
    const points = SPARKLINE_POINTS.filter(point => flagAttribute(group, point)).flatMap(point => {
      const pointColor = colorOf(child(group, `color${point[0]!.toUpperCase()}${point.slice(1)}`), palette)
      return pointColor ? [[point, pointColor] as const] : []
    })
    // A sparkline needs a source and a cell. The shortest address has a letter and a digit, as in
    // A1, hence the two characters.
    const cells = children(child(group, 'sparklines'), 'sparkline').flatMap(sparkline => {
      const [sourceRef, cell] = [allText(child(sparkline, 'f')), allText(child(sparkline, 'sqref'))]
      return sourceRef && cell.length >= 2 ? [{ cell, sourceRef }] : []
    })
    const look = {
      type: SPARKLINE_TYPES.find(type => type === group.attributes['type']) ?? ('line' as const),
      ...(color && { color }),
      ...(points.length > 0 && { pointColors: Object.fromEntries(points) }),
    }
    // Each piece repeats the look of its group. 600 cells give pieces of 500 and 100, and a group
    // without usable cells gives none.
    return Array.from({ length: Math.ceil(cells.length / MAX_GROUP_CELLS) }, (_, at) => ({
      ...look,
      cells: cells.slice(at * MAX_GROUP_CELLS, (at + 1) * MAX_GROUP_CELLS),
    }))
  })
  return groups.slice(0, MAX_SPARKLINE_GROUPS)
}
