// Many programs give all pages of a document one list of fonts and pictures. Whoever deletes a picture or a page, or sends one page to
// somebody else, would give all of the list away with the rest. So each page, and each drawing on it, names only what it draws with.

import { PDFArray, PDFDict, PDFName, PDFStream, type PDFDocument, type PDFObject } from '@pdfme/pdf-lib'
import { drawingOfStream, pageContentOf, readTokens } from './content-stream'

const [RESOURCES, PARENT, DRAWINGS, PATTERNS, FONTS, STATES] = names('Resources', 'Parent', 'XObject', 'Pattern', 'Font', 'ExtGState') as [
  PDFName,
  PDFName,
  PDFName,
  PDFName,
  PDFName,
  PDFName,
]
/** Colour spaces are left: some count without being named, and they hold nothing that is read. */
const LISTS = [DRAWINGS, PATTERNS, FONTS, STATES, ...names('Shading', 'Properties')]

export function dropUnusedResources(doc: PDFDocument): void {
  const search = new Search()
  const pages = doc.getPages()
  let hasDropped = false
  for (const { node } of pages) {
    const resources = node.Resources()
    if (!resources) continue
    const own = search.usedBy(resources, [pageContentOf(node)], appearancesOn(node))
    if (own === resources) continue
    node.set(RESOURCES, own)
    hasDropped = true
  }
  if (!hasDropped) return
  // What a branch of the tree of pages has, all pages on it have.
  for (const { node } of pages) {
    const inherited = node.getInheritableAttribute(RESOURCES)
    if (inherited) node.set(RESOURCES, inherited)
  }
  for (const { node } of pages) {
    const seen = new Set<PDFObject>()
    for (let branch = node.lookup(PARENT); branch instanceof PDFDict && !seen.has(branch); branch = branch.lookup(PARENT)) {
      seen.add(branch)
      branch.delete(RESOURCES)
    }
  }
}

class Search {
  readonly #seen = new Set<PDFObject>()

  /** The same list where all of it is used, or nobody can tell. `drawings` lie on what is drawn by `contents`. */
  usedBy(resources: PDFDict, contents: readonly (Uint8Array | undefined)[], drawings: readonly PDFObject[] = []): PDFDict {
    const used = new Set<PDFName>()
    const left = [...contents]
    const drawn = [...drawings]
    const asked = new Set<PDFObject>()
    while (left.length > 0 || drawn.length > 0) {
      const object = drawn.pop()
      if (object) {
        if (asked.has(object)) continue
        asked.add(object)
        // Old ones draw with what their page has.
        left.push(...this.#withoutOwn(object))
        continue
      }
      const content = left.pop()
      if (!content) return resources
      for (const name of namesIn(content)) {
        if (used.has(name)) continue
        used.add(name)
        for (const list of LISTS) {
          const found = entriesOf(resources, list)?.lookup(name)
          if (found) drawn.push(...drawingsOf(found))
        }
      }
    }
    return onlyUsed(resources, used)
  }

  /** What draws it, unless it has a list of its own, which is looked through as well. */
  #withoutOwn(object: PDFObject): (Uint8Array | undefined)[] {
    const dict = object instanceof PDFStream ? object.dict : object
    if (!(dict instanceof PDFDict)) return []
    const contents = object instanceof PDFStream ? [drawingOfStream(object)] : lettersOf(dict).map(drawingOfStream)
    const own = dict.lookup(RESOURCES)
    if (!(own instanceof PDFDict)) return contents
    if (this.#seen.has(object)) return []
    this.#seen.add(object)
    const used = this.usedBy(own, contents)
    if (used !== own) dict.set(RESOURCES, used)
    return []
  }
}

function names(...texts: string[]): PDFName[] {
  return texts.map(text => PDFName.of(text))
}

function namesIn(content: Uint8Array): Set<PDFName> {
  const found = new Set<string>()
  const text = Buffer.from(content.buffer, content.byteOffset, content.length)
  readTokens(content, (kind, from, to) => {
    if (kind === 'name') found.add(text.toString('latin1', from + 1, to))
  })
  return new Set([...found].map(name => PDFName.of(name)))
}

function entriesOf(dict: PDFDict, name: PDFName): PDFDict | undefined {
  const entries = dict.lookup(name)
  return entries instanceof PDFDict ? entries : undefined
}

/** Forms, patterns, fonts whose letters are drawings, and masks. */
function drawingsOf(resource: PDFObject): PDFObject[] {
  if (resource instanceof PDFStream) {
    const isDrawing = resource.dict.lookup(PDFName.of('Subtype')) === PDFName.of('Form') || resource.dict.has(PDFName.of('PatternType'))
    return isDrawing ? [resource] : []
  }
  if (!(resource instanceof PDFDict)) return []
  if (resource.has(PDFName.of('CharProcs'))) return [resource]
  const mask = entriesOf(resource, PDFName.of('SMask'))?.lookup(PDFName.of('G'))
  return mask ? [mask] : []
}

function lettersOf(font: PDFDict): PDFObject[] {
  const letters = entriesOf(font, PDFName.of('CharProcs'))
  return letters ? letters.keys().flatMap(name => letters.lookup(name) ?? []) : []
}

function onlyUsed(resources: PDFDict, used: ReadonlySet<PDFName>): PDFDict {
  let own = resources
  for (const list of LISTS) {
    const all = entriesOf(resources, list)
    if (!all || all.keys().every(name => used.has(name))) continue
    if (own === resources) own = resources.clone()
    const kept = all.clone()
    for (const name of all.keys()) if (!used.has(name)) kept.delete(name)
    own.set(list, kept)
  }
  return own
}

/** How annotations look, in each of their states. */
function appearancesOn(page: PDFDict): PDFObject[] {
  const annotations = page.lookup(PDFName.of('Annots'))
  if (!(annotations instanceof PDFArray)) return []
  return annotations.asArray().flatMap(ref => {
    const annotation = page.context.lookup(ref)
    const looks = annotation instanceof PDFDict ? entriesOf(annotation, PDFName.of('AP')) : undefined
    return (looks?.keys() ?? []).flatMap(state => {
      const look = looks!.lookup(state)
      if (look instanceof PDFStream) return look
      return look instanceof PDFDict ? look.keys().flatMap(name => look.lookup(name) ?? []) : []
    })
  })
}
