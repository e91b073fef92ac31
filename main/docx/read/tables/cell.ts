// One cell of a table.

import {
  attrsOf,
  childrenOf,
  childrenThroughSdt,
  findChild,
  findChildren,
  nameOf,
  serializeXNode,
  textOf,
  type XNode,
} from '../../../office-graphics/xml'
import { hasTag, withoutElements } from '../../../office-graphics/markup'
import {
  joined,
  present,
  type BuildContext,
  type CellParagraph,
  type DocTextbox,
  type InlineControl,
  type RevisionRecord,
  type TableCellModel,
  type TableModel,
} from '../../model'
import { cellParagraphRevision, singleChanges } from '../../parts/paragraph-mark'
import { isAnchored } from '../drawings/drawing-text'
import { extractTextboxes } from '../drawings/text-boxes'
import { emptyParaMarkFont, emptyParaSizeHalfPoints } from '../formats/empty-paragraph'
import { paragraphChangeOf } from '../formats/paragraph-change'
import { extractParaFormat } from '../formats/paragraph-format'
import { listKindOf, listRefOf } from '../formats/paragraph-kind'
import { colorFrom } from '../formats/property-color'
import { boolProp, valOf } from '../formats/property-values'
import { changeAmong, revisionAmong } from '../formats/revision-marks'
import { shdDisplayFill } from '../formats/shading'
import { cellMarginsOf, diagonalsOf, mergedBorderLinesOf } from '../formats/table-properties'
import { wideCommentsIn } from '../runs/comments-over-runs'
import { controlsAround, extractRuns } from '../runs/runs'
import { parseFragment } from '../text/parse-fragment'
import { spanOf } from './column-grid'

/** The parser lets whole tables nest 100,000 levels deep; text by itself never comes near this. */
const MAX_TEXT_DEPTH = 1000
const V_ALIGNS = ['top', 'center', 'bottom'] as const
/**
 * A value that is not listed, such as `distribute`, gives no alignment.
 */
const CELL_ALIGNS = new Map([
  ['left', 'left'],
  ['center', 'center'],
  ['right', 'right'],
  ['both', 'justify'],
] as const)
const TEXT_DIRECTIONS = new Map([
  ['tbRl', 'tbRl'],
  ['tbRlV', 'tbRl'],
  ['btLr', 'btLr'],
  ['btLrV', 'btLr'],
] as const)

/** Tables inside the cell are read by `readTable`; it may find nothing to show in one. `around` is the control that holds the cell alone. */
export function extractCell(
  cell: XNode,
  context: BuildContext,
  readTable: (table: XNode) => TableModel | undefined,
  around?: InlineControl,
): TableCellModel {
  const paras: string[] = []
  const richParas: CellParagraph[] = []
  const boxes: DocTextbox[] = []
  // An anchor is the number of paragraphs read before the box or table. With a paragraph, a table
  // and a paragraph, the table's anchor is 1.
  const boxAnchors: number[] = []
  const tables: TableModel[] = []
  const tableAnchors: number[] = []
  const paragraphs: XNode[] = []
  const parts = childrenThroughSdt(cell, ['w:p', 'w:tbl'])
  const controls = controlsAround(cell, ['w:p', 'w:tbl'])
  for (const child of parts) {
    if ('w:tbl' in child) {
      const table = readTable(child)
      // A table with nothing to show leaves no anchor either, so the two table lists stay equally
      // long.
      if (!table) continue
      tables.push(table)
      tableAnchors.push(paras.length)
      continue
    }
    // `paragraph` lacks the floating boxes and serves the plain text and the common look; `whole`
    // has them and serves the runs.
    const { paragraph, whole, anchored } = withoutAnchoredBoxes(child, context)
    for (const box of anchored) {
      boxes.push(box)
      // Taken before the paragraph is added, so this is the index of the paragraph that holds the
      // box.
      boxAnchors.push(paras.length)
    }
    paragraphs.push(paragraph)
    paras.push(textOf(paragraph))
    // The map is keyed by node identity, so it must be asked with `child` and not with a rebuilt
    // paragraph. The control around the cell counts only when the cell has a single part, as it
    // could not be told apart from several otherwise.
    richParas.push(withControl(cellParagraphOf(whole, context), controls.get(child) ?? (parts.length === 1 ? around : undefined)))
  }
  const properties = propertiesOf(findChild(cell, 'w:tcPr'))
  return joined<TableCellModel>(
    { paras },
    { ...properties, cellRevision: withInsertion(properties.cellRevision, richParas.at(-1)) },
    boxes.length > 0 ? { anchoredBoxes: boxes, anchoredBoxAnchors: boxAnchors } : {},
    { align: commonAlign(paragraphs), richParas },
    tables.length > 0 ? { nestedTables: tables, nestedTableAnchors: tableAnchors } : {},
    commonRunLook(paragraphs, context),
  )
}

