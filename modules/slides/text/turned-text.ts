// Text that runs down or up was laid out across and then turned. While it is written in, it counts as it was before.

import { TURNED_ABOVE, type TextLayout, type TextRun } from '../../../main/slides/render/text/channels'

interface Size {
  w: number
  h: number
}

/** `box` is that of the shape or cell. Columns of letters stay as they are. */
export function uprightLayout(layout: TextLayout, box: Size): TextLayout {
  const { vert, lines, ...rest } = layout
  if (vert !== 'vert' && vert !== 'vert270') return layout
  const { w, h } = contentSize(layout, box)
  const upright = (run: TextRun): TextRun => {
    const above = TURNED_ABOVE * run.fontSizePx
    return vert === 'vert'
      ? { ...run, x: run.baselineY - above, baselineY: w - run.x + above }
      : { ...run, x: h - run.baselineY + above, baselineY: run.x + above }
  }
  return { ...rest, lines: lines.map(line => ({ ...line, runs: line.runs.map(upright) })) }
}

/** From there to where it is painted. */
export function turnOf(layout: TextLayout, box: Size): DOMMatrix {
  const { w, h } = contentSize(layout, box)
  if (layout.vert === 'vert') return new DOMMatrix([0, 1, -1, 0, w, 0])
  return new DOMMatrix(layout.vert === 'vert270' ? [0, -1, 1, 0, 0, h] : [1, 0, 0, 1, 0, 0])
}

function contentSize({ insets: { l, t, r, b } }: TextLayout, { w, h }: Size): Size {
  return { w: Math.max(w - l - r, 1), h: Math.max(h - t - b, 1) }
}
