// Two versions of a table made one: rows, columns and cells that are new or gone are recorded as such, and all others are compared inside.

import {
  addChildren,
  element,
  firstElement,
  joinXml,
  rawAttr,
  splitElement,
  withoutElements,
  type XmlChild,
} from '../../office-graphics/markup'
import { TCPR_ORDER } from '../write'
import { changeAttributes } from '../parts/paragraph-mark'
import { counterparts, type Pair } from './counterparts'
import { isSameBesideUsual, withOldFormat } from './properties'
import { recorded } from './recorded'
import { textOf } from './seen-text'
import type { Story } from './story'
import type { WordSet } from './word-sets'

/**
 * A row with its text and word counts read once, because pairing compares many rows with each
 * other.
 */
interface Row extends WordSet {
  xml: string
  text: string
  startTag: string
  /** What stands before the cells. */
  properties: XmlChild[]
  cells: Cell[]
  /** How the cells lie on the grid; rows that differ in this are no pair, unless only columns came or went. Empty where controls hold them. */
  shape: string
}

/**
 * `properties` is what gets written, while `compared` only decides whether a format change is
 * recorded. The two differ once the lines are left out.
 */
interface Cell {
  startTag: string
  properties: string
  /** The properties as far as they are compared. */
  compared: string
  blocks: XmlChild[]
  text: string
}

interface Table {
  startTag: string
  properties: string
  compared: string
  /**
   * The `w:gridCol` elements as text, one for each column of the grid.
   */
  grid: string[]
  rows: Row[]
  others: XmlChild[]
}

/** The columns of both versions, in order. */
type Column = { old?: number; now?: number }

/** What the cells of both versions hold is merged as any other paragraphs. */
type MergeBlocks = (old: readonly XmlChild[], now: readonly XmlChild[], story: Story) => string

/**
 * The new version gives the frame: its start tag and its other children are kept, and the old one
 * adds only what is gone or was formatted otherwise. Lines must be left out before any properties
 * are compared, and the columns must be known before the rows are paired.
 */
export function mergedTables(oldXml: string, newXml: string, story: Story, mergeBlocks: MergeBlocks): string {
  const [old, now] = [tableOf(oldXml, story), tableOf(newXml, story)]
  // All or nothing: if a single side of one cell looks different, the borders of both tables stay
  // in the comparison.
  if (linesOf(old) === linesOf(now)) for (const table of [old, now]) leaveLinesOut(table)
  const columns = columnsOf(old, now)
  const isSame = isSameBesideUsual('w:tblPr', now.compared, old.compared)
  const properties = withOldFormat('w:tblPr', now.properties, old.properties, story.change, isSame)
  const rows = rowsXml(old, now, columns, story, mergeBlocks)
  return `${now.startTag}${properties}${gridXml(old, now, columns)}${joinXml(now.others)}${rows}</w:tbl>`
}

/** Some programs write the lines of a table once, and others at each of its cells. */
function linesOf({ properties, rows }: Table): string {
  // Undefined means that nothing is said about this side, an empty string that it expressly has no
  // line. The difference counts below, where `??` falls back to the table only for undefined, so a
  // cell's own `nil` wins over a line of the table.
  const lineIn = (xml: string, names: readonly string[]): string | undefined => {
    const tag = new RegExp(`<w:(?:${names.join('|')})\\s[^<>]*>`).exec(xml)?.[0]
    const [kind, size, color] = ['w:val', 'w:sz', 'w:color'].map(name => tag && rawAttr(tag, name))
    return tag && (kind === 'nil' || kind === 'none' ? '' : `${kind} ${size} ${color}`)
  }
  const ofTable = firstElement(properties, 'w:tblBorders') ?? ''
  return rows
    .map(({ cells }, row) =>
      cells
        .map(({ properties: tcPr }, column) => {
          const own = firstElement(tcPr, 'w:tcBorders') ?? ''
          // A side at the edge of the table takes the table's outer line, any other an inner one.
          // In a table of two by two, the first cell has `top` and `left` from the outside, but
          // `insideH` below and `insideV` to its right.
          const sides: [names: string[], isOuter: boolean, inner: string][] = [
            [['top'], row === 0, 'insideH'],
            [['bottom'], row === rows.length - 1, 'insideH'],
            [['left', 'start'], column === 0, 'insideV'],
            [['right', 'end'], column === cells.length - 1, 'insideV'],
          ]
          return sides.map(([names, isOuter, inner]) => lineIn(own, names) ?? lineIn(ofTable, isOuter ? names : [inner]) ?? '').join()
        })
        .join('|'),
    )
    .join('\n')
}

/**
 * Only `compared` changes; the borders remain in `properties` and so in the merged table.
 */
