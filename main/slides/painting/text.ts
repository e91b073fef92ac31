// Laid-out text. Every piece stands where it was measured, in the font that it was measured in.

import { TURNED_ABOVE, type TextLayout, type TextLine, type TextRun } from '../render/text/channels'
import { element, fontList, linearPaint, moved, short, type Definitions } from '../../office-graphics/svg'
import { withReflection } from './effects'
import { linkMarkup } from './links'
import { escapeXmlText } from '../../office-graphics/xml'

/** From the start of their text. Lines that stand further away are on no slide. */
const FARTHEST_PX = 20_000
/** How far letters reach below their baseline, in sizes. */
export const DESCENT = 0.2
/** The reflection of single words, of which files tell nothing else. */
const REFLECTION = { blurPx: 0, startAlpha: 0.5, endPos: 0.5, distPx: 0 }
/** Where the lines of a text lie and how thick they are, in sizes. */
const UNDERLINE = { y: 0.12, thickness: 0.06 }
const STRIKE = { y: -0.27, thickness: 0.05 }
/** Widths were measured without these. */
const STYLE = 'white-space:pre;font-variant-ligatures:no-common-ligatures;text-spacing-trim:space-all'

/** Paragraphs stand apart, since a show can bring them one by one. */
export function textMarkup({ lines, insets, extrusion }: TextLayout, definitions: Definitions): string {
  return element(
    'g',
    { transform: moved(insets.l, insets.t), style: STYLE, 'data-text': 'yes' },
    inParagraphs(lines)
      .map((own, index) => element('g', { 'data-paragraph': index }, paragraphMarkup(own, extrusion, definitions)))
      .join(''),
  )
}

export function inParagraphs(lines: readonly TextLine[]): TextLine[][] {
  const paragraphs: TextLine[][] = []
  for (const line of lines) {
    if (line.paraStart || paragraphs.length === 0) paragraphs.push([])
    paragraphs.at(-1)!.push(line)
  }
  return paragraphs
}

function paragraphMarkup(lines: readonly TextLine[], extrusion: TextLayout['extrusion'], definitions: Definitions): string {
  const runs = lines
    .flatMap(line => line.runs)
    .filter(({ text, x, baselineY }) => text !== '' && Math.abs(x) < FARTHEST_PX && Math.abs(baselineY) < FARTHEST_PX)
  const highlights = runs
    .map(({ highlight, x, baselineY, ascentPx, widthPx, fontSizePx }) =>
      highlight ? element('rect', { x, y: baselineY - ascentPx, width: widthPx, height: 1.2 * fontSizePx, fill: highlight }) : '',
    )
    .join('')
  const words = runs.map(run => runMarkup(run, definitions)).join('')
  const links = runs.map(run => linkArea(run, definitions)).join('')
  const depth = extrusion ? element('g', { transform: moved(extrusion.dx, extrusion.dy), fill: extrusion.color }, words) : ''
  return highlights + depth + words + links
}

/** Blanks are no letters that could be clicked, and neither is a line below them. */
function linkArea(
  { link, x, baselineY, ascentPx, widthPx, fontSizePx, rotate90, rotate270 }: TextRun,
  { isForPrint }: Definitions,
): string {
  if (link === undefined || rotate90 || rotate270) return ''
  const height = ascentPx + DESCENT * fontSizePx
  const look = { fill: 'none', 'pointer-events': 'all', 'data-link': link }
  const area = element('rect', { x, y: baselineY - ascentPx, width: widthPx, height, ...look })
  return isForPrint ? linkMarkup(link, area) : area
}

function runMarkup(run: TextRun, definitions: Definitions): string {
  const { x, baselineY: y, fontSizePx, widthPx, text, color } = run
  if (run.picture !== undefined) return pictureMarkup(run)
  const isBlank = text.trim() === ''
  if (isBlank && !run.underline && !run.strike) return ''
  const fill = run.gradient ? gradientOf(run, definitions) : color
  const line = (at: { y: number; thickness: number }): string =>
    element('rect', { x, y: y + (at.y - at.thickness / 2) * fontSizePx, width: widthPx, height: at.thickness * fontSizePx, fill })
  const letters = isBlank ? '' : withRunEffects(lettersMarkup(run, fill), run, definitions)
  const upright = letters + (run.underline ? line(UNDERLINE) : '') + (run.strike ? line(STRIKE) : '')
  const area = { x, y: y - run.ascentPx, w: widthPx, h: run.ascentPx + DESCENT * fontSizePx }
  const drawn = run.reflection ? withReflection(upright, REFLECTION, area, definitions) : upright
  if (!run.rotate90 && !run.rotate270) return drawn
  return element('g', { transform: `rotate(${run.rotate90 ? 90 : -90} ${short(x)} ${short(y - TURNED_ABOVE * fontSizePx)})` }, drawn)
}

function pictureMarkup({ picture, x, baselineY, widthPx: size }: TextRun): string {
  return element('image', { href: picture, x, y: baselineY - size, width: size, height: size })
}

function lettersMarkup(run: TextRun, fill: string): string {
  const { x, baselineY: y, fontFamily, fontSizePx, letterSizePx = fontSizePx, letterSpacingPx = 0, justifyExtraPx = 0, outline, rtl } = run
  return element(
    'text',
    {
      // Text from right to left begins at its right edge.
      x: rtl ? x + run.widthPx : x,
      y,
      'font-family': fontList(fontFamily),
      'font-size': letterSizePx,
      'font-weight': run.bold && 'bold',
      'font-style': run.italic && 'italic',
      // There is no attribute for it.
      style: run.kerningOff && 'font-kerning:none',
      'letter-spacing': letterSpacingPx + justifyExtraPx || undefined,
      direction: rtl && 'rtl',
      fill,
      stroke: outline?.color,
      'stroke-width': outline?.widthPx,
      'data-link': run.link,
    },
    escapeXmlText(run.text),
  )
}

function gradientOf({ gradient, x, baselineY, widthPx, fontSizePx }: TextRun, definitions: Definitions): string {
  return linearPaint(gradient!, { w: widthPx, h: fontSizePx }, definitions, { x, y: baselineY - TURNED_ABOVE * fontSizePx })
}

/** Printers get what a filter touches as dots, in which no word is found: there the letters are drawn again. */
function withRunEffects(letters: string, { shadow, glow }: TextRun, definitions: Definitions): string {
  if (!shadow && !glow) return letters
  const steps = [
    glow && element('feDropShadow', { dx: 0, dy: 0, stdDeviation: glow.blurPx / 2, 'flood-color': glow.color }),
    shadow &&
      element('feDropShadow', { dx: shadow.offsetX, dy: shadow.offsetY, stdDeviation: shadow.blurPx / 2, 'flood-color': shadow.color }),
    definitions.isForPrint && element('feComposite', { in2: 'SourceAlpha', operator: 'out' }),
  ].filter(step => typeof step === 'string')
  const filter = definitions.add('filter', { x: -1, y: -1, width: 3, height: 3, 'color-interpolation-filters': 'sRGB' }, ...steps)
  return element('g', { filter }, letters) + (definitions.isForPrint ? letters : '')
}
