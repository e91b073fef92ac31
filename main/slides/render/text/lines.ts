// Breaks a paragraph into lines.

import { graphemes } from '../../../fonts/text-metrics'
import type { TextParagraph } from '../../../pptx/model'
import { ptToPx } from '../placing'
import { applyBidi, visualOrder } from './bidi'
import type { TextRun } from './channels'
import { runLook, type RunLook } from './run-look'
import type { TextSetting } from './setting'
import { nextTabStop } from './tab-stops'
import { tokenizeParagraph, type TextToken } from './tokens'

/** A line before it has its place. */
export interface ParagraphLine {
  /** From left to right; x counts from the start of the line, the baseline is 0. */
  runs: TextRun[]
  widthPx: number
  height: number
  leadAbove: number
  ascent: number
  descent: number
  /** How high the line would be with single spacing. */
  singleHeight: number
  trailingSpace?: true
  /** The index of the run whose line break ended the line. */
  softBreakAfter?: number
}

/** A single line is 1.2 times as high as its text is large, whatever the font wants. */
const SINGLE_LINE = 1.2
/** Where the baseline stands in lines that are wider or closer. */
const BASELINE = 0.88 / SINGLE_LINE

/** What may not begin a line, and what may not end one. */
const NO_START = new Set(
  '、。々,.!?:;)]}%，．！？：；）］｝％〉》」』】〕〟｡｣､･ｰﾞﾟ・ーぁぃぅぇぉっゃゅょゎゕゖァィゥェォッャュョヮヵヶ゛゜ゝゞヽヾ',
)
const NO_END = new Set('([{$（［｛＄〈《「『【〔〝｢£¥￡￥')

/** What the lines of a paragraph have of the column. */
export interface LineRoom {
  /** Where they begin. */
  marL: number
  width: number
  /** How far behind that the first one begins, by its indent or because its marker reaches so far; it is as much narrower. */
  firstShift: number
}

/** At least one line. What is left after `mostLines` stays in the last one. */
export function layoutParagraph(paragraph: TextParagraph, room: LineRoom, setting: TextSetting, mostLines = Infinity): ParagraphLine[] {
  const breaker = new LineBreaker(paragraph, room, setting, mostLines)
  let endsWithBreak = false
  for (const [logicalOrder, token] of applyBidi(tokenizeParagraph(paragraph, setting), paragraph.rtl).entries()) {
    endsWithBreak = token.kind === 'break'
    token.width = tokenWidth(token, setting)
    token.logicalOrder = logicalOrder
    if (endsWithBreak) breaker.endLine(token.look.blank.srcRunIdx)
    else breaker.add(token)
  }
  return breaker.finish(endsWithBreak)
}

export function tokenWidth({ text, look }: TextToken, { metrics }: TextSetting): number {
  const width = metrics.measure(text, look.letters)
  return look.letterSpacingPx === 0 ? width : width + look.letterSpacingPx * Array.from(text).length
}

/** The height of a line whose largest text has this size. */
export function lineH({ lineExact, lineHeight = 100 }: TextParagraph, fontSizePx: number, { scale, lnSpcReduction }: TextSetting): number {
  return lineExact === undefined ? ((SINGLE_LINE * fontSizePx * lineHeight) / 100) * (1 - lnSpcReduction) : ptToPx(lineExact, scale)
}

class LineBreaker {
  readonly #lines: ParagraphLine[] = []
  #tokens: TextToken[] = []
  #width = 0
  #empty: ParagraphLine | undefined

  constructor(
    private readonly paragraph: TextParagraph,
    private readonly room: LineRoom,
    private readonly setting: TextSetting,
    private readonly mostLines: number,
  ) {}

  add(token: TextToken): void {
    if (token.text === '\t') token.width = this.#tabWidth()
    if (this.#isTooWide(token)) this.#wrapBefore(token)
    if (this.#isTooWide(token)) this.#pushInParts(token)
    else this.#push(token)
  }

  endLine(softBreakAfter?: number): void {
    const count = this.#tokens.findLastIndex(({ kind }) => kind !== 'space') + 1
    const line = count > 0 ? buildLine(this.#tokens.slice(0, count), this.paragraph, this.setting) : this.#emptyLine()
    if (count < this.#tokens.length) line.trailingSpace = true
    if (softBreakAfter !== undefined) line.softBreakAfter = softBreakAfter
    this.#lines.push(line)
    this.#tokens = []
    this.#width = 0
  }

  finish(endsWithBreak: boolean): ParagraphLine[] {
    if (this.#tokens.length > 0 || endsWithBreak || this.#lines.length === 0) this.endLine()
    return this.#lines
  }

  #push(token: TextToken): void {
    this.#tokens.push(token)
    this.#width += token.width
  }

  /** Blanks reach past the edge rather than into the next line. */
  #isTooWide({ kind, width }: TextToken): boolean {
    return this.setting.wrap && kind !== 'space' && this.#width + width > this.#room && this.#lines.length < this.mostLines
  }

  get #room(): number {
    return this.room.width - this.#shift
  }

  get #shift(): number {
    return this.#lines.length === 0 ? this.room.firstShift : 0
  }

  #tabWidth(): number {
    const x = this.room.marL + this.#shift + this.#width
    return nextTabStop(this.paragraph, this.room.marL, this.setting.scale, x) - x
  }

