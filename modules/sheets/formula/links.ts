// Where cells lead to: a page outside, or cells of this workbook.

import type { WorkbookStyleEdit } from '../../../main/xlsx/contract'
import type { Book } from '../book/book'
import { themeColors } from '../book/theme'
import { formulaTokens } from './tokens'
import { linkNow, type Place } from '../model/steps'
import type { Sheet } from '../model/workbook'
import { contains } from '../model/selection'

const LINK_SLOT = 10
/** "report.pdf" is no website. Of some endings, such as "zip" and "md", there are websites, which anybody can have. */
const FILE_NAME =
  /^(?!www\.)[^/]*\.(?:7z|bat|bmp|cmd|csv|docx?|eml|exe|gif|html?|jpe?g|js|json|lnk|md|mov|mp[34]|msg|od[pst]|pdf|png|pptx?|ps1|py|rar|rtf|sh|svg|tiff?|txt|vbs|xls[bmx]?|xml|zip)$/i

/** A target in this workbook begins with "#". */
export function linkAt(book: Book, sheet: Sheet, { row, column }: Place): string | undefined {
  const place = { row: sheet.rows.idAt(row), column: sheet.columns.idAt(column) }
  const changed = sheet.cells.get(place.row, place.column)?.link
  const { steps } = book.workbook
  if (changed !== undefined) return changed ? linkNow(changed, steps, sheet.id) : undefined
  const inFile = book.fileSheet(sheet)?.hyperlinks.find(({ range }) => contains(range, place))
  return inFile && linkNow({ target: inFile.target, steps: 0 }, steps, sheet.id)
}

/** Where a formula leads, as a formula of its own: the first argument of its HYPERLINK, which may stand inside of others. */
export function linkFormulaAt(book: Book, sheet: Sheet, place: Place): string | undefined {
  const { formula } = book.cell(sheet, place)
  return formula && addressIn(book.formula(sheet, formula))
}

export function addressIn(formula: string): string | undefined {
  if (!/HYPERLINK\(/i.test(formula)) return undefined
  const tokens = formulaTokens(formula)
  const call = tokens.findIndex(({ kind, from, to }) => kind === 'function' && /^HYPERLINK$/i.test(formula.slice(from, to)))
  if (call < 0) return undefined
  const [open, ...given] = tokens.slice(call + 1)
  let depth = 0
  const end = given.find(({ kind }) => {
    if (depth === 0 && (kind === 'separator' || kind === 'close')) return true
    depth += kind === 'open' ? 1 : kind === 'close' ? -1 : 0
    return false
  })
  return end && formula.slice(open!.to, end.from).trim()
}

/** People leave out how an address begins. Undefined for what is none. */
export function wholeAddress(written: string): string | undefined {
  const address = written.trim()
  if (/^[a-z][a-z\d+.-]*:/i.test(address)) return URL.canParse(address) ? address : undefined
  if (/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(address)) return `mailto:${address}`
  return /^[^\s/\\]+\.[^\s/\\]{2,}(?:\/\S*)?$/.test(address) && !FILE_NAME.test(address) ? `https://${address}` : undefined
}

export function linkStyle(book: Book): WorkbookStyleEdit {
  return { underline: true, fontColor: themeColors(book)[LINK_SLOT]!.toLowerCase() }
}
