// The page's blocks made into those that the engine saves. Elements that the page names as kept are never read again.

import {
  bookmarksInCell,
  boxParagraphs,
  buildAnchoredTextboxParagraphXml,
  editCell,
  editDrawing,
  editParagraphProperties,
  editPartChange,
  editRow,
  editTable,
  editTableColumns,
  generateParagraphXml,
  generateTableModelXml,
  rawPPrOf,
  readSections,
  rejectDeletions,
  saveDocx,
  settleRevisions,
  emptyCopy,
  withBoxContents,
  withNewWords,
  withWholeFormat,
  withSectionEnd,
  withTableParts,
  withoutReferences,
  withoutSectionEnd,
  type DocBlock,
  type DocRun,
  type FinalBlock,
  type HeaderReference,
  type ParagraphBlock,
  type ParsedDocx,
  type RevisionRecord,
  type RunImage,
  type TablePart,
} from '../../../main/docx'
import { anchoredInkRunXml, findInkRuns, inkNameOf } from '../../../main/office-graphics/ink'
import { firstElement } from '../../../main/office-graphics/markup'
import { EMU_PER_PX } from '../../../main/office-graphics/geometry'
import type { BoxEdit, BoxParagraph } from '../records/boxes'
import type { ShownRun } from '../records/runs'
import { isNewSection, referencesLeft } from '../records/sections'
import { BOX_BORDER } from '../records/made-blocks'
import type {
  NewInk,
  SavedBlock,
  SavedCell,
  SavedDocument,
  SavedElement,
  SavedParagraph,
  SavedRow,
  SavedTable,
  Source,
} from '../records/messages'
import { withMovedBookmarks } from './bookmark-spans'
import { inlineControlOf } from './shown-document'
import { SourceElements } from './source-elements'

/**
 * The index of a block that the file does not have. It must not be one less than any index, or the engine would take two for neighbours.
 */
const NO_ELEMENT = -2
/** Far from those that programs count up to. */
const FIRST_INK_ID = 100_000_000
const ID_RANGE = 1_000_000_000

export async function savedBytes(document: ParsedDocx, saved: SavedDocument): Promise<Uint8Array> {
  const { blocks, settled, styling, numbering, comments, sections, settings, headers } = saved
  const elements = new SourceElements(document, settled, [...blocks, ...Object.values(saved.stories ?? {}).flatMap(story => story ?? [])])
  const final = withSplitParagraphs(blocks, withSectionEnds(blocks, elements), elements)
  const stories = Object.entries(saved.stories ?? {}).map(([key, story]) => {
    const written = story?.map(block => finalBlock(block, elements))
    return [key, story && withSplitParagraphs(story, written!, elements)]
  })
  return saveDocx(document, final, {
    stories: Object.fromEntries(stories),
    headerReferences: headerReferences(document, saved),
    evenAndOddHeaders: headers?.evenPages,
    ...settings,
    styleUpserts: styling?.styles,
    themeFonts: styling?.themeFonts,
    themeColors: styling?.themeColors,
    numbering: numbering || styling ? { ...numbering, levels: styling?.levels } : undefined,
    comments,
    sections,
    settledRevisions: settled,
  })
}

/** A new section begins with what the one around it says; its own pages and headers come by its name. Properties stand at the end. */
function withSectionEnds(blocks: readonly SavedBlock[], elements: SourceElements): FinalBlock[] {
  const { blocks: all } = elements.document
  const propertiesOf = (block: DocBlock | undefined): string | undefined => firstElement(block?.originalXml ?? '', 'w:sectPr')
  let around = propertiesOf(all.at(-1)) ?? '<w:sectPr/>'
  return blocks
    .toReversed()
    .map(block => {
      const final = finalBlock(block, elements)
      const name = endOf(block)
      if (name !== undefined && !isNewSection(name)) around = propertiesOf(elements.block(String(name))) ?? around
      if (block.kind !== 'paragraph' || typeof block.sectionEnd !== 'number' || final.kind !== 'generated') return final
      const sectPr = isNewSection(block.sectionEnd) ? withoutReferences(around) : around
      const rawPPr = withSectionEnd(final.block.rawPPr ?? '', sectPr)
      return { ...final, block: { ...final.block, rawPPr }, section: block.sectionEnd }
    })
    .toReversed()
}

