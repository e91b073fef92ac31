// The markers that list paragraphs show: they follow from the numbering definitions and from the items before.

import { decodeSymbolText, isSymbolFont, toSymbolPua } from '../symbols'
import { formatNumber } from './number-format'

export interface ListMarkerItem {
  /** Absent outside any list. */
  numId?: string
  ilvl: number
}

export interface NumberingLevel {
  numFmt: string
  /** A percent sign and a digit from 1 stand for the number of that level. */
  lvlText: string
  start: number
  /** An enumeration, with the format "custom" only. */
  customFormat?: string
  /** The markers of this level show the numbers of all levels as plain ones: "Article II" has a clause 2.1. */
  isLegal?: boolean
  /** Restarts below an item of this many levels or fewer; with 0 never. Usually below any shallower item. */
  restartsBelow?: number
  font?: string
  /** The language of numbers in words. */
  language?: string
}

export interface NumberingDef {
  /** Instances of one abstract definition count together. */
  abstractNumId: string
  levels: ReadonlyMap<number, NumberingLevel>
  startOverrides: ReadonlyMap<number, number>
}

export interface ListMarkerInfo {
  /** Text that any font can show. */
  text: string
  /** The exact glyph of a bullet in a symbol font. */
  symbolChar?: string
  symbolFont?: string
}

/** Word processors know nine levels; a file may name any. */
const LAST_LEVEL = 8
/** More than any application lets a user type; the rest of a longer text is left out of every marker. */
const MAX_LEVEL_TEXT = 255
/** Numbers of a marker, one for each level. Repeated ones would make every item of a long list a page of text. */
const MAX_NUMBERS = 9

const DEFAULT_BULLETS = ['•', '◦', '▪'] as const

/** What bullets mean that name a symbol's position without its font. */
const BULLET_GLYPHS = new Map([
  ['\uF0B7', '•'],
  ['\uF0A7', '▪'],
  ['\uF0D8', '➢'],
  ['\uF076', '❖'],
  ['\uF0FC', '✓'],
  ['o', '◦'],
])

/** For each item its marker, or nothing where its list or level is not defined. */
export function computeListMarkers(
  items: readonly ListMarkerItem[],
  definitions: ReadonlyMap<string, NumberingDef>,
): (string | undefined)[] {
  return computeListMarkerInfos(items, definitions).map(info => info?.text)
}

export function computeListMarkerInfos(
  items: readonly ListMarkerItem[],
  definitions: ReadonlyMap<string, NumberingDef>,
): (ListMarkerInfo | undefined)[] {
  const countersOf = new Map<string, (number | undefined)[]>()
  const usedOverrides = new Set<string>()

  return items.map(({ numId = '', ilvl }) => {
    const definition = definitions.get(numId)
    const depth = Math.max(0, ilvl)
    const level = depth <= LAST_LEVEL ? definition?.levels.get(depth) : undefined
    if (!definition || !level) return undefined
    if (level.numFmt === 'bullet') return bulletInfo(level, depth)

    const counters = countersOf.get(definition.abstractNumId) ?? []
    countersOf.set(definition.abstractNumId, counters)
    const takeOverride = (at: number): number | undefined => {
      const key = `${numId}:${at}`
      if (usedOverrides.has(key) || !definition.startOverrides.has(at)) return undefined
      usedOverrides.add(key)
      return definition.startOverrides.get(at)
    }
    for (let above = 0; above < depth; above++) counters[above] ??= takeOverride(above) ?? definition.levels.get(above)?.start ?? 1
    const previous = counters[depth]
    counters[depth] = takeOverride(depth) ?? (previous === undefined ? level.start : previous + 1)
    for (let below = depth + 1; below < counters.length; below++) {
      if (depth < (definition.levels.get(below)?.restartsBelow ?? below)) counters[below] = undefined
    }

    let numbers = 0
    const text = level.lvlText.slice(0, MAX_LEVEL_TEXT).replace(/%(\d)/g, (_, digit: string) => {
      if (++numbers > MAX_NUMBERS) return ''
      const named = definition.levels.get(Number(digit) - 1)
      const number = counters[Number(digit) - 1] ?? named?.start ?? 1
      if (level.isLegal) return formatNumber(number, named?.numFmt === 'decimalZero' ? 'decimalZero' : 'decimal')
      return formatNumber(number, named?.numFmt ?? 'decimal', named?.customFormat, named?.language)
    })
    return text || level.numFmt === 'none' ? { text } : undefined
  })
}

function bulletInfo({ font, lvlText }: NumberingLevel, depth: number): ListMarkerInfo {
  const isSymbol = isSymbolFont(font)
  const decoded = decodeSymbolText(font, lvlText)
  const glyph = decoded ?? BULLET_GLYPHS.get(lvlText) ?? lvlText
  const isUnknown = glyph === '' || /[\uE000-\uF8FF]/.test(glyph) || (isSymbol && decoded === undefined)
  const text = isUnknown ? DEFAULT_BULLETS[depth % DEFAULT_BULLETS.length]! : glyph
  return isSymbol ? { text, symbolChar: toSymbolPua(lvlText), symbolFont: font!.trim() } : { text }
}
