import { writeFileSync } from 'node:fs'
import type { PdfSaveRequest } from '../../../main/pdf/edit/channels'
import { PDF, type PdfFile } from '../../../main/hosts/pdf/channels'
import { DOCUMENT } from '../../../main/hosts/shared/channels'
import { pdfBytes, text as textOfPdf } from '../../../test/fakes/pdf'
import { linesOfPdf, testPdfium } from '../../../test/fakes/pdfium'
import { type Desk, documentsOf } from '../desk'
import { NEW, OLD, succeeds, type Writer } from './writer'

export const MARKED: PdfSaveRequest['markups'][number] = {
  type: 'highlight',
  pageIndex: 0,
  quads: [[60, 710, 90, 710, 60, 700, 90, 700]],
  color: [1, 1, 0],
}

export const PDF_WRITERS: readonly Writer[] = [
  {
    name: 'a PDF',
    async begin(desk) {
      const { ask, marked, keep } = await openPdf(desk, 'lease.pdf')
      await keep(NEW)
      return () => succeeds(ask('save', marked))
    },
    find: findPdfs,
  },
  {
    name: 'a PDF under the name of another',
    async begin(desk) {
      writeFileSync(desk.path('other.pdf'), pdfBytes([textOfPdf(60, 700, 'another')]))
      const { ask, marked } = await openPdf(desk, 'lease.pdf')
      desk.runtime.answers.save.push(desk.path('other.pdf'))
      return () => succeeds(ask('saveAs', marked))
    },
    find: findPdfs,
  },
  {
    name: 'a PDF whose pages get another size',
    async begin(desk) {
      const { ask, marked } = await openPdf(desk, 'lease.pdf')
      return () => succeeds(ask('changePages', marked, { do: 'resize', width: 300, height: 400 }))
    },
    find: findPdfs,
  },
  {
    // It belongs to the document as it was before the save, which is kept beside it.
    name: 'unsaved work in a PDF that has been saved',
    async begin(desk) {
      const { ask, marked, keep } = await openPdf(desk, 'lease.pdf')
      await ask('save', marked)
      return () => keep(NEW)
    },
    find: findPdfs,
  },
  {
    name: 'unsaved pages of another file in a PDF',
    async begin(desk) {
      const { ask, keep } = await openPdf(desk, 'lease.pdf')
      writeFileSync(desk.path('other.pdf'), pdfBytes([textOfPdf(60, 700, 'another')]))
      desk.runtime.answers.open.push([desk.path('other.pdf')])
      await ask('insertPages', { do: 'insert-file', before: 1 })
      return () => keep(NEW)
    },
    find: findPdfs,
  },
  {
    name: 'a file made of the pages of a PDF',
    async begin(desk) {
      const { ask, marked } = await openPdf(desk, 'lease.pdf')
      return () => succeeds(ask('makePdf', marked, { do: 'extract', pages: [0] }))
    },
    find: findPdfs,
  },
]

async function openPdf(desk: Desk, name: string) {
  writeFileSync(desk.path(name), pdfBytes([textOfPdf(60, 700, OLD)]))
  const page = await desk.open('pdf', desk.path(name))
  const ask = (request: keyof typeof PDF.requests, ...args: unknown[]) => desk.runtime.ask(page, PDF.requests[request], ...args)
  await ask('readFile')
  const marked: PdfSaveRequest = {
    path: desk.path(name),
    formValues: [],
    markups: [MARKED],
  }
  const keep = (changes: string) => {
    desk.runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
    return ask('keepUnsaved', changes) as Promise<boolean>
  }
  return { ask, marked, keep }
}

async function findPdfs(desk: Desk): Promise<unknown> {
  const pdfium = await testPdfium()
  const found = Object.keys(await documentsOf(desk)).map(async name => {
    const page = await desk.open('pdf', desk.path(name))
    const { bytes, unsaved } = (await desk.runtime.ask(page, PDF.requests.readFile)) as PdfFile
    return [name, linesOfPdf(pdfium, bytes), Buffer.from(bytes).includes('/Highlight'), unsaved]
  })
  return Promise.all(found)
}
