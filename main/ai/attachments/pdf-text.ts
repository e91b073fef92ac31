// The text of a PDF, page by page.

import { createRequire } from 'node:module'
import { dirname, join, sep } from 'node:path'
import type * as PdfReader from 'pdfjs-dist/legacy/build/pdf.mjs'
import { CodedError } from '../../../common'
import { installDomMatrixPolyfill } from './dom-matrix'

export async function pdfToText(bytes: Uint8Array): Promise<string> {
  const { getDocument, VerbosityLevel } = await loadReader()
  // A copy, since the reader takes its buffer over.
  const loading = getDocument({
    data: Uint8Array.from(bytes),
    useSystemFonts: true,
    verbosity: VerbosityLevel.ERRORS,
    standardFontDataUrl: readersFolder('standard_fonts'),
    // Chinese, Japanese and Korean texts may name their letters by lists that are not in the file.
    cMapUrl: readersFolder('cmaps'),
    cMapPacked: true,
  })
  try {
    const pdf = await loading.promise
    const pages: string[] = []
    for (let number = 1; number <= pdf.numPages; number++) {
      const page = await pdf.getPage(number)
      const { items } = await page.getTextContent()
      pages.push(
        items
          .map(item => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : ''))
          .join('')
          .trim(),
      )
      page.cleanup()
    }
    return pages.join('\n\n')
  } catch (cause) {
    if (cause instanceof Error && cause.name === 'PasswordException')
      throw new CodedError('encrypted', 'The file has a password', { cause })
    throw cause
  } finally {
    await loading.destroy()
  }
}

/** The reader looks for a matrix when it is loaded, and for its worker's code on the global object before it starts one. */
async function loadReader(): Promise<typeof PdfReader> {
  installDomMatrixPolyfill()
  const scope = globalThis as { pdfjsWorker?: unknown }
  scope.pdfjsWorker ??= await import('pdfjs-dist/legacy/build/pdf.worker.mjs' as string)
  return import('pdfjs-dist/legacy/build/pdf.mjs')
}

/** Undefined where it was not installed: the reader then goes without. */
function readersFolder(name: string): string | undefined {
  try {
    const entry = createRequire(import.meta.url).resolve('pdfjs-dist/legacy/build/pdf.mjs')
    return join(dirname(entry), '../..', name) + sep
  } catch {
    return undefined
  }
}
