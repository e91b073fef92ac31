// A document as plain text with light marks of its structure, for the assistant. What change tracking has deleted stays out, and
// so do the numbers of notes: beside a figure they would read as part of it.

import { withoutElements } from '../../office-graphics/markup'
import { computeListMarkers } from '../../office-graphics/lists'
import { collectTopNodes } from '../../office-graphics/xml'
import type {
  CellParagraph,
  DocBlock,
  DocRun,
  DocTextbox,
  DrawingDisplay,
  ImageBlock,
  ParagraphBlock,
  ParsedDocx,
  PassthroughBlock,
  RunContext,
  StyleMap,
  TableCellModel,
  TableModel,
} from '../model'
import { stripTextboxes } from './drawings/drawing-text'
import { parseDocx } from './parse-docx'
import { extractRuns } from './runs/runs'
import { elementContents } from './text/element-text'
import { parseFragment } from './text/parse-fragment'
import { isBlank } from './text/visible-text'

const MAX_HEADING_MARKS = 6
/** Where a word may be parted is no matter of the text. */
const SOFT_HYPHEN = '\u00ad'

/** Blocks whose preview tells of a drawing, or is all that can be read of a damaged paragraph. */
const PREVIEWED = ['Chart', 'SmartArt', 'Drawing object', 'Image', 'Paragraph']

export async function docxToText(bytes: Uint8Array): Promise<string> {
  return documentText(await parseDocx(bytes))
}

export function documentText(document: ParsedDocx): string {
  const numbers = clauseNumbers(document)
  return shownBlocks(document)
    .flatMap(block => linesOf(block, document.styles, numbers))
    .join('\n')
}

type Item = ParagraphBlock | CellParagraph
type Numbers = ReadonlyMap<DocBlock | CellParagraph, string>

/** As `documentText` has them. */
export function clauseNumbers(document: ParsedDocx): Numbers {
  const listed = shownBlocks(document).flatMap(itemsIn)
  const markers = computeListMarkers(
    listed.map(item => item.list!),
    document.numbering,
  )
  return new Map(listed.map((item, index) => [item, numberOf(item, markers[index])]))
}

function shownBlocks({ blocks }: ParsedDocx): DocBlock[] {
  return blocks.filter(block => !block.hidden && !block.invisibleMarker && block.blockRevision?.kind !== 'del')
}

/** Those in tables count as well. */
function itemsIn(block: DocBlock): Item[] {
  if (block.type === 'table') return block.table ? itemsOfTable(block.table) : []
  return 'list' in block && block.list ? [block] : []
}

function itemsOfTable({ rows }: TableModel): Item[] {
  return rows
    .flat()
    .flatMap(({ richParas = [], nestedTables = [] }) => [...richParas.filter(({ list }) => list), ...nestedTables.flatMap(itemsOfTable)])
}

/** Clauses are cited by their numbers; all bullets are alike. */
function numberOf({ list }: Item, marker = ''): string {
  return list!.kind === 'ordered' && marker.trim() ? marker.trim() : '-'
}

function runText({ runs = [] }: { runs?: readonly DocRun[] }): string {
  return runs
    .filter(run => !run.del && !run.noteRef)
    .map(run => run.text)
    .join('')
    .replaceAll(SOFT_HYPHEN, '')
}

function linesOf(block: DocBlock, styles: StyleMap, numbers: Numbers): string[] {
  const number = numbers.get(block)
  switch (block.type) {
    case 'heading':
      return withDrawings(
        block,
        `${'#'.repeat(Math.min(block.level ?? 1, MAX_HEADING_MARKS))} ${number && number !== '-' ? `${number} ` : ''}${runText(block)}`,
      )
    case 'listItem':
      return withDrawings(block, `${number ?? '-'} ${runText(block)}`)
    case 'paragraph':
      return withDrawings(block, runText(block))
    case 'table':
      return block.table ? tableLines(block.table, numbers) : []
    default:
      return carriedLines(block, styles)
  }
}

/** What stands in the paragraph's drawings comes below its own text. */
function withDrawings({ runs }: ParagraphBlock, text: string): string[] {
  const drawn = runs.flatMap(({ drawing, del }) => (drawing && !del ? drawingLines(drawing) : []))
  return isBlank(text) && drawn.length > 0 ? drawn : [text, ...drawn]
}

function drawingLines({ textboxes = [], chartDisplay, diagramDisplay }: DrawingDisplay): string[] {
  const words = [chartDisplay?.title, ...(diagramDisplay?.shapes ?? []).flatMap(({ texts }) => texts ?? [])]
  return [...words.filter(line => line !== undefined && !isBlank(line)), ...textboxes.flatMap(boxLines)] as string[]
}

/** One line for each row, then the rows of the tables inside it. */
function tableLines({ rows, rowRevisions }: TableModel, numbers: Numbers): string[] {
  return rows.flatMap((row, index) => {
    if (rowRevisions?.[index]?.kind === 'del') return []
    const cells = row.filter(cell => cell.cellRevision?.kind !== 'del')
    const inside = cells.flatMap(({ nestedTables = [] }) => nestedTables.flatMap(table => tableLines(table, numbers)))
    return [cells.map(cell => cellText(cell, numbers)).join(' | '), ...inside]
  })
}

function cellText({ richParas = [], anchoredBoxes = [] }: TableCellModel, numbers: Numbers): string {
  const paragraphs = richParas
    .filter(paragraph => paragraph.blockRevision?.kind !== 'del')
    .map(paragraph => [numbers.get(paragraph), runText(paragraph)].filter(Boolean).join(' '))
  return [...paragraphs, ...anchoredBoxes.flatMap(boxLines)].join(' ')
}

/** The text of the paragraph itself, then what its drawing is about, then the text of its boxes. */
function carriedLines(block: ImageBlock | PassthroughBlock, styles: StyleMap): string[] {
  const { previewText, label = '' } = block
  const originalXml = withoutShell(block)
  const lines = (xml: string): string[] => linesIn(xml, styles)
  const own = lines(stripTextboxes(originalXml))
  const preview = previewText && PREVIEWED.includes(label) ? [previewText] : []
  const boxes = block.type === 'passthrough' ? block.textboxes : undefined
  const inBoxes = boxes?.flatMap(boxLines)
  // Beside an embedded object, a chart or a field, boxes are carried over unread.
  const unread = inBoxes ? [] : elementContents(withoutElements(originalXml, 'mc:Fallback'), 'w:txbxContent')
  return [...own, ...preview, ...(inBoxes ?? []), ...unread.flatMap(lines)]
}

/** The first and the last paragraph of a content control hold its tags, which do not fit together there. */
function withoutShell({ originalXml, sdtShell }: DocBlock): string {
  return sdtShell ? originalXml.slice(sdtShell.openXml.length, originalXml.length - sdtShell.closeXml.length) : originalXml
}

function linesIn(xml: string, styles: StyleMap): string[] {
  const context: RunContext = { styles, rels: new Map(), noteNumbers: new Map(), xmlSpacePreserve: true }
  const paragraphs = collectTopNodes(parseFragment(xml), 'w:p')
  return paragraphs
    .map(paragraph => runText({ runs: extractRuns(paragraph, context, { withFragments: true }) }))
    .filter(line => !isBlank(line))
}

function boxLines(box: DocTextbox): string[] {
  return box.paras.map(runText)
}
