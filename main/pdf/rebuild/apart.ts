// What stands apart in a line keeps its place: the value behind a label, the date beside a name. Documents and slides have a tab there,
// sheets another cell.

import { hasFiguresAlone, rectUnionAll, type IrSpan, type IrTextBlock } from '../layout'

const SAME_STOP_PT = 2

export interface Stop {
  pt: number
  /** Amounts end there, everything else begins. */
  isEnd: boolean
}

/** From `leftPt`, where the text of its column or cell begins. None where the text's own place depends on its width. */
export function stopsOf({ lines, align, dir }: IrTextBlock, leftPt: number): Stop[] {
  if (dir === 'rtl' || align === 'center' || align === 'right') return []
  return lines
    .flatMap(({ spans }) => partedSpans(spans).slice(1))
    .map(piece => {
      const isEnd = hasFiguresAlone(piece.map(({ text }) => text).join(''))
      return { isEnd, pt: (isEnd ? piece.at(-1)!.box.x1 : piece[0]!.box.x0) - leftPt }
    })
    .toSorted((a, b) => a.pt - b.pt)
    .filter(({ pt }, index, all) => pt > 0 && (index === 0 || pt - all[index - 1]!.pt > SAME_STOP_PT))
}

/** A text of one line as the texts that stand apart in it. */
export function partedText(block: IrTextBlock): IrTextBlock[] {
  const [line, ...others] = block.lines
  const pieces = line && others.length === 0 ? partedSpans(line.spans) : []
  if (pieces.length < 2) return [block]
  return pieces.map((spans, index) => {
    const box = rectUnionAll(spans.map(span => span.box))
    const { list: _list, tocEntry: _tocEntry, ...plain } = block
    return { ...(index === 0 ? block : plain), box, lines: [{ ...line!, spans, box }] }
  })
}

function partedSpans(spans: readonly IrSpan[]): IrSpan[][] {
  const pieces: IrSpan[][] = []
  for (const span of spans) {
    if (span.isApart || pieces.length === 0) pieces.push([span])
    else pieces.at(-1)!.push(span)
  }
  return pieces
}
