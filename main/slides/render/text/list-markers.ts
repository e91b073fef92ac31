// Which paragraphs show a bullet or number, and what it looks like.

import type { TextStyle } from '../../../fonts/text-metrics'
import { formatNumber } from '../../../office-graphics/lists'
import { decodeSymbolText } from '../../../office-graphics/symbols'
import type { Bullet, TextParagraph } from '../../../pptx/model'
import { runStyle } from './run-look'
import type { TextSetting } from './setting'

export interface ListMarker {
  text: string
  style: TextStyle
  color: string
  isNumber?: true
  /** The address of what is drawn in the place of the text. */
  picture?: string
}

const DEFAULT_BULLET = '•'
const DEFAULT_SCHEME = 'arabicPeriod'
const SYMBOL_BULLETS = /^(?:wingdings|webdings|symbol$)/i
/** Stands for that of the text. */
const THEME_FONT = /^\+/

const NUMBER_BODIES: readonly (readonly [scheme: string, body: (value: number) => string])[] = [
  ['alphaLc', toAlpha],
  ['alphaUc', value => toAlpha(value).toUpperCase()],
  ['romanLc', value => formatNumber(value, 'lowerRoman')],
  ['romanUc', value => formatNumber(value, 'upperRoman')],
  ['arabicDb', value => String(value).replace(/\d/g, digit => String.fromCharCode(0xff10 + Number(digit)))],
  ['ea1Ch', value => (value < 100 ? formatNumber(value, 'chineseCounting') : String(value))],
]

/** Numbers the paragraphs of a body, which ask one after the other. */
export class ListCounter {
  /** By level; 0 and nothing both mean that the next number is the first. */
  readonly #counts: number[] = []

  markerOf(paragraph: TextParagraph, setting: TextSetting): ListMarker | undefined {
    const { bullet, runs, level = 0 } = paragraph
    const hasText = runs.some(({ text }) => text.trim() !== '')
    const count = this.#step(bullet, level, hasText)
    if (!hasText || !bullet || bullet.type === 'none') return undefined

    const [first] = runs
    const textStyle = runStyle(first, setting)
    const style = bullet.sizePct ? { ...textStyle, fontSizePx: (textStyle.fontSizePx * bullet.sizePct) / 100 } : textStyle
    const color = bullet.color ?? first?.color ?? '#000000'
    if (bullet.type === 'number') return { text: formatAutoNum(count, bullet.numType), style, color, isNumber: true }
    const picture = bullet.picture === undefined ? undefined : setting.media?.(bullet.picture)
    return { ...bulletOf(bullet, style, setting), color, ...(picture !== undefined && { picture }) }
  }

  /** Numbers go on past deeper levels, and past empty paragraphs of their own. */
  #step({ type, startAt = 1 }: Bullet = { type: 'none' }, level: number, hasText: boolean): number {
    const isNumber = type === 'number'
    if (isNumber && !hasText) return 0
    this.#counts.length = Math.min(this.#counts.length, isNumber ? level + 1 : level)
    if (!isNumber) return 0
    const count = this.#counts[level]
    return (this.#counts[level] = count ? count + 1 : startAt)
  }
}

function formatAutoNum(value: number, scheme = DEFAULT_SCHEME): string {
  if (scheme.startsWith('circleNum')) return circled(value, scheme === 'circleNumWdBlackPlain')
  const body = NUMBER_BODIES.find(([start]) => scheme.startsWith(start))?.[1](value) ?? String(value)
  if (scheme.endsWith('ParenBoth')) return `(${body})`
  if (scheme.endsWith('ParenR')) return `${body})`
  return scheme.endsWith('Plain') ? body : `${body}.`
}

/** Bullets of symbol fonts are positions in them; where the font is missing, the character that it would show is drawn instead. */
function bulletOf({ char, font = '' }: Bullet, style: TextStyle, { metrics }: TextSetting): Pick<ListMarker, 'text' | 'style'> {
  const text = char || DEFAULT_BULLET
  if (font === '' || THEME_FONT.test(font)) return { text, style }
  const bulletStyle = { ...style, fontFamily: font }
  if (!SYMBOL_BULLETS.test(font)) return { text, style: bulletStyle }
  if (metrics.substituted?.(bulletStyle)) return { text: decodeSymbolText(font, text) ?? DEFAULT_BULLET, style }
  const code = text.codePointAt(0)!
  return { text: code >= 32 && code <= 255 ? String.fromCharCode(0xf000 + code) : text, style: bulletStyle }
}

/** a to z, then aa, ab and so on. */
function toAlpha(value: number): string {
  let letters = ''
  for (let rest = value; rest > 0; rest = Math.floor((rest - 1) / 26)) letters = String.fromCharCode(97 + ((rest - 1) % 26)) + letters
  return letters
}

function circled(value: number, isBlack: boolean): string {
  if (value < 1 || value > 20) return String(value)
  const first = !isBlack ? 0x2460 : value <= 10 ? 0x2776 : 0x24eb - 10
  return String.fromCharCode(first + value - 1)
}
