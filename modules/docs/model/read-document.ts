// The engine's document made into the editor's.

import type { Attrs, Node } from 'prosemirror-model'
import { tableOf } from '../../../common'
import type {
  CellParagraph,
  DocRun,
  ImageBlock,
  ParagraphBlock,
  RevisionRecord,
  SectionEdit,
  TableCellModel,
  TableModel,
} from '../../../main/docx'
import type { ShownBlock, ShownContent, ShownDocument, Source } from '../records/messages'
import type { CellFields, TableFields } from '../look/table-css'
import { NO_BOOKMARKS, readBookmarks, type Bookmark } from '../records/bookmarks'
import { wideComments, withComments, type ReadCommentEnds } from './comment-ranges'
import { contentOf } from '../records/runs'
import type { DocsSchema, FileNumbering, FormatChange, OldLooks } from './schema'

/** Every node that comes from the file, by its source, as it was read: a node that still equals it is written as the file has it. */
export type Originals = ReadonlyMap<Source, Node>

/** What tells how parts of a table look. */
const LOOKS_OF = tableOf({
  table: ['columns', 'model'],
  table_row: ['isHeader', 'heightTwips', 'isExactHeight', 'cantSplit'],
  table_cell: ['fill', 'model'],
})

/** The width of a page with usual margins, for tables that say nothing of their own. */
const TEXT_WIDTH = 9360

/**
 * Sources tie the result together: body blocks get a bare index, those of a story get its prefix
 * first, so one map can hold the nodes of all of them. Nodes enter `originals` as they are built,
 * children before parents.
 */
export function readDocument(
  { blocks, stories, sections, noteNumbering: all = {} }: ShownContent & Pick<ShownDocument, 'sections' | 'noteNumbering'>,
  schema: DocsSchema,
): { doc: Node; originals: Originals } {
  const originals = new Map<Source, Node>()
  // The last section is left out because it ends with the document rather than with a paragraph in
  // it. Sections whose last blocks are 4, 9 and 12 give the set {4, 9}.
  const sectionEnds = new Set(sections.slice(0, -1).map(({ lastBlockIndex }) => lastBlockIndex))
  // Nodes without a source, such as gap cells and filler paragraphs, have no element in the file
  // to be compared with. The node comes back unchanged, so calls can be wrapped around its making.
  const keep = (node: Node): Node => {
    if (node.attrs.source !== null) originals.set(node.attrs.source, node)
    return node
  }
  const read = (content: readonly ShownBlock[], story: Source): Node[] => {
    const comments = wideComments(content)
    const nodes = content.map(block => {
      const node = new BlockReader(block, schema, keep, story, comments).read()
      // Block indexes of a story can coincide with those of the body, so the story must be checked
      // before the index means the end of a section.
      const endsSection = story === '' && node.isTextblock && sectionEnds.has(block.docxIndex)
      // The mark of the section's end has to be set before the node is kept. Otherwise the
      // recorded original would differ from the node in the document, and an untouched paragraph
      // would count as changed.
      return keep(endsSection ? node.type.create({ ...node.attrs, sectionEnd: block.docxIndex }, node.content) : node)
    })
    // The schema demands at least one block here. The filler has no source and therefore no
    // original.
    return nodes.length > 0 ? nodes : [schema.node('paragraph')]
  }
  // The prefix is the story's position in the map, so the first one has "0:" and its block 3
  // becomes "0:3". `oldLooksOf` counts the same way, and both must stay in step.
  const beside = Array.from(stories, ([key, content], index) => {
    const source = `${index}:`
    return keep(schema.node('story', { key, source }, read(content, source)))
  })
  // The `stories` node needs at least one story, so it is left out where there is none.
  const content = [...read(blocks, ''), ...(beside.length > 0 ? [schema.node('stories', null, beside)] : [])]
  // Plain means that no section has note numbering of its own and nothing in `all` sets `restart`.
  // Then the map below stays empty; otherwise it lists every section, with an empty record for one
  // that sets nothing.
  const isPlain = sections.every(section => !section.noteNumbering) && Object.values(all).every(({ restart }) => restart === undefined)
  const ofSections = new Map(isPlain ? [] : sections.map(({ lastBlockIndex, noteNumbering = {} }) => [lastBlockIndex, noteNumbering]))
  const attrs = { noteNumbering: { all, ofSections } satisfies FileNumbering, oldLooks: oldLooksOf({ blocks, stories, sections }, schema) }
  return { doc: schema.node('doc', attrs, content), originals }
}

