// How a stretch of text looks.

import { fontStack } from '../../../common'
import type { DocRun, StyleDisplay } from '../../../main/docx'
import { colour, points, round, type Css } from './css'

/** What is said by runs and by styles alike. */
export type TextFormat = Omit<StyleDisplay, 'align'> &
  Pick<Partial<DocRun>, 'highlight' | 'shading' | 'vertAlign' | 'cs' | 'charScalePct' | 'em' | 'rawRPr'>

/** The colours that documents know by name. */
export const HIGHLIGHTS: Record<string, string> = {
  yellow: '#ffff00',
  green: '#00ff00',
  cyan: '#00ffff',
  magenta: '#ff00ff',
  blue: '#0000ff',
  red: '#ff0000',
  darkBlue: '#000080',
  darkCyan: '#008080',
  darkGreen: '#008000',
  darkMagenta: '#800080',
  darkRed: '#800000',
  darkYellow: '#808000',
  darkGray: '#808080',
  lightGray: '#c0c0c0',
  black: '#000000',
  white: '#ffffff',
}

/** The height of a plain line; the style sheet knows the others. */
const LINE_HEIGHT = 'calc(var(--line) * var(--ratio))'

/** Where nothing around the text names a font. */
const LATIN = 'serif'

const RAISED = { superscript: 'super', subscript: 'sub' }
const RAISED_SIZE = 0.65

/** Some names of it end in a way that only documents know, such as "es-ES_tradnl". */
const LANGUAGE = /<w:lang\s(?:[^>]*\s)?w:val="([\w-]+?)(?:_\w*)?"/

/** Marks beside the letters, by the names that documents have for them. */
const EMPHASIS: Record<string, string> = { dot: 'dot', comma: 'sesame', circle: 'open circle', underDot: 'dot' }

/** How wide letters are on average, in sizes of their font. */
const LETTER_WIDTH = 0.48
/** Closer together they cannot be read. */
const LEAST_SCALE = 85

const UNDERLINES = { double: 'double', dotted: 'dotted', dashed: 'dashed', wavy: 'wavy', thick: '0.12em' }

/** What the engine does not read, but a reader must see. */
const STRUCK_TWICE = /<w:dstrike(?:\/>| w:val="(?:1|true|on)")/
const UNDERLINE_COLOUR = /<w:u [^>]*w:color="([\da-fA-F]{6})"/
const FRAMED = /<w:bdr w:val="(?!none|nil)/
const MOVED_UP = /<w:position w:val="(-?\d+)"/

/** In which a screen reader speaks the text; null where it is that of the document. */
export function languageOf({ rawRPr = '' }: Pick<TextFormat, 'rawRPr'>): string | null {
  return LANGUAGE.exec(rawRPr)?.[1] ?? null
}

/** `ratioOf` tells how high a line of the text's font is, in sizes of the font; nothing where the format names none. */
export function textDeclarations(format: TextFormat, ratioOf: (format: TextFormat) => number | undefined): Css {
  const { bold, italic, underline, strike, caps, vertAlign, sizeHalfPoints, em, color, tone, rawRPr = '' } = format
  const ratio = ratioOf(format)
  const isStruckTwice = STRUCK_TWICE.test(rawRPr)
  const lineStyle = isStruckTwice ? 'double' : underline && format.underlineStyle && UNDERLINES[format.underlineStyle]
  const lines = [underline && 'underline', (strike || isStruckTwice) && 'line-through', lineStyle].filter(Boolean).join(' ')
  const halfPointsUp = Number(MOVED_UP.exec(rawRPr)?.[1] ?? 0)
  const isComplex = format.cs === true || format.rtl === true
  const size = sizeHalfPoints
    ? `${round((sizeHalfPoints / 2) * (vertAlign ? RAISED_SIZE : 1))}pt`
    : isComplex && !vertAlign && 'var(--cs-size)'
  return {
    ...familyCss(format),
    'font-size': size || (vertAlign && `${RAISED_SIZE}em`),
    'font-weight': weight(bold) ?? (isComplex && 'var(--cs-weight)'),
    'font-style': italic === undefined ? undefined : italic ? 'italic' : 'normal',
    'text-decoration': lines || undefined,
    'text-decoration-color': underline && colour(UNDERLINE_COLOUR.exec(rawRPr)?.[1]),
    color: colour(tone && tone.color === color ? tone.shown : color),
    'background-color': (format.highlight && HIGHLIGHTS[format.highlight]) || colour(format.shading),
    outline: FRAMED.test(rawRPr) && '0.5pt solid',
    'letter-spacing': letterSpacing(format),
    'text-transform': caps === 'all' ? 'uppercase' : caps === 'none' ? 'none' : undefined,
    'font-variant-caps': caps === 'small' ? 'small-caps' : caps === 'none' ? 'normal' : undefined,
    'vertical-align': vertAlign ? RAISED[vertAlign] : halfPointsUp !== 0 && `${halfPointsUp / 2}pt`,
    'text-emphasis': em && EMPHASIS[em],
    'text-emphasis-position': em === 'underDot' && 'under right',
    '--ratio': ratio,
    'line-height': vertAlign ? 0 : ratio && LINE_HEIGHT,
    display: format.vanish ? 'none' : undefined,
  }
}

/** A format that names a font for East Asian letters alone leaves the others what they have. */
function familyCss({ fontAscii, font, csFont }: TextFormat): Css {
  const family = fontStack([fontAscii, font, csFont])
  if (fontAscii === undefined) return { 'font-family': family && `var(--latin, ${LATIN}), ${family}` }
  return { '--latin': fontStack([fontAscii]), 'font-family': family }
}

/** Letters cannot be made narrower or wider, but take as much of the line as if they were. */
function letterSpacing({ charSpacingTwips = 0, charScalePct = 100 }: TextFormat): string | undefined {
  const spacing = charSpacingTwips === 0 ? undefined : points(charSpacingTwips)
  if (charScalePct === 100) return spacing
  return `calc(${spacing ?? '0pt'} + ${((Math.max(charScalePct, LEAST_SCALE) / 100 - 1) * LETTER_WIDTH).toFixed(3)}em)`
}

function weight(bold: boolean | undefined): string | undefined {
  return bold === undefined ? undefined : bold ? 'bold' : 'normal'
}
