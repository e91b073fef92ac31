// What a designer sees at once, and a model that gets no picture does not: texts, tables and charts without room, and those over each other.

import type { ChartNode, RenderNode, RenderSlide, TableNode } from '../../../main/slides/render/channels'
import type { TextLayout, TextLine } from '../../../main/slides/render/text/channels'
import { hasText, nameOf, ownNodes, plainText } from '../deck/nodes'
import { toEmu, type Rect } from '../deck/places'

/**
 * What is known of one element, measured in pixels of the slide. Tables and charts have a `needed`
 * of 0, so that only texts are held against the height of their box.
 */
interface Written {
  kind: 'text' | 'table' | 'chart'
  node: RenderNode
  words: string
  /** What its letters cover. */
  covers: Rect
  needed: number
  /** The text's lines do not break, and leave the slide at a side. */
  isTooWide: boolean
  /** The first word that is longer than a line, and goes on in the next one. */
  broken?: string
}

const MOST_QUOTED = 30
/** Words of other scripts may break anywhere. */
const LETTER = String.raw`[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}]`
/**
 * The `u` flag is what makes the script classes work. Without a `g` flag the expressions keep no
 * position between calls, so they can be shared.
 */
const LAST_LETTERS = new RegExp(`${LETTER}+$`, 'u')
const FIRST_LETTERS = new RegExp(`^${LETTER}+`, 'u')

/** Letters have room around them. */
const LEAST_PX = 4

/** In the pixels in which pages are described, or in the units of files. */
export type Unit = 'px' | 'EMU'

/**
 * Measures each element once, then goes over the results three times: for broken words, for
 * missing room and for pairs that overlap. The answer keeps that order, and one element may appear
 * in several sentences.
 */
export function toldRoom(slide: RenderSlide, unit: Unit): string[] {
  const length = (px: number): string => (unit === 'px' ? `${Math.ceil(px)} px` : `${toEmu(px, slide)} EMU`)
  const written = ownNodes(slide).flatMap(node => {
    if (node.type === 'table') return tableIn(node)
    if (node.type === 'chart') return chartIn(node)
    // Text with `vert` is left out, since writtenIn reckons with lines that run across and are
    // stacked downwards.
    return hasText(node) && node.text && !node.text.vert ? writtenIn(node, node.text, slide) : []
  })
  const nameIn = ({ node, words }: Written): string => (words ? `"${words.slice(0, MOST_QUOTED)}" (${nameOf(node)})` : nameOf(node))
  const broken = written.flatMap(one =>
    one.broken ? `The word "${one.broken}" is wider than the text ${nameIn(one)} and breaks: give it a smaller size or a wider box` : [],
  )
  // At most one sentence for each element, the first that applies: too wide, then below the slide,
  // then higher than its box.
  const without = written.flatMap(one => {
    const { node, needed, covers, isTooWide } = one
    if (isTooWide) return `The text ${nameIn(one)} runs off the slide, since its lines do not break: give each line as a paragraph`
    // What the letters cover counts here, not the box: a box may reach below the slide while its
    // words do not.
    const isOff = covers.y + covers.h > slide.heightPx + LEAST_PX
    if (isOff) return `The ${one.kind} ${nameIn(one)} runs off the slide`
    if (needed <= node.box.h + LEAST_PX) return []
    return `The text ${nameIn(one)} needs a height of ${length(needed)}, its box has ${length(node.box.h)}`
  })
  const over = written.flatMap((one, at) =>
    written.slice(at + 1).flatMap(other => {
      if (!overlap(one.covers, other.covers) || isLabel(one, other) || isLabel(other, one)) return []
      // The upper one is found by position, while the sentence names the two in the order of the
      // nodes, so the upper one may be named second.
      const [upper, lower] = one.covers.y <= other.covers.y ? [one, other] : [other, one]
      const { y, h } = upper.covers
      const both = one.kind === other.kind ? `${one.kind}s ${nameIn(one)} and` : `${one.kind} ${nameIn(one)} and the ${other.kind}`
      return `The ${both} ${nameIn(other)} lie over each other: the upper one ends at y ${length(y + h)}, the other begins at ${length(lower.covers.y)}`
    }),
  )
  return [...broken, ...without, ...over]
}