/**
 * Reads each table that has an `oldTable` a second time, as it was before, and keeps from the
 * nodes just the attributes that make up their look. The nodes themselves are thrown away.
 */
function oldLooksOf({ blocks, stories, sections }: ShownContent & Pick<ShownDocument, 'sections'>, schema: DocsSchema): OldLooks | null {
  const parts = new Map<Source, Attrs>()
  const keep = (node: Node): Node => {
    // Paragraphs pass through here too, as the reader keeps all that it finds in cells; they have
    // no entry in `LOOKS_OF` and are skipped.
    const names = LOOKS_OF[node.type.name]
    if (names && node.attrs.source !== null) parts.set(node.attrs.source, Object.fromEntries(names.map(name => [name, node.attrs[name]])))
    return node
  }
  // The body comes first, so a story's index is one too high here: entry 1 is the story with the
  // prefix "0:".
  for (const [index, content] of [blocks, ...stories.values()].entries()) {
    for (const block of content) {
      if (block.type !== 'table' || !block.oldTable) continue
      // The outer `keep` is needed for the table itself: the reader keeps rows, cells and their
      // content, but leaves the outermost node to its caller.
      keep(new BlockReader({ ...block, table: block.oldTable }, schema, keep, index === 0 ? '' : `${index - 1}:`, new Map()).read())
    }
  }
  const edits = sections.flatMap(({ lastBlockIndex, old }): [number, SectionEdit][] => {
    if (!old) return []
    const { settings, startType, titlePg, pageNumberStart: start, pageNumberFormat: fmt } = old
    return [[lastBlockIndex, { settings, startType, titlePg, pageNumbers: { start, fmt } }]]
  })
  // Null tells that the file holds no old looks at all, neither of tables nor of sections.
  return parts.size + edits.length > 0 ? { parts, sections: Object.fromEntries(edits) } : null
}

class BlockReader {
  readonly #block: ShownBlock
  readonly #schema: DocsSchema
  readonly #keep: (node: Node) => Node
  readonly #story: Source
  /**
   * Looked up by the block or cell paragraph object itself, so a copy of one would not find its
   * comments.
   */
  readonly #comments: ReadonlyMap<unknown, ReadCommentEnds>
  readonly #locked: ReadonlySet<Source>
  readonly #bookmarks: ReadonlyMap<Source, readonly Bookmark[]>

  /** `comments` are those that reach into other paragraphs, by these. */
  constructor(
    block: ShownBlock,
    schema: DocsSchema,
    keep: (node: Node) => Node,
    story: Source,
    comments: ReadonlyMap<unknown, ReadCommentEnds>,
  ) {
    this.#block = block
    this.#story = story
    this.#schema = schema
    this.#keep = keep
    this.#comments = comments
    this.#locked = new Set(block.locked)
    this.#bookmarks = new Map(block.cellBookmarks)
  }

  read(): Node {
    const block = this.#block
    const source = `${this.#story}${block.docxIndex}`
    switch (block.type) {
      case 'paragraph':
      case 'heading':
      case 'listItem': {
        const { styleId, list, format = {}, blockRevision, markRevision } = block
        const comments = this.#comments.get(block)
        const attrs = {
          source,
          styleId: styleId ?? null,
          list: list ? { numId: list.numId, ilvl: list.ilvl } : null,
          format,
          change: blockRevision ?? markRevision ?? null,
          formatChange: formatChangeOf(block.pPrChangeInfo),
          bookmarks: readBookmarks(block),
          runsIn: block.runsIn ?? false,
          commentEnds: comments ?? null,
        }
        // A change of the mark alone is left out here: it goes into the paragraph's `change`, but
        // must not make its text count as inserted or deleted.
        const shown = withRevision(block.runs, blockRevision)
        const runs = comments ? withComments(shown, comments) : shown
        return this.#schema.node('paragraph', attrs, contentOf(runs, this.#schema))
      }
      case 'image': {
        const { type: _, imageDataUrl: url, imageWidthPx: widthPx = 0, imageHeightPx: heightPx = 0, ...rest } = block
        return this.#schema.node('picture', { source, url, widthPx, heightPx, fields: pictureFields(rest) })
      }
      case 'table':
        // A table node needs at least one row, so a table without rows is shown as a kept block
        // instead.
        if (block.table && block.table.rows.length > 0) return this.#table(block.table, source, block.blockRevision)
        return this.#schema.node('kept', { source, block })
      default:
        return this.#schema.node('kept', { source, block })
    }
  }

