// Text in columns: East Asian writing, where Latin words lie on their side, and text whose letters all stand one below the other.

import { present } from '../../../../common'
import { graphemes } from '../../../fonts/text-metrics'
import type { TextParagraph } from '../../../pptx/model'
import { paraBaseRtl } from './bidi'
import { TURNED_ABOVE, type TextLayout, type TextLine, type TextRun } from './channels'
import { spacing } from './column'
import { lineH, textRun, tokenWidth } from './lines'
import { ListCounter, type ListMarker } from './list-markers'
import { runStyle, type RunLook } from './run-look'
import type { TextSetting } from './setting'
import type { TextLayoutInput } from './text-input'
import { tokenizeParagraph } from './tokens'

/**
 * Lays text out in columns that are read from top to bottom and places them side by side. Each
 * paragraph is cut into tokens, and a ColumnWriter stacks these into columns that know only their
 * own middle and top. Once the widths of all columns are known, layoutTextVertical moves their
 * runs to places in the box. Columns go from right to left for 'eaVert' and from left to right for
 * 'wordArtVert'.
 */
type VerticalText = Pick<TextLayout, 'lines' | 'fontScale' | 'contentHeight' | 'vert'>

/** `x` of its pieces counts from the middle of the column, `baselineY` from its top. */
interface Column {
  runs: TextRun[]
  /**
   * How far the pieces reach down, before any alignment.
   */
  length: number
  width: number
  /**
   * Space beside the column, zero except at the two ends of a paragraph.
   */
  before: number
  after: number
  line: Pick<TextLine, 'paraStart' | 'softBreakAfter' | 'align' | 'rtl'>
}

export function layoutTextVertical(
  { paragraphs, anchor }: TextLayoutInput['body'],
  vert: 'eaVert' | 'wordArtVert',
  width: number,
  height: number,
  setting: TextSetting,
): VerticalText {
  // One counter for the whole body, asked paragraph by paragraph in order, since numbers depend on
  // what came before.
  const counter = new ListCounter()
  const columns = paragraphs.flatMap(paragraph => {
    return paragraphColumns(paragraph, counter.markerOf(paragraph, setting), vert === 'wordArtVert', height, setting)
  })
  // Below zero when the columns are wider than the box; they then run out on the far side, or on
  // both when they are in the middle.
  const spare = width - columns.reduce((sum, column) => sum + column.before + column.width + column.after, 0)
  // Anchors work across the box here: 'bottom' means the left side for 'eaVert', because its
  // positions count from the right.
  let position = anchor === 'middle' ? spare / 2 : anchor === 'bottom' ? spare : 0
  let contentHeight = 0
  const lines = columns.map(({ runs, length, line, ...column }): TextLine => {
    const middle = position + column.before + column.width / 2
    position += column.before + column.width + column.after
    // In a box of 50 a first column 24 wide has its middle at 12, or at 38 when counted from the
    // right.
    const x = vert === 'wordArtVert' ? middle : width - middle
    // Alignment works downwards. A centred column that is too long gets a negative top.
    const top = line.align === 'center' ? (height - length) / 2 : line.align === 'right' ? height - length : 0
    contentHeight = Math.max(contentHeight, top + length)
    return {
      ...line,
      runs: runs.map(run => ({ ...run, x: run.x + x, baselineY: run.baselineY + top })),
      top,
      height: length,
      column: { left: x - column.width / 2, width: column.width },
    }
  })
  return { lines, fontScale: setting.fontScale, contentHeight, vert }
}

/** An empty paragraph has an empty column. */
function paragraphColumns(
  paragraph: TextParagraph,
  marker: ListMarker | undefined,
  isStacked: boolean,
  height: number,
  setting: TextSetting,
): Column[] {
  const writer = new ColumnWriter(paragraph, height, setting)
  if (marker) writer.addMarker(marker)
  for (const token of tokenizeParagraph(paragraph, setting)) {
    // The break itself is not drawn; its column remembers the run that it came from.
    if (token.kind === 'break') writer.endColumn(token.look.blank.srcRunIdx)
    // Blanks lie on their side, too: upright ones would be as long as a letter is high.
    else if (!isStacked && (token.kind === 'word' || token.text.trim() === ''))
      writer.addTurned(token.text, token.look, tokenWidth(token, setting))
    else for (const character of graphemes(token.text)) writer.addUpright(character, token.look)
  }
  const columns = writer.finish()
  // There is at least one column, since finish makes one even without text. Both may be the same.
  const [first, last] = [columns[0]!, columns.at(-1)!]
  first.line.paraStart = true
  // Set only now, because a space in percent is measured by the width of the first column.
  first.before = spacing(paragraph.spaceBefore, paragraph.spaceBeforePct, first.width, setting)
  last.after = spacing(paragraph.spaceAfter, paragraph.spaceAfterPct, first.width, setting)
  return columns
}

