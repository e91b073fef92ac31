// A PDF is exported as a document of another kind, which then opens in a tab of its own.

import { basename, parse } from 'node:path'
import { ToldError, errorCode, text } from '../../../../common'
import { answerPages, checked } from '../../../../runtime/channel-table'
import { extensionOf, readPlainFile, writeFileAtomic } from '../../../files'
import { PageRecords, longTask, openMade, saveThroughPage, tellMade, type LongTask } from '../../shared'
import { tm, writeFailureText } from '../../../shell'
import { convertPdf, type ConvertedPdf, type OfficeFormat } from '../../../pdf/convert'
import type { PdfContext, PdfView } from '../context'
import { PDF_PASSWORD_CHANNELS } from './channels'
import { closingReport } from './closing-report'
import { PasswordBox } from './password-box'
import { tExport, type ExportTextKey } from './texts'

/** The programs by whose names users know the formats. */
export const PROGRAMS = { docx: 'Word', pptx: 'PowerPoint', xlsx: 'Excel' } as const satisfies Record<OfficeFormat, string>

const FILTERS = { docx: 'filterWord', pptx: 'filterPpt', xlsx: 'filterExcel' } as const satisfies Record<OfficeFormat, string>

/** Failures that have a sentence of their own. */
const FAILURES = new Map<string | undefined, ExportTextKey>([
  ['corrupt', 'corrupt'],
  ['unsupported', 'unsupported'],
  ['too-large', 'tooMuch'],
])

/** One at a time. */
export class PdfExports {
  readonly #context: PdfContext
  readonly #passwordBoxes = new PageRecords<PasswordBox>()
  #running: AbortController | undefined

  constructor(context: PdfContext) {
    this.#context = context
    answerPages(context.shell.runtime.channels, PDF_PASSWORD_CHANNELS, this.#passwordBoxes, {
      getState: box => box.state,
      submit: checked([text], (box, password) => box.submit(password)),
      cancel: box => box.cancel(),
    })
  }

  /** Never fails: the user is told. Whatever ends it early leaves no file. `asked` is called once he has chosen the place. */
  async exportAs(format: OfficeFormat, view: PdfView, asked?: () => void): Promise<void> {
    if (this.#running) return this.#offerToStop(this.#running, format).finally(asked)
    const { shell } = this.#context
    const { window } = view.page
    const running = new AbortController()
    this.#running = running
    try {
      const path = await this.#choosePlace(format, view).finally(asked)
      if (path === undefined) return
      const converted = await longTask(
        view.page,
        task => this.#convert(format, view, running, task),
        withoutDots(tm('menuExportAs', { format: PROGRAMS[format] })),
      )
      if (!converted) return
      await writeFileAtomic(path, converted.bytes)
      tellMade(view.page, [path])
      const report = closingReport(format, converted)
      const open = (): Promise<void> => openMade(shell, view.page, path)
      if (!report) return await open()
      const isInFront = shell.isInFront(view.page)
      // Whoever has gone on to another document wants to know of which one this speaks.
      const detail = isInFront ? report.detail : `${basename(path)}\n\n${report.detail}`
      const leadsAway = isInFront ? { button: 0, run: open } : undefined
      await shell.runtime.dialogs.message(window, { type: 'information', ...report, detail, leadsAway })
      if (!isInFront) await open()
    } catch (error) {
      if (running.signal.aborted) return
      console.error('[pdf] a document could not be exported:', error)
      const known = FAILURES.get(errorCode(error))
      const detail = known ? tExport(known) : writeFailureText(error)
      await shell.runtime.dialogs.message(window, { type: 'error', message: tExport('failed', { format: PROGRAMS[format] }), detail })
    } finally {
      this.#running = undefined
    }
  }

  async #offerToStop(running: AbortController, format: OfficeFormat): Promise<void> {
    const answer = await this.#context.shell.runtime.dialogs.message(undefined, {
      type: 'information',
      message: tExport(format === 'docx' ? 'busyWord' : 'busy'),
      buttons: [tm('ok'), tExport('stop')],
      cancelButton: 0,
    })
    if (answer === 1) running.abort()
  }

  /** Nothing when the user changes his mind. What the page has not saved belongs into the new document too. */
  async #choosePlace(format: OfficeFormat, view: PdfView): Promise<string | undefined> {
    const { shell } = this.#context
    if (view.file.isUnsaved && !(await saveThroughPage(view.page))) return undefined
    const { name, ext, base } = parse(view.path)
    const startPath = `${/^\.pdf$/i.test(ext) ? name : base}.${format}`
    const path = await shell.fileDialogs.saveDocument(
      { startPath, filters: [{ name: tm(FILTERS[format]), extensions: [format] }] },
      view.page,
    )
    if (path === undefined) return undefined
    // No editor would open it, and it may be the PDF itself.
    if (extensionOf(path) !== format) throw new ToldError(tm('errBadName'))
    return path
  }

  async #convert(
    format: OfficeFormat,
    { page, path, scanTexts }: PdfView,
    running: AbortController,
    task: LongTask,
  ): Promise<ConvertedPdf> {
    const { fonts } = this.#context
    const signal = AbortSignal.any([running.signal, task.signal])
    const cancelled = new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(signal.reason as Error)))
    const passwordBox = new PasswordBox({
      window: page.window,
      fileName: basename(path),
      boxes: this.#passwordBoxes,
      cancel: () => running.abort(),
    })
    const options = {
      format,
      fonts,
      scanTexts,
      signal,
      onProgress: task.tell,
    }
    const convert = async (): Promise<ConvertedPdf> => {
      const pdf = await readPlainFile(path)
      for (let password: string | undefined; ;) {
        try {
          return await convertPdf(pdf, { ...options, password })
        } catch (error) {
          if (errorCode(error) !== 'password-required') throw error
          password = await passwordBox.ask(password !== undefined)
        }
      }
    }
    try {
      return await Promise.race([convert(), cancelled])
    } finally {
      passwordBox.close()
    }
  }
}

/** Menus mark what asks for more. */
function withoutDots(label: string): string {
  return label.replace(/…$/, '')
}
