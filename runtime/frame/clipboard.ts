// The system's clipboard, which only a document can reach.

import { answer } from './document'

export interface ClipboardContent {
  text?: string
  html?: string
  /** A PNG as base64. */
  image?: string
}

export function startClipboard(): void {
  answer('clipboard.write', async ({ text, html, image }: ClipboardContent) => {
    const forms: Record<string, Blob> = {}
    // Compared with undefined, so that an empty text is still written.
    if (text !== undefined) forms['text/plain'] = new Blob([text], { type: 'text/plain' })
    if (html !== undefined) forms['text/html'] = new Blob([html], { type: 'text/html' })
    // atob gives one character per byte, and their codes make up the PNG's bytes again.
    if (image !== undefined)
      forms['image/png'] = new Blob([Uint8Array.from(atob(image), sign => sign.charCodeAt(0))], { type: 'image/png' })
    // All forms go into one item, as versions of the same content.
    await navigator.clipboard.write([new ClipboardItem(forms)])
  })
  answer('clipboard.readText', () => navigator.clipboard.readText())
}
