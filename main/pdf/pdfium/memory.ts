// What is lent to PDFium for a call, and what comes back through it.

import { CodedError } from '../../../common'
import type { Pdfium } from './module'

class PdfiumMemoryError extends CodedError<'too-large'> {}

/** Lends `size` bytes of PDFium's memory to `use`. */
export function withAlloc<Result>(pdfium: Pdfium, size: number, use: (pointer: number) => Result): Result {
  const pointer = allocate(pdfium, size)
  try {
    return use(pointer)
  } finally {
    pdfium.free(pointer)
  }
}

/** Lends a copy of `bytes`. */
export function withBytes<Result>(pdfium: Pdfium, bytes: Uint8Array, use: (pointer: number) => Result): Result {
  return withAlloc(pdfium, bytes.length, pointer => {
    pdfium.memory.HEAPU8.set(bytes, pointer)
    return use(pointer)
  })
}

/** Lends `text` as UTF-8 with the zero that ends it in C. */
export function withText<Result>(pdfium: Pdfium, text: string, use: (pointer: number) => Result): Result {
  return withBytes(pdfium, new TextEncoder().encode(`${text}\0`), use)
}

/** Lends `text` as UTF-16 with the zero that ends it. */
export function withUtf16<Result>(pdfium: Pdfium, text: string, use: (pointer: number) => Result): Result {
  const bytes = new Uint8Array(2 * text.length + 2)
  for (let at = 0; at < text.length; at++) {
    bytes[2 * at] = text.charCodeAt(at) & 0xff
    bytes[2 * at + 1] = text.charCodeAt(at) >> 8
  }
  return withBytes(pdfium, bytes, use)
}

/**
 * The bytes that a function gives when it is asked twice: first without a buffer for the length, then with one. Nothing when the
 * length is not positive.
 */
export function readBytes(pdfium: Pdfium, read: (buffer: number, size: number) => number): Uint8Array | undefined {
  const size = read(0, 0)
  if (size <= 0) return undefined
  return withAlloc(pdfium, size, buffer => {
    read(buffer, size)
    return pdfium.memory.HEAPU8.slice(buffer, buffer + size)
  })
}

/** A text in UTF-8, without the zero that ends it. */
export function readUtf8(pdfium: Pdfium, read: (buffer: number, size: number) => number): string {
  return new TextDecoder().decode(readBytes(pdfium, read)?.subarray(0, -1))
}

/** A text in UTF-16, without the zero that ends it. */
export function readUtf16(pdfium: Pdfium, read: (buffer: number, size: number) => number): string {
  return new TextDecoder('utf-16le').decode(readBytes(pdfium, read)?.subarray(0, -2))
}

/** What an annotation says under a name of its own, as a text: "Contents", "T". */
export function readEntry(pdfium: Pdfium, annotation: number, name: string): string {
  return withText(pdfium, name, key => readUtf16(pdfium, (buffer, size) => pdfium.FPDFAnnot_GetStringValue(annotation, key, buffer, size)))
}

/** To be given back with `free`. */
export function allocate(pdfium: Pdfium, size: number): number {
  const pointer = pdfium.malloc(Math.max(1, size))
  // Address 0 would be PDFium's own memory.
  if (pointer === 0) throw new PdfiumMemoryError('too-large', `PDFium has no room for ${size} bytes`)
  return pointer
}
