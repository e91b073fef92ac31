// What the families are like that documents name, and which others stand in for them where they are not installed.

import { fontNameKey } from './font-names'

/** Made as wide, letter by letter, so that lines break alike. */
const SAME_WIDTHS = byKey([
  [
    ['Arial', 'Helvetica'],
    ['Liberation Sans', 'Arimo'],
  ],
  [
    ['Times New Roman', 'Times'],
    ['Liberation Serif', 'Tinos'],
  ],
  [
    ['Courier New', 'Courier'],
    ['Liberation Mono', 'Cousine'],
  ],
  [['Calibri', 'Calibri Light'], ['Carlito']],
  [['Cambria'], ['Caladea']],
  [['Arial Narrow'], ['Liberation Sans Narrow']],
  [['Georgia'], ['Gelasio']],
])

/** Of a similar look. */
const ALIKE = byKey([
  [['Aptos'], ['Carlito']],
  [['Garamond'], ['EB Garamond']],
  [['Book Antiqua'], ['Palatino Linotype', 'P052']],
  [['Palatino Linotype'], ['P052']],
  [['Century Gothic'], ['URW Gothic']],
  [['Verdana'], ['DejaVu Sans']],
  [['Tahoma'], ['DejaVu Sans Condensed', 'DejaVu Sans']],
])

/** "Unicode" is no code, and Monotype a maker of all kinds. */
const MONO = /mono(?!type)|courier|consol|menlo|monaco|(?<!uni)code|typewriter/i
const SANS = /sans/i
const SERIF =
  /serif|roman|times|cambria|constantia|garamond|georgia|playfair|didot|bodoni|bookman|baskerville|caslon|century(?! gothic)|palatino|antiqua|minion|lora|merriweather|crimson|spectral|charter|literata|song|songti|宋|mincho|明朝|ming|batang|바탕|myeongjo|명조|gungsuh|궁서|細明|標楷|儷宋/i

const GENERIC = { mono: 'monospace', serif: 'serif', sans: 'sans-serif' }

/** The best first. */
export function familiesOfSameWidths(family: string): readonly string[] {
  return SAME_WIDTHS.get(fontNameKey(family)) ?? []
}

/** The best first; those of the same widths are not among them. */
export function familiesAlike(family: string): readonly string[] {
  return ALIKE.get(fontNameKey(family)) ?? []
}

export function classifyFamily(family: string): 'mono' | 'serif' | 'sans' {
  if (MONO.test(family)) return 'mono'
  return SERIF.test(family) && !SANS.test(family) ? 'serif' : 'sans'
}

/** Families for a style sheet, each before what stands in for it. Nothing when no family is named. */
export function fontStack(families: readonly (string | undefined)[]): string | undefined {
  const named = families.filter(family => family !== undefined && family !== '') as string[]
  const [first] = named
  if (first === undefined) return undefined
  const all = named.flatMap(family => [family, ...familiesOfSameWidths(family), ...familiesAlike(family)])
  return [...[...new Set(all)].map(quoted), GENERIC[classifyFamily(first)]].join(',')
}

function quoted(family: string): string {
  return `'${family.replace(/['\\\n]/g, character => `\\${character.codePointAt(0)!.toString(16)} `)}'`
}

function byKey(rows: readonly (readonly [families: readonly string[], others: readonly string[]])[]): Map<string, readonly string[]> {
  return new Map(rows.flatMap(([families, others]) => families.map(family => [fontNameKey(family), others] as const)))
}
