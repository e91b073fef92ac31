// The documents of all five editors, so that one test holds for each of them. A document says one word.

import { createDocsHost } from '../../main/hosts/docs'
import { DOCS, type OpenReply } from '../../main/hosts/docs/channels'
import { DOCUMENT } from '../../main/hosts/shared/channels'
import { createMarkdownHost } from '../../main/hosts/markdown'
import { MARKDOWN, type MarkdownDocument } from '../../main/hosts/markdown/channels'
import { createPdfHost } from '../../main/hosts/pdf'
import { PDF, type PdfFile } from '../../main/hosts/pdf/channels'
import type { EditorHost, EditorShell } from '../../main/shell'
import { SLIDES, type DeckState } from '../../main/hosts/slides/channels'
import type { WorkbookFile } from '../../main/xlsx/contract'
import { createSheetsHost } from '../../main/hosts/sheets'
import { SHEETS } from '../../main/hosts/sheets/channels'
import { ZipArchive } from '../../main/files/zip'
import { documentWith } from '../fakes/docs-desk'
import { FONT_PLACES } from '../fakes/font-places'
import { pdfBytes, text as textOfPdf } from '../fakes/pdf'
import { pptxBytes, shapeXml } from '../fakes/pptx'
import type { FakePage, FakeRuntime } from '../fakes/runtime'
import { saveOf } from '../fakes/save-request'
import { slidesHostWithoutFonts } from '../fakes/slides-desk'
import { buildWorkbookHelper } from '../fakes/workbook-helper'
import { buildXlsx } from '../fakes/xlsx'

export interface OpenDocument {
  /** What the page shows. */
  readonly shown: string
  /** Changes the document, whose unsaved work is kept for the case of a crash. */
  keep(word: string): Promise<void>
  /** Changes the document and saves it. False when that fails, or when the user leaves the file as it is. */
  save(word: string): Promise<boolean>
}

export interface DocumentKind {
  readonly kind: EditorHost['kind']
  readonly extension: string
  createHost(shell: EditorShell): EditorHost | Promise<EditorHost>
  file(word: string): Uint8Array | Promise<Uint8Array>
  wordIn(file: Uint8Array): Promise<string>
  /** As the page of a new tab does. Unsaved work that is offered is wanted back. */
  open(runtime: FakeRuntime, page: FakePage, path?: string): Promise<OpenDocument>
}

const part = async (file: Uint8Array, name: string): Promise<string> => (await ZipArchive.open(file).text(name)) ?? ''
const wordOf = (xml: string): string => /<(?:[a-z]+:)?t(?: [^>]*)?>([^<]*)</.exec(xml)?.[1] ?? ''

const docs: DocumentKind = {
  kind: 'docs',
  extension: 'docx',
  createHost: createDocsHost,
  file: documentWith,
  wordIn: async file => wordOf(await part(file, 'word/document.xml')),
  async open(runtime, page, path) {
    const ask = (name: keyof typeof DOCS.requests, ...args: unknown[]): Promise<unknown> => runtime.ask(page, DOCS.requests[name], ...args)
    page.answers.set(DOCUMENT.questions.unsavedWork, () => true)
    const opened = (await ask('pendingOpen')) as Extract<OpenReply, { data: Uint8Array }> | null
    if (!opened) await ask('newBlank')
    const bytes = opened?.data ?? ((await ask('keptWork')) as { document: Uint8Array }).document
    return {
      shown: bytes.length > 0 ? await this.wordIn(bytes) : '',
      async keep(word) {
        runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
        await ask('writeRecovery', path ?? null, await documentWith(word))
      },
      save: async word => ((await ask('save', path, await documentWith(word))) as { ok: boolean }).ok,
    }
  },
}

const markdown: DocumentKind = {
  kind: 'markdown',
  extension: 'md',
  createHost: createMarkdownHost,
  file: word => Buffer.from(word),
  wordIn: async file => Buffer.from(file).toString(),
  async open(runtime, page) {
    const opened = (await runtime.ask(page, MARKDOWN.requests.getDocument)) as MarkdownDocument
    return {
      shown: opened.unsavedText ?? opened.text,
      async keep(word) {
        runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
        await runtime.ask(page, MARKDOWN.requests.keepUnsaved, word)
      },
      async save(text) {
        const reply = (await runtime.ask(page, MARKDOWN.requests.save, { text, mode: 'save' })) as { ok: boolean; canceled?: boolean }
        return reply.ok && !reply.canceled
      },
    }
  },
}

