// The editor's document made into what the engine saves. A node that still equals the one that was read is only named; of all
// others just the part that changed is written.

import type { Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import type { CellEdit, NumberingEdits, PassthroughBlock, RevisionRecord, RowEdit, StoryKey, TableEdit } from '../../../main/docx'
import type {
  HeaderChoices,
  SavedBlock,
  SavedCell,
  SavedDocument,
  SavedElement,
  SavedParagraph,
  SavedRow,
  SavedTable,
  Source,
} from '../records/messages'
import type { CellFields, TableFields } from '../look/table-css'
import type { Originals } from './read-document'
import { blockChange } from './block-change'
import { bookmarkPlaces, type BookmarkPlace } from './bookmarks'
import type { Bookmark } from '../records/bookmarks'
import { CommentPlaces, commentsLeft, type FileComments } from './comment-ranges'
import { runsOf } from '../records/runs'
import { savedMade } from '../records/made-blocks'
import { withNewParagraphsWhole } from './new-paragraphs'
import { newPicture, pictureFile } from './new-picture'
import { isSame, paragraphEdit, type StyleLists, type WrittenAttrs } from './paragraph-edit'
import type { FormatChange } from './schema'
import { allStories, bodyOf, noteReferences, referencesIn, storyAt, storyKind, withoutBoxes } from './stories'

export interface FileKnowledge extends FileComments {
  originals: Originals
  lists: StyleLists & {
    /** What the file needs for those of these lists that it does not have. */
    editsFor(numIds: ReadonlySet<string>): NumberingEdits | undefined
  }
}

export function savedDocument(all: Node, file: FileKnowledge): SavedDocument {
  const doc = withNewParagraphsWhole(withoutBoxes(all))
  const writer = new Writer(doc, file)
  const comments = commentsLeft(doc, file)
  const { sections, headers, settled, settings, styling } = doc.attrs
  return {
    blocks: writer.blocks(bodyOf(doc), 0),
    stories: changedStories(doc, file, writer),
    numbering: file.lists.editsFor(listsIn(all)),
    comments: comments === file.comments ? undefined : [...comments],
    sections,
    headers: headers ?? undefined,
    settled: settled ?? undefined,
    settings,
    styling: styling?.edits,
  }
}

/** A note that has lost its number in the text goes; one that never had any there stays. */
function changedStories(doc: Node, { originals }: FileKnowledge, writer: Writer): SavedDocument['stories'] {
  const stories: NonNullable<SavedDocument['stories']> = {}
  const numbered = new Set(noteReferences(doc).map(({ key }) => key))
  const shown = new Set((doc.attrs.headers as HeaderChoices | null)?.references.map(({ story }) => story))
  const hadNumber = (key: StoryKey): boolean => Array.from(originals.values()).some(node => referencesIn(node).some(one => one.key === key))
  for (const { key, node, at } of allStories(doc)) {
    const original = originals.get(node.attrs.source)
    if (storyKind(key) === 'header' ? !original && !shown.has(key) : !numbered.has(key)) {
      if (original && hadNumber(key)) stories[key] = null
    } else if (!original?.eq(node)) stories[key] = writer.blocks(node, at + 1)
  }
  return Object.keys(stories).length > 0 ? stories : undefined
}

function listsIn(doc: Node): ReadonlySet<string> {
  const lists = new Set<string>()
  doc.descendants(node => {
    const { list, formatChange } = node.attrs
    for (const used of [list, (formatChange as FormatChange | null)?.old.list]) if (used) lists.add(used.numId)
    return !node.isTextblock
  })
  return lists
}

class Writer {
  readonly #doc: Node
  readonly #file: FileKnowledge
  /** Where the element of each source goes on: undo, splitting and pasting make several nodes with one source. */
  readonly #heirs: ReadonlyMap<Source, number>
  readonly #comments: CommentPlaces
  readonly #bookmarks: ReadonlyMap<string, BookmarkPlace>

  constructor(doc: Node, file: FileKnowledge) {
    this.#doc = doc
    this.#file = file
    this.#heirs = heirsOf(doc, file.originals)
    this.#bookmarks = bookmarkPlaces(doc)
    this.#comments = new CommentPlaces(doc, (node, at) => this.#isHeir(node, at))
  }

  /** `start` is the place of the first. */
  blocks(parent: Node, start: number): SavedBlock[] {
    const blocks: SavedBlock[] = []
    parent.forEach((node, offset) => blocks.push(this.block(node, start + offset)))
    return blocks
  }

  block(node: Node, at: number): SavedBlock {
    const source = node.attrs.source as Source | null
    if (this.#isKept(node, at)) return { kind: 'kept', source: source! }
    switch (node.type.name) {
      case 'paragraph':
        return this.#paragraph(node, at)
      case 'table':
        return this.#table(node, at)
      case 'picture':
        if (source === null || this.#isFromElsewhere(node, at)) return { ...newPicture(node), ...this.#change(node) }
        return this.#drawing(node, source)
      default:
        if (node.attrs.made) return { ...savedMade(node, this.#doc.resolve(at)), ...this.#change(node) }
        if (this.#isFromElsewhere(node, at)) return { kind: 'paragraph', edit: {}, runs: [{ text: node.attrs.block.previewText ?? '' }] }
        return this.#drawing(node, source!)
    }
  }

  /** What only the file knows of an element, such as its pictures, counts in its own header, footer or note. */
  #isFromElsewhere(node: Node, at: number): boolean {
    return partOf(node.attrs.source) !== partOfStory(storyAt(this.#doc.resolve(at))?.node)
  }

  #drawing(node: Node, source: Source): SavedBlock {
    const { url: oldUrl } = this.#original(node)!.attrs
    const { edit, url, block } = node.attrs
    const chartXml = (block as Partial<PassthroughBlock> | undefined)?.chartDisplay?.xml
    const changes = { ...(chartXml !== undefined && { chartXml }), ...this.#change(node) }
    if (!edit && url === oldUrl) return { kind: 'kept', source, ...changes }
    return { kind: 'redrawn', source, edit: edit ?? {}, ...(url !== oldUrl && { replaceImage: pictureFile(url) }), ...changes }
  }

  #change(node: Node): { revision?: RevisionRecord | null } {
    const original = this.#original(node)
    const revision = blockChange(node) ?? null
    return isSame(revision, (original && blockChange(original)) ?? null) ? {} : { revision }
  }

  #isKept(node: Node, at: number): boolean {
    if (!this.#isHeir(node, at)) return false
    if (node.attrs.isLocked === true) return true
    return this.#original(node)!.eq(node) && (!node.isTextblock || this.#comments.isAsRead(node, at))
  }

  #isHeir(node: Node, at: number): boolean {
    return this.#heirs.get(node.attrs.source) === at
  }

  #original(node: Node): Node | undefined {
    return this.#file.originals.get(node.attrs.source)
  }

  #origin(node: Node, at: number): { source?: Source; isCopy?: true } {
    if (!this.#original(node)) return {}
    return { source: node.attrs.source, ...(!this.#isHeir(node, at) && { isCopy: true }) }
  }

  /** As a change that somebody has to decide about: it also stands where it was, deleted. */
  #isMoved(node: Node, at: number): boolean {
    const heir = this.#isHeir(node, at) ? undefined : this.#heirs.get(node.attrs.source)
    return heir !== undefined && hasChange(node, 'ins') && hasChange(this.#doc.nodeAt(heir)!, 'del')
  }

  #paragraph(node: Node, at: number): SavedParagraph {
    const runs = this.#comments.narrow(runsOf(node.content), at)
    const comments = this.#comments.at(at)
    const bookmarks = this.#bookmarkEdit(node, at)
    const { sectionEnd } = node.attrs
    const oldEnd = this.#isHeir(node, at) ? (this.#original(node)?.attrs.sectionEnd ?? null) : null
    return {
      kind: 'paragraph',
      ...this.#origin(node, at),
      ...(this.#isMoved(node, at) && { isMoved: true }),
      edit: paragraphEdit(node.attrs as WrittenAttrs, this.#original(node)?.attrs as WrittenAttrs | undefined, this.#file.lists),
      runs,
      ...(comments && { comments }),
      ...(bookmarks && { bookmarks }),
      ...(node.attrs.inks.length > 0 && { inks: node.attrs.inks }),
      ...(sectionEnd !== oldEnd && { sectionEnd }),
    }
  }

  #bookmarkEdit(node: Node, at: number): SavedParagraph['bookmarks'] {
    const namesOf = (bookmarks: readonly Bookmark[]): string[] => bookmarks.map(({ name }) => name)
    const old = this.#isHeir(node, at) ? namesOf(this.#original(node)?.attrs.bookmarks ?? []) : []
    const now = (node.attrs.bookmarks as readonly Bookmark[]).filter(({ name }) => this.#bookmarks.get(name)?.at === at)
    const added = now.filter(({ name }) => !old.includes(name))
    const removed = old.filter(name => !namesOf(now).includes(name))
    return added.length + removed.length > 0 ? { added, removed } : undefined
  }

  #table(table: Node, at: number): SavedTable {
    const map = TableMap.get(table)
    const old = this.#original(table)
    const { columns } = table.attrs
    const isResized = !old || !isSame(old.attrs.columns, columns)
    const rows: SavedTable['rows'] = []
    table.forEach((row, offset, index) => {
      const rowAt = at + 1 + offset
      const isKept = !isResized && this.#isKept(row, rowAt) && !this.#hasNewCover(table, map, index)
      rows.push(isKept ? { kind: 'kept', source: row.attrs.source } : this.#row(table, at, map, index, isResized))
    })
    const { align = 'left', borders, indentTwips = 0, cellMarTwips } = table.attrs.model as TableFields
    const oldLook = (old?.attrs.model ?? {}) as TableFields
    const edit: TableEdit = {
      ...(align !== (oldLook.align ?? 'left') && { align }),
      ...(borders && !isSame(borders, oldLook.borders) && { borders }),
      ...(indentTwips !== (oldLook.indentTwips ?? 0) && { indentTwips }),
      ...(cellMarTwips && !isSame(cellMarTwips, oldLook.cellMarTwips) && { cellMarTwips }),
    }
    return {
      kind: 'table',
      ...this.#origin(table, at),
      ...(this.#isMoved(table, at) && { isMoved: true }),
      rows,
      ...(isResized && columns.length > 0 && { columnsTwips: columns }),
      ...(Object.keys(edit).length > 0 && { edit }),
    }
  }

  /** A row says itself which of its cells belong to cells above. */
  #hasNewCover(table: Node, map: TableMap, index: number): boolean {
    return this.#coversOf(table, map, index).some(({ source, cell }) => source === undefined || 'change' in this.#partChange(cell))
  }

  #row(table: Node, at: number, map: TableMap, index: number, isResized: boolean): SavedRow {
    const row = table.child(index)
    const covers = this.#coversOf(table, map, index)
    const cells: { column: number; cell: SavedCell | SavedElement }[] = covers.map(({ column, cell, source }) => ({
      column,
      cell:
        source !== undefined && !isResized
          ? { kind: 'kept', source, ...this.#partChange(cell) }
          : {
              ...sourceOf(cell),
              isCopy: true,
              edit: { ...cellEdit(cell, table, column), vMerge: 'continue' },
              ...this.#partChange(cell),
              content: [],
            },
    }))
    const rowAt = at + 1 + table.resolve(0).posAtIndex(index)
    row.forEach((cell, offset) => {
      if (cell.attrs.isGap) return
      const cellAt = rowAt + 1 + offset
      const column = map.findCell(cellAt - at - 1).left
      const isKept = !isResized && this.#isKept(cell, cellAt)
      cells.push({
        column,
        cell: isKept ? { kind: 'kept', source: cell.attrs.source } : this.#cell(cell, cellAt, table, column, isResized),
      })
    })
    const old = this.#original(row)
    const { isHeader, heightTwips, isExactHeight, cantSplit } = row.attrs
    const isSameHeight = (old?.attrs.heightTwips ?? null) === heightTwips && (old?.attrs.isExactHeight ?? false) === isExactHeight
    const edit: RowEdit = {
      ...((old?.attrs.isHeader ?? false) !== isHeader && { isHeader }),
      ...(!isSameHeight && { heightTwips: heightTwips ?? 0 }),
      ...((old?.attrs.cantSplit ?? false) !== cantSplit && { isWhole: cantSplit }),
    }
    return {
      ...this.#origin(row, rowAt),
      ...(Object.keys(edit).length > 0 && { edit }),
      ...this.#partChange(row),
      cells: cells.toSorted((a, b) => a.column - b.column).map(({ cell }) => cell),
    }
  }

  #cell(cell: Node, at: number, table: Node, column: number, isResized: boolean): SavedCell {
    const old = this.#original(cell)?.attrs
    const { colspan, rowspan, fill } = cell.attrs
    const look = lookEdit(cell.attrs.model, old?.model)
    const isOther =
      !old || isResized || old.colspan !== colspan || old.rowspan !== rowspan || old.fill !== fill || Object.keys(look).length > 0
    const content: SavedBlock[] = []
    cell.forEach((node, offset) => content.push(this.block(node, at + 1 + offset)))
    return {
      ...this.#origin(cell, at),
      ...(isOther && { edit: { ...cellEdit(cell, table, column), ...look } }),
      ...this.#partChange(cell),
      content,
    }
  }

  /** The change of a row or a cell. */
  #partChange(part: Node): { change?: RevisionRecord | null } {
    const { change } = part.attrs
    return isSame(this.#original(part)?.attrs.change ?? null, change) ? {} : { change }
  }

  /** The cells that reach into the row from above, with the element that says so where the file has one. */
  #coversOf(table: Node, map: TableMap, index: number): { column: number; cell: Node; source?: Source }[] {
    const covers: { column: number; cell: Node; source?: Source }[] = []
    for (let column = 0; column < map.width; column++) {
      const offset = map.map[index * map.width + column]!
      // A row that ends before the others.
      if (offset === 0) continue
      const { top, left } = map.findCell(offset)
      if (top === index || left !== column) continue
      const cell = table.nodeAt(offset)!
      if (cell.attrs.isGap) continue
      const source = (cell.attrs.covered as Source[])[index - top - 1]
      const isHere = source !== undefined && source.slice(0, source.lastIndexOf('/')) === table.child(index).attrs.source
      covers.push({ column, cell, ...(isHere && { source }) })
    }
    return covers
  }
}

function sourceOf(cell: Node): { source?: Source } {
  return cell.attrs.source === null ? {} : { source: cell.attrs.source }
}

function lookEdit({ vAlign, borders }: CellFields, old: CellFields = {}): Pick<CellEdit, 'vAlign' | 'borders'> {
  return {
    ...(vAlign !== old.vAlign && { vAlign: vAlign ?? 'top' }),
    ...(borders && !isSame(borders, old.borders) && { borders }),
  }
}

function cellEdit(cell: Node, table: Node, column: number): CellEdit {
  const { colspan, rowspan, fill } = cell.attrs
  const widths = (table.attrs.columns as number[]).slice(column, column + colspan)
  return {
    colSpan: colspan,
    ...(rowspan > 1 && { vMerge: 'restart' }),
    ...(fill && { fill }),
    ...(widths.length > 0 && { widthTwips: widths.reduce((sum, width) => sum + width, 0) }),
  }
}

/**
 * The node that still is as it was read; else the last paragraph, since that one ends the section, and the first of all others. What is
 * recorded as inserted comes after what was there before it: rejected, it would take along all that only the file knows of the element.
 */
function heirsOf(doc: Node, originals: Originals): Map<Source, number> {
  const heirs = new Map<Source, number>()
  const sure = new Set<Source>()
  const inserted = new Set<Source>()
  let part = ''
  let changedTableEnd = 0
  let insertedEnd = 0
  doc.descendants((node, at) => {
    const source = node.attrs.source as Source | null | undefined
    if (node.type.name === 'story') part = partOfStory(node)
    if (source !== null && source !== undefined && !sure.has(source) && partOf(source) === part) {
      const old = originals.get(source)
      const isSame = old?.eq(node) ?? false
      if (isSame) sure.add(source)
      if (hasChange(node, 'ins')) insertedEnd = Math.max(insertedEnd, at + node.nodeSize)
      const isNew = at < insertedEnd
      const isNext = inserted.has(source) === isNew ? node.type.name === 'paragraph' : !isNew
      if (old && (isSame || !heirs.has(source) || isNext)) {
        heirs.set(source, at)
        if (isNew) inserted.add(source)
        else inserted.delete(source)
      }
      if (node.type.name === 'table') {
        if (!isSame) changedTableEnd = Math.max(changedTableEnd, at + node.nodeSize)
        return true
      }
      // What lies inside is as it was, too, and is found here first. In a table with other columns all cells are written.
      if (isSame && at >= changedTableEnd) return false
    }
    return !node.isTextblock
  })
  return heirs
}

/** Of a tracked change. A table has the one that all of its rows have. */
function hasChange(node: Node, kind: RevisionRecord['kind']): boolean {
  if (node.type.name === 'table') return node.children.every(row => hasChange(row, kind))
  return (node.isAtom ? blockChange(node) : (node.attrs.change as RevisionRecord | null))?.kind === kind
}

/** What the sources of all elements of a story begin with; empty for those of the body. */
function partOf(source: Source | null | undefined): string {
  return source?.slice(0, source.indexOf(':') + 1) ?? ''
}

function partOfStory(story: Node | undefined): string {
  return story ? partOf(story.attrs.source) || 'new' : ''
}