  /** `change` is that of the whole table, which the reader tells once. */
  #table(table: TableModel, source: Source, change?: RevisionRecord): Node {
    // What is named here goes into attributes of the table, its rows or its columns, or is
    // dropped. Everything else lands in `model`, including any field added to the engine's record
    // later.
    const {
      rows,
      colWidthsTwips,
      colWidthsPct,
      rawTrPrs: _,
      wholeRows,
      rowHeightsTwips,
      rowHeightRules,
      rowRevisions,
      repeatHeaderRows,
      isTextAlone = false,
      ...model
    } = table
    const isLocked = isTextAlone || this.#locked.has(source)
    // Widths in twips win over shares. A share of 25 percent becomes 2340 twips; with neither, the
    // list stays empty.
    const columns = colWidthsTwips ?? colWidthsPct?.map(share => Math.round((share / 100) * TEXT_WIDTH)) ?? []
    // A cell's place in its source counts the cells before it without the gaps. For a gap followed
    // by two cells the places are 0, 0 and 1; covered cells do count.
    const places = rows.map(cells => cells.map((_, index) => cells.slice(0, index).filter(cell => !cell.gridGap).length))
    const covered = coveredCells(rows)
    const nodes = rows.map((cells, row) => {
      const rowSource = `${source}/${row}`
      const sourceOf = (at: CellPlace): Source => `${source}/${at.row}/${places[at.row]![at.index]}`
      const shown = cells.flatMap((cell, index) => {
        // Undefined marks a cell that one above covers. It gets no node of its own, but its source
        // lives on in the `covered` list of that cell.
        const below = covered[row]![index]
        if (!below) return []
        // The line below a merged cell is that of the last one which it covers.
        const last = below.at(-1)
        const bottom = last && rows[last.row]![last.index]!.borders?.bottom
        // A copy takes the border, since the engine's record is also read for other purposes and
        // must keep its own.
        const shownCell = bottom ? { ...cell, borders: { ...cell.borders, bottom } } : cell
        return [this.#cell(shownCell, cell.gridGap ? null : sourceOf({ row, index }), below.map(sourceOf), change)]
      })
      const attrs = {
        source: rowSource,
        isHeader: repeatHeaderRows?.[row] ?? false,
        heightTwips: rowHeightsTwips?.[row] ?? null,
        isExactHeight: rowHeightRules?.[row] === 'exact',
        change: change ?? rowRevisions?.[row] ?? null,
        cantSplit: wholeRows?.[row] ?? false,
      }
      return this.#keep(this.#schema.node('table_row', attrs, shown))
    })
    return this.#schema.node('table', { source, columns, model: model satisfies TableFields, isLocked }, nodes)
  }

  #cell(cell: TableCellModel, source: Source | null, covered: Source[], change?: RevisionRecord): Node {
    const { colSpan: colspan = 1, fill = null, gridGap: isGap = false } = cell
    const {
      vAlign,
      borders,
      diagonals,
      cellMarTwips,
      textDirection,
      bold,
      italic,
      color,
      sizeHalfPoints,
      paraJc,
      paraIndent,
      cellRevision = null,
    } = cell
    // The round trip through JSON drops the keys without a value, so `model` holds just what the
    // cell really sets, and shares no objects with the engine's record.
    const model: CellFields = JSON.parse(
      JSON.stringify({ vAlign, borders, diagonals, cellMarTwips, textDirection, bold, italic, color, sizeHalfPoints, paraJc, paraIndent }),
    )
    const content = source === null ? [this.#schema.node('paragraph')] : this.#cellContent(cell, source, change)
    // A cell that covers two others below has a rowspan of 3.
    const attrs = { source, colspan, rowspan: covered.length + 1, covered, isGap, fill, model, change: cellRevision }
    const node = this.#schema.node('table_cell', attrs, content)
    return source === null ? node : this.#keep(node)
  }