/** The mark of a deleted cell's last paragraph tells that the cell had been inserted. */
function withInsertion(revision: RevisionRecord | undefined, last: CellParagraph | undefined): RevisionRecord | undefined {
  // `cellParagraphOf` sets at most one of the two, so this finds the one that is there.
  const name = last?.blockRevision ? 'blockRevision' : 'markRevision'
  const mark = last?.[name]
  if (revision?.kind !== 'del' || !mark) return revision
  const [insertion, deletion] = (['ins', 'del'] as const).map(kind => singleChanges(mark).find(change => change.kind === kind))
  if (!insertion) return revision
  // Changes the paragraph in place: the insertion moves to the cell's record and must not be told
  // twice. A mark with both an insertion and a deletion keeps the deletion; one with an insertion
  // alone ends up with none.
  last[name] = deletion
  const { kind: _, ...info } = insertion
  return { ...revision, insertion: info }
}

function propertiesOf(properties: XNode | undefined): Partial<TableCellModel> {
  if (!properties) return {}
  const span = spanOf(findChild(properties, 'w:gridSpan'))
  // A span of 1 is left out as the normal case. The record of a changed merge is asked only when
  // there is no `w:vMerge` mark.
  return {
    colSpan: span > 1 ? span : undefined,
    vMerge: mergeOf(findChild(properties, 'w:vMerge')) ?? changedMergeOf(findChild(properties, 'w:cellMerge')),
    fill: shdDisplayFill(findChild(properties, 'w:shd')),
    vAlign: V_ALIGNS.find(align => align === valOf(properties, 'w:vAlign')),
    cellMarTwips: cellMarginsOf(findChild(properties, 'w:tcMar')),
    textDirection: TEXT_DIRECTIONS.get(valOf(properties, 'w:textDirection') as 'tbRl'),
    hMerge: mergeOf(findChild(properties, 'w:hMerge')),
    borders: mergedBorderLinesOf(properties, 'w:tcBorders', false),
    diagonals: diagonalsOf(findChild(properties, 'w:tcBorders')),
    cellRevision: revisionAmong(properties, { 'w:cellIns': 'ins', 'w:cellDel': 'del' }),
  }
}

function mergeOf(mark: XNode | undefined): TableCellModel['vMerge'] {
  // A mark without a value continues the merge; only no mark at all gives undefined.
  return mark && (attrsOf(mark)['w:val'] === 'restart' ? 'restart' : 'continue')
}

/** While a change of how cells are merged is not decided, its record says how they are. */
function changedMergeOf(record: XNode | undefined): TableCellModel['vMerge'] {
  const merge = record && attrsOf(record)['w:vMerge']
  return merge ? (merge === 'rest' ? 'restart' : 'continue') : undefined
}

/** Floating boxes are shown beside the cell's text; their own text must not run into it. The runs are those of the `whole` paragraph. */
function withoutAnchoredBoxes(paragraph: XNode, context: BuildContext): { paragraph: XNode; whole: XNode; anchored: DocTextbox[] } {
  const { hasDrawing, isTooDeep } = survey(paragraph)
  // Later readers call themselves for each level and could exhaust the stack, so a paragraph that
  // is too deep is cut down to its text and loses its format and drawings.
  const whole = isTooDeep ? plainParagraph(textOf(paragraph)) : paragraph
  if (isTooDeep || !hasDrawing) return { paragraph: whole, whole, anchored: [] }
  // A fallback repeats the content of its choice in an older form, so its box would be found a
  // second time.
  const xml = withoutElements(serializeXNode(paragraph), 'mc:Fallback')
  const anchored = isAnchored(xml) || hasTag(xml, 'w:pict') ? extractTextboxes(xml, context, { shapes: true }) : []
  if (anchored.length === 0) return { paragraph, whole, anchored }
  // Anchored drawings with a picture stay, and so do older `w:pict` shapes without text; `whole`
  // keeps everything in any case.
  const rest = withoutElements(
    withoutElements(xml, 'w:drawing', drawing => isAnchored(drawing) && !hasTag(drawing, 'pic:pic')),
    'w:pict',
    pict => hasTag(pict, 'w:txbxContent'),
  )
  return { paragraph: parseFragment(rest).find(node => 'w:p' in node) ?? paragraph, whole, anchored }
}

function plainParagraph(text: string): XNode {
  // Without this attribute, blanks at either end of the text would not count.
  return { 'w:p': [{ 'w:r': [{ 'w:t': [{ '#text': text }], ':@': { 'xml:space': 'preserve' } }] }] }
}

