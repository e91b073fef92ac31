// The script of a page that shows documents as the docs editor does, for tests and checks of its layout in a real browser.

import { missingWords, parseDocx, type ParsedDocx } from '../../main/docx'
import { fromBase64 } from '../../main/office-graphics/base64'
import documentCss from '../../modules/docs/document.css?inline'
import editorCss from '../../modules/docs/editor.css?inline'
import { DocsEditor } from '../../modules/docs/editing/editor'
import { KEPT_PICTURES } from '../../modules/docs/engine/kept-pictures'
import { savedBytes } from '../../modules/docs/engine/saved-document'
import { pagesKey, pagesOf, type PagesChange } from '../../modules/docs/layout/pages'
import { printablePages } from '../../modules/docs/layout/printable'
import type { OpenedDocument } from '../../modules/docs/engine/engine'
import { shownDocument } from '../../modules/docs/engine/shown-document'
import type { PageStarts } from '../../tools/readers/page-starts'
import { LOST_REFERENCE } from './docs-file'
import { pageEnds, type PageEnd } from './page-ends'

export interface ShownFile {
  file: ParsedDocx
  editor: DocsEditor
}

declare global {
  /** Takes the place of the document that was shown before. */
  var showDocument: (base64: string) => Promise<ShownFile>
  /** The same, with all of its pages drawn at once, which only those near the screen are otherwise. */
  var showAllPages: (base64: string) => Promise<ShownFile>
  /** Of a document that tells where its pages ended, or of which another program does. */
  var pageEndsOf: (base64: string, told?: PageStarts) => Promise<PageEnd[]>
  /** The document as it goes to the printer. */
  var printedPages: (editor: DocsEditor) => Promise<string>
  /** Where the pages begin that the editor has found; all anew when it is to forget what it knows. */
  var pageStarts: (editor: DocsEditor, isFresh?: boolean) => Promise<string[]>
}

const CANVAS = `<div class="docs-canvas"><div class="docs-book" data-part="size"><div class="paper" data-part="pages">
<div data-part="papers"></div><div data-part="text"></div></div><div data-part="bar"></div></div>
<div class="sheet-room"><div class="paper sheet" data-part="sheet"></div><div class="paper" data-part="probe"></div></div></div>`

/** Where the other program that tells of page ends has rules of its own: no blank shrinks, and cells break between any two lines. */
const OTHERS_CSS = `.as-others p { word-spacing: normal !important }
.as-others td p { orphans: 1 !important; widows: 1 !important }`

document.head.insertAdjacentHTML(
  'beforeend',
  `<style>${documentCss}${editorCss} ${OTHERS_CSS} body { margin: 0; display: flex; height: 100vh } * { box-sizing: border-box }</style>`,
)

/** Metafiles are drawn by a worker, which this page has none of: each is one dot, as large as the picture. */
const DOT = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///ywAAAAAAQABAAACAUwAOw=='
globalThis.Worker = class extends EventTarget {
  onmessage: ((event: MessageEvent) => void) | null = null
  postMessage(): void {
    queueMicrotask(() => this.onmessage?.(new MessageEvent('message', { data: DOT })))
  }
  terminate(): void {}
} as unknown as typeof Worker

globalThis.showDocument = async base64 => {
  const file = await parseDocx(fromBase64(base64), KEPT_PICTURES)
  document.body.innerHTML = CANVAS
  const part = (name: string): HTMLElement => document.querySelector<HTMLElement>(`[data-part="${name}"]`)!
  const shown = shownDocument(file)
  const opened: OpenedDocument = {
    shown,
    takeContent: () => shown,
    bytes: saved => savedBytes(file, structuredClone(saved)),
    missingFrom: missingWords,
    styling: () => Promise.reject(new Error('no engine')),
    close: () => undefined,
  }
  const book = {
    canvas: document.querySelector<HTMLElement>('.docs-canvas')!,
    size: part('size'),
    pages: part('pages'),
    papers: part('papers'),
    text: part('text'),
    bar: part('bar'),
    sheet: part('sheet'),
    probe: part('probe'),
  }
  return {
    file,
    editor: new DocsEditor(opened, book, {
      title: () => 'Lease',
      author: () => 'Ana',
      lostReference: () => LOST_REFERENCE,
      copyImage: async () => false,
    }),
  }
}

globalThis.showAllPages = async base64 => {
  const shown = await globalThis.showDocument(base64)
  const { canvas, paged, view } = shown.editor
  const areAllDrawn = (): boolean => {
    const { starts, near } = pagesOf(view.state)
    return near[0] === 0 && near[1] === starts.length
  }
  do {
    await new Promise(resolve => setTimeout(resolve))
    await paged.whole()
    canvas.style.height = `${canvas.scrollHeight}px`
    shown.editor.setZoom(1)
  } while (!areAllDrawn())
  return shown
}

globalThis.printedPages = editor => printablePages(editor.printSource, 'Printed')

globalThis.pageStarts = async ({ view, paged }, isFresh = false) => {
  if (isFresh) {
    const nothing: PagesChange = { starts: [{ at: 0, isForced: true }], isWhole: false, near: [0, 1] }
    view.dispatch(view.state.tr.setMeta(pagesKey, nothing))
  }
  await paged.whole()
  return pagesOf(view.state).starts.map(({ at, isForced, cells }) => [at, isForced && 'forced', cells].filter(Boolean).join())
}

globalThis.pageEndsOf = async (base64, told) => {
  const { file, editor } = await globalThis.showDocument(base64)
  document.body.classList.toggle('as-others', told !== undefined)
  return pageEnds(file, editor, document.querySelector<HTMLElement>('[data-part="sheet"]')!, told)
}
