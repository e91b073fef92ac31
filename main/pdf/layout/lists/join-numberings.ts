// Numbers that count on over pages, and over what stands between them, are one numbering: the clauses of a contract, the paragraphs of a
// judgment. Those of one page are known by then, but for an item that was alone there.

import type { IrListInfo, IrPage, IrTextBlock } from '../records'
import { lineFontSize, lineText } from '../text'
import { isNextNumber } from './detect-lists'
import { parseListMarker, stripMarker, type ListMarker } from './list-marker'

/** Pages are scanned, bound and mirrored. */
const SAME_PLACE_EMS = 2
/** Of the lines after the first, against the number. */
const HANGING_MIN_EMS = 0.8
const HANGING_MAX_EMS = 6

interface Item {
  block: IrTextBlock
  marker: ListMarker
  x0: number
}

/** Changes the pages. */
export function joinNumberings(pages: readonly IrPage[]): void {
  const runs: Item[][] = []
  for (const item of pages.filter(isFlowing).flatMap(itemsOf)) {
    const run = runs.findLast(others => goesOn(others.at(-1)!, item))
    if (run) run.push(item)
    else runs.push([item])
  }
  for (const [seqId, run] of runs.entries()) {
    if (run.length < 2) continue
    const { values, style } = run[0]!.marker
    const level = run.find(({ block }) => block.list)?.block.list!.level ?? (style === 'multi' ? values.length - 1 : 0)
    const shared: Partial<IrListInfo> = { seqId, level, start: values.at(-1)!, style, ...(style === 'multi' && { startValues: values }) }
    for (const { block, marker } of run) {
      if (!block.list) block.lines = [stripMarker(block.lines[0]!, marker.text.length), ...block.lines.slice(1)]
      block.list = { kind: 'ordered', marker: marker.text, ...block.list, ...shared } as IrListInfo
      block.firstLineIndentPt = 0
    }
  }
}

function isFlowing({ scanned, degraded, canvas }: IrPage): boolean {
  return !scanned && !degraded && !canvas
}

function itemsOf({ blocks }: IrPage): Item[] {
  return blocks.flatMap(block => {
    if (block.kind !== 'text' || block.lines.length === 0 || block.tocEntry || block.dir === 'rtl' || block.cardId !== undefined) return []
    const { list, lines, box } = block
    const marker = list ? markerOf(list) : parseListMarker(lines[0]!)
    if (marker?.kind !== 'ordered' || (!list && !mayBeItem(block, marker))) return []
    return { block, marker, x0: box.x0 }
  })
}

function markerOf({ kind, marker, style }: IrListInfo): ListMarker | undefined {
  const values = marker.match(/\d+/g)?.map(Number)
  return kind === 'ordered' && values ? { kind, style, values, weak: false, text: marker } : undefined
}

/** A number alone, or one below which the text does not hang, tells a year or a heading as well. */
function mayBeItem({ lines, align }: IrTextBlock, { text }: ListMarker): boolean {
  const [first, ...others] = lines
  if (align === 'center' || lineText(first!).length <= text.length) return false
  const em = lineFontSize(first!)
  const hangingEms = others.map(line => (line.box.x0 - first!.box.x0) / em)
  return hangingEms.every(ems => ems >= HANGING_MIN_EMS && ems <= HANGING_MAX_EMS)
}

function goesOn(last: Item, next: Item): boolean {
  return isNextNumber(last.marker, next.marker) && Math.abs(last.x0 - next.x0) <= SAME_PLACE_EMS * lineFontSize(next.block.lines[0]!)
}