const sheets: DocumentKind = {
  kind: 'sheets',
  extension: 'xlsx',
  createHost: async shell => createSheetsHost(shell, await buildWorkbookHelper()),
  file: word => buildXlsx({ sheets: { Data: `<row r="1"><c r="A1" t="inlineStr"><is><t>${word}</t></is></c></row>` } }),
  async wordIn(file) {
    const cell = await part(file, 'xl/worksheets/sheet1.xml')
    // Words that were typed stand in the workbook's list.
    return wordOf(cell) || wordOf(await part(file, 'xl/sharedStrings.xml'))
  },
  async open(runtime, page) {
    page.answers.set(SHEETS.questions.restoreWork, () => 'restore')
    const file = (await runtime.ask(page, SHEETS.requests.openWorkbook)) as WorkbookFile
    const { sessionId, sheets: all } = file
    const range = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 }
    const { cells } = (await runtime.ask(page, SHEETS.requests.readRange, { sessionId, sheetId: all[0]!.id, range })) as {
      cells: { value: string }[]
    }
    const edited = (value: string) => saveOf(file, { edits: [{ sheetId: all[0]!.id, row: 0, column: 0, writeValue: true, value }] })
    return {
      shown: cells[0]?.value ?? '',
      async keep(word) {
        runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
        runtime.tell(page, SHEETS.messages.reportPendingEdits, 1)
        await runtime.ask(page, SHEETS.requests.writeRecoveryCopy, edited(word))
      },
      save: async word => {
        const saving = runtime.ask(page, SHEETS.requests.save, edited(word), true) as Promise<{ canceled: boolean }>
        return saving.then(
          ({ canceled }) => !canceled,
          () => false,
        )
      },
    }
  },
}

const PLACE = '<a:xfrm><a:off x="0" y="0"/><a:ext cx="5000000" cy="1000000"/></a:xfrm><a:prstGeom prst="rect"/>'

const slides: DocumentKind = {
  kind: 'slides',
  extension: 'pptx',
  createHost: slidesHostWithoutFonts,
  file: word => pptxBytes({ slides: [shapeXml({ id: 2, spPr: PLACE, text: `<a:p><a:r><a:t>${word}</a:t></a:r></a:p>` })] }),
  wordIn: async file => wordOf(await part(file, 'ppt/slides/slide1.xml')),
  async open(runtime, page) {
    const ask = (name: keyof typeof SLIDES.requests, ...args: unknown[]): Promise<unknown> =>
      runtime.ask(page, SLIDES.requests[name], ...args)
    const { slides: all } = (await ask('openDeck')) as DeckState
    const target = { slide: all[0]!.id, el: 'e_2' }
    const write = (word: string) => ask('edit', { ops: [{ op: 'setText', target, paragraphs: [{ runs: [{ text: word }] }] }] })
    const [{ runs }] = (await ask('readText', target)) as [{ runs: { text: string }[] }]
    return {
      shown: runs.map(({ text }) => text).join(''),
      async keep(word) {
        runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
        await write(word)
        await ask('keepUnsaved')
      },
      async save(word) {
        await write(word)
        return ((await ask('save')) as { ok: boolean }).ok
      },
    }
  },
}

/** Its changes are marks: "mine" is the page with one. */
const pdf: DocumentKind = {
  kind: 'pdf',
  extension: 'pdf',
  createHost: shell => createPdfHost(shell, { profileName: () => 'Ana Reis', fonts: FONT_PLACES }),
  file: word => pdfBytes([textOfPdf(60, 700, word)]),
  async wordIn(file) {
    const bytes = Buffer.from(file).toString('latin1')
    return bytes.includes('/Highlight') ? 'mine' : /\((\w+)\)/.exec(bytes)![1]!
  },
  async open(runtime, page, path) {
    const { bytes, unsaved } = (await runtime.ask(page, PDF.requests.readFile)) as PdfFile
    const markup = { type: 'highlight', pageIndex: 0, quads: [[60, 710, 90, 710, 60, 700, 90, 700]], color: [1, 1, 0] }
    return {
      shown: unsaved ?? (await this.wordIn(bytes)),
      async keep(word) {
        runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
        await runtime.ask(page, PDF.requests.keepUnsaved, word)
      },
      save: async () => ((await runtime.ask(page, PDF.requests.save, { path, formValues: [], markups: [markup] })) as { ok: boolean }).ok,
    }
  },
}

export const DOCUMENT_KINDS: readonly DocumentKind[] = [docs, markdown, sheets, slides, pdf]