/** What was one paragraph of a content control is in it with all of its parts. What is filled in has its control in the line. */
function withSplitParagraphs(blocks: readonly SavedBlock[], final: readonly FinalBlock[], elements: SourceElements): FinalBlock[] {
  const sourceOf = (block: SavedBlock | undefined): Source | undefined => (block && 'source' in block ? block.source : undefined)
  const heirs = new Set<number>()
  const follow = (at: number, neighbour: number): void => {
    const [block, source] = [blocks[at]!, sourceOf(blocks[at])]
    if (source === undefined || source.includes('/')) return
    if (!('isCopy' in block) || (heirs.has(neighbour) && sourceOf(blocks[neighbour]) === source)) heirs.add(at)
  }
  for (const at of blocks.keys()) follow(at, at - 1)
  for (const at of Array.from(blocks.keys()).toReversed()) follow(at, at + 1)
  return final.map((block, at) => {
    if (block.kind !== 'generated' || !('isCopy' in blocks[at]!) || !heirs.has(at)) return block
    const old = elements.block(sourceOf(blocks[at])!)
    return old.sdtShell && !inlineControlOf(old) ? { ...block, splitFrom: old.docxIndex } : block
  })
}

/** The name of the section that ends with this block, if one does. */
function endOf(block: SavedBlock): number | undefined {
  if (block.kind === 'paragraph' && block.sectionEnd !== undefined) return block.sectionEnd ?? undefined
  const isOfBody = 'source' in block && !('isCopy' in block) && block.source?.includes('/') === false
  return isOfBody ? Number(block.source) : undefined
}

function headerReferences(document: ParsedDocx, { blocks, headers }: SavedDocument): HeaderReference[] {
  const sections = readSections(document)
  const ends = new Set([...blocks.map(endOf), sections.at(-1)!.lastBlockIndex])
  return referencesLeft(sections, headers?.references ?? [], name => ends.has(name))
}

function finalBlock(block: SavedBlock, elements: SourceElements): FinalBlock {
  const plain = plainBlock(block, elements)
  const chartXml = 'chartXml' in block ? block.chartXml : undefined
  const final =
    chartXml === undefined
      ? plain
      : { ...plain, changedChart: { xml: chartXml, isCopy: 'source' in block && elements.isRepeated(block.source!) } }
  if (!('revision' in block) || block.revision === undefined) return final
  const { revision } = block
  const isOfFile = 'source' in block && block.source !== undefined && !block.source.includes('/')
  const old = isOfFile ? elements.block(block.source!) : undefined
  // A deletion is recorded inside the insertion of what it deletes.
  if (!old?.blockRevision || revision?.kind === 'del') return revision ? { ...final, revision } : final
  const { kind, insertion } = old.blockRevision
  const { docxIndex, originalXml } = old
  const xml = final.kind === 'xml' ? final.xml : originalXml
  const live = insertion ? rejectDeletions(xml) : xml
  if (revision && insertion?.author === revision.author && insertion.date === revision.date) return { kind: 'xml', xml: live, docxIndex }
  // The block stays because its insertion was accepted, or its deletion rejected; or it is a copy, which was inserted by itself.
  const settled: FinalBlock = { kind: 'xml', xml: settleRevisions(live, kind === 'ins' || Boolean(insertion)), docxIndex }
  return revision ? { ...settled, revision } : settled
}

