// Fonts that documents name, and what stands in for them where they are not installed.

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
  verdana: ['DejaVu Sans'],
  tahoma: ['DejaVu Sans Condensed', 'DejaVu Sans'],
}

const SERIF = /times|serif|roman|cambria|georgia|garamond|antiqua|palatino|bookman|minion|century schoolbook|song|ming|mincho/i
const MONOSPACED = /courier|consolas|mono|menlo/i

/** Nothing when no family is named. */
export function fontStack(families: readonly (string | undefined)[]): string | undefined {
  const named = [...new Set(families.filter(family => family !== undefined && family !== ''))] as string[]
  const [first] = named
  if (first === undefined) return undefined
  const all = named.flatMap(family => [family, ...(SUBSTITUTES[family.toLowerCase()] ?? [])])
  const generic = MONOSPACED.test(first) ? 'monospace' : SERIF.test(first) && !/sans/i.test(first) ? 'serif' : 'sans-serif'
  return [...new Set(all)].map(family => `'${family.replaceAll(/['\\\n]/g, '')}'`).join(',') + `,${generic}`
}
