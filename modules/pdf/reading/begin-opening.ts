// What takes longest begins before the rest of the page has loaded: the worker starts, opens the document and draws its first page.

import type { PdfApi } from '../../../bridge'
import type { PdfFile } from '../../../main/hosts/pdf/channels'
import { PX_PER_PT, layPages } from './page-places'
import type { ShownPdf } from '../engine/messages'
import { startReader, type PdfReader } from '../engine/reader'

export interface Beginning {
  reader: PdfReader
  file: Promise<PdfFile>
  /** Fails when the document needs a password. */
  pdf: Promise<ShownPdf>
  author: Promise<string>
}

export function beginOpening(api: PdfApi): Beginning {
  const reader = startReader()
  const file = api.readFile()
  const pdf = file.then(({ bytes }) => reader.ask<'open'>({ do: 'open', bytes }))
  const beginning = { reader, file, pdf, author: api.readUserName() }
  // Whoever waits for them is told of a failure; until then nobody does.
  for (const promise of [file, pdf, beginning.author]) promise.catch(() => undefined)
  pdf.then(
    ({ pages }) => {
      const window = { width: innerWidth, height: innerHeight }
      const { zoom } = layPages(pages, [{ page: 0, turns: 0 }], { zoom: 'fit', isSpread: false, turns: 0 }, window, 0)
      reader.drawAhead(0, zoom * PX_PER_PT * devicePixelRatio)
    },
    () => undefined,
  )
  return beginning
}