function writtenIn(node: RenderNode, { lines, insets, contentHeight, anchor, wrap }: TextLayout, { widthPx }: RenderSlide): Written[] {
  const words = hasText(node) ? plainText(node).trim() : ''
  // Rotated elements are passed over because the rectangles compared here lie along the edges of
  // the slide.
  if (!words || node.box.rotationDeg) return []
  const { x, y, w, h } = node.box
  const room = h - insets.t - insets.b
  // Text that is too high sticks out where its anchor lets it: with room for 40 and a content of
  // 80, it starts 20 higher when anchored in the middle and 40 higher at the bottom, even above
  // its box.
  const top = y + insets.t + (anchor === 'top' ? 0 : anchor === 'middle' ? (room - contentHeight) / 2 : room - contentHeight)
  const runs = lines.flatMap(line => line.runs)
  const left = Math.min(...runs.map(run => run.x))
  const right = Math.max(...runs.map(run => run.x + run.widthPx))
  // The width is that of the runs, not of the box, so two wide boxes with short words side by side
  // do not count as overlapping.
  const covers = { x: x + insets.l + left, y: top, w: Math.min(w, right - left), h: contentHeight }
  const isTooWide = !wrap && (covers.x < -LEAST_PX || x + insets.l + right > widthPx + LEAST_PX)
  return [{ kind: 'text', node, words, covers, needed: contentHeight + insets.t + insets.b, isTooWide, broken: brokenWord(lines) }]
}

/**
 * Finds the first word that is split between lines and puts it together again, or answers
 * undefined. Only a break without a space, a soft break or a new paragraph, and with letters on
 * both sides, counts as a split.
 */
function brokenWord(lines: readonly TextLine[]): string | undefined {
  const texts = lines.map(({ runs }) => runs.map(({ text }) => text).join(''))
  const goesOn = (at: number): boolean => {
    const [line, next] = [lines[at]!, lines[at + 1]]
    if (!next || next.paraStart || line.trailingSpace || line.softBreakAfter !== undefined) return false
    return LAST_LETTERS.test(texts[at]!) && FIRST_LETTERS.test(texts[at + 1]!)
  }
  const start = lines.findIndex((_, at) => goesOn(at))
  if (start < 0) return undefined
  let word = LAST_LETTERS.exec(texts[start]!)![0]
  // A word may take more than two lines. It goes on while a line is nothing but letters: after
  // "estruturaç", the line "ão das" adds "ão" and ends the word.
  for (let at = start; goesOn(at); at++) {
    const more = FIRST_LETTERS.exec(texts[at + 1]!)![0]
    word += more
    if (more !== texts[at + 1]) break
  }
  return word
}

/** Its rows grow with what they hold. */
function tableIn(node: TableNode): Written[] {
  const { x, y, w, rotationDeg } = node.box
  // The last grid line is the lower edge of the last row. With [0, 40, 700] the table is 700 high,
  // even if its box says 80; without grid lines it is 0 and overlaps nothing.
  const h = node.gridY.at(-1) ?? 0
  const words = node.cells.map(plainText).find(text => text.trim()) ?? ''
  return rotationDeg ? [] : [{ kind: 'table', node, words: words.trim(), covers: { x, y, w, h }, needed: 0, isTooWide: false }]
}

/**
 * A chart takes its whole box, and without words it is named by its node alone.
 */
function chartIn(node: ChartNode): Written[] {
  const { x, y, w, h, rotationDeg } = node.box
  return rotationDeg ? [] : [{ kind: 'chart', node, words: '', covers: { x, y, w, h }, needed: 0, isTooWide: false }]
}

/** Within a chart, a text tells of it. */
function isLabel({ kind, covers: text }: Written, { kind: behind, covers: chart }: Written): boolean {
  // The order of the arguments matters, so toldRoom asks both ways round.
  if (kind !== 'text' || behind !== 'chart') return false
  return text.x >= chart.x && text.y >= chart.y && text.x + text.w <= chart.x + chart.w && text.y + text.h <= chart.y + chart.h
}

/**
 * Both lengths are negative when the rectangles lie apart. Covering y 25 to 105 and 80 to 240
 * gives 105 - 80 = 25 downwards; sharing up to 4 pixels in either direction does not count.
 */
function overlap(one: Rect, other: Rect): boolean {
  const across = Math.min(one.x + one.w, other.x + other.w) - Math.max(one.x, other.x)
  const down = Math.min(one.y + one.h, other.y + other.h) - Math.max(one.y, other.y)
  return across > LEAST_PX && down > LEAST_PX
}
