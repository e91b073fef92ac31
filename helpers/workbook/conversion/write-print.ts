// Print settings of a converted worksheet. Some stand before its cells, the others after.

import type { WorkSheet } from '@e965/xlsx'
import { escapeXmlText } from '../../../main/office-graphics/xml'
import { LAST_COLUMN, LAST_ROW } from '../../../main/xlsx/contract'
import type { OldPrint } from './old-print'

/**
 * In inches, as the file format wants them.
 */
const USUAL_MARGINS = { left: 0.7, right: 0.7, top: 0.75, bottom: 0.75, header: 0.3, footer: 0.3 }

/**
 * Separate from the other settings because this element has to stand before the cells.
 */
export function writeFitToPage({ fitsPages }: OldPrint): string {
  return fitsPages ? '<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>' : ''
}

export function writePrint(print: OldPrint, margins: WorkSheet['!margins']): string {
  const { paperSize, scale, isPortrait, fitToWidth, fitToHeight, gridLines, headings, header, footer, rowBreaks, columnBreaks } = print
  // A margin that the sheet states replaces the usual one. Two are renamed, since the texts of
  // header and footer already use these names.
  const { left, right, top, bottom, header: above, footer: below } = { ...USUAL_MARGINS, ...margins }
  const options = `${headings ? ' headings="1"' : ''}${gridLines ? ' gridLines="1"' : ''}`
  // Values that equal the default of the format are left out. A scale is held between 10 and 400,
  // so 5 becomes 10, and 0 counts as not stated. A fit of 0 pages is written, as it means any
  // number of them.
  const setup = [
    paperSize && ` paperSize="${paperSize}"`,
    scale && scale !== 100 && ` scale="${Math.min(400, Math.max(10, scale))}"`,
    fitToWidth !== undefined && fitToWidth !== 1 && ` fitToWidth="${fitToWidth}"`,
    fitToHeight !== undefined && fitToHeight !== 1 && ` fitToHeight="${fitToHeight}"`,
    isPortrait !== undefined && ` orientation="${isPortrait ? 'portrait' : 'landscape'}"`,
  ].filter(Boolean)
  const texts = [header && `<oddHeader>${escapeXmlText(header)}</oddHeader>`, footer && `<oddFooter>${escapeXmlText(footer)}</oddFooter>`]
  // The order is that of the schema. Only the margins are written in any case; the rest appear if
  // there is something to say, and the filter removes the empty results.
  return [
    options && `<printOptions${options}/>`,
    `<pageMargins left="${left}" right="${right}" top="${top}" bottom="${bottom}" header="${above}" footer="${below}"/>`,
    setup.length > 0 && `<pageSetup${setup.join('')}/>`,
    texts.some(Boolean) && `<headerFooter>${texts.filter(Boolean).join('')}</headerFooter>`,
    writeBreaks('rowBreaks', rowBreaks, LAST_COLUMN),
    writeBreaks('colBreaks', columnBreaks, LAST_ROW),
  ]
    .filter(Boolean)
    .join('')
}

/**
 * A break between rows runs across the columns and one between columns runs down the rows, so the
 * caller passes the last index of the other direction. Both counts are equal because each break is
 * marked as manual.
 */
function writeBreaks(name: string, breaks: readonly number[] = [], last: number): string {
  const items = breaks.map(first => `<brk id="${first}" max="${last}" man="1"/>`)
  return items.length > 0 ? `<${name} count="${items.length}" manualBreakCount="${items.length}">${items.join('')}</${name}>` : ''
}
