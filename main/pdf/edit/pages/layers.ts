// Layers of drawings that may be hidden, such as notes on a plan. A page tells what belongs to which layer, and the document which of them
// are shown: without that, all are.

import { PDFArray, PDFDict, PDFName, PDFNumber, PDFRef, type PDFDocument, type PDFObject } from '@pdfme/pdf-lib'
import { dictIn } from '../form-values'

const [PROPERTIES, GROUPS, HIDDEN, SHOWN] = ['OCProperties', 'OCGs', 'OFF', 'ON'].map(name => PDFName.of(name)) as [
  PDFName,
  PDFName,
  PDFName,
  PDFName,
]
/** How layers are listed, when they show by themselves, which exclude each other, and which nobody may change. */
const MORE = ['Order', 'AS', 'RBGroups', 'Locked'].map(name => PDFName.of(name))
/** By this number a layer is known again in another file. */
const NUMBER = PDFName.of('DovetrailLayer')

/** Before pages are copied from the document. */
export function numberLayers(doc: PDFDocument): void {
  for (const [number, ref] of layersOf(doc).entries()) {
    const layer = doc.context.lookup(ref)
    if (layer instanceof PDFDict) layer.set(NUMBER, PDFNumber.of(number))
  }
}

/** After pages were copied: what was hidden stays hidden. */
export function copyLayers(from: PDFDocument, to: PDFDocument): void {
  const layers = layersOf(from)
  const copies = new Map<PDFObject, PDFRef>()
  if (layers.length === 0) return
  for (const [ref, object] of to.context.enumerateIndirectObjects()) {
    const number = object instanceof PDFDict && object.get(NUMBER)
    if (!(number instanceof PDFNumber)) continue
    copies.set(layers[number.asNumber()]!, ref)
    ;(object as PDFDict).delete(NUMBER)
  }
  if (copies.size === 0) return
  const looks = dictIn(from.catalog.lookup(PROPERTIES, PDFDict), 'D')
  const properties = dictIn(to.catalog, 'OCProperties')
  const newLooks = dictIn(properties, 'D')
  add(properties, GROUPS, [...copies.values()])
  const isHidden = hiddenIn(looks)
  add(
    newLooks,
    HIDDEN,
    [...copies].flatMap(([layer, copy]) => (isHidden(layer) ? copy : [])),
  )
  add(
    newLooks,
    SHOWN,
    [...copies].flatMap(([layer, copy]) => (isHidden(layer) ? [] : copy)),
  )
  const left = new Set<PDFObject>(layers.filter(layer => !copies.has(layer)))
  for (const name of MORE) {
    const list = looks.lookup(name)
    if (list instanceof PDFArray) add(newLooks, name, copyItems(list, to, copies, left))
  }
}

function layersOf({ catalog }: PDFDocument): PDFRef[] {
  const properties = catalog.lookup(PROPERTIES)
  const groups = properties instanceof PDFDict ? properties.lookup(GROUPS) : undefined
  return groups instanceof PDFArray ? groups.asArray().filter(group => group instanceof PDFRef) : []
}

function hiddenIn(looks: PDFDict): (layer: PDFObject) => boolean {
  const listed = (name: PDFName): PDFObject[] => {
    const list = looks.lookup(name)
    return list instanceof PDFArray ? list.asArray() : []
  }
  const [hidden, shown] = [new Set(listed(HIDDEN)), new Set(listed(SHOWN))]
  const isShown = looks.lookup(PDFName.of('BaseState')) !== HIDDEN
  return layer => (isShown ? hidden.has(layer) : !shown.has(layer))
}

function add(dict: PDFDict, name: PDFName, items: readonly PDFObject[]): void {
  const known = dict.lookup(name)
  if (known instanceof PDFArray) for (const item of items) known.push(item)
  else dict.set(name, dict.context.obj([...items]))
}

/** Without the layers that stayed behind. */
function copyItems(
  list: PDFArray,
  to: PDFDocument,
  copies: ReadonlyMap<PDFObject, PDFRef>,
  left: ReadonlySet<PDFObject>,
  seen = new Set<PDFObject>(),
): PDFObject[] {
  seen.add(list)
  return list.asArray().flatMap((item, at) => {
    if (left.has(item)) return []
    const value = copies.get(item) ?? list.lookup(at)
    if (!value || seen.has(value)) return []
    if (value instanceof PDFArray) return to.context.obj(copyItems(value, to, copies, left, seen))
    if (!(value instanceof PDFDict)) return value
    const copy = to.context.obj({})
    for (const name of value.keys()) {
      const entry = value.lookup(name)
      if (entry instanceof PDFArray) copy.set(name, to.context.obj(copyItems(entry, to, copies, left, seen)))
      else if (entry instanceof PDFName) copy.set(name, entry)
    }
    return copy
  })
}