/**
 * Collects pieces for the current column and closes it when it is full or a break comes. Every
 * piece enters through #add, which keeps the length and the largest font size in step with the
 * runs; a marker has to be added before the text.
 */
class ColumnWriter {
  readonly #columns: Column[] = []
  #runs: TextRun[] = []
  #length = 0
  #largest = 0

  constructor(
    private readonly paragraph: TextParagraph,
    private readonly height: number,
    private readonly setting: TextSetting,
  ) {}

  addMarker({ text, style, color, isNumber }: ListMarker): void {
    const { metrics } = this.setting
    const { ascent, descent } = metrics.metrics(style)
    const widthPx = metrics.measure(text, style)
    // The whole marker stands upright as one piece, so '12.' takes the height of a single line and
    // is centred by its width.
    this.#add(ascent + descent, style.fontSizePx, top => ({
      text,
      x: -widthPx / 2,
      baselineY: top + ascent,
      fontFamily: metrics.displayFamily?.(style, text) || style.fontFamily,
      fontSizePx: style.fontSizePx,
      color,
      bold: style.bold,
      italic: style.italic,
      underline: false,
      widthPx,
      isBullet: true,
      ...(isNumber && { isNumber }),
      ascentPx: ascent,
    }))
  }

  addUpright(character: string, look: RunLook): void {
    const widthPx = this.setting.metrics.measure(character, look.letters)
    // The letter spacing goes into the length downwards, and is therefore taken out of the run,
    // where it would widen the letter sideways.
    this.#add(look.ascent + look.descent + look.letterSpacingPx, look.style.fontSizePx, top => {
      const {
        letterSpacingPx: _spacing,
        baselineShiftPx: _shift,
        logicalOrder: _order,
        kerningOff: _kerning,
        ...run
      } = textRun(character, look, -widthPx / 2, widthPx, this.setting)
      return { ...run, baselineY: top + look.ascent }
    })
  }

  /** A word that lies on its side. */
  addTurned(text: string, look: RunLook, length: number): void {
    const { fontSizePx } = look.style
    // Takes its measured width as length. Half a font size to the right of the middle is the point
    // about which the word is turned.
    this.#add(length, fontSizePx, top => {
      const { baselineShiftPx: _shift, logicalOrder: _order, ...run } = textRun(text, look, fontSizePx / 2, length, this.setting)
      return { ...run, baselineY: top + TURNED_ABOVE * fontSizePx, rotate90: true }
    })
  }

  endColumn(softBreakAfter?: number): void {
    const { align } = this.paragraph
    // An empty column is as wide as a line of the default size.
    const size = this.#runs.length > 0 ? this.#largest : runStyle(undefined, this.setting).fontSizePx
    this.#columns.push({
      runs: this.#runs,
      length: this.#length,
      width: lineH(this.paragraph, size, this.setting),
      before: 0,
      after: 0,
      line: present({ paraStart: false, softBreakAfter, align, rtl: paraBaseRtl(this.paragraph) || undefined }),
    })
    this.#runs = []
    this.#length = 0
    this.#largest = 0
  }

  finish(): Column[] {
    // A break at the end of the text has already closed its column, so no empty one follows it.
    if (this.#runs.length > 0 || this.#columns.length === 0) this.endColumn()
    return this.#columns
  }

  #add(length: number, size: number, run: (top: number) => TextRun): void {
    // An empty column accepts a piece of any length, so one that is too long runs over the end.
    // The run is made only after this check, since a new column sets its top back to 0.
    if (this.setting.wrap && this.#runs.length > 0 && this.#length + length > this.height) this.endColumn()
    this.#runs.push(run(this.#length))
    this.#length += length
    this.#largest = Math.max(this.#largest, size)
  }
}
