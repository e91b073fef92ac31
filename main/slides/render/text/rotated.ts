// Text that is turned as a whole: laid out in a turned box, and every piece turned back into place.

import type { RenderSides } from '../paints/channels'
import { TURNED_ABOVE, type TextLayout, type TextRun } from './channels'
import { contentSize, insetsEmu, insetsPx, type TextLayoutInput } from './text-input'

/**
 * Lays the text out as horizontal lines in a box whose width and height are exchanged, then moves
 * each run into the real box and marks it as turned. For 'vert' a run's baseline counts from the
 * right edge and its x becomes its height; for 'vert270' the baseline counts from the left and x
 * from the bottom.
 */
export function layoutTextRotated(
  input: TextLayoutInput,
  vert: 'vert' | 'vert270',
  layoutText: (input: TextLayoutInput) => TextLayout,
): TextLayout {
  const turnedSides = ({ l, t, r, b }: RenderSides): RenderSides => ({ l: t, t: l, r: b, b: r })
  const { inkBottom: _, ...layout } = layoutText({
    ...input,
    body: { ...input.body, vert: undefined, insets: turnedSides(insetsEmu(input.body)) },
    margins: input.margins && turnedSides(input.margins),
    boxWidthPx: input.boxHeightPx,
    boxHeightPx: input.boxWidthPx,
  })
  const { width, height } = contentSize(input)
  const turned = (run: TextRun): TextRun => {
    const above = TURNED_ABOVE * run.fontSizePx
    return vert === 'vert'
      ? { ...run, x: width - run.baselineY + above, baselineY: run.x + above, rotate90: true }
      : { ...run, x: run.baselineY - above, baselineY: height - run.x + above, rotate270: true }
  }
  // Lines now run along the height, so the farthest end of a run is the content height; 0 stands
  // for no runs.
  const ends = layout.lines.flatMap(({ runs }) => runs.map(({ x, widthPx }) => x + widthPx))
  return {
    ...layout,
    lines: layout.lines.map(line => ({ ...line, runs: line.runs.map(turned) })),
    insets: insetsPx(input),
    contentHeight: Math.max(0, ...ends),
    vert,
  }
}