function leaveLinesOut(table: Table): void {
  table.compared = withoutElements(table.properties, 'w:tblBorders')
  for (const cell of table.rows.flatMap(({ cells }) => cells)) cell.compared = withoutElements(cell.properties, 'w:tcBorders')
}

/**
 * What cannot be split is read as a table without rows. `w:tblPr` and `w:tblGrid` are kept out of
 * `others` because they are written separately, and would otherwise appear twice.
 */
function tableOf(xml: string, story: Story): Table {
  const { startTag, children } = splitElement(xml, 'w:tbl') ?? { startTag: '<w:tbl>', children: [] }
  const textOfChild = (name: string): string => children.find(child => child.name === name)?.xml ?? ''
  return {
    startTag,
    properties: textOfChild('w:tblPr'),
    compared: textOfChild('w:tblPr'),
    grid:
      splitElement(textOfChild('w:tblGrid'), 'w:tblGrid')?.children.flatMap(({ name, xml: column }) =>
        name === 'w:gridCol' ? column : [],
      ) ?? [],
    rows: children.flatMap(child => (ROWS.includes(child.name) ? rowOf(child, story) : [])),
    others: children.filter(({ name }) => !ROWS.includes(name) && name !== 'w:tblPr' && name !== 'w:tblGrid'),
  }
}

/** A control may hold rows. */
const ROWS = ['w:tr', 'w:sdt']

function rowOf({ name, xml }: XmlChild, story: Story): Row {
  const { startTag, children } = splitElement(xml, name) ?? { startTag: `<${name}>`, children: [] }
  const cells = children.flatMap(child => (child.name === 'w:tc' ? cellOf(child.xml) : []))
  const properties = children.filter(child => child.name !== 'w:tc')
  // A control, or a row that holds anything beside its cells and usual properties, gets an empty
  // shape: its cells cannot be matched by their position.
  const isPlain = name === 'w:tr' && properties.every(child => child.name === 'w:trPr' || child.name === 'w:tblPrEx')
  const text = textOf(xml)
  const gaps = ['w:gridBefore', 'w:gridAfter'].map(gap => valueOf(joinXml(properties), gap))
  // Gaps before and after come first, then each cell. Two simple cells without gaps give `||1|1`,
  // and a gap of one column before them gives `1||1|1`.
  const shape = isPlain ? [...gaps, ...cells.map(cell => shapeOf(cell.properties))].join('|') : ''
  return { xml, text, startTag, properties, cells, shape, ...story.vocabulary.read(text) }
}

/**
 * The properties are taken off the front, so that `blocks` holds only what is merged as content.
 */
function cellOf(xml: string): Cell {
  const { startTag, children } = splitElement(xml, 'w:tc') ?? { startTag: '<w:tc>', children: [] }
  const properties = children[0]?.name === 'w:tcPr' ? children.shift()!.xml : ''
  return { startTag, properties, compared: properties, blocks: children, text: textOf(xml) }
}

/**
 * The span, then the part in a vertical merge: a cell over two columns that starts one gives
 * `2begin`, and a simple cell that continues one gives `1on`.
 */
function shapeOf(tcPr: string): string {
  const merge = /<w:vMerge(?:\s[^<>]*)?>/.exec(tcPr)?.[0]
  const isBegin = merge !== undefined && rawAttr(merge, 'w:val') === 'restart'
  return `${valueOf(tcPr, 'w:gridSpan') ?? 1}${merge === undefined ? '' : isBegin ? 'begin' : 'on'}${tcPr.includes('<w:hMerge') ? 'h' : ''}`
}

function valueOf(xml: string, name: string): string | undefined {
  return rawAttr(new RegExp(`<${name}\\s[^<>]*>`).exec(xml)?.[0], 'w:val')
}

/** Nothing where both have the same columns, or where nobody can tell which cells are one column. */
function columnsOf(old: Table, now: Table): Column[] | undefined {
  // Both widths are known only if every row is simple and equally long, which is why a cell can be
  // looked up by its column in each row below.
  const [oldWidth, newWidth] = [plainWidth(old), plainWidth(now)]
  if (oldWidth === undefined || newWidth === undefined || oldWidth === newWidth) return undefined
  const textsOf = ({ rows }: Table, column: number): string[] => rows.map(({ cells }) => cells[column]!.text)
  const [olds, nows] = [
    Array.from({ length: oldWidth }, (_, at) => textsOf(old, at)),
    Array.from({ length: newWidth }, (_, at) => textsOf(now, at)),
  ]
  // Ranges from 0 to 2: the share of the old cells whose text occurs anywhere in the new column,
  // plus 1 if the first cells agree. With the same heading and three of four texts found, that is
  // 0.75 + 1 = 1.75. Rows may have come or gone, so their order does not count.
  const gain = (oldAt: number, newAt: number): number => {
    const others = new Set(nows[newAt])
    const same = olds[oldAt]!.filter(text => others.has(text)).length
    return same / Math.max(1, olds[oldAt]!.length) + (olds[oldAt]![0] === nows[newAt]![0] ? 1 : 0)
  }
  const pairs = counterparts({
    oldCount: oldWidth,
    newCount: newWidth,
    isSame: (oldAt, newAt) => gain(oldAt, newAt) === 2,
    gain,
    nameOf: () => undefined,
  })
  // Without any pair the columns count as unknown, and rows of different shapes are then recorded
  // as deleted and inserted whole.
  return pairs.length === 0 ? undefined : inOrder(pairs, oldWidth, newWidth)
}

