// Copy, cut and paste while no entry is open: then they mean cells.

import { showMessage } from '../../../page/ui'
import type { Texts } from '../../../page/strings'
import { copyCells, pasteCopied, pasteForeign, type PasteWhat } from '../editing/clipboard'
import { refusalOf } from '../editing/guard'
import type { SheetsKey } from '../strings'
import type { Desk } from './desk'

export function listenToClipboard(desk: Desk, root: HTMLElement, t: Texts<SheetsKey>): () => void {
  const { editor, entry, clipboard } = desk
  const isOurs = (): boolean => !entry.snapshot.isOpen
  const onCopy = (event: ClipboardEvent): void => {
    if (!isOurs()) return
    event.preventDefault()
    event.stopPropagation()
    void copy(desk, event.type === 'cut', t)
  }
  const onPaste = (event: ClipboardEvent): void => {
    if (!isOurs() || !event.clipboardData) return
    event.preventDefault()
    event.stopPropagation()
    const [html, text] = ['text/html', 'text/plain'].map(type => event.clipboardData!.getData(type)) as [string, string]
    paste(desk, { html, text })
  }
  const endFrame = editor.store.watch(
    ({ workbook }) => workbook,
    () => clipboard.snapshot.copied?.isCut && clipboard.change({ copied: undefined }),
  )
  root.addEventListener('copy', onCopy, true)
  root.addEventListener('cut', onCopy, true)
  root.addEventListener('paste', onPaste, true)
  return () => {
    endFrame()
    root.removeEventListener('copy', onCopy, true)
    root.removeEventListener('cut', onCopy, true)
    root.removeEventListener('paste', onPaste, true)
  }
}

export async function copy({ editor, clipboard }: Desk, isCut: boolean, t: Texts<SheetsKey>): Promise<void> {
  const copying = copyCells(editor, isCut)
  const blob = async (type: 'text/html' | 'text/plain'): Promise<Blob> => {
    const { copied, html } = (await copying)!
    return new Blob([type === 'text/html' ? html : copied.text], { type })
  }
  const item = new ClipboardItem({ 'text/html': blob('text/html'), 'text/plain': blob('text/plain') })
  const result = await Promise.all([copying, navigator.clipboard.write([item]).catch(() => undefined)])
  if (result[0]) clipboard.change({ copied: result[0].copied })
  else showMessage(t('tooMuchToCopy'))
}

/** From a menu, which gets no event of the clipboard. */
export async function pasteFromSystem(desk: Desk, what: PasteWhat): Promise<void> {
  const [item] = await navigator.clipboard.read()
  const read = async (type: string): Promise<string> => (item?.types.includes(type) ? (await item.getType(type)).text() : '')
  paste(desk, { html: await read('text/html'), text: await read('text/plain') }, what)
}

function paste(desk: Desk, content: { html: string; text: string }, what: PasteWhat = 'all'): void {
  const { editor, clipboard, rules } = desk
  const refusal = refusalOf(editor, editor.snapshot.selection.ranges)
  if (refusal) return desk.refuse(refusal)
  const { copied } = clipboard.snapshot
  if (copied && sameText(copied.text, content.text)) pasteCopied(editor, copied, what)
  else pasteForeign(editor, content, rules(), what)
}

/** Systems write line ends in their own way, and some add one. */
function sameText(one: string, other: string): boolean {
  const plain = (text: string): string => text.replaceAll('\r\n', '\n').replace(/\n$/, '')
  return plain(one) === plain(other)
}