  /** Paragraphs and tables in their order, which is also that of their sources. */
  #cellContent(
    { richParas = [], nestedTables = [], nestedTableAnchors = [] }: TableCellModel,
    cell: Source,
    change?: RevisionRecord,
  ): Node[] {
    const content: Node[] = []
    // The source is made from the length before the push, so it equals the node's position in the
    // cell. Tables and paragraphs share this one count.
    const add = (make: (source: Source) => Node): void => void content.push(this.#keep(make(`${cell}/${content.length}`)))
    const addTables = (isHere: (anchor: number) => boolean): void =>
      nestedTables.forEach((table, index) => {
        // A table without an anchor comes after the last paragraph.
        if (isHere(nestedTableAnchors[index] ?? richParas.length)) add(source => this.#table(table, source, change))
      })
    richParas.forEach((paragraph, index) => {
      // Tables go before the paragraph that they are anchored to. With two paragraphs and a table
      // anchored at 1, the order is paragraph "/0", table "/1", paragraph "/2".
      addTables(anchor => anchor === index)
      add(source => this.#cellParagraph(paragraph, source, change))
    })
    // Anchors beyond the last paragraph are gathered here too, so such a table is not lost.
    addTables(anchor => anchor >= richParas.length)
    return content.length > 0 ? content : [this.#schema.node('paragraph')]
  }

  #cellParagraph(paragraph: CellParagraph, source: Source, ofTable?: RevisionRecord): Node {
    const { runs, styleId, list, blockRevision, markRevision, pPrChangeInfo, commentStarts: _, commentEnds: __, ...format } = paragraph
    // A change of the whole table outranks the paragraph's own, and is passed down to nested
    // tables as well.
    const change = ofTable ?? blockRevision
    const comments = this.#comments.get(paragraph)
    const attrs = {
      source,
      styleId: styleId ?? null,
      list: list ? { numId: list.numId, ilvl: list.ilvl } : null,
      format,
      change: change ?? markRevision ?? null,
      formatChange: formatChangeOf(pPrChangeInfo),
      isLocked: this.#locked.has(source),
      bookmarks: this.#bookmarks.get(source) ?? NO_BOOKMARKS,
      commentEnds: comments ?? null,
    }
    const shown = withRevision(runs, change)
    return this.#schema.node('paragraph', attrs, contentOf(comments ? withComments(shown, comments) : shown, this.#schema))
  }
}

function formatChangeOf(info: ParagraphBlock['pPrChangeInfo']): FormatChange | null {
  if (!info) return null
  const { old = {}, ...change } = info
  const { styleId = null, type: _, numId, ilvl = 0, kind: __, level: ___, ...format } = old
  // A `numId` that is missing or 0 means that the paragraph was in no list before.
  return { ...change, old: { styleId, list: numId ? { numId, ilvl } : null, format } }
}

/** The reader tells of a change of all runs once, for the paragraph; the editor's text carries it itself. */
export function withRevision(runs: readonly DocRun[], revision: RevisionRecord | undefined): readonly DocRun[] {
  if (!revision) return runs
  const { kind, ...change } = revision
  // The kind becomes the key: a revision of kind "ins" gives each run an `ins` with the remaining
  // fields, replacing one it already had. The runs passed in stay as they are.
  return runs.map(run => ({ ...run, [kind]: change }))
}

interface CellPlace {
  /**
   * `index` is the position in the engine's list of cells, not the grid column; the two differ
   * after a cell that spans several columns.
   */
  row: number
  index: number
}

/** For each cell the cells below that belong to it; nothing for one that itself belongs to a cell above. */
function coveredCells(rows: readonly TableCellModel[][]): (CellPlace[] | undefined)[][] {
  const covered: (CellPlace[] | undefined)[][] = rows.map(cells => cells.map(() => []))
  // The merged cell that can still grow downwards, by the grid column where it starts.
  const open = new Map<number, CellPlace & { colSpan: number }>()
  rows.forEach((cells, row) => {
    let column = 0
    cells.forEach((cell, index) => {
      const { colSpan = 1, vMerge } = cell
      const above = open.get(column)
      // A continuing cell joins only if it starts in the same column and is as wide as the one
      // above. Otherwise it falls through to the next branch and starts a merged cell itself, so
      // its content stays visible.
      if (vMerge === 'continue' && above?.colSpan === colSpan) {
        covered[above.row]![above.index]!.push({ row, index })
        covered[row]![index] = undefined
      } else if (vMerge) open.set(column, { row, index, colSpan })
      else open.delete(column)
      column += colSpan
    })
  })
  return covered
}

export type PictureFields = Omit<
  ImageBlock,
  'type' | 'id' | 'docxIndex' | 'originalXml' | 'imageDataUrl' | 'imageWidthPx' | 'imageHeightPx'
> &
  Pick<ShownBlock, 'description'>

function pictureFields(block: Omit<ImageBlock, 'type' | 'imageDataUrl'>): PictureFields {
  const { id: _, docxIndex: __, originalXml: ___, ...fields } = block
  return fields
}
