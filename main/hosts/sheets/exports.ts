// The sheet as a PDF, on paper and as text. The page draws or writes it; here it gets its place.

import { PAPERS } from '../../../common'
import { choosePdfPlace, longTask, mergePdfs, printPdf, readBackText, replaceFile, savePdf, type KnownFile, type LongTask } from '../shared'
import { tm, type EditorShell, tellWriteFailure } from '../../shell'
import type { WorkbookExportCsvRequest, WorkbookExportPdfRequest } from '../../xlsx/contract'
import { markedUtf8 } from '../../xlsx/csv'
import type { CsvExportResult, CsvSaveChoice } from './channels'
import type { SheetsContext, SheetsView } from './context'
import { tSheets, type SheetsTextKey } from './texts'

/**
 * Bytes of the parts of one document. Ten thousand pages of text take a tenth of it; a page that was taken over could else fill the memory.
 */
const MOST_PRINTED_BYTES = 500_000_000

export async function askForPdfPlace({ shell }: SheetsContext, { page, chosenPlaces }: SheetsView, name: string): Promise<string | null> {
  const path = await choosePdfPlace(shell, page, name)
  if (path !== undefined) chosenPlaces.pdf.add(path)
  return path ?? null
}

/** Fails when the user stops it, so that no PDF lacks pages. */
export async function printPart({ shell }: SheetsContext, view: SheetsView, id: string, request: WorkbookExportPdfRequest): Promise<void> {
  const pdf = await longTask(view.page, task => pdfOf(shell, request, task))
  if (!pdf) throw new Error('stopped')
  const pdfs = view.printed?.id === id ? [...view.printed.pdfs, pdf] : [pdf]
  delete view.printed
  if (pdfs.reduce((sum, { length }) => sum + length, 0) > MOST_PRINTED_BYTES) throw new Error('the pages are too large')
  view.printed = { id, pdfs }
}

/** Answers the path; nothing when the user cancelled. */
export async function exportPdf(
  { shell }: SheetsContext,
  view: SheetsView,
  request: WorkbookExportPdfRequest,
  place: string,
): Promise<string | null> {
  const path = view.chosenPlaces.pdf.delete(place) ? place : undefined
  return (await savePdf(shell, view.page, request.fileName, task => wholePdf(shell, view, request, task), path)) ?? null
}

export async function printOnPaper({ shell }: SheetsContext, view: SheetsView, request: WorkbookExportPdfRequest): Promise<boolean> {
  return printPdf(shell, view.page, request.fileName, task => wholePdf(shell, view, request, task))
}

async function wholePdf(shell: EditorShell, view: SheetsView, request: WorkbookExportPdfRequest, task: LongTask): Promise<Uint8Array> {
  const { printingId, fileName } = request
  const { printed } = view
  delete view.printed
  if (printingId === undefined) return pdfOf(shell, request, task)
  if (printed?.id !== printingId) throw new Error('the first pages are missing')
  return mergePdfs([...printed.pdfs, await pdfOf(shell, request, task)], fileName, task.signal)
}

function pdfOf({ runtime }: EditorShell, request: WorkbookExportPdfRequest, { signal }: LongTask): Promise<Uint8Array> {
  const { html, fileName, pageSize, landscape, margins, scale, headerTemplate, footerTemplate } = request
  return runtime.printing.toPdf(html, {
    title: fileName,
    paper: typeof pageSize === 'string' ? PAPERS[pageSize] : pageSize,
    isLandscape: landscape,
    margin: margins,
    scale,
    // Each cell would be told as a text of its own: ten times the size, twice the time.
    isTagged: false,
    header: headerTemplate,
    footer: footerTemplate,
    signal,
  })
}

export async function exportCsv(context: SheetsContext, view: SheetsView, request: WorkbookExportCsvRequest): Promise<CsvExportResult> {
  if (request.hasFormulas) {
    const choice = await askAboutCsv(context, view, ['csvFormulaLossMsg', 'csvFormulaLossDetail'], ['xlsx', 'csv'])
    if (choice !== 'csv') return { canceled: true, ...(choice === 'xlsx' && { saveAsXlsxInstead: true }) }
  }
  const path = await placeForCsv(context, view, request)
  if (path === undefined) return { canceled: true }
  const written: KnownFile = {}
  const write = () =>
    replaceFile(path, written, {
      makeBytes: async () => markedUtf8(request.content),
      readBack: bytes => readBackText(bytes, `\ufeff${request.content}`),
      whenChanged: async () => true,
    })
  await view.file.inTurn(write, path).catch(tellWriteFailure)
  // The next save does not take this for the work of others.
  if (path === view.path) view.file.shows(written.diskState!)
  return { canceled: false, path }
}

/** The one that the user has chosen in a save, or in a dialog of its own. */
async function placeForCsv(
  { shell }: SheetsContext,
  { page, chosenPlaces }: SheetsView,
  { fileName, activeSheetName, targetPath }: WorkbookExportCsvRequest,
): Promise<string | undefined> {
  if (targetPath !== undefined && chosenPlaces.csv.delete(targetPath)) return targetPath
  const title = activeSheetName === undefined ? undefined : tSheets('csvActiveSheetOnlyNotice', { name: activeSheetName })
  const filters = [{ name: tSheets('filterCsv'), extensions: ['csv'] }]
  return shell.fileDialogs.saveDocument({ title, startPath: fileName, filters }, page)
}

export function askCsvFormat(context: SheetsContext, view: SheetsView): Promise<CsvSaveChoice> {
  return askAboutCsv(context, view, ['csvKeepFormatMsg', 'csvKeepFormatDetail'], ['csv', 'xlsx'])
}

const CSV_BUTTONS = { csv: 'csvContinueBtn', xlsx: 'csvKeepXlsxBtn' } as const

async function askAboutCsv(
  { shell }: SheetsContext,
  { page }: SheetsView,
  [message, detail]: readonly [SheetsTextKey, SheetsTextKey],
  choices: readonly ('csv' | 'xlsx')[],
): Promise<CsvSaveChoice> {
  const answer = await shell.runtime.dialogs.message(page.window, {
    type: 'warning',
    message: tSheets(message),
    detail: tSheets(detail),
    buttons: [...choices.map(choice => tSheets(CSV_BUTTONS[choice])), tm('cancel')],
    defaultButton: 0,
    cancelButton: choices.length,
  })
  return choices[answer] ?? 'cancel'
}
