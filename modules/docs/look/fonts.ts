// Fonts that documents name, and what stands in for them where they are not installed.

import { lineHeights } from './font-heights'

/** Fonts of the same widths, so that lines break alike; then of a similar look. */
const SUBSTITUTES: Record<string, string[]> = {
  calibri: ['Carlito'],
  'calibri light': ['Carlito'],
  cambria: ['Caladea'],
  arial: ['Liberation Sans', 'Arimo'],
  helvetica: ['Liberation Sans', 'Arimo'],
  'arial narrow': ['Liberation Sans Narrow'],
  'times new roman': ['Liberation Serif', 'Tinos'],
  times: ['Liberation Serif', 'Tinos'],
  'courier new': ['Liberation Mono', 'Cousine'],
  georgia: ['Gelasio', 'Liberation Serif'],
  garamond: ['EB Garamond', 'Liberation Serif'],
  'book antiqua': ['Palatino Linotype', 'P052'],
  'palatino linotype': ['P052'],
  'century gothic': ['URW Gothic'],
  aptos: ['Carlito'],
}

const SERIF = /times|serif|roman|cambria|georgia|garamond|antiqua|palatino|bookman|minion|century schoolbook|song|ming|mincho/i
const MONOSPACED = /courier|consolas|mono|menlo/i

const LINE_RATIO = 1.17

/** Nothing when no family is named. */
export function fontStack(families: readonly (string | undefined)[]): string | undefined {
  const named = [...new Set(families.filter(family => family !== undefined && family !== ''))] as string[]
  const [first] = named
  if (first === undefined) return undefined
  const all = named.flatMap(family => [family, ...(SUBSTITUTES[family.toLowerCase()] ?? [])])
  const generic = MONOSPACED.test(first) ? 'monospace' : SERIF.test(first) && !/sans/i.test(first) ? 'serif' : 'sans-serif'
  return [...new Set(all)].map(family => `'${family.replaceAll(/['\\\n]/g, '')}'`).join(',') + `,${generic}`
}

/** The height of a plain line in sizes of the font; where the program does not know the font, as the browser finds it. */
export function lineRatios(page: Document): (family: string) => number {
  const known = new Map<string, number>()
  return family => {
    const ratio = known.get(family) ?? lineHeights.get(family) ?? measure(page, family)
    known.set(family, ratio)
    return ratio
  }
}

function measure(page: Document, family: string): number {
  const probe = page.createElement('div')
  probe.style.cssText = `position:absolute;visibility:hidden;white-space:pre;line-height:normal;font-size:100px;font-family:${fontStack([family])}`
  probe.textContent = 'x'
  page.body.append(probe)
  const height = probe.getBoundingClientRect().height
  probe.remove()
  return height > 0 ? Math.round(height * 10) / 1000 : LINE_RATIO
}
