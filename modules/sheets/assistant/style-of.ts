// Checks what the model gave as a style. Loaded when it first gives one, because no other part of the page needs the library for schemas.

import { workbookStyleEditSchema, type WorkbookStyleEdit } from '../../../main/xlsx/contract'

/** `form` tells the model what would have been taken. */
export function styleOf(given: unknown, form: string): WorkbookStyleEdit {
  const { data, error } = workbookStyleEditSchema.safeParse(given)
  if (data?.numberFormat && isForeign(data.numberFormat)) {
    throw new Error(
      `"${data.numberFormat}" is no English number format. Write it as "#,##0.00 €" or "dd/mm/yyyy", and words as '0 "days"': the user sees his own signs`,
    )
  }
  if (data) return data
  const wrong = error!.issues.map(({ path, message }) => [...path, message].join(': '))
  throw new Error(`${wrong.join('; ')}. A style is ${form}`)
}

/** "#.##0,00" and "dd/mm/aaaa" mean something else, and show "1705,1000" for an amount; "EUR" alone shows that in place of it. */
function isForeign(numberFormat: string): boolean {
  const signs = numberFormat.replaceAll(/"[^"]*"|\\.|_.|\*.|\[[^\]]*\]/g, ' ')
  const words = signs.replaceAll(/General|AM\/PM|A\/P|E[-+]|[dmyhs]+/gi, ' ')
  return /\.[#0?]*,[#0?]|,0{1,2}(?![#0?,])/.test(signs) || /\p{L}/u.test(words)
}
