// Copying and pasting on the canvas: letters while a text is open, else elements, which other decks take too.

import type { ElementClipboardItem } from '../../../main/slides/host/channels'
import { insertFilledTable, insertText } from '../deck/inserting'
import { insertPicture } from '../deck/media'
import { deleteSelected } from '../deck/selected'
import { selectedText } from '../text/edited-text'
import { typing } from '../text/text-keys'
import type { SlidesDesk } from '../view/desk'
import { copiedHtml, copiedLines } from './copied-html'
import { readPasted } from './pasted-html'

const ELEMENTS = 'application/x-slide-elements'
/** A copy on the same slide stands beside what it was made of. */
const ASIDE_EMU = 180_000

/** Answers what ends it. */
export function listenToClipboard(desk: SlidesDesk, field: HTMLElement): () => void {
  const { api, editor, text } = desk
  /** The host has the elements, and the clipboard takes only what is there at once. So they are fetched, and copied again. */
  let fetched: { items: ElementClipboardItem[]; slideId: string } | undefined

  const onCopy = (event: ClipboardEvent): void => {
    const { clipboardData, type } = event
    const letters = text.text && selectedText(text.text.paragraphs, text.text.range)
    // Where nothing is selected, the clipboard keeps what it has.
    if (letters === '') return
    event.preventDefault()
    if (letters !== undefined) {
      clipboardData!.setData('text/plain', letters)
      if (type === 'cut') text.edit(typing(''))
      return
    }
    if (fetched) {
      clipboardData!.setData(ELEMENTS, JSON.stringify(fetched))
      const nodes = editor.selection.map(({ node }) => node)
      clipboardData!.setData('text/html', copiedHtml(nodes, fetched.items))
      clipboardData!.setData('text/plain', copiedLines(nodes))
      fetched = undefined
      return
    }
    void copyElements(type === 'cut')
  }
  const copyElements = async (isCut: boolean): Promise<void> => {
    const { shown, selection } = editor
    if (!shown || selection.length === 0) return
    const items = await api.copyElements(shown.id, [...editor.snapshot.selected])
    if (items.length === 0) return
    fetched = { items, slideId: shown.id }
    document.execCommand('copy')
    if (isCut) await deleteSelected(editor)
  }
  const onPaste = (event: ClipboardEvent): void => {
    event.preventDefault()
    const data = event.clipboardData!
    const [plain, html, elements] = ['text/plain', 'text/html', ELEMENTS].map(type => data.getData(type)) as [string, string, string]
    const picture = [...data.files].find(({ type }) => type.startsWith('image/'))
    if (editor.snapshot.parts && !text.text) return
    if (text.text) text.edit(typing(plain.replaceAll(/\r\n?/g, '\n')))
    else if (elements) void pasteElements(desk, JSON.parse(elements))
    else void pasteForeign(desk, html, plain, picture)
  }
  const ending = new AbortController()
  const { signal } = ending
  for (const type of ['copy', 'cut'] as const) field.addEventListener(type, onCopy, { signal })
  field.addEventListener('paste', onPaste, { signal })
  return () => ending.abort()
}

export async function duplicateSelected(desk: SlidesDesk): Promise<void> {
  const { shown } = desk.editor
  if (!shown) return
  const items = await desk.api.copyElements(shown.id, [...desk.editor.snapshot.selected])
  if (items.length > 0) await pasteElements(desk, { items, slideId: shown.id })
}

async function pasteElements(
  { editor }: SlidesDesk,
  { items, slideId }: { items: ElementClipboardItem[]; slideId: string },
): Promise<void> {
  const { shown } = editor
  if (!shown) return
  const aside = shown.id === slideId ? ASIDE_EMU : 0
  editor.selectCreated(await editor.edit([{ op: 'pasteElements', target: { slide: shown.id }, items, dx: aside, dy: aside }]))
}

/** What other programs copy. Many add a picture of their tables and texts, which is wanted only where there is nothing else. */
async function pasteForeign(desk: SlidesDesk, html: string, plain: string, picture: File | undefined): Promise<void> {
  const { paragraphs, tables } = readPasted(html)
  if (picture && paragraphs.length === 0 && tables.length === 0) return insertPicture(desk, picture)
  const step = desk.editor.newStep()
  for (const rows of tables) await insertFilledTable(desk, rows, step)
  if (paragraphs.length > 0) await insertText(desk, paragraphs, step)
  else if (tables.length === 0 && plain !== '') {
    const lines = plain.trimEnd().split(/\r\n?|\n/)
    await insertText(
      desk,
      lines.map(text => ({ runs: [{ text }] })),
      step,
    )
  }
}
