import { PdfFile, withPdfDocument, type Pdfium } from '../pdfium'
import { calledTexts, withCalledTexts } from './called-drawings'
import type { PdfTextEdit } from './channels'
import { withPartedTexts } from './parted-texts'
import { checkTextEdits, textCuts } from './page-texts'

/** The document, looking the same, with each text that changes drawn by its page, and by itself; nothing where it is so already. */
export async function withEditableTexts(
  pdfium: Pdfium,
  given: Uint8Array | PdfFile,
  edits: readonly PdfTextEdit[],
): Promise<Uint8Array | undefined> {
  if (edits.length === 0) return undefined
  const inGiven = <Result>(use: (doc: number) => Result): Result =>
    given instanceof PdfFile ? given.use(use) : withPdfDocument(pdfium, given, use)
  const read = (): Uint8Array => (given instanceof PdfFile ? given.read() : given)
  const called = inGiven(doc => calledTexts({ pdfium, doc }, edits))
  const drawn = called.length > 0 ? await withCalledTexts(pdfium, read(), called) : undefined
  const isFound =
    drawn && withPdfDocument(pdfium, drawn, doc => checkTextEdits({ pdfium, doc }, called).some(({ reason }) => reason === null))
  const own = isFound ? drawn : undefined
  const cutsIn = (doc: number): ReturnType<typeof textCuts> => textCuts({ pdfium, doc }, edits)
  const cuts = own ? withPdfDocument(pdfium, own, cutsIn) : inGiven(cutsIn)
  return cuts.length > 0 ? withPartedTexts(pdfium, own ?? read(), cuts) : own
}