function plainBlock(block: SavedBlock, elements: SourceElements): FinalBlock {
  switch (block.kind) {
    case 'kept':
      // Only body elements; a part of a table that was moved out of it comes as its text.
      return block.source.includes('/') ? { kind: 'xml', xml: elements.text(block.source) } : elements.kept(block.source)
    case 'paragraph':
      return { kind: 'generated', block: paragraphBlock(block, elements) }
    case 'table': {
      const isOfBody = block.source !== undefined && !block.source.includes('/') && !block.isCopy
      const old = isOfBody ? elements.block(block.source!) : undefined
      const { openXml = '', closeXml = '' } = old?.sdtShell ?? movedControl(block, elements) ?? {}
      return {
        kind: 'xml',
        xml: openXml + tableXml(block, elements) + closeXml,
        docxIndex: old?.docxIndex,
        pictures: picturesIn(block, elements),
      }
    }
    case 'picture':
      return { kind: 'image', image: block.image }
    case 'chart': {
      const { xml, widthPx: w, heightPx: h } = block.chart
      return { kind: 'chart', xml, ...(w && h && { extentPx: { w, h } }) }
    }
    case 'text-box':
      return { kind: 'xml', xml: editedDrawing(textBoxXml(block), block.edit, elements) }
    case 'redrawn': {
      const { originalXml, docxIndex } = elements.block(block.source)
      return { kind: 'xml', xml: editedDrawing(originalXml, block.edit, elements), docxIndex, replaceImage: block.replaceImage }
    }
  }
}

function editedDrawing(xml: string, { texts = {}, ...edit }: BoxEdit, elements: SourceElements): string {
  const old = boxParagraphs(xml)
  const contents = Object.entries(texts).map(([box, paragraphs]): [number, string] => {
    const written = paragraphs.map(one =>
      typeof one === 'number' ? elements.settle(old[Number(box)]?.[one] ?? '') : boxParagraphXml(one, old[Number(box)] ?? [], elements),
    )
    return [Number(box), written.join('')]
  })
  return editDrawing(withBoxContents(elements.settle(xml), new Map(contents)), edit)
}

function boxParagraphXml({ like = -1, edit, runs }: BoxParagraph, old: readonly string[], elements: SourceElements): string {
  const { headingStyleIds, listParagraphStyleId } = elements.document
  const rawPPr = editParagraphProperties(elements.settle(rawPPrOf(old[like] ?? '') ?? ''), edit)
  const block = { ...newBlock(), rawPPr, runs: runs.map(run => withLinkField(withWholeFormat(run))) }
  return generateParagraphXml(block, { headingStyleIds, listParagraphStyleId })
}

function textBoxXml({ widthPx, heightPx }: Extract<SavedBlock, { kind: 'text-box' }>): string {
  const [widthEmu, heightEmu] = [Math.round(widthPx * EMU_PER_PX), Math.round(heightPx * EMU_PER_PX)]
  return buildAnchoredTextboxParagraphXml({ paragraphs: [{ runs: [] }], xEmu: 0, yEmu: 0, widthEmu, heightEmu, borderHex: BOX_BORDER })
}

function paragraphBlock(paragraph: SavedParagraph, elements: SourceElements): ParagraphBlock {
  const { source, edit, isCopy, runs: given, comments, bookmarks, inks = [], sectionEnd } = paragraph
  const written = given.map(run => withEditedDrawing(withWholeFormat(run), elements))
  const runs = [...withOldInk(written, paragraph, elements), ...inks.map(inkRun)]
  const pPr = oldProperties(source, elements)
  const rawPPr = editParagraphProperties(isCopy || sectionEnd === null ? withoutSectionEnd(pPr) : pPr, edit)
  const start = withMovedBookmarks(
    isCopy ? { ...newBlock(), sdtShell: movedControl(paragraph, elements) } : withOwnControl(oldBlock(source, elements), runs),
    runs,
    bookmarks,
  )
  return { ...start, rawPPr, runs, commentStarts: comments?.starts, commentEnds: comments?.ends }
}

/** One around a single element. No two may have the same number, and each program gives one to those without. */
function movedControl({ source, isMoved }: SavedParagraph | SavedTable, elements: SourceElements): DocBlock['sdtShell'] {
  const old = isMoved && source?.includes('/') === false ? elements.block(source) : undefined
  if (!old?.sdtShell || old.sdtShell.group || inlineControlOf(old)) return undefined
  return { ...old.sdtShell, openXml: old.sdtShell.openXml.replace(/<w:id [^<>]*\/>/, '') }
}

