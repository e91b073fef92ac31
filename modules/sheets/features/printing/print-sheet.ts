// The shown sheet as a PDF and on paper.

import { ToldError } from '../../../../common'
import type { WorkbookExportPdfRequest } from '../../../../main/xlsx/contract'
import { showMessage } from '../../../../page/ui'
import { output, type LongTask } from '../../../editor'
import { dateAndTime } from '../../entry/date-and-time'
import type { SheetLines } from '../../grid/sheet-lines'
import type { Sheet } from '../../model/workbook'
import type { Desk } from '../../desk/desk'
import { PrintSurface } from './print-surface'
import { printedArea } from './printed-area'

const PX_PER_INCH = 96
/** What a request may hold, with some room for what lies around the page. Only pictures make one so long. */
const LONGEST_PAGE = 19_000_000
/** Longer sheets are printed in parts of about fifty pages, each while the next is drawn. */
const PART = 4_000_000

export async function printSurface(
  { editor, place, session, rules }: Desk,
  sheet: Sheet,
  lines: SheetLines,
  hasLinks = false,
): Promise<PrintSurface> {
  const words = { fileName: session.title, sheetName: sheet.name, ...dateAndTime(rules(), editor.format) }
  const { measure } = place!.grid
  const area = await printedArea(editor, sheet, lines, measure)
  return new PrintSurface({ editor, sheet, lines, measure, words, area, hasLinks })
}

export function exportPdf(desk: Desk): Promise<void> {
  const { api } = desk.editor
  let place: string | null
  return send(desk, 'exportPdf', {
    // Whoever types the name at once is not to wait for the pages.
    mayBegin: async name => (place = await api.choosePdfPlace(name)) !== null,
    deliver: request => api.exportPdf(request, place!),
  })
}

export function print(desk: Desk): Promise<void> {
  return send(desk, 'print', { mayBegin: async () => true, deliver: request => desk.editor.api.print(request) })
}

interface Road {
  mayBegin: (fileName: string) => Promise<boolean>
  deliver: (request: WorkbookExportPdfRequest) => Promise<unknown>
}

async function send(desk: Desk, title: 'exportPdf' | 'print', { mayBegin, deliver }: Road): Promise<void> {
  const { editor, entry, place, session, t } = desk
  if (!place || !entry.commit()) return
  const fileName = session.title || t('sheet')
  let surface: PrintSurface
  const prepare = async (): Promise<boolean> => {
    surface = await printSurface(desk, editor.sheet, place.grid.linesOf(editor.sheet), true)
    if (surface.count > 0) return mayBegin(fileName)
    showMessage(t('nothingToPrint'))
    return false
  }
  const work = async (task: LongTask): Promise<void> => {
    const request = {
      fileName,
      landscape: false,
      pageSize: { width: surface.width / PX_PER_INCH, height: surface.height / PX_PER_INCH },
      margins: { top: 0, bottom: 0, left: 0, right: 0 },
      scale: 1,
    }
    await deliver(await lastPart(desk, surface, request, task))
  }
  await output(title, work, { isModal: true, mayBegin: prepare })
}

/** The pages that are left when all others have been printed. */
async function lastPart(
  { t, editor: { api } }: Desk,
  surface: PrintSurface,
  request: Omit<WorkbookExportPdfRequest, 'html'>,
  { signal, tell }: LongTask,
): Promise<WorkbookExportPdfRequest> {
  const { width, height, count } = surface
  const printingId = crypto.randomUUID()
  let printing: Promise<void> | undefined
  let pages: string[] = []
  let length = 0
  for (let index = 0; index < count; index++) {
    tell(index, count)
    const { svg } = await surface.draw(index)
    signal.throwIfAborted()
    const page = `<section><svg xmlns="http://www.w3.org/2000/svg" direction="ltr" viewBox="0 0 ${width} ${height}">${svg}</svg></section>`
    if (page.length > LONGEST_PAGE) throw new ToldError(t('picturesTooLarge'))
    if (length > 0 && length + page.length > PART) {
      await printing
      signal.throwIfAborted()
      printing = api.printPart(printingId, { ...request, html: documentOf(pages, surface) })
      // Whoever waits for it next hears of a failure.
      printing.catch(() => undefined)
      pages = []
      length = 0
    }
    pages.push(page)
    length += page.length
  }
  await printing
  signal.throwIfAborted()
  tell(count, count)
  return { ...request, ...(printing && { printingId }), html: documentOf(pages, surface) }
}

function documentOf(pages: readonly string[], { width, height }: PrintSurface): string {
  // A page that is as high as the paper may run over to the next by a rounding error.
  const style = `@page{margin:0}body{margin:0}section{width:${width}px;height:${height - 1}px;overflow:hidden}section+section{break-before:page}svg{display:block;width:${width}px;height:${height}px}`
  return `<!doctype html><meta charset="utf-8"><style>${style}</style>${pages.join('')}`
}
