// Many programs give all pages of a document one list of fonts and pictures. Whoever deletes a picture or a page, or sends one page to
// somebody else, would give all of the list away with the rest. So each page, and each drawing on it, names only what it draws with.

import { PDFArray, PDFDict, PDFName, PDFStream, type PDFDocument, type PDFObject, type PDFPageLeaf } from '@pdfme/pdf-lib'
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
  // Damaged trees have a page twice.
  const pages = new Set(doc.getPages().map(({ node }) => node))
  const known: KnownNames = new Map()
  /** By what has the list: names of it that something asks for. */
  const wanted = new Map<PDFDict, Set<PDFName>>()
  for (const node of pages) {
    for (const { holder, list, names: asked } of drawingsOn(node, known)) {
      const all = wanted.get(holder)
      if (all) for (const name of asked) all.add(name)
      else if (list) wanted.set(holder, asked)
    }
  }
  let hasDropped = false
  for (const node of pages) {
    const resources = node.Resources()
    const own = resources && onlyUsed(resources, wanted.get(node)!)
    wanted.delete(node)
    if (!own || own === resources) continue
    node.set(RESOURCES, own)
    hasDropped = true
  }
  for (const [holder, used] of wanted) holder.set(RESOURCES, onlyUsed(holder.lookup(RESOURCES, PDFDict), used))
  if (!hasDropped) return
  // What a branch of the tree of pages has, all pages on it have.
  for (const node of pages) {
    const inherited = node.getInheritableAttribute(RESOURCES)
    if (inherited) node.set(RESOURCES, inherited)
  }
  for (const node of pages) {
    const seen = new Set<PDFObject>()
    for (let branch = node.lookup(PARENT); branch instanceof PDFDict && !seen.has(branch); branch = branch.lookup(PARENT)) {
      seen.add(branch)
      branch.delete(RESOURCES)
    }
  }
}

/** A page, or something that is drawn on one. */
interface Drawing {
  holder: PDFDict
  /** Old ones have none. */
  list: PDFDict | undefined
  /** Those that it draws with, and in the end all that may be looked for in its list. */
  names: Set<PDFName>
}

/** In drawings that were read already, such as a letterhead; nothing for those that cannot be. */
type KnownNames = Map<PDFObject, ReadonlySet<PDFName> | undefined>

/** Whatever a list lacks, readers look for in the lists of all drawings around it. */
function drawingsOn(page: PDFPageLeaf, known: KnownNames): Drawing[] {
  const found: Drawing[] = []
  const seen = new Set<PDFObject>()
  const asked = new Set<PDFName>()
  const lists = new Set<PDFDict>()
  /** What the lists have under names that nobody has asked for so far. */
  const waiting = new Map<PDFName, PDFObject[]>()
  const left: PDFObject[] = []
  let isReadable = true
  const add = (holder: PDFDict, list: PDFDict | undefined, read: ReadonlySet<PDFName> | undefined): void => {
    // What cannot be read may draw with anything.
    isReadable &&= read !== undefined
    const own = new Set(read)
    found.push({ holder, list, names: own })
    for (const [name, resource] of list && !lists.has(list) ? resourcesIn(list) : []) {
      const others = waiting.get(name)
      if (asked.has(name)) left.push(...drawingsOf(resource))
      else if (others) others.push(resource)
      else waiting.set(name, [resource])
    }
    if (list) lists.add(list)
    for (const name of own) {
      asked.add(name)
      left.push(...(waiting.get(name) ?? []).flatMap(drawingsOf))
      waiting.delete(name)
    }
  }
  add(page, page.Resources(), namesIn([pageContentOf(page)]))
  left.push(...appearancesOn(page))
  for (let object = left.pop(); object; object = left.pop()) {
    const dict = object instanceof PDFStream ? object.dict : object
    if (seen.has(object) || !(dict instanceof PDFDict)) continue
    seen.add(object)
    const list = dict.lookup(RESOURCES)
    if (!known.has(object)) known.set(object, namesIn((object instanceof PDFStream ? [object] : lettersOf(dict)).map(drawingOfStream)))
    add(dict, list instanceof PDFDict ? list : undefined, known.get(object))
  }
  const missing = new Set(
    found.flatMap(({ list, names: own }) => [...own].filter(name => !list || !LISTS.some(kind => entriesOf(list, kind)?.has(name)))),
  )
  return found.map(drawing => {
    const all = isReadable ? [] : LISTS.flatMap(kind => (drawing.list && entriesOf(drawing.list, kind)?.keys()) ?? [])
    return { ...drawing, names: new Set([...drawing.names, ...missing, ...all]) }
  })
}

function resourcesIn(list: PDFDict): [name: PDFName, resource: PDFObject][] {
  return LISTS.flatMap(kind => {
    const entries = entriesOf(list, kind)
    return (entries?.keys() ?? []).flatMap((name): [PDFName, PDFObject][] => {
      const resource = entries!.lookup(name)
      return resource ? [[name, resource]] : []
    })
  })
}

function names(...texts: string[]): PDFName[] {
  return texts.map(text => PDFName.of(text))
}

function namesIn(contents: readonly (Uint8Array | undefined)[]): Set<PDFName> | undefined {
  const found = new Set<string>()
  for (const content of contents) {
    if (!content) return undefined
    const text = Buffer.from(content.buffer, content.byteOffset, content.length)
    readTokens(content, (kind, from, to) => {
      if (kind === 'name') found.add(text.toString('latin1', from + 1, to))
    })
  }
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

/** The same list where all of it is. */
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