  /** Ends the line at the last place where it may end, and takes what stands behind that into the next one. */
  #wrapBefore(token: TextToken): void {
    let at = this.#tokens.length
    while (at > 0 && !mayBreak(this.#tokens[at - 1]!, this.#tokens[at] ?? token)) at--
    if (at === 0) return
    const moved = this.#tokens.splice(at)
    this.endLine()
    for (const next of moved) this.#push(next)
  }

  /** A word that is wider than a line, or one with several looks that fills it. */
  #pushInParts(token: TextToken): void {
    const characters = graphemes(token.text)
    const part = (from: number, to: number): TextToken => this.#part(token, characters.slice(from, to).join(''))
    for (let at = 0; ;) {
      const end = this.#lines.length < this.mostLines ? at + this.#fittingCount(part, at, characters.length) : characters.length
      if (end > at) this.#push(at === 0 && end === characters.length ? token : part(at, end))
      if (end === characters.length) return
      this.endLine()
      at = end
    }
  }

  /**
   * As many characters as the line still takes; at least one in an empty line. Nothing is measured that is much longer than a line: a
   * hostile word has a million letters.
   */
  #fittingCount(part: (from: number, to: number) => TextToken, at: number, length: number): number {
    const room = this.#room - this.#width
    const doesFit = (count: number): boolean => part(at, at + count).width <= room
    let fits = this.#tokens.length === 0 ? 1 : 0
    let step = 8
    while (at + fits + step <= length && doesFit(fits + step)) {
      fits += step
      step *= 2
    }
    let tooMany = Math.min(fits + step, length - at + 1)
    while (fits + 1 < tooMany) {
      const middle = Math.floor((fits + tooMany) / 2)
      if (doesFit(middle)) fits = middle
      else tooMany = middle
    }
    return fits
  }

  /** Made once: a paragraph may have nothing but line breaks. */
  #emptyLine(): ParagraphLine {
    this.#empty ??= emptyLine(this.paragraph, this.setting)
    return { ...this.#empty, runs: this.#empty.runs.map(run => ({ ...run })) }
  }

  #part(token: TextToken, text: string): TextToken {
    return { ...token, text, width: tokenWidth({ ...token, text }, this.setting), isJoined: true }
  }
}

function mayBreak(last: TextToken, next: TextToken): boolean {
  return last.kind === 'space' || !(next.isJoined || NO_START.has(next.text) || NO_END.has(last.text))
}

function buildLine(tokens: readonly TextToken[], paragraph: TextParagraph, setting: TextSetting): ParagraphLine {
  let x = 0
  const runs = visualOrder(tokens).map(token => {
    const { text, look, width, level, logicalOrder } = token
    const run = textRun(text, look, x, width, setting)
    run.logicalOrder = logicalOrder
    if (level % 2 === 1) run.rtl = true
    x += width
    return run
  })
  return {
    runs,
    widthPx: x,
    ...lineBox(
      tokens.map(({ look }) => look),
      paragraph,
      setting,
    ),
  }
}

/** An empty line is as high as the paragraph's first text. Breaks have no size of their own. */
function emptyLine(paragraph: TextParagraph, setting: TextSetting): ParagraphLine {
  const first = paragraph.runs.find(({ text }) => text !== '\n') ?? paragraph.runs[0]
  const look = runLook(first ?? { text: '' }, 0, setting)
  return { runs: first ? [look.blank] : [], widthPx: 0, ...lineBox([look], paragraph, setting) }
}

export function textRun(text: string, look: RunLook, x: number, widthPx: number, { metrics }: TextSetting): TextRun {
  const run = { ...look.blank }
  run.text = text
  run.x = x
  run.widthPx = widthPx
  run.fontFamily = metrics.displayFamily?.(look.letters, text) || look.style.fontFamily
  return run
}

function lineBox(
  looks: readonly RunLook[],
  paragraph: TextParagraph,
  setting: TextSetting,
): Pick<ParagraphLine, 'height' | 'leadAbove' | 'ascent' | 'descent' | 'singleHeight'> {
  let [ascent, descent, size] = [0, 0, 0]
  // A line may have more words than a call takes arguments.
  for (const look of looks) {
    ascent = Math.max(ascent, look.ascent)
    descent = Math.max(descent, look.descent)
    size = Math.max(size, look.style.fontSizePx)
  }
  const height = lineH(paragraph, size, setting)
  const { lineExact, lineHeight = 100 } = paragraph
  const baseline = lineExact !== undefined || lineHeight !== 100 ? height * BASELINE : height - descent
  return { height, leadAbove: baseline - ascent, ascent, descent, singleHeight: SINGLE_LINE * size }
}
