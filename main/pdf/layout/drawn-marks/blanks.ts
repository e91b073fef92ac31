// Lines to write on that go on where a text ends: they become underscores. Other strokes are rules and underlines.

import { rectCenterX, rectCenterY, rectUnionAll, rectWidth, type Rect } from '../measures'
import type { ExtractedChar, ShapeStroke } from '../records'
import { isVisibleCode } from '../text'

const UNDERSCORE = 0x5f
const MIN_PT = 18
const MAX_THICK_PT = 1.5
/** From the baseline. */
const MIN_HEIGHT_EMS = -0.2
const MAX_HEIGHT_EMS = 0.15
const MAX_GAP_EMS = 1
const SAME_END_PT = 1
/** More are the lines of a chart. */
const MOST = 200

/** With underscores for them, and the strokes that they were. */
export function withBlanks(chars: ExtractedChar[], strokes: readonly ShapeStroke[]): { chars: ExtractedChar[]; blanks: ShapeStroke[] } {
  const after = new Map<ExtractedChar, ExtractedChar>()
  const blanks: ShapeStroke[] = []
  const lines = strokes.filter(
    ({ box, widthPt, orientation }) => orientation === 'h' && widthPt <= MAX_THICK_PT && rectWidth(box) >= MIN_PT,
  )
  // Each is compared with all characters.
  for (const parts of lines.length > MOST ? [] : joinedLines(lines)) {
    const { color, widthPt } = parts[0]!
    const box = rectUnionAll(parts.map(part => part.box))
    const last = textBefore(box, chars)
    if (!last) continue
    const text = '_'.repeat(Math.max(1, Math.round(rectWidth(box) / (last.fontSize / 2))))
    const place = { box: { ...box, y1: box.y0 + widthPt }, looseBox: { ...last.looseBox, x0: box.x0, x1: box.x1 }, originX: box.x0 }
    after.set(last, { ...last, ...place, code: UNDERSCORE, text, script: 'common', color, isHyphen: false })
    blanks.push(...parts)
  }
  return { chars: after.size === 0 ? chars : chars.flatMap(char => [char, ...(after.has(char) ? [after.get(char)!] : [])]), blanks }
}

/** Some programs draw a line piece by piece, one for each blank that they underline. */
function joinedLines(lines: readonly ShapeStroke[]): ShapeStroke[][] {
  const joined: ShapeStroke[][] = []
  for (const line of lines.toSorted((a, b) => b.box.y0 - a.box.y0 || a.box.x0 - b.box.x0)) {
    const last = joined.at(-1)?.at(-1)
    if (last && last.box.y0 === line.box.y0 && Math.abs(line.box.x0 - last.box.x1) <= SAME_END_PT) joined.at(-1)!.push(line)
    else joined.push([line])
  }
  return joined
}

/** The last character before an empty line to write on. */
function textBefore(box: Rect, chars: readonly ExtractedChar[]): ExtractedChar | undefined {
  const y = rectCenterY(box)
  let last: ExtractedChar | undefined
  for (const char of chars) {
    const { fontSize, originY } = char
    const height = y - originY
    if (height < MIN_HEIGHT_EMS * fontSize || height > MAX_HEIGHT_EMS * fontSize || !isVisibleCode(char.code)) continue
    const x = rectCenterX(char.box)
    if (x > box.x0 && x < box.x1) return undefined
    if (char.box.x1 <= box.x0 + 1 && box.x0 - char.box.x1 <= MAX_GAP_EMS * fontSize) last = char
  }
  return last
}
