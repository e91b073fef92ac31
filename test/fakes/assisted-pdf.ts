// What the assistant does in a PDF, without a window or a model.

import { vi } from 'vitest'
import { applySaveRequest, checkTextEdits, drawChangedPage, listFieldLimits } from '../../main/pdf/edit'
import { withPdfDocument } from '../../main/pdf/pdfium'
import { runTool } from '../../modules/assistant'
import { assistantDocument } from '../../modules/pdf/assistant/assistant-document'
import { PageBlocks } from '../../modules/pdf/content/page-blocks'
import { createViewState, type PdfDesk } from '../../modules/pdf/desk/desk'
import { OpenPdf } from '../../modules/pdf/engine/open-pdf'
import { readOpened } from '../../modules/pdf/engine/read-opened'
import type { PdfReader } from '../../modules/pdf/engine/reader'
import { saveRequestOf } from '../../modules/pdf/marking/changes'
import { Marking } from '../../modules/pdf/marking/marking'
import { PageTexts } from '../../modules/pdf/reading/page-texts'
import { WholeForm } from '../../modules/pdf/reading/whole-form'
import { testPdfium, testPdfTools } from './pdfium'

const RUNNING = { stopped: new AbortController().signal, stop: () => undefined, say: () => undefined, waitForUser: async () => undefined }

interface AssistedPdf {
  marking: Marking
  /** As the model hears it. */
  readText: () => Promise<string>
  /** Calls of one turn. */
  call: (...calls: readonly (readonly [name: string, input: object])[]) => Promise<{ output: string; isError?: true }[]>
  endAnswer: () => unknown
  /** The bytes with all changes. */
  save: () => Promise<Uint8Array>
  close: () => void
}

export async function assistedPdf(bytes: Uint8Array): Promise<AssistedPdf> {
  // Every letter is as wide.
  vi.stubGlobal(
    'OffscreenCanvas',
    class {
      getContext = () => ({ font: '', measureText: (text: string) => ({ width: text.length * 5 }) })
    },
  )
  const tools = await testPdfTools()
  const opened = new OpenPdf(await testPdfium(), bytes, undefined)
  const pdf = opened.describe()
  const reader = { ask: async (request: never) => readOpened(opened, request) } as unknown as PdfReader
  const { pdfium } = tools
  const api = {
    checkTextEdits: async (edits: never[]) => withPdfDocument(pdfium, bytes, doc => checkTextEdits({ pdfium, doc }, edits)),
    drawChangedPage: async (request: never) =>
      withPdfDocument(pdfium, bytes, doc => drawChangedPage({ pdfium, doc }, tools.fonts, request)),
    listFieldLimits: async () => listFieldLimits(pdfium, bytes),
    listPageImages: async () => [],
  }
  const marking = new Marking()
  const desk = {
    api,
    reader,
    pdf,
    marking,
    texts: new PageTexts(reader),
    blocks: new PageBlocks(reader),
    form: new WholeForm(reader, pdf.pages.length),
    scans: { list: async () => [] },
    view: createViewState(),
    ownPages: pdf.pages.length,
    name: 'Lease',
  } as unknown as PdfDesk
  // As the page does.
  marking.store.watch(
    ({ changes }) => changes.texts,
    texts => desk.texts.keepOnly(new Set(texts.map(({ page }) => page))),
  )
  const document = assistantDocument(desk)
  return {
    marking,
    readText: async () => document.readText(),
    async call(...calls) {
      const running = { ...RUNNING }
      const results = []
      for (const [name, input] of calls) results.push(await runTool(document.tools!, { id: '1', name, input }, running))
      return results
    },
    endAnswer: () => document.endAnswer?.(),
    async save() {
      const request = saveRequestOf('/lease.pdf', marking.changes, pdf.pages)
      return (await applySaveRequest(bytes, request, { nowMs: 0 }, tools)).bytes
    },
    close: () => opened.close(),
  }
}
