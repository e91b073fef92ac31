// How the program reads each kind of file. Each answers how many letters it has found, or so many things as the file has no letters.

import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ImageData } from '@napi-rs/canvas'
import { parseDocx, type DocBlock } from '../../main/docx'
import { SystemFonts } from '../../main/fonts/system'
import { createMarkdown } from '../../main/hosts/markdown/language'
import { drawMetafile, drawTiff } from '../../main/office-graphics/metafile'
import { startInstalledPdfium } from '../../main/pdf/installed-pdfium'
import { openPptx } from '../../main/pptx'
import { unregisterLostSlides } from '../../main/pptx/writer'
import { buildRenderSlide } from '../../main/slides/render'
import { csvToXlsxBuffer, decodeCsvBuffer } from '../../main/xlsx/csv'
import { XlsxSidecarClient } from '../../main/hosts/sheets'
import { OpenPdf } from '../../modules/pdf/engine/open-pdf'
import { TOOLS } from '../../test/fakes/pictures'

export interface Read {
  letters: number
  /** The user is told that something is missing. */
  isTold?: boolean
}

export type Reader = (bytes: Uint8Array) => Promise<Read>

const folder = (): string => mkdtempSync(join(tmpdir(), 'damaged-'))
/** On a busy machine: whoever asks for the file counts what it takes of the processor. */
const PATIENT = { timeoutMs: { open: 600_000, read_range: 600_000 } }
const SHOWN = { startRow: 0, endRow: 200, startColumn: 0, endColumn: 40 }

export const READERS: Record<string, () => Promise<Reader> | Reader> = {
  docx: () => async bytes => {
    const { blocks, isCutOff = false, isMended = false, damagedPictures } = await parseDocx(bytes)
    // In place of a table that cannot be read stands a box with its words.
    const isBoxed = blocks.some(block => block.type === 'table' && !('table' in block))
    return {
      letters: blocks.reduce((sum, block) => sum + lettersIn(block), 0),
      isTold: isCutOff || isMended || isBoxed || damagedPictures !== undefined,
    }
  },
  pptx: () => async bytes => {
    const { deck, archive } = await openPptx(bytes)
    const lacksSlides = unregisterLostSlides(archive)
    const slides = JSON.stringify(deck.slides.map(slide => buildRenderSlide(slide, deck.size, { fitWidthPx: 1280 })))
    // In place of what cannot be drawn stands a box that says what it was.
    return {
      letters: slides.length,
      isTold: lacksSlides || archive.lacksMedia || archive.lacksContent || slides.includes('"placeholder-chip"'),
    }
  },
  xlsx: () => {
    const place = folder()
    const client = new XlsxSidecarClient(process.env.WORKBOOK_HELPER!, PATIENT)
    return async bytes => read(client, place, bytes)
  },
  xls: () => {
    const place = folder()
    const client = new XlsxSidecarClient(process.env.WORKBOOK_HELPER!, PATIENT)
    return async bytes => {
      const [path, targetPath] = [join(place, 'old.xls'), join(place, 'new.xlsx')]
      writeFileSync(path, bytes)
      await client.request('convert_workbook', { path, targetPath })
      return readPath(client, targetPath)
    }
  },
  pdf: async () => {
    // Of browsers.
    Object.assign(globalThis, { ImageData })
    const pdfium = await startInstalledPdfium()
    return async bytes => {
      const pdf = new OpenPdf(pdfium, bytes, undefined)
      try {
        const { pages } = pdf.describe()
        pdf.draw(0, 1, [])
        return { letters: pages.slice(0, 50).reduce((sum, _, page) => sum + pdf.readText(page).text.length, 0) }
      } finally {
        pdf.close()
      }
    }
  },
  md: () => {
    const markdown = createMarkdown()
    return async bytes => ({ letters: markdown.render(Buffer.from(bytes).toString()).length })
  },
  csv: () => async bytes => ({ letters: (await csvToXlsxBuffer(decodeCsvBuffer(bytes).text, 'Sheet', 'dd/mm/yyyy')).length }),
  ttf: () => {
    const place = folder()
    return async bytes => {
      writeFileSync(join(place, 'font.ttf'), bytes)
      const fonts = new SystemFonts({ folders: [place] })
      const { byFamily } = fonts.getFontIndex()
      for (const [family, faces] of byFamily) {
        for (const face of faces) fonts.faceBytes(face)
        fonts.advanceWidths(family, 'The rent is due', 12)
      }
      fonts.findFontCovering('rent')
      return { letters: 0 }
    }
  },
  picture: () => async bytes => {
    const isTiff = /^(?:II|MM)/.test(String.fromCharCode(...bytes.subarray(0, 2)))
    const draw = async () => (isTiff ? drawTiff(bytes, TOOLS) : drawMetafile(bytes, TOOLS, { width: 480, height: 480, scale: 1 }))
    // The program shows an empty frame then, whatever it was.
    const drawn = await draw().catch(() => undefined)
    return { letters: drawn ? 1 : 0 }
  },
}

function lettersIn(block: DocBlock): number {
  if ('runs' in block) return block.runs.reduce((sum, { text }) => sum + text.length, 0)
  return 'table' in block ? JSON.stringify(block.table).length : 0
}

async function read(client: XlsxSidecarClient, place: string, bytes: Uint8Array): Promise<Read> {
  const path = join(place, 'book.xlsx')
  writeFileSync(path, bytes)
  return readPath(client, path)
}

async function readPath(client: XlsxSidecarClient, path: string): Promise<Read> {
  const { sessionId, sheets, warnings = [] } = await client.request('open', { path, locale: 'en' })
  try {
    const ranges = await Promise.all(sheets.map(({ id }) => client.request('read_range', { sessionId, sheetId: id, range: SHOWN })))
    return {
      letters: JSON.stringify(ranges.map(({ cells }) => cells)).length,
      isTold: warnings.includes('texts-lost') || warnings.includes('content-lost'),
    }
  } finally {
    await client.close(sessionId)
  }
}