/**
 * The pattern allows no gaps, spans or merges. A table without rows has no width either.
 */
function plainWidth({ rows }: Table): number | undefined {
  const width = rows[0]?.cells.length
  return rows.every(({ cells, shape }) => cells.length === width && /^\|(?:\|1)+$/.test(shape)) ? width : undefined
}

/**
 * Fills the gaps between pairs, which must ascend on both sides. With the pairs 0–0 and 1–2 of two
 * old and three new items, the result is 0–0, then new 1 alone, then 1–2. The last, added pair
 * lies past both ends and only flushes what remains; within a gap, the old items come first.
 */
function inOrder(pairs: readonly Pair[], oldCount: number, newCount: number): Column[] {
  const all: Column[] = []
  let [oldAt, newAt] = [0, 0]
  for (const [old, now] of [...pairs, [oldCount, newCount] as const]) {
    while (oldAt < old) all.push({ old: oldAt++ })
    while (newAt < now) all.push({ now: newAt++ })
    if (old < oldCount) all.push({ old: oldAt++, now: newAt++ })
  }
  return all
}

/**
 * A deleted column keeps its old grid entry, because its cells still stand in the merged table,
 * marked as deleted.
 */
function gridXml(old: Table, now: Table, columns: readonly Column[] | undefined): string {
  const grid =
    columns?.map(column => (column.now === undefined ? old.grid[column.old!] : now.grid[column.now]) ?? '<w:gridCol/>') ?? now.grid
  return element('w:tblGrid', {}, grid.join(''))
}

function rowsXml(old: Table, now: Table, columns: readonly Column[] | undefined, story: Story, mergeBlocks: MergeBlocks): string {
  const { vocabulary } = story
  // With known columns all rows are simple, so any two may pair. Otherwise the shapes must agree,
  // and rows without a shape pair only if they are identical, since they are not merged inside.
  const canPair = (one: Row, other: Row): boolean =>
    columns !== undefined ||
    (one.shape === other.shape && (one.shape !== '' || story.identity(one.xml, true) === story.identity(other.xml, false)))
  const pairs = counterparts({
    oldCount: old.rows.length,
    newCount: now.rows.length,
    isSame: (one, other) => canPair(old.rows[one]!, now.rows[other]!) && old.rows[one]!.text === now.rows[other]!.text,
    gain: (oldAt, newAt) => {
      const [one, other] = [old.rows[oldAt]!, now.rows[newAt]!]
      if (!canPair(one, other)) return 0
      // One more than the letters, so that equal rows beat similar ones and even two empty rows
      // gain something.
      if (one.text === other.text) return one.letters + 1
      const common = vocabulary.common(one, other)
      // The first cell often says what the row is about.
      const isNamesake = one.cells[0]?.text !== '' && one.cells[0]?.text === other.cells[0]?.text
      // Twice the common letters over those of both rows: two rows of ten letters with four in
      // common reach 8 / 20 = 0.4 and just pair, with three they do not.
      return isNamesake || (2 * common) / (one.letters + other.letters) >= LEAST_LIKENESS ? common : 0
    },
    // Once columns came or went, the shapes differ between the versions even for the same row, so
    // the shape is left out of the name.
    nameOf: (side, index) => {
      const row = (side === 'old' ? old : now).rows[index]!
      return row.letters < LETTERS_TO_HOLD || row.shape === '' ? undefined : `${columns ? '' : row.shape} ${row.text}`
    },
  })
  const written: string[] = []
  for (const { old: oldAt, now: newAt } of inOrder(aligned(pairs, old, now, canPair), old.rows.length, now.rows.length)) {
    // An absent side is looked up at -1, which gives undefined, so exactly one of the branches
    // below fits.
    const [one, other] = [old.rows[oldAt ?? -1], now.rows[newAt ?? -1]]
    if (one && other) written.push(mergedRow(one, other, columns, story, mergeBlocks))
    else if (one) written.push(recordedRow(one, 'del', columns, story))
    else written.push(recordedRow(other!, 'ins', columns, story))
  }
  return written.join('')
}

