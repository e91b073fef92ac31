// One workbook from its opening to the end of its tab: what is shown of it, and how it gets into its file.

import { failureText } from '../../../page/strings'
import type { SheetsApi } from '../../../bridge'
import { fileNameOf, nameFromWords } from '../../../common'
import type { CellArea, WorkbookFile, WorkbookRefusal, WorkbookSaveRequest } from '../../../main/xlsx/contract'
import type { FormatSettings } from '../../../main/xlsx/number-format'
import type { CsvExportResult, RecoveryAnswer, RecoveryOffer } from '../../../main/hosts/sheets/channels'
import { whileAsking } from '../../../runtime/page-keys'
import { DocumentWork, Store, type SaveReply, type SaveTarget } from '../../editor'
import { SheetsEditor } from '../editor/sheets-editor'
import type { Book } from '../book/book'
import { readEntered, readLast, readRows } from '../book/read-cells'
import { saveRequest } from '../model/save-request'
import type { Workbook } from '../model/workbook'
import { resultsFor } from './formula-values'
import { selectFreeCell } from './free-cell'
import { withChartsNow } from './saved-charts'
import { withEditsSent } from './send-edits'
import { csvText } from './csv-text'

export type SessionStage = { kind: 'opening' } | { kind: 'failed'; message: string } | { kind: 'open'; editor: SheetsEditor }

export interface SessionState {
  stage: SessionStage
  /** Unsaved work of an earlier session, while the user is asked whether he wants it back. */
  offer: RecoveryOffer | undefined
}

export interface SessionOptions {
  api: SheetsApi
  format: (record: WorkbookFile) => FormatSettings
  showError: (message: string) => void
  refusalText: (refusal: WorkbookRefusal) => string
}

/** What a text file cannot hold, and so is asked about once. */
const LOST_IN_TEXT = [
  'chartEdits',
  'visualEdits',
  'visualAdditions',
  'tableAdditions',
  'pivotAdditions',
  'sheetOps',
  'cfStates',
  'dvStates',
  'noteStates',
  'hyperlinkEdits',
  'sparklineAdditions',
] as const satisfies readonly (keyof WorkbookSaveRequest)[]

export class SheetsSession {
  readonly store = new Store<SessionState>({ stage: { kind: 'opening' }, offer: undefined })
  readonly work: DocumentWork<Workbook>
  /** Brings what is being typed into its cell. False when that cannot take it. */
  finishEntry: () => Promise<boolean> | boolean = () => true
  /** The workbook as it would be if the entry ended now. */
  withEntry: () => Workbook = () => this.editor!.snapshot.workbook
  readonly #options: SessionOptions
  #answerOffer: ((answer: RecoveryAnswer) => void) | undefined
  /** Each workbook that a change has led to. */
  #sinceSave: Workbook[] = []
  /** Stands for the workbook together with what is being typed into a cell. */
  #typed: Workbook | undefined
  /** The user has agreed that a text file stays one. */
  #staysText = false
  /** What a text file cannot hold would be gone for good. */
  #isClosing = false

