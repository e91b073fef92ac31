// Copying and pasting on the canvas: letters while a text is open, else elements, which other decks take too.

import type { ElementClipboardItem } from '../../../main/slides/host/channels'
import { insertPicture } from '../deck/inserting'
import { emuRect, hasText, plainText } from '../deck/nodes'
import { selectedText } from '../text/edited-text'
import { typing } from '../text/text-keys'
import type { SlidesDesk } from '../view/desk'
import { deleteSelected } from './keys'

const ELEMENTS = 'application/x-slide-elements'
/** A copy on the same slide stands beside what it was made of. */
const ASIDE_EMU = 180_000

/** Answers what ends it. */
export function listenToClipboard(desk: SlidesDesk, field: HTMLElement): () => void {
  const { api, editor, text } = desk
  /** The host has the elements, and the clipboard takes only what is there at once. So they are fetched, and copied again. */
  let fetched: { items: ElementClipboardItem[]; slideId: string } | undefined

  const onCopy = (event: ClipboardEvent): void => {
    event.preventDefault()
    const { clipboardData, type } = event
    if (text.text) {
      clipboardData!.setData('text/plain', selectedText(text.text.paragraphs, text.text.range))
      if (type === 'cut') text.edit(typing(''))
      return
    }
    if (fetched) {
      clipboardData!.setData(ELEMENTS, JSON.stringify(fetched))
      clipboardData!.setData('text/plain', editor.selection.map(({ node }) => (hasText(node) ? plainText(node) : '')).join('\n'))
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
    if (isCut) await deleteSelected(desk)
  }
  const onPaste = (event: ClipboardEvent): void => {
    event.preventDefault()
    const data = event.clipboardData!
    const plain = data.getData('text/plain')
    const elements = data.getData(ELEMENTS)
    const picture = [...data.files].find(({ type }) => type.startsWith('image/'))
    if (text.text) text.edit(typing(plain.replaceAll(/\r\n?/g, '\n')))
    else if (elements) void pasteElements(desk, JSON.parse(elements))
    else if (picture) void insertPicture(desk, picture)
    else if (plain) void pasteText(desk, plain)
  }
  field.addEventListener('copy', onCopy)
  field.addEventListener('cut', onCopy)
  field.addEventListener('paste', onPaste)
  return () => {
    field.removeEventListener('copy', onCopy)
    field.removeEventListener('cut', onCopy)
    field.removeEventListener('paste', onPaste)
  }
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

async function pasteText({ editor }: SlidesDesk, plain: string): Promise<void> {
  const { shown } = editor
  if (!shown) return
  const { widthPx, heightPx } = shown.slide
  const offset = emuRect({ x: widthPx / 4, y: heightPx / 3, w: widthPx / 2, h: 44 }, shown.slide)
  const paragraphs = plain.split(/\r\n?|\n/).map(text => ({ runs: [{ text, fontSize: 18 }] }))
  editor.selectCreated(await editor.edit([{ op: 'addElement', target: { slide: shown.id }, kind: 'textbox', offset, paragraphs }]))
}