/** One walk through everything inside: are there drawings, and can readers that call themselves for each level follow? */
function survey(paragraph: XNode): { hasDrawing: boolean; isTooDeep: boolean } {
  const found = { hasDrawing: false, isTooDeep: false }
  // Goes level by level with a list instead of recursion, so that the depth it measures cannot
  // exhaust its own stack. The paragraph's children are level 1, so level 1001 is the first that
  // is too deep.
  let level = childrenOf(paragraph)
  for (let depth = 1; level.length > 0; depth++) {
    if (depth > MAX_TEXT_DEPTH) found.isTooDeep = true
    const below: XNode[] = []
    for (const node of level) {
      const name = nameOf(node)
      if (name === undefined) continue
      if (name === 'w:drawing' || name === 'w:pict') found.hasDrawing = true
      // Added one by one, because spreading a very long list into `push` can exceed the limit on
      // arguments.
      for (const child of childrenOf(node)) below.push(child)
    }
    level = below
  }
  return found
}

function cellParagraphOf(paragraph: XNode, context: BuildContext): CellParagraph {
  const properties = findChild(paragraph, 'w:pPr')
  const styleId = valOf(properties ?? {}, 'w:pStyle')
  const list = listRefOf(context, properties, styleId)
  // Must come before the block revision, which is judged by the mark's change together with the
  // runs.
  const runs = extractRuns(paragraph, context, { withPictures: true, withFragments: true, withFields: true, withWideComments: true })
  const markRevision = changeAmong(findChild(properties ?? {}, 'w:rPr') ?? {})
  const blockRevision = cellParagraphRevision(markRevision, runs)
  // The size and font of an empty line are given when there are no runs or only range marks, as
  // `every` holds for an empty list. A revision of the whole block takes the place of the mark's,
  // so a change is not told twice.
  return present<CellParagraph>({
    ...(properties && extractParaFormat(properties)),
    styleId,
    ...(runs.every(({ rangeMarkXml }) => rangeMarkXml !== undefined) && {
      emptyRunSizeHalfPoints: emptyParaSizeHalfPoints(paragraph, properties),
      emptyRunFontFamily: emptyParaMarkFont(paragraph, properties),
    }),
    list: list && { kind: listKindOf(context, list.numId, list.ilvl), ...list },
    blockRevision,
    markRevision: blockRevision ? undefined : markRevision,
    pPrChangeInfo: paragraphChangeOf(properties, context),
    ...wideCommentsIn(paragraph),
    runs,
  })
}

/** What is filled in is one thing in a line and around all of it. */
function withControl(paragraph: CellParagraph, control: InlineControl | undefined): CellParagraph {
  if (!control || !paragraph.runs) return paragraph
  // Set on the shared object, so every run sees the full text: runs "12" and "3" give "123".
  control.text = paragraph.runs.map(({ text }) => text).join('')
  // Controls are listed from the outside in, so this one goes before those found within the line.
  return { ...paragraph, runs: paragraph.runs.map(run => ({ ...run, controls: [control, ...(run.controls ?? [])] })) }
}

/** The alignment of all paragraphs with text. */
function commonAlign(paragraphs: readonly XNode[]): TableCellModel['align'] {
  // A paragraph with text but no `w:jc` adds undefined to the set. One centred paragraph and one
  // without a setting therefore make two entries, and the cell gets no common alignment.
  const aligns = new Set(
    paragraphs.filter(paragraph => textOf(paragraph) !== '').map(paragraph => valOf(findChild(paragraph, 'w:pPr') ?? {}, 'w:jc')),
  )
  const [align] = aligns
  return aligns.size === 1 ? CELL_ALIGNS.get(align as 'left') : undefined
}

/** Weight and colour, where all runs have the same. */
function commonRunLook(paragraphs: readonly XNode[], { themeColors }: BuildContext): Pick<TableCellModel, 'bold' | 'color'> {
  const runs = paragraphs.flatMap(paragraph => findChildren(paragraph, 'w:r'))
  // Colour is compared among runs with text only, while bold is asked of runs without text too. A
  // run without a colour counts as a value of its own, so one red run and one plain run give no
  // common colour.
  const colors = new Set(runs.filter(run => textOf(run) !== '').map(run => colorFrom(findChild(run, 'w:rPr'), themeColors)))
  const isBold = runs.length > 0 && runs.every(run => boolProp(findChild(run, 'w:rPr') ?? {}, 'w:b'))
  return { bold: isBold || undefined, color: colors.size === 1 ? [...colors][0] : undefined }
}
