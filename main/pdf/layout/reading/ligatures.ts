// Fonts may say by a name alone which letters a sign stands for ("f_f_i"). PDFium knows the names of single letters, and gives the bare code
// of all others.

import { PDFArray, PDFDict, PDFDocument, PDFName, PDFNumber, ParseSpeeds } from '@pdfme/pdf-lib'
import { errorText } from '../../../../common'
import { withoutSubsetPrefix } from './font-names'

/** The letters of a sign, by the name of its font and its code; none where the file contradicts itself. */
export type Ligatures = ReadonlyMap<string, ReadonlyMap<number, string>>

/** Letters are joined by lines; behind a dot stands how they look. */
const LIGATURE = /^\p{L}(?:_\p{L})+(?=\.|$)/u

/** None where the library cannot read the file. */
export async function readLigatures(pdf: Uint8Array): Promise<Ligatures> {
  const found = new Map<string, Map<number, string>>()
  try {
    const doc = await PDFDocument.load(pdf, { updateMetadata: false, ignoreEncryption: true, parseSpeed: ParseSpeeds.Fastest })
    for (const [, font] of doc.context.enumerateIndirectObjects()) {
      if (!(font instanceof PDFDict)) continue
      const [name, encoding] = [font.lookup(PDFName.of('BaseFont')), font.lookup(PDFName.of('Encoding'))]
      const names = encoding instanceof PDFDict && encoding.lookup(PDFName.of('Differences'))
      if (!(name instanceof PDFName && names instanceof PDFArray)) continue
      const fontName = withoutSubsetPrefix(name.decodeText())
      const ligatures = found.get(fontName) ?? new Map<number, string>()
      // Parts of one font may give the code to several signs, and PDFium does not tell them apart.
      for (const [code, letters] of ligaturesIn(names)) ligatures.set(code, (ligatures.get(code) ?? letters) === letters ? letters : '')
      found.set(fontName, ligatures)
    }
  } catch (error) {
    console.warn(`[pdf] the names of letters could not be read: ${errorText(error)}`)
  }
  return found
}

/** Each number is the code of the name behind it; the next names have the next codes. */
function ligaturesIn(names: PDFArray): [code: number, letters: string][] {
  const found: [number, string][] = []
  let code = 0
  for (const entry of names.asArray()) {
    if (entry instanceof PDFNumber) code = entry.asNumber()
    else if (entry instanceof PDFName) {
      const [letters] = LIGATURE.exec(entry.decodeText()) ?? []
      if (letters) found.push([code, letters.replaceAll('_', '')])
      code++
    }
  }
  return found
}