/** The page may have it around the text instead. One that stays shows the words that are in it now. */
function withOwnControl(block: ParagraphBlock, runs: readonly DocRun[]): ParagraphBlock {
  const { sdtShell } = block
  const control = inlineControlOf(block)
  if (control && runs.some(({ controls = [] }) => controls.some(({ xml }) => xml === control.xml))) return { ...block, sdtShell: undefined }
  const textOf = (written: readonly DocRun[]): string => written.map(({ text }) => text).join('')
  if (!sdtShell || textOf(runs) === textOf(block.runs)) return block
  return { ...block, sdtShell: { ...sdtShell, openXml: withNewWords(sdtShell.openXml) } }
}

/** What is drawn by hand stays with its paragraph, whatever becomes of the words that it stood among. */
function withOldInk(runs: DocRun[], paragraph: SavedParagraph, elements: SourceElements): DocRun[] {
  const { source } = paragraph
  if (source === undefined || source.includes('/')) return runs
  const old = findInkRuns(elements.block(source).originalXml).map(({ xml }) => xml)
  if (old.length === 0) return runs
  const names = new Set(old.map(inkNameOf))
  const others = runs.filter(({ rangeMarkXml }) => rangeMarkXml === undefined || !names.has(inkNameOf(rangeMarkXml)))
  return elements.isFirstPart(paragraph) ? [...others, ...old.map(rangeMarkXml => ({ text: '', rangeMarkXml }))] : others
}

/** As if it came from another part of the document, so that its picture is put into the package. */
function inkRun(ink: NewInk): DocRun {
  const id = Array.from(ink.dataUrl).reduce((hash, letter) => (hash * 31 + letter.charCodeAt(0)) % ID_RANGE, 0)
  const xml = anchoredInkRunXml(ink, '', FIRST_INK_ID + id)
  return { text: '', image: { dataUrl: ink.dataUrl, xml: xml.slice('<w:r>'.length, -'</w:r>'.length), story: 'header:' } }
}

function withEditedDrawing(run: ShownRun, elements: SourceElements): DocRun {
  if (run.drawing) {
    const { drawing, rangeMarkXml = '', ...rest } = run
    return { ...rest, rangeMarkXml: drawing.edit ? editedDrawing(rangeMarkXml, drawing.edit, elements) : rangeMarkXml }
  }
  if (!run.image?.edit) return run
  const { edit, ...image } = run.image
  return { ...run, image: { ...image, xml: editDrawing(image.xml, edit) } }
}

/** What a new text leaves as it is. */
function oldBlock(source: Source | undefined, elements: SourceElements): ParagraphBlock {
  if (source === undefined) return newBlock()
  const text = source.includes('/') ? elements.text(source) : undefined
  if (text !== undefined) return { ...newBlock(), ...(text.includes('<w:bookmark') && bookmarksInCell(text)) }
  const old = elements.block(source)
  return 'runs' in old ? old : newBlock()
}

function newBlock(): ParagraphBlock {
  return { id: '', docxIndex: NO_ELEMENT, originalXml: '', type: 'paragraph', runs: [] }
}

function oldProperties(source: Source | undefined, elements: SourceElements): string {
  if (source === undefined) return ''
  if (source.includes('/')) return rawPPrOf(elements.text(source)) ?? ''
  const old = elements.block(source)
  const pPr = elements.settle(('rawPPr' in old && old.rawPPr) || '')
  // The reader has taken the change of a whole paragraph off its mark and its runs; the page gives it back to the runs.
  return old.blockRevision ? editParagraphProperties(pPr, { mark: old.blockRevision }) : pPr
}

function tableXml(table: SavedTable, elements: SourceElements): string {
  const { rows, columnsTwips } = table
  const old = table.source === undefined ? newTable(rows, columnsTwips) : startOf(table, elements, '')
  const sized = columnsTwips ? editTableColumns(old, columnsTwips) : old
  const looking = table.edit ? editTable(sized, table.edit) : sized
  return withTableParts(
    looking,
    rows.map(row => partOf(row, table, elements, rowXml)),
  )
}

