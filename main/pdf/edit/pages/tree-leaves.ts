import { PDFArray, PDFDict, PDFName, type PDFObject } from '@pdfme/pdf-lib'

const KIDS = PDFName.of('Kids')

/** The leaves of a tree of names or of numbers, in its order, which is that of the keys. */
export function treeLeaves(tree: PDFObject | undefined, kind: 'Names' | 'Nums'): [key: PDFObject, value: PDFObject][] {
  const found: [PDFObject, PDFObject][] = []
  const left = [tree]
  const seen = new Set<PDFObject>()
  while (left.length > 0) {
    const branch = left.pop()
    if (!(branch instanceof PDFDict) || seen.has(branch)) continue
    seen.add(branch)
    const [kids, leaves] = [branch.lookup(KIDS), branch.lookup(PDFName.of(kind))]
    if (kids instanceof PDFArray) for (const kid of kids.asArray().toReversed()) left.push(branch.context.lookup(kid))
    if (!(leaves instanceof PDFArray)) continue
    for (let at = 0; at + 1 < leaves.size(); at += 2) found.push([leaves.get(at), leaves.get(at + 1)])
  }
  return found
}
