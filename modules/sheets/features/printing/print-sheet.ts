// The shown sheet as a PDF and on paper.

import { errorText } from '../../../../common'
import type { WorkbookExportPdfRequest } from '../../../../main/xlsx/contract'
import { showMessage } from '../../../../page/ui'
import { dateAndTime } from '../../entry/date-and-time'
import type { SheetLines } from '../../grid/sheet-lines'
import type { Sheet } from '../../model/workbook'
import type { Desk } from '../../desk/desk'
import { PrintSurface } from './print-surface'
import { printedArea } from './printed-area'

const PX_PER_INCH = 96
/** What a request may hold, with some room for what lies around the pages. */
const LONGEST_HTML = 19_000_000

export async function printSurface({ editor, place, session, rules }: Desk, sheet: Sheet, lines: SheetLines): Promise<PrintSurface> {
  const words = { fileName: session.title, sheetName: sheet.name, ...dateAndTime(rules(), editor.format) }
  const { measure } = place!.grid
  const area = await printedArea(editor, sheet, lines, measure)
  return new PrintSurface({ editor, sheet, lines, measure, words, area })
}

export function exportPdf(desk: Desk): Promise<void> {
  return send(desk, request => desk.editor.api.exportPdf(request))
}

export function print(desk: Desk): Promise<void> {
  return send(desk, request => desk.editor.api.print(request))
}

async function send(desk: Desk, deliver: (request: WorkbookExportPdfRequest) => Promise<unknown>): Promise<void> {
  const { editor, entry, place, session, printing, t } = desk
  if (!place || !entry.commit() || printing.snapshot.total > 0) return
  // Until the pages are counted: a second key would print them twice.
  printing.change({ done: 0, total: 1 })
  try {
    const surface = await printSurface(desk, editor.sheet, place.grid.linesOf(editor.sheet))
    if (surface.count === 0) return showMessage(t('nothingToPrint'))
    const html = await pagesHtml(desk, surface)
    if (html === undefined) return
    await deliver({
      fileName: session.title || t('sheet'),
      html,
      landscape: false,
      pageSize: { width: surface.width / PX_PER_INCH, height: surface.height / PX_PER_INCH },
      margins: { top: 0, bottom: 0, left: 0, right: 0 },
      scale: 1,
    })
  } catch (error) {
    showMessage(t('notPrinted', { error: errorText(error) }))
  } finally {
    printing.change({ done: 0, total: 0 })
  }
}

/** Undefined when the user has stopped it. */
async function pagesHtml({ printing, t }: Desk, surface: PrintSurface): Promise<string | undefined> {
  const { width, height, count } = surface
  const pages: string[] = []
  let length = 0
  printing.change({ done: 0, total: count })
  for (let index = 0; index < count; index++) {
    const { svg } = await surface.draw(index)
    if (printing.snapshot.total === 0) return undefined
    const page = `<section><svg xmlns="http://www.w3.org/2000/svg" direction="ltr" viewBox="0 0 ${width} ${height}">${svg}</svg></section>`
    length += page.length
    if (length > LONGEST_HTML) throw new Error(t('tooManyPages'))
    pages.push(page)
    printing.change({ done: index + 1 })
  }
  // A page that is as high as the paper may run over to the next by a rounding error.
  const style = `@page{margin:0}body{margin:0}section{width:${width}px;height:${height - 1}px;overflow:hidden}section+section{break-before:page}svg{display:block;width:${width}px;height:${height}px}`
  return `<!doctype html><meta charset="utf-8"><style>${style}</style>${pages.join('')}`
}
