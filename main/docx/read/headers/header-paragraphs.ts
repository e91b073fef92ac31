// Paragraphs, table rows and text boxes of a header or footer, as they are shown.

import {
  attrsOf,
  childrenOf,
  childrenThroughSdt,
  collectTopNodes,
  findChild,
  findChildren,
  nameOf,
  type XNode,
} from '../../../office-graphics/xml'
import { present, type DocRun, type HfCell, type HfParagraph, type RunContext, type TabStop } from '../../model'
import { extractParaFormat } from '../formats/paragraph-format'
import { writtenColor } from '../formats/property-color'
import { valOf } from '../formats/property-values'
import { runImageAnchorMeta } from '../pictures/pin-pictures'
import { extractRuns } from '../runs/runs'
import { cellWidthOf, gridWidthsOf, spanOf, sum } from '../tables/column-grid'

/** `root` is the part's `w:hdr` or `w:ftr`. Nothing at all when nothing in it is filled. */
export function hfParagraphs(root: XNode, context: RunContext): HfParagraph[] {
  const paragraphs: HfParagraph[] = []
  // A floating table is anchored to the paragraph after it, and shown below that.
  let floatingRows: HfParagraph[] = []
  for (const node of childrenThroughSdt(root, ['w:p', 'w:tbl'])) {
    if ('w:tbl' in node) {
      const isFloating = findChild(findChild(node, 'w:tblPr') ?? {}, 'w:tblpPr') !== undefined
      const rows = tableRows(node, context)
      if (isFloating) floatingRows.push(...rows)
      else paragraphs.push(...rows)
      continue
    }
    paragraphs.push(...paragraphOrBoxes(node, context), ...floatingRows)
    floatingRows = []
  }
  paragraphs.push(...floatingRows)
  return paragraphs.some(({ runs, cells }) => runs.length > 0 || cells) ? paragraphs : []
}

/** The style's stops with those of the paragraph, which also say which of the style's are cleared. */
export function mergeTabStops(ofStyle: TabStop[] | undefined, own: TabStop[] | undefined): TabStop[] | undefined {
  if (!ofStyle?.length || !own?.length) return (own ?? ofStyle)?.filter(isSet)
  const positions = new Set(own.map(stop => stop.pos))
  const stops = [...ofStyle.filter(stop => !positions.has(stop.pos)), ...own]
    .filter(isSet)
    .toSorted((a, b) => a.pos - b.pos)
    .filter((stop, index, all) => stop.pos !== all[index - 1]?.pos)
  return stops.length > 0 ? stops : undefined
}

function paragraphOrBoxes(paragraph: XNode, context: RunContext): HfParagraph[] {
  const runs = extractRuns(paragraph, context)
  if (runs.length === 0 && (findChild(paragraph, 'w:r') || findChild(paragraph, 'w:pict'))) return textboxParagraphs(paragraph, context)
  const properties = findChild(paragraph, 'w:pPr') ?? {}
  const styleId = valOf(properties, 'w:pStyle')
  const style = context.styles.get(styleId ?? '')?.display
  const format = extractParaFormat(properties)
  return [
    present<HfParagraph>({
      styleId,
      align: style?.align === 'justify' ? undefined : style?.align,
      ...format,
      tabStops: mergeTabStops(style?.tabStops, format?.tabStops),
      ptabAligns: positionalTabs(paragraph),
      runs,
    }),
  ]
}

/** A paragraph that holds boxes and nothing else gives their text. */
function textboxParagraphs(paragraph: XNode, context: RunContext): HfParagraph[] {
  return collectTopNodes([paragraph], 'w:txbxContent')
    .flatMap(content => findChildren(content, 'w:p'))
    .map(inner => ({ ...extractParaFormat(findChild(inner, 'w:pPr') ?? {}), runs: extractRuns(inner, context) }))
    .filter(({ runs }) => runs.length > 0)
}

function positionalTabs(paragraph: XNode): HfParagraph['ptabAligns'] {
  const aligns: NonNullable<HfParagraph['ptabAligns']> = []
  const waiting = childrenOf(paragraph).toReversed()
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    const name = nameOf(node)
    if (name === 'w:tab') aligns.push(undefined)
    else if (name === 'w:ptab') {
      const align = attrsOf(node)['w:alignment']
      aligns.push(align === 'center' || align === 'right' ? align : 'left')
    }
    if (name !== 'w:pPr') for (const child of childrenOf(node).toReversed()) waiting.push(child)
  }
  return aligns.some(align => align !== undefined) ? aligns : undefined
}

function tableRows(table: XNode, context: RunContext): HfParagraph[] {
  const gridWidths = gridWidthsOf(table) ?? []
  return childrenThroughSdt(table, 'w:tr').flatMap(row => {
    const nodes = childrenThroughSdt(row, 'w:tc')
    const widths = cellWidths(nodes, gridWidths)
    const total = sum(widths)
    const cells = nodes.map((node, index) => {
      const width = widths[index]!
      return present<HfCell>({ ...cellContent(node, context), widthPct: width > 0 ? (width / total) * 100 : undefined })
    })
    const isFilled = cells.some(({ fill, paras }) => fill || paras.flat().some(run => run.text !== '' || run.image))
    return isFilled ? [{ runs: [], cells }] : []
  })
}

/** All from the grid as soon as one cell does not say how wide it is. */
function cellWidths(cells: readonly XNode[], gridWidths: readonly number[]): number[] {
  const widths = cells.map(cell => cellWidthOf(cell) ?? 0)
  if (!widths.includes(0) || gridWidths.length === 0) return widths
  let column = 0
  return cells.map(cell => {
    const span = spanOf(findChild(findChild(cell, 'w:tcPr') ?? {}, 'w:gridSpan')) || 1
    const width = sum(gridWidths.slice(column, column + span))
    column += span
    return width
  })
}

/** The text of nested tables joins that of the cell. */
function cellContent(cell: XNode, context: RunContext): HfCell {
  const fill = writtenColor(attrsOf(findChild(findChild(cell, 'w:tcPr') ?? {}, 'w:shd') ?? {})['w:fill'])
  const content: HfCell = { paras: [], ...(fill && { fill }) }
  let hasTable = false
  for (const node of childrenThroughSdt(cell, ['w:p', 'w:tbl'])) {
    if ('w:p' in node) {
      const align = extractParaFormat(findChild(node, 'w:pPr') ?? {})?.align
      content.paras.push(extractRuns(node, context, { withPictures: true }).flatMap(withoutFloatingPicture))
      if (align) content.align ??= align
      continue
    }
    hasTable = true
    for (const inner of childrenThroughSdt(node, 'w:tr').flatMap(row => childrenThroughSdt(row, 'w:tc'))) {
      const nested = cellContent(inner, context)
      content.paras.push(...nested.paras)
      if (nested.align) content.align ??= nested.align
      if (nested.fill) content.fill ??= nested.fill
    }
  }
  // The paragraph that must follow a table in a cell is no line of its own.
  while (hasTable && content.paras.at(-1)?.length === 0) content.paras.pop()
  return content
}

/** Floating pictures are shown on the page, not in their cell. */
function withoutFloatingPicture(run: DocRun): DocRun[] {
  if (!run.image || !runImageAnchorMeta(run.image.xml)) return [run]
  const { image: _, ...rest } = run
  return rest.text === '' ? [] : [rest]
}

function isSet(stop: TabStop): boolean {
  return stop.val !== 'clear'
}
