// How a text file writes its letters. A save writes them in the same way, so that nothing changes but what the user has changed.

import { decodeWindows1252, encodeWindows1252, forReading, type ReadonlyBytes } from '../../../common'

/** "marked": UTF-8 that says so at its beginning, as do both other Unicode forms. */
export type Letters = 'utf-8' | 'marked' | 'utf-16le' | 'utf-16be' | 'windows-1252'

/** No letter is lost: in texts of older programs, and in damaged ones, each byte stands for one. */
export function readText(bytes: ReadonlyBytes): { text: string; letters: Letters } {
  const [first, second, third] = bytes
  const read = (letters: 'utf-16le' | 'utf-16be') => ({ text: new TextDecoder(letters).decode(bytes), letters })
  if (first === 0xff && second === 0xfe) return read('utf-16le')
  if (first === 0xfe && second === 0xff) return read('utf-16be')
  try {
    const text = new TextDecoder('utf-8', { fatal: true }).decode(bytes)
    return { text, letters: first === 0xef && second === 0xbb && third === 0xbf ? 'marked' : 'utf-8' }
  } catch {
    return { text: decodeWindows1252(forReading(bytes)), letters: 'windows-1252' }
  }
}

/** UTF-8 where the old letters lack a new one. */
export function writeText(text: string, letters: Letters = 'utf-8'): Uint8Array {
  const marked = `\uFEFF${text}`
  switch (letters) {
    case 'utf-8':
      // A first letter that is a mark would be taken for the file's own.
      return Buffer.from(text.startsWith('\uFEFF') ? marked : text)
    case 'marked':
      return Buffer.from(marked)
    case 'utf-16le':
      return Buffer.from(marked, 'utf16le')
    case 'utf-16be':
      return Buffer.from(marked, 'utf16le').swap16()
    case 'windows-1252': {
      const bytes = encodeWindows1252(text)
      // Some words would be read as others next time.
      return bytes && readText(bytes).text === text ? bytes : Buffer.from(text)
    }
  }
}
