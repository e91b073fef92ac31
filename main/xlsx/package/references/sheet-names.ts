// Names of sheets in formulas and links.

import { formulaWords } from './formula-text'

/** Something for each of some sheets. "data" names the sheet "Data": users type names that way, and programs keep them so. */
export class SheetMap<T> {
  readonly names: readonly string[]
  readonly #byKey: ReadonlyMap<string, T>

  constructor(entries: Iterable<readonly [name: string, value: T]>) {
    const list = [...entries]
    this.names = list.map(([name]) => name)
    this.#byKey = new Map(list.map(([name, value]) => [name.toLowerCase(), value]))
  }

  get(name: string): T | undefined {
    return this.#byKey.get(name.toLowerCase())
  }

  has(name: string): boolean {
    return this.#byKey.has(name.toLowerCase())
  }
}

/** From a sheet's name in the saved file to its new one. */
export type SheetRenames = SheetMap<string>

const BARE_NAME = /^[A-Za-z_][A-Za-z0-9_.]*$/
/** Bare, these would read as a cell, a truth value or a cell in the other notation. */
const LOOKS_LIKE_MORE = /^(?:[A-Za-z]{1,3}\d+|true|false|r\d*c\d*)$/i
const QUALIFIED = /^('(?:[^']|'')+'|[^'!]+)!/

/** As formulas write it before "!": bare where that is clear, else in apostrophes. */
export function formatSheetQualifier(name: string): string {
  return isBare(name) ? name : `'${name.replaceAll("'", "''")}'`
}

export function unquoteSheetName(qualifier: string): string {
  return qualifier.startsWith("'") ? qualifier.slice(1, -1).replaceAll("''", "'") : qualifier
}

/** Also before names ("Data!Rate") and in ranges of sheets ("Jan:Mar!A1"), which a rename would break as well. */
export function renameSheetInFormula(formula: string, renames: SheetRenames): string {
  return rewriteSheets(formula, sheets =>
    sheets.some(sheet => renames.has(sheet)) ? sheets.map(sheet => renames.get(sheet) ?? sheet) : undefined,
  )
}

/** Where a range of sheets begins or ends with the one that goes, its neighbour takes over. `order`: the names of all, as their tabs stand. */
export function withoutSheetInRanges(formula: string, gone: string, order: readonly string[]): string {
  const keys = order.map(name => name.toLowerCase())
  const isGone = (name: string): boolean => name.toLowerCase() === gone.toLowerCase()
  return rewriteSheets(formula, sheets => {
    const [first, last] = sheets.map(name => keys.indexOf(name.toLowerCase()))
    if (first === undefined || last === undefined || first < 0 || last < 0 || first === last || !sheets.some(isGone)) return undefined
    const inwards = first < last ? 1 : -1
    const [from, to] = isGone(sheets[0]!) ? [first + inwards, last] : [first, last - inwards]
    return from === to ? [order[from]!] : [order[from]!, order[to]!]
  })
}

/** `rewrite` gets one sheet, or the first and last of a range. What it does not answer stays. */
function rewriteSheets(formula: string, rewrite: (sheets: readonly string[]) => readonly string[] | undefined): string {
  let out = ''
  let copiedTo = 0
  for (const { from, to, kind } of formulaWords(formula)) {
    const sheets = kind === 'sheet' ? rewrite(sheetsOf(formula.slice(from, to - 1))) : undefined
    if (!sheets) continue
    out += `${formula.slice(copiedTo, from)}${formatSheets(sheets)}!`
    copiedTo = to
  }
  return copiedTo === 0 ? formula : out + formula.slice(copiedTo)
}

export function formulaReferencesSheet(formula: string, name: string): boolean {
  for (const { from, to, kind } of formulaWords(formula)) {
    if (kind === 'sheet' && sheetsOf(formula.slice(from, to - 1).toLowerCase()).includes(name.toLowerCase())) return true
  }
  return false
}

/** A place that a link leads to, such as "'Old Name'!A1". Null when it names none of these sheets. */
export function renameHyperlinkLocation(location: string, renames: SheetRenames): string | null {
  const found = QUALIFIED.exec(location)
  const renamed = found ? renames.get(unquoteSheetName(found[1]!)) : undefined
  return renamed === undefined ? null : `${formatSheetQualifier(renamed)}!${location.slice(found![0].length)}`
}

/** One sheet, or the first and last of a range: no sheet's name holds a ":". */
function sheetsOf(qualifier: string): string[] {
  return unquoteSheetName(qualifier).split(':')
}

function formatSheets(names: readonly string[]): string {
  return names.every(isBare) ? names.join(':') : `'${names.join(':').replaceAll("'", "''")}'`
}

function isBare(name: string): boolean {
  return BARE_NAME.test(name) && !LOOKS_LIKE_MORE.test(name)
}
