// What the user should know of a conversion that went well.

import type { ConvertedPdf, OfficeFormat } from '../../../pdf/convert'
import { tExport, type ExportTextKey } from './texts'

/**
 * `scanned` is the detail for a document that is mostly scans, and takes no page numbers.
 * `message` and `detail` serve the other case, where single pages are listed.
 */
interface FormatTexts {
  scanned: ExportTextKey
  message: ExportTextKey
  detail: ExportTextKey
}

/** What the report says of pages that could not be rebuilt. */
const TEXTS: Record<OfficeFormat, FormatTexts> = {
  docx: { scanned: 'scannedWord', message: 'imagesMsg', detail: 'imagesDetail' },
  pptx: { scanned: 'scannedPowerPoint', message: 'imagesMsg', detail: 'imagesDetail' },
  xlsx: { scanned: 'scannedExcel', message: 'noticesMsg', detail: 'noticesDetail' },
}

/** Nothing when every page was rebuilt. */
export function closingReport(
  format: OfficeFormat,
  { pageResults }: Pick<ConvertedPdf, 'pageResults'>,
): { message: string; detail: string } | undefined {
  const texts = TEXTS[format]
  // Keeps the order of `pageResults`, on which the joining of neighbours in `inRows` depends.
  const pagesOf = (isMeant: (result: ConvertedPdf['pageResults'][number]) => boolean) => pageResults.filter(isMeant).map(({ page }) => page)
  const about = (key: ExportTextKey, pages: readonly number[]): string => tExport(key, { pages: inRows(pages), count: pages.length })
  const unread = pagesOf(({ status }) => status === 'scanned' || status === 'degraded')
  const recognised = pagesOf(({ status }) => status === 'ocr')
  const lost = pagesOf(result => result.hasLostContent === true)
  // Strictly more than half, and degraded pages do not count: 2 scanned of 4 is not enough, 3 of 5
  // is. No pages at all give false.
  const isScan = 2 * pageResults.filter(({ status }) => status === 'scanned').length > pageResults.length
  // The order decides which message leads. A scan silences the lists of unread and recognised
  // pages, but never that of lost content.
  const notes: readonly (readonly [applies: boolean, message: ExportTextKey, detail: string])[] = [
    [isScan, 'scannedMsg', tExport(texts.scanned)],
    [!isScan && unread.length > 0, texts.message, about(texts.detail, unread)],
    [!isScan && recognised.length > 0, 'ocrMsg', about('ocrDetail', recognised)],
    [lost.length > 0, 'lostMsg', about('lostDetail', lost)],
  ]
  const told = notes.filter(([applies]) => applies)
  // The first note that applies gives the message, and the details of all that apply follow each
  // other. With none, `told[0]` is undefined and so is the result.
  return told[0] && { message: tExport(told[0][1]), detail: told.map(([, , detail]) => detail).join('\n\n') }
}

/** "2, 4–9, 12": nobody reads hundreds of numbers. */
function inRows(pages: readonly number[]): string {
  const rows: [first: number, last: number][] = []
  for (const page of pages) {
    const row = rows.at(-1)
    // Lengthens the last row in place when the page follows it directly: 2, 4, 5, 6 gives [2, 2]
    // and [4, 6], written "2, 4–6". Pages out of order or repeated start a new row.
    if (row && row[1] === page - 1) row[1] = page
    else rows.push([page, page])
  }
  return rows.map(([first, last]) => (first === last ? `${first}` : `${first}–${last}`)).join(', ')
}
