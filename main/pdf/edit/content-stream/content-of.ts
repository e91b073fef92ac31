import { PDFArray, PDFContentStream, PDFRawStream, decodePDFRawStream, type PDFObject, type PDFPageLeaf } from '@pdfme/pdf-lib'

const LINE_END = 10

/** What draws a page, in one piece; nothing when a part of it cannot be decoded. */
export function pageContentOf(node: PDFPageLeaf): Uint8Array | undefined {
  const contents = node.Contents()
  const streams = contents instanceof PDFArray ? contents.asArray().map(part => node.context.lookup(part)) : [contents]
  const parts: Uint8Array[] = []
  for (const stream of streams) {
    if (!stream) continue
    const part = drawingOfStream(stream)
    if (!part) return undefined
    // An operator may end with a stream, but a word never goes on in the next one.
    parts.push(part, Uint8Array.of(LINE_END))
  }
  return Buffer.concat(parts)
}

export function drawingOfStream(stream: PDFObject): Uint8Array | undefined {
  try {
    if (stream instanceof PDFContentStream) return stream.getUnencodedContents()
    return stream instanceof PDFRawStream ? decodePDFRawStream(stream).decode() : undefined
  } catch {
    return undefined
  }
}
