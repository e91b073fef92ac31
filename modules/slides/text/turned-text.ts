// Text that runs down or up the page. While it is written in, it counts as if it ran across, and one matrix leads from there to the slide.

import { TURNED_ABOVE, type TextLayout, type TextLine, type TextRun } from '../../../main/slides/render/text/channels'

interface Size {
  w: number
  h: number
}

/** `box` is that of the shape or cell. */
export function uprightLayout(layout: TextLayout, box: Size): TextLayout {
  const { vert, lines, ...rest } = layout
  if (!vert) return layout
  const { w, h } = contentSize(layout, box)
  if (vert === 'eaVert' || vert === 'wordArtVert')
    return { ...rest, lines: lines.map(line => lineOfColumn(line, vert === 'eaVert' ? w : undefined)) }
  const upright = (run: TextRun): TextRun => {
    const above = TURNED_ABOVE * run.fontSizePx
    return vert === 'vert'
      ? { ...run, x: run.baselineY - above, baselineY: w - run.x + above }
      : { ...run, x: h - run.baselineY + above, baselineY: run.x + above }
  }
  return { ...rest, lines: lines.map(line => ({ ...line, runs: line.runs.map(upright) })) }
}

/** `right` is the edge from which the columns follow each other, if they do not from the left. Each piece reaches to the next one. */
function lineOfColumn({ column, ...line }: TextLine, right: number | undefined): TextLine {
  const { left, width } = column!
  const starts = line.runs.map(run => run.baselineY - (run.rotate90 ? TURNED_ABOVE * run.fontSizePx : run.ascentPx))
  const end = line.top + line.height
  return {
    ...line,
    runs: line.runs.map((run, at) => ({ ...run, x: starts[at]!, widthPx: (starts[at + 1] ?? end) - starts[at]! })),
    marLPx: line.top,
    top: right === undefined ? left : right - left - width,
    height: width,
  }
}

/** From there to where it is painted. */
export function turnOf(layout: TextLayout, box: Size): DOMMatrix {
  const { w, h } = contentSize(layout, box)
  switch (layout.vert) {
    case 'vert':
    case 'eaVert':
      return new DOMMatrix([0, 1, -1, 0, w, 0])
    case 'vert270':
      return new DOMMatrix([0, -1, 1, 0, 0, h])
    case 'wordArtVert':
      return new DOMMatrix([0, 1, 1, 0, 0, 0])
    case undefined:
      return new DOMMatrix()
  }
}

const ARROWS = ['ArrowRight', 'ArrowDown', 'ArrowLeft', 'ArrowUp']

/** The arrows lead where they point, so in turned text each does what another one does in text that runs across. */
export function keyAcross(key: string, vert: TextLayout['vert']): string {
  const at = ARROWS.indexOf(key)
  if (at < 0 || !vert) return key
  if (vert === 'wordArtVert') return ARROWS[(5 - at) % 4]!
  return ARROWS[(at + (vert === 'vert270' ? 1 : 3)) % 4]!
}

function contentSize({ insets: { l, t, r, b } }: TextLayout, { w, h }: Size): Size {
  return { w: Math.max(w - l - r, 1), h: Math.max(h - t - b, 1) }
}