function rowXml(row: SavedRow, elements: SourceElements): string {
  const xml = withTableParts(
    startOf(row, elements, '<w:tr></w:tr>'),
    row.cells.map(cell => partOf(cell, row, elements, cellXml)),
  )
  return withChange(row.edit ? editRow(xml, row.edit) : xml, row.change)
}

function cellXml(cell: SavedCell, elements: SourceElements): string {
  const parts = cell.content.map(block => partOf(block, cell, elements, cellContentXml))
  // A cell always ends with a paragraph.
  if (parts.at(-1)?.xml.startsWith('<w:p') !== true) parts.push({ xml: '<w:p/>' })
  const xml = withTableParts(startOf(cell, elements, '<w:tc></w:tc>'), parts)
  return withChange(cell.edit ? editCell(xml, cell.edit) : xml, cell.change)
}

function withChange(partXml: string, change: RevisionRecord | null | undefined): string {
  return change === undefined ? partXml : editPartChange(partXml, change)
}

interface Part {
  source?: Source
  isCopy?: true
}

/** What an element is made from: the one of the file, of which a copy takes the properties alone, or an empty one. */
function startOf({ source, isCopy }: Part, elements: SourceElements, empty: string): string {
  if (source === undefined) return empty
  return isCopy ? emptyCopy(elements.text(source)) : elements.text(source)
}

function cellContentXml(block: Exclude<SavedBlock, SavedElement>, elements: SourceElements): string {
  if (block.kind === 'table') return tableXml(block, elements)
  if (block.kind !== 'paragraph') throw new TypeError('a picture of its own paragraph has no place in a table')
  const { headingStyleIds, listParagraphStyleId } = elements.document
  const paragraph = paragraphBlock(block, elements)
  return generateParagraphXml({ ...paragraph, runs: paragraph.runs.map(withLinkField) }, { headingStyleIds, listParagraphStyleId })
}

/** In text that is written anew. */
function picturesIn({ rows }: SavedTable, elements: SourceElements): RunImage[] {
  const cells = rows.flatMap(row => ('cells' in row ? row.cells : [])).flatMap(cell => ('content' in cell ? cell.content : []))
  return cells.flatMap(block => {
    if (block.kind === 'table') return picturesIn(block, elements)
    return block.kind === 'paragraph' ? block.runs.flatMap(run => withEditedDrawing(run, elements).image ?? []) : []
  })
}

/** Only the engine's own paragraphs can get a relationship to a new address; a field says the same without one. */
function withLinkField(run: DocRun): DocRun {
  const { link, ...rest } = run
  if (!link || link.rId || link.href.startsWith('#')) return run
  return { ...rest, instrField: `HYPERLINK "${link.href.replaceAll('"', '%22')}"` }
}

/** A part keeps its place when it comes from the element that it is put into. */
function partOf<Edit extends object>(
  part: Edit | SavedElement,
  parent: Part,
  elements: SourceElements,
  write: (edit: Exclude<Edit, SavedElement>, elements: SourceElements) => string,
): TablePart {
  const { source = '', isCopy } = part as Part
  const slash = source.lastIndexOf('/')
  const isHere = !isCopy && !parent.isCopy && parent.source !== undefined && source.slice(0, slash) === parent.source
  return {
    ...(isHere && { place: Number(source.slice(slash + 1)) }),
    xml:
      'kind' in part && part.kind === 'kept'
        ? withChange(elements.text(source), part.change)
        : write(part as Exclude<Edit, SavedElement>, elements),
  }
}

function newTable(rows: SavedTable['rows'], columnsTwips: number[] = []): string {
  const columns = columnsTwips.length || Math.max(1, ...rows.map(row => ('cells' in row ? row.cells.length : 1)))
  const cells = Array.from({ length: columns }, () => ({ paras: [''] }))
  return withTableParts(generateTableModelXml({ rows: [cells], ...(columnsTwips.length > 0 && { colWidthsTwips: columnsTwips }) }), [])
}
