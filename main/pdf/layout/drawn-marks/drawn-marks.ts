// Bullets that a page draws as small discs and squares, as browsers do, and boxes to tick. They become characters, so that lists are found
// and nothing is missing before a text.

import { findCheckboxes } from '../forms'
import { holdsCenterOf, rectCenterX, rectCenterY, rectHeight, rectWidth, type Rect } from '../measures'
import type { ExtractedChar, PageShapes } from '../records'
import { isVisibleCode } from '../text'

const BULLET = '•'
const EMPTY = '☐'
const TICKED = '☒'
// In ems of the text behind it.
const MIN_EMS = 0.15
const MAX_EMS = 0.6
const MAX_BOX_EMS = 1.6
const MAX_GAP_EMS = 2.5
/** Above the baseline. */
const MIN_HEIGHT_EMS = 0.1
const MAX_HEIGHT_EMS = 0.6
/** How much longer one side may be than the other. */
const ROUND_TOL = 0.2
/** More are the points of a chart. */
const MOST = 200

interface Mark {
  text: string
  box: Rect
  color: string
}

/** The same list when there are none. */
export function withDrawnMarks(chars: ExtractedChar[], shapes: PageShapes): ExtractedChar[] {
  const { fills, curvedFills = [] } = shapes
  const bullets = [...fills, ...curvedFills]
    .filter(({ box }) => isSmallAndRound(box))
    .map(({ box, color }): Mark => ({ text: BULLET, box, color }))
  // One with a letter in it is read already.
  const boxes = findCheckboxes(shapes, [])
    .filter(({ box }) => !chars.some(char => isVisibleCode(char.code) && holdsCenterOf(box, char.box)))
    .map(({ box, isTicked }): Mark => ({ text: isTicked ? TICKED : EMPTY, box, color: '000000' }))
  const marks = [...boxes, ...bullets.filter(({ box }) => !boxes.some(other => holdsCenterOf(other.box, box)))]
  if (marks.length === 0 || marks.length > MOST) return chars
  const before = new Map<ExtractedChar, ExtractedChar>()
  const after = new Map<ExtractedChar, ExtractedChar>()
  for (const mark of marks) {
    const first = textBehind(mark, chars)
    const last = first ? undefined : textInFront(mark, chars)
    if (first) before.set(first, charOf(mark, first))
    if (last) after.set(last, charOf(mark, last))
  }
  const withMarks = (char: ExtractedChar): ExtractedChar[] => [before.get(char), char, after.get(char)].filter(one => one !== undefined)
  return before.size + after.size === 0 ? chars : chars.flatMap(withMarks)
}

function isSmallAndRound(box: Rect): boolean {
  const [width, height] = [rectWidth(box), rectHeight(box)]
  return width > 1 && width < 12 && Math.abs(width - height) <= ROUND_TOL * width
}

/** The characters of the line that the mark stands in. */
function lineAround({ box }: Mark, chars: readonly ExtractedChar[]): ExtractedChar[] {
  const y = rectCenterY(box)
  return chars.filter(({ code, originY, fontSize }) => {
    const height = (y - originY) / fontSize
    return isVisibleCode(code) && height >= MIN_HEIGHT_EMS && height <= MAX_HEIGHT_EMS
  })
}

/** The last character before a box to tick behind its words. */
function textInFront(mark: Mark, chars: readonly ExtractedChar[]): ExtractedChar | undefined {
  if (mark.text === BULLET) return undefined
  const { box } = mark
  const last = lineAround(mark, chars)
    .filter(char => char.box.x1 <= box.x0)
    .toSorted((a, b) => b.box.x1 - a.box.x1)[0]
  return last && box.x0 - last.box.x1 <= MAX_GAP_EMS * last.fontSize && rectWidth(box) <= MAX_BOX_EMS * last.fontSize ? last : undefined
}

/** The first character of the line that the mark stands before. */
function textBehind(mark: Mark, chars: readonly ExtractedChar[]): ExtractedChar | undefined {
  const { text, box } = mark
  const line = lineAround(mark, chars)
  const behind = line.filter(char => char.box.x0 >= box.x1)
  const first = behind.reduce<ExtractedChar | undefined>((best, char) => (best && best.box.x0 <= char.box.x0 ? best : char), undefined)
  if (!first) return undefined
  const em = first.fontSize
  const isNear =
    first.box.x0 - box.x1 <= MAX_GAP_EMS * em &&
    rectWidth(box) >= MIN_EMS * em &&
    rectWidth(box) <= (text === BULLET ? MAX_EMS : MAX_BOX_EMS) * em
  // Text before it, in the same column, makes it a dot between words. Boxes to tick stand between them.
  const isFirst = text !== BULLET || !line.some(char => char.box.x0 < box.x0 && box.x0 - char.box.x1 <= MAX_GAP_EMS * em)
  return isNear && isFirst ? first : undefined
}

function charOf({ text, box, color }: Mark, behind: ExtractedChar): ExtractedChar {
  const x0 = Math.min(box.x0, rectCenterX(box) - behind.fontSize / 4)
  const looseBox = { ...behind.looseBox, x0, x1: Math.max(box.x1, x0 + behind.fontSize / 2) }
  return {
    ...behind,
    code: text.codePointAt(0)!,
    text,
    script: 'common',
    color,
    box,
    looseBox,
    originX: x0,
    isHyphen: false,
    isGenerated: true,
  }
}
