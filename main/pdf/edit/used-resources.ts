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
    const { own } = search.usedBy(resources, [pageContentOf(node)], appearancesOn(node))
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

interface Used {
  /** The same list where all of it is used, or nobody can tell. */
  own: PDFDict
  /** Names that it lacks: readers look for them in the lists around it. */
  missing: ReadonlySet<PDFName>
}

class Search {
  readonly #known = new Map<PDFObject, ReadonlySet<PDFName>>()

  /** `drawings` lie on what is drawn by `contents`. */
  usedBy(resources: PDFDict, contents: readonly (Uint8Array | undefined)[], drawings: readonly PDFObject[] = []): Used {
    const used = new Set<PDFName>()
    const missing = new Set<PDFName>()
    const drawn = [...drawings]
    const asked = new Set<PDFObject>()
    const use = (names: Iterable<PDFName>): void => {
      for (const name of names) {
        const found = LISTS.flatMap(list => entriesOf(resources, list)?.lookup(name) ?? [])
        if (found.length === 0) missing.add(name)
        else if (!used.has(name)) drawn.push(...found.flatMap(drawingsOf))
        used.add(name)
      }
    }
    for (const content of contents) {
      if (!content) return { own: resources, missing }
      use(namesIn(content))
    }
    for (let object = drawn.pop(); object; object = drawn.pop()) {
      if (asked.has(object)) continue
      asked.add(object)
      const asksFor = this.#lookedForAround(object)
      if (!asksFor) return { own: resources, missing }
      use(asksFor)
    }
    return { own: onlyUsed(resources, used, asked), missing }
  }

  /** Names in a drawing that its own list lacks, or all when it has none, as in old files. Nothing when nobody can tell. */
  #lookedForAround(object: PDFObject): ReadonlySet<PDFName> | undefined {
    const known = this.#known.get(object)
    if (known) return known
    const dict = object instanceof PDFStream ? object.dict : object
    if (!(dict instanceof PDFDict)) return new Set()
    // One may draw itself.
    this.#known.set(object, new Set())
    const contents = object instanceof PDFStream ? [drawingOfStream(object)] : lettersOf(dict).map(drawingOfStream)
    if (!contents.every(content => content !== undefined)) return undefined
    const resources = dict.lookup(RESOURCES)
    const { own, missing } = this.usedBy(resources instanceof PDFDict ? resources : dict.context.obj({}), contents)
    if (own !== resources && resources instanceof PDFDict) dict.set(RESOURCES, own)
    this.#known.set(object, missing)
    return missing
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

/** What is `drawn` without being named there, such as a mask, is in the file anyway, and its name stays. */
function onlyUsed(resources: PDFDict, used: ReadonlySet<PDFName>, drawn: ReadonlySet<PDFObject>): PDFDict {
  let own = resources
  for (const list of LISTS) {
    const all = entriesOf(resources, list)
    const isUsed = (name: PDFName): boolean => used.has(name) || drawn.has(all!.lookup(name)!)
    if (!all || all.keys().every(isUsed)) continue
    if (own === resources) own = resources.clone()
    const kept = all.clone()
    for (const name of all.keys()) if (!isUsed(name)) kept.delete(name)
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
