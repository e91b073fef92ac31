// Texts, ticks and crosses that were put on forms without fields, as the file lists them.

import type { PdfStaticFormFill } from './edit/channels'

/** The entry of the file's catalog that holds the list. */
export const SAVED_FILLS_KEY = 'DovetrailStaticFormFills'

const KINDS: readonly unknown[] = ['text', 'check', 'cross'] satisfies PdfStaticFormFill['kind'][]

/**
 * Without reading the whole document, which takes seconds for a large one. It finds the list as saves write it; where another program has
 * packed it, the entries are part of the page like everything else.
 */
export function findStaticFormFills(pdf: Uint8Array): PdfStaticFormFill[] {
  const file = Buffer.from(pdf.buffer, pdf.byteOffset, pdf.length)
  const before = `/${SAVED_FILLS_KEY} <`
  const at = file.lastIndexOf(before)
  if (at < 0) return []
  const hex = file.toString('latin1', at + before.length, file.indexOf('>', at))
  return fillsIn(new TextDecoder('utf-16be').decode(Buffer.from(hex, 'hex')))
}

/** What is damaged is left out. */
export function fillsIn(text: string): PdfStaticFormFill[] {
  try {
    const list: unknown = JSON.parse(text)
    return Array.isArray(list) ? list.filter(isStaticFormFill) : []
  } catch {
    return []
  }
}

function isStaticFormFill(value: unknown): value is PdfStaticFormFill {
  const { id, kind, pageIndex, rect } = (value ?? {}) as Partial<PdfStaticFormFill>
  return typeof id === 'string' && KINDS.includes(kind) && Number.isInteger(pageIndex) && isRect(rect)
}

function isRect(value: unknown): boolean {
  return Array.isArray(value) && value.length === 4 && value.every(Number.isFinite)
}