  constructor(options: SessionOptions) {
    this.#options = options
    const { api } = options
    this.work = new DocumentWork<Workbook>({
      api: {
        ...api,
        answerSaveToClose: save =>
          api.answerSaveToClose(async () => {
            this.#isClosing = true
            return save().finally(() => (this.#isClosing = false))
          }),
      },
      read: () => this.editor && { version: this.#typed ?? this.editor.snapshot.workbook, content: this.editor.snapshot.workbook },
      save: ({ content }, target) => this.#save(content, target),
      finishTyping: () => this.finishEntry(),
      keepSafe: async () => {
        const { file } = this.editor!
        if (file.record.automaticRecoveryDisabled) return true
        const workbook = this.withEntry()
        // After a save, undoing leads back to what was opened: the file has something else all the same.
        const request = { ...saveRequest(workbook, file), restoreWriteBack: true }
        const csvContent = this.#isText ? await this.#textOf(workbook) : undefined
        return api.writeRecoveryCopy(await withEditsSent(api, { ...request, csvContent }))
      },
    })
  }

  get editor(): SheetsEditor | undefined {
    const { stage } = this.store.snapshot
    return stage.kind === 'open' ? stage.editor : undefined
  }

  /** For files made of the workbook: its name with no extension. */
  get title(): string {
    const { path } = this.work.state
    return fileNameOf(path ?? this.editor?.file.record.name ?? '').replace(/\.\w+$/, '')
  }

  /** With every key in a cell: a crash must not take what nobody has entered yet. */
  typed(isChange: boolean): void {
    this.#typed = isChange ? { ...this.editor!.snapshot.workbook } : undefined
    // An entry ends before the workbook has it. In between nothing is saved, or the host would drop the copy.
    queueMicrotask(() => this.work.changed(this.#typed ?? this.editor!.snapshot.workbook))
  }

  start(): () => void {
    const { api } = this.#options
    const endings = [
      api.answerRestoreWork(
        offer =>
          new Promise<RecoveryAnswer>(answer => {
            this.#answerOffer = answer
            this.store.change({ offer })
          }),
      ),
      this.work.store.watch(
        ({ isUnsaved }) => isUnsaved,
        isUnsaved => {
          if (!isUnsaved) this.#sinceSave = []
          this.#reportChanges()
        },
      ),
    ]
    void this.#open()
    return () => {
      for (const end of endings) end()
      this.editor?.close()
      this.work.close()
    }
  }

  answerOffer(answer: RecoveryAnswer): void {
    this.store.change({ offer: undefined })
    this.#answerOffer?.(answer)
  }

  async #open(): Promise<void> {
    const { api, format, showError, refusalText } = this.#options
    try {
      const record = await api.openWorkbook()
      this.work.setPath(record.path ?? null)
      const editor = new SheetsEditor({ api, record, format: () => format(record), showError, refusalText })
      // Whoever is asked about lost work, or gets it back, types on before he sees the sheet.
      if (record.restoredFromRecovery || this.#answerOffer) await selectFreeCell(editor).catch(error => console.error('[sheets]', error))
      this.store.change({ stage: { kind: 'open', editor } })
      this.work.opened(editor.snapshot.workbook, { isUnsaved: record.restoredFromRecovery === true })
      if (record.restoredFromRecovery) this.work.restored()
      editor.store.watch(
        ({ workbook }) => workbook,
        workbook => {
          // Undoing leads back to a workbook that was there before.
          const known = this.#sinceSave.indexOf(workbook)
          this.#sinceSave = known < 0 ? [...this.#sinceSave, workbook] : this.#sinceSave.slice(0, known + 1)
          if (this.#typed) this.#typed = { ...workbook }
          this.work.changed(this.#typed ?? workbook)
          this.#reportChanges()
        },
      )
    } catch (error) {
      this.store.change({ stage: { kind: 'failed', message: failureText(error) } })
    }
  }

  /** The user is told how much he would lose. */
  #reportChanges(): void {
    this.#options.api.reportPendingEdits(this.work.state.isUnsaved ? Math.max(1, this.#sinceSave.length) : 0)
  }

  async #save(workbook: Workbook, { isSaveAs }: SaveTarget): Promise<SaveReply<Workbook>> {
    const { api } = this.#options
    const editor = this.editor!
    const isText = !isSaveAs && this.#isText
    const plain = saveRequest(isText ? workbook : await withChartsNow(editor, workbook), editor.file)
    const isLost = isText && losesInText(plain)
    if (isLost && (this.#isClosing || !this.#staysText)) {
      const choice = await api.askCsvFormat()
      if (choice === 'cancel') return { ok: false }
      if (choice === 'xlsx') return this.#save(workbook, { path: this.work.state.path, isSaveAs: true })
      this.#staysText = true
    }
    const request: WorkbookSaveRequest = {
      ...plain,
      mode: isSaveAs ? 'save-as' : 'save',
      // What was opened is itself a change, after a crash or when everything was undone after a save.
      restoreWriteBack: true,
      ...(await resultsFor(editor, workbook)),
      ...(isText && { csvContent: await this.#textOf(workbook, true) }),
    }
    const reply = await api.save(await withEditsSent(api, request), true)
    if (!reply.canceled) {
      const words = await firstWords(editor.book, workbook).catch(() => '')
      // Only a blank workbook that nobody has named takes it.
      if (words) void api.nameUntitled(words)
      // What the file does not have stays unsaved, so that closing asks.
      return { ok: true, path: reply.file.path, version: isLost ? { ...workbook } : workbook }
    }
    if (reply.refused) return { ok: false, error: this.#options.refusalText(reply.refused) }
    if (reply.csvSaveAsPath === undefined) return { ok: false }
    return this.#saveAsText(reply.csvSaveAsPath, workbook)
  }

  get #isText(): boolean {
    return this.editor!.file.record.csvPath !== undefined && this.work.state.path?.toLowerCase().endsWith('.csv') === true
  }

  /** The text of the sheet that the text file was. */
  async #textOf({ sheets }: Workbook, isFinal = false): Promise<string> {
    const { book, file, format } = this.editor!
    const own = sheets.find(({ source }) => source === file.record.sheets[0]!.id) ?? sheets[0]!
    return csvText(isFinal ? readRows(this.editor!, own) : readLast(book, own), { ...format, separators: undefined })
  }

  /** The user has chosen a text file for the sheet that is shown. */
  async #saveAsText(targetPath: string, workbook: Workbook): Promise<SaveReply<Workbook>> {
    const reply = await this.#exportText(targetPath)
    if (reply.canceled && reply.saveAsXlsxInstead) return this.#save(workbook, { path: this.work.state.path, isSaveAs: true })
    // The workbook itself is as unsaved as before.
    return { ok: false }
  }

  /** The sheet that is shown, where the user wants it. */
  async exportText(): Promise<void> {
    try {
      const reply = await whileAsking(() => this.#exportText())
      if (reply.canceled && reply.saveAsXlsxInstead) await this.work.saveAs()
    } catch (error) {
      this.#options.showError(failureText(error))
    }
  }

  async #exportText(targetPath?: string): Promise<CsvExportResult> {
    const { api } = this.#options
    const { sheet, book, snapshot, file, format } = this.editor!
    const { sheets } = snapshot.workbook
    if (sheet.source !== undefined) await file.load(sheet.source)
    const hasNew = [...sheet.cells].some(({ value }) => value.content?.formula)
    return api.exportCsv({
      fileName: targetPath === undefined ? `${this.title}.csv` : fileNameOf(targetPath),
      content: await csvText(readRows(this.editor!, sheet), format),
      hasFormulas: hasNew || book.fileSheet(sheet)?.hasFormulas === true,
      ...(sheets.length > 1 && { activeSheetName: sheet.name }),
      ...(targetPath !== undefined && { targetPath }),
    })
  }
}

/** Formats of numbers come with many an entry, so they alone ask nobody anything. */
function losesInText(request: WorkbookSaveRequest): boolean {
  return LOST_IN_TEXT.some(name => request[name].length > 0) || request.edits.some(({ formula }) => formula !== undefined)
}

const MAX_NAME = 40
const FIRST_CELLS: CellArea = { startRow: 0, endRow: 99, startColumn: 0, endColumn: 25 }

/** The first text of the first sheet, as people read. */
async function firstWords(book: Book, { sheets }: Workbook): Promise<string> {
  for await (const { cells } of readEntered(book, sheets[0]!, FIRST_CELLS)) {
    const texts = cells.map(({ cell }) => (typeof cell.value === 'string' ? cell.value.trim() : ''))
    const text = texts.find(Boolean)
    if (text) return nameFromWords(text, MAX_NAME)
  }
  return ''
}
