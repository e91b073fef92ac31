// Exact values in the HTML that other spreadsheets copy. The texts beside them are written for the eyes, in the language of that program: "12,500"
// may be twelve and a half there.

import { numberSeparators, ownEntry, tableOf, type Lang } from '../../../common'
import type { CarriedCell } from './carried-cell'

/** As formats of the other program are written: by the lower ten bits of the language's number, with their letters for days and years. */
const LANGUAGES = tableOf<{ lang: Lang; day?: string; year?: string }>({
  1: { lang: 'ar' },
  7: { lang: 'de', day: 'T', year: 'J' },
  10: { lang: 'es', year: 'A' },
  12: { lang: 'fr', day: 'J', year: 'A' },
  16: { lang: 'it', day: 'G', year: 'A' },
  19: { lang: 'nl', year: 'J' },
  21: { lang: 'pl', year: 'R' },
  22: { lang: 'pt', year: 'A' },
  25: { lang: 'ru', day: 'Д', year: 'Г' },
  33: { lang: 'id' },
})
/** Texts, colours and the like, and characters that stand for themselves. */
const AS_IT_STANDS = /"[^"]*"|\[[^\]]*\]|\\./
const WORD = /^\p{L}+$/u

/** Undefined for a cell whose text is all that is known. */
export function exactValueOf(cell: HTMLElement): CarriedCell | undefined {
  const [stored, format = ''] = ['sdval', 'sdnum'].map(name => cell.getAttribute(name) ?? undefined)
  if (stored !== undefined) return numberCell(stored, formatCode(format))
  const bare = cell.getAttribute('x:num')
  if (bare) return numberCell(bare)
  const { sheetsValue, sheetsNumberformat } = cell.dataset
  const value = sheetsValue === undefined ? undefined : entryOf(sheetsValue, '3')
  const pattern = sheetsNumberformat === undefined ? undefined : entryOf(sheetsNumberformat, '2')
  return typeof value === 'number' ? numberCell(String(value), typeof pattern === 'string' ? pattern : undefined) : undefined
}

function numberCell(text: string, numberFormat?: string): CarriedCell | undefined {
  const value = Number(text)
  return text.trim() === '' || !Number.isFinite(value) ? undefined : { value, ...(numberFormat && { numberFormat }) }
}

/** "1033;2070;DD/MM/AAAA": the languages of the program and of the format, and the format in the second one, or in the first where that is 0. */
function formatCode(told: string): string | undefined {
  const [, program = '', own = '', code = ''] = /^(\d+);(\d*);?(.*)$/s.exec(told) ?? []
  if (code === '' || WORD.test(code)) return undefined
  const language = ownEntry(LANGUAGES, String((Number(own) || Number(program)) & 0x3ff))
  if (!language) return code
  const { decimal } = numberSeparators(language.lang)
  return code
    .split(new RegExp(`(${AS_IT_STANDS.source})`))
    .map((piece, at) => {
      if (at % 2 === 1) return piece
      const letters = piece
        .replaceAll(language.year ?? 'Y', '\u0001')
        .replaceAll(language.day ?? 'D', 'D')
        .replaceAll('\u0001', 'Y')
      // Between digits alone: dates are written with points too.
      return decimal === ',' ? letters.replaceAll(/(?<=[#0?])[.,\s](?=[#0?])/g, sign => (sign === ',' ? '.' : ',')) : letters
    })
    .join('')
}

function entryOf(json: string, name: string): unknown {
  try {
    return ownEntry(JSON.parse(json) as Record<string, unknown>, name)
  } catch {
    return undefined
  }
}
