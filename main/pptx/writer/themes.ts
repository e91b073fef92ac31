// New colours and fonts for a whole presentation. What slides say in colours of the theme follows by itself; plain colours are moved
// to the new palette: greys by their lightness, all others by their hue.

import { ACCENT_SLOTS, THEME_SLOTS, fromHsl, hexRgb, rgbHex, toHsl, type Hsl, type ThemeColorSlot } from '../../office-graphics/colors'
import { editChild, editFirst, element, setAttrs } from '../../office-graphics/markup'
import type { OpenedDeck } from '../model'
import { hex6 } from './shapes/colors'

export interface ThemeSpec {
  name: string
  /** With or without "#". */
  colors: Readonly<Partial<Record<ThemeColorSlot, string>>>
  majorFont?: string
  minorFont?: string
}

const SCHEME_ORDER = [...THEME_SLOTS.map(key => `a:${key}`), 'a:extLst']

const THEME_PART = /^ppt\/theme\/theme\d+\.xml$/
/** Marked text stays as it was marked, so that it can be read. */
const SRGB = /(?<!<a:highlight>\s*)(<a:srgbClr val=")([0-9a-fA-F]{6})(?=")/g

/** Greys, and what is nearly white or black, go by lightness to the first of these slots that they reach. */
const NEUTRALS = [
  { slot: 'lt1', above: 0.85 },
  { slot: 'lt2', above: 0.55 },
  { slot: 'dk2', above: 0.28 },
  { slot: 'dk1', above: -1 },
] as const

/** Of 255. */
const MOST_ROUNDING = 2
/** Degrees of 360. Colours this near to each other stay together. */
const SAME_HUE = 35

/** Answers how many theme parts changed. The slides have to be read again to show it. */
export function applyThemeToArchive({ archive }: OpenedDeck, spec: ThemeSpec): number {
  const themes = [...archive.entries.keys()].filter(path => THEME_PART.test(path))
  return themes.filter(path => {
    const old = archive.readText(path)!
    const patched = patchThemeXml(old, spec)
    if (patched !== old) archive.writeText(path, patched)
    return patched !== old
  }).length
}

/** Works on the slides in the package, so edits have to be committed before. Answers how many colours have a new one. */
export function remapDeckColors({ deck, archive }: OpenedDeck, spec: ThemeSpec): number {
  const slides = deck.slides.map(({ path }) => ({ path, xml: archive.readText(path) ?? '' }))
  const colors = buildColorMap(
    slides.flatMap(({ xml }) => Array.from(xml.matchAll(SRGB), ([, , color]) => color!.toUpperCase())),
    spec,
  )
  if (colors.size === 0) return 0
  for (const { path, xml } of slides) {
    const recolored = xml.replace(SRGB, (whole, tag: string, color: string) => {
      const target = colors.get(color.toUpperCase())
      return target ? tag + target : whole
    })
    if (recolored !== xml) archive.writeText(path, recolored)
  }
  return colors.size
}

function patchThemeXml(xml: string, { name, colors, majorFont, minorFont }: ThemeSpec): string {
  const recolored = editFirst(xml, 'a:clrScheme', scheme =>
    THEME_SLOTS.reduce(
      (edited, key) => {
        const color = colors[key]
        const slot = color && element(`a:${key}`, {}, element('a:srgbClr', { val: hex6(color) }))
        return slot ? editChild(edited, SCHEME_ORDER, `a:${key}`, () => slot) : edited
      },
      setAttrs(scheme, { name }),
    ),
  )
  return withTypeface(withTypeface(recolored, 'a:majorFont', majorFont), 'a:minorFont', minorFont)
}

/** The old font's shape (`panose`) would mislead programs that lack the new one. */
function withTypeface(xml: string, font: string, typeface: string | undefined): string {
  if (!typeface) return xml
  return editFirst(xml, font, fonts => editFirst(fonts, 'a:latin', latin => setAttrs(latin, { typeface, panose: null })))
}

/** `uses` names a colour as often as it is used: the most frequent hues get the first accents. */
function buildColorMap(uses: readonly string[], { colors }: ThemeSpec): Map<string, string> {
  const counts = new Map<string, number>()
  for (const color of uses) counts.set(color, (counts.get(color) ?? 0) + 1)
  const byUse = [...counts.entries()].toSorted(([a, countA], [b, countB]) => countB - countA || (a < b ? -1 : 1)).map(([color]) => color)
  const accents = ACCENT_SLOTS.flatMap(key => (colors[key] ? hslOf(colors[key]) : []))
  const hues: number[] = []
  const own = Object.values(colors).map(hex6)
  const inAccent = (accent: Hsl, lightness: number): string => rgbHex(fromHsl({ ...accent, lightness }))
  const targetOf = (color: string): string => {
    const { hue, saturation, lightness } = hslOf(color)
    // What the same palette has given before stays.
    const isOwn = own.includes(color) || accents.some(accent => isAlmost(inAccent(accent, lightness), color))
    if (saturation < 0.15 || lightness > 0.95 || lightness < 0.07) {
      if (isOwn) return color
      const { slot } = NEUTRALS.find(({ above }) => lightness > above)!
      return hex6(colors[slot] ?? (lightness > 0.5 ? 'FFFFFF' : '000000'))
    }
    if (accents.length === 0) return color
    let cluster = hues.findIndex(other => hueDistance(other, hue) <= SAME_HUE)
    if (cluster < 0) cluster = hues.push(hue) - 1
    return isOwn ? color : inAccent(accents[cluster % accents.length]!, lightness)
  }
  return new Map(byUse.map(color => [color, targetOf(color)] as const).filter(([color, target]) => color !== target))
}

/** Lightness is rounded with the colour. */
function isAlmost(one: string, other: string): boolean {
  const [a, b] = [hexRgb(one), hexRgb(other)]
  return a !== undefined && b !== undefined && a.every((part, at) => Math.abs(part - b[at]!) <= MOST_ROUNDING)
}

function hslOf(color: string): Hsl {
  return toHsl(hexRgb(hex6(color)) ?? [0, 0, 0])
}

/** Degrees between hues, which are sixths of the circle. */
function hueDistance(one: number, other: number): number {
  const distance = (Math.abs(one - other) * 60) % 360
  return distance > 180 ? 360 - distance : distance
}