const LEAST_LIKENESS = 0.4
const LETTERS_TO_HOLD = 4

/** One row between two that are the same is still that row, whatever is written in it now. */
function aligned(pairs: readonly Pair[], old: Table, now: Table, canPair: (one: Row, other: Row) => boolean): Pair[] {
  // Starting before the first row and ending with a pair past the last lets gaps at both ends
  // count, too. If 0–0 and 2–2 are paired, row 1 is alone between them on both sides, and 1–1 is
  // added if the two can pair.
  let before: Pair = [-1, -1]
  return [...pairs, [old.rows.length, now.rows.length] as const].flatMap(pair => {
    const [oldAt, newAt] = [before[0] + 1, before[1] + 1]
    const isAlone = pair[0] === oldAt + 1 && pair[1] === newAt + 1
    before = pair
    // The added end is no real pair and must not be returned.
    const own = pair[0] < old.rows.length ? [pair] : []
    return isAlone && canPair(old.rows[oldAt]!, now.rows[newAt]!) ? [[oldAt, newAt] as const, ...own] : own
  })
}

function mergedRow(old: Row, now: Row, columns: readonly Column[] | undefined, story: Story, mergeBlocks: MergeBlocks): string {
  // Rows without a shape were paired only because they are identical, so the new one stands as it
  // is.
  if (now.shape === '') {
    story.met(old.xml, now.xml)
    return now.xml
  }
  const propertiesOf = (row: Row): string => row.properties.find(({ name }) => name === 'w:trPr')?.xml ?? ''
  const before = joinXml(now.properties.filter(({ name }) => name !== 'w:trPr'))
  const properties = withOldFormat('w:trPr', propertiesOf(now), propertiesOf(old), story.change)
  // Without a list of columns both rows have the same shape, and therefore the same number of
  // cells.
  const places = columns ?? now.cells.map((_, at): Column => ({ old: at, now: at }))
  const cells = places.map(column => {
    const [one, other] = [old.cells[column.old ?? -1], now.cells[column.now ?? -1]]
    if (one && other) {
      // The decision rests on `compared`, but the full properties are written.
      const isSame = isSameBesideUsual('w:tcPr', other.compared, one.compared)
      const tcPr = withOldFormat('w:tcPr', other.properties, one.properties, story.change, isSame)
      return `${other.startTag}${tcPr}${mergeBlocks(one.blocks, other.blocks, story)}</w:tc>`
    }
    return one ? recordedCell(one, 'del', story) : recordedCell(other!, 'ins', story)
  })
  return `${now.startTag}${before}${properties}${cells.join('')}</w:tr>`
}

/**
 * A row needs a cell in each merged column. A deleted row has none in a new column, so it gets an
 * empty one marked as inserted: rejecting keeps the row but removes that cell, which restores the
 * old width. An inserted row gets a deleted cell in an old column for the same reason.
 */
function recordedRow(row: Row, kind: 'ins' | 'del', columns: readonly Column[] | undefined, story: Story): string {
  if (!columns) return recorded(row.xml, kind, story)
  const other = kind === 'del' ? 'ins' : 'del'
  const cells = columns.map(({ old, now }) => {
    const cell = row.cells[(kind === 'del' ? old : now) ?? -1]
    return cell ? `${cell.startTag}${cell.properties}${joinXml(cell.blocks)}</w:tc>` : recordedCell(EMPTY_CELL, other, story)
  })
  return recorded(`${row.startTag}${joinXml(row.properties)}${cells.join('')}</w:tr>`, kind, story)
}

const EMPTY_CELL: Cell = { startTag: '<w:tc>', properties: '', compared: '', blocks: [{ name: 'w:p', xml: '<w:p/>' }], text: '' }

/**
 * The mark on the cell and the changes in its blocks are recorded together. The mark is added by
 * `TCPR_ORDER`, as the children of `w:tcPr` have a fixed order; a cell without properties gets
 * them for it.
 */
function recordedCell({ startTag, properties, blocks }: Cell, kind: 'ins' | 'del', story: Story): string {
  const name = kind === 'ins' ? 'w:cellIns' : 'w:cellDel'
  const tcPr = addChildren(properties || '<w:tcPr/>', TCPR_ORDER, name, element(name, changeAttributes(story.change, 0)))
  return `${startTag}${tcPr}${blocks.map(({ xml }) => recorded(xml, kind, story)).join('')}</w:tc>`
}
