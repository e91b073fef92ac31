// Objects of a drawing, moved, resized or removed. What only a removed chart or picture needed leaves the package with it.

import { groupedBy } from '../../../../common'
import {
  ElementFinder,
  childEntries,
  editChild,
  element,
  elementsOf,
  listElements,
  rawAttrs,
  readRoot,
  setAttrs,
  withLines,
  type ElementEntry,
} from '../../../office-graphics/markup'
import {
  findUnusedParts,
  relationshipIdOf,
  relationshipKind,
  relsPathFor,
  resolveRelTarget,
  type Follow,
  type PackageEditor,
} from '../../../office-graphics/package'
import { applySplices, localName, type Splice } from '../../../office-graphics/xml'
import type { DrawingAnchor, WorkbookVisualEdit } from '../../contract'
import { anchorsOf, markerXml } from './anchors'
import { DrawingError } from './errors'
import { removeEmptyDrawing } from './sheet-drawing'

/**
 * Only files directly in `xl/charts`: `xl/charts/chart1.xml` matches, anything in a folder below
 * does not.
 */
const CHART_PART = /^xl\/charts\/[^/]+\.xml$/
/** Newer kinds of charts have one of their own. */
const TO_CHARTS = ['chart', 'chartEx']
/** What may go with a chart. */
const CHART_RELATIONSHIPS = [
  'chartStyle',
  'chartColorStyle',
  'package',
  'oleObject',
  'theme',
  'themeOverride',
  'chartUserShapes',
  'image',
  'externalLink',
]
const CHART_FOLDERS = /^xl\/(?:charts|media|embeddings|theme|drawings|externalLinks|oleObjects)\//

/**
 * All edits of one drawing are applied together, since their indexes count the anchors as they
 * were before any of them.
 */
export async function applyVisualEdits(editor: PackageEditor, edits: readonly WorkbookVisualEdit[]): Promise<void> {
  for (const [path, ofDrawing] of groupedBy(edits, ({ drawingPath }) => drawingPath)) await editDrawing(editor, path, ofDrawing)
}

async function editDrawing(editor: PackageEditor, path: string, edits: readonly WorkbookVisualEdit[]): Promise<void> {
  const old = await editor.readText(path)
  // Positions and parent indexes in this list refer to `old`. After the splices they no longer fit
  // the text.
  const elements = listElements(old)
  const anchors = anchorsOf(elements)
  // Two edits of one anchor would replace overlapping ranges of the text.
  if (new Set(edits.map(({ drawingIndex }) => drawingIndex)).size < edits.length) {
    throw new DrawingError('Duplicate edits target the same drawing anchor.')
  }
  const removed: ElementEntry[] = []
  const splices = edits.map((edit): Splice => {
    const anchor = anchors[edit.drawingIndex]
    if (!anchor) throw new DrawingError(`Drawing anchor #${edit.drawingIndex} was not found — the file may have changed.`)
    // The edit sees the anchor's text alone, so positions inside of `editedAnchor` start at 0 with
    // the anchor.
    if (!edit.remove) return { from: anchor.from, to: anchor.to, insert: editedAnchor(old.slice(anchor.from, anchor.to), edit) }
    const whole = withAlternatives(elements, anchor)
    removed.push(whole)
    return { from: whole.from, to: whole.to, insert: '' }
  })
  const xml = applySplices(old, splices)
  // Written before the clean-up, because `removeEmptyDrawing` reads the part again. It also wants
  // no relationships left, so the owned parts have to go before it runs.
  editor.write(path, xml)
  if (removed.length === 0) return
  // References are read from the old text, the only place where the removed objects still stand.
  // The new text tells which of them are still in use.
  await removeOwnedParts(editor, path, xml, referencesIn(old, elements, removed))
  await removeEmptyDrawing(editor, path)
}

/**
 * The text goes first, and `movedAnchor` parses the result afresh, so its positions hold however
 * long the text has become. A `frameSize` counts only along with an anchor.
 */
function editedAnchor(xml: string, { anchor, frameSize, text }: WorkbookVisualEdit): string {
  const written = text === undefined ? xml : withText(xml, text)
  return anchor ? movedAnchor(written, anchor, frameSize) : written
}

function withText(xml: string, text: string): string {
  const root = readRoot(xml)!
  // Includes the colon: `xdr:twoCellAnchor` gives `xdr:`. Without a colon `indexOf` answers -1,
  // and the prefix is empty.
  const prefix = root.name.slice(0, root.name.indexOf(':') + 1)
  const shape = new ElementFinder(xml).next(`${prefix}sp`)
  if (!shape) throw new DrawingError('Only shapes have a text.')
  const order = ['nvSpPr', 'spPr', 'style', 'txBody'].map(name => prefix + name)
  const body = `${prefix}txBody`
  // A shape without a text body starts from an empty one, which has no paragraph to serve as a
  // model. Otherwise the last paragraph is handed over as the model for lines beyond the existing
  // ones.
  const insert = editChild(xml.slice(shape.from, shape.to), order, body, (old = element(body, {}, '<a:bodyPr/><a:lstStyle/>')) =>
    withLines(old, text.split('\n'), elementsOf(old, 'a:p').at(-1)),
  )
  return applySplices(xml, [{ from: shape.from, to: shape.to, insert }])
}

function movedAnchor(xml: string, anchor: DrawingAnchor, frameSize: WorkbookVisualEdit['frameSize']): string {
  const root = readRoot(xml)!
  const [kind, prefix] = [localName(root.name), root.name.slice(0, root.name.indexOf(':') + 1)]
  if (kind === 'absoluteAnchor')
    throw new DrawingError('This visual uses an absolute anchor — moving it is not supported.', { code: 'drawing-kept' })
  // One-cell anchors have no `to`: their size is an extent, which a move leaves alone.
  const splices = (kind === 'twoCellAnchor' ? (['from', 'to'] as const) : (['from'] as const)).map((corner): Splice => {
    const marker = root.children.find(({ name }) => name === prefix + corner)
    if (!marker) throw new DrawingError(`Drawing anchor has no ${corner} marker — moving it is not supported.`)
    return { from: marker.from, to: marker.to, insert: markerXml(prefix, corner, anchor) }
  })
  if (frameSize) {
    const finder = new ElementFinder(xml)
    const frame = finder.next('a:xfrm')
    // Searched only inside of the frame, as entries of extension lists are called `a:ext` too.
    const size = frame && finder.next('a:ext', frame.contentFrom, frame.contentTo)
    if (!size) throw new DrawingError('Drawing anchor has no frame extent — resizing it is not supported.')
    splices.push({ from: size.from, to: size.to, insert: element('a:ext', { cx: frameSize.width, cy: frameSize.height }) })
  }
  // All splices carry positions in the text before the move. The end marker needs new positions,
  // so `withEndMarker` parses the moved text again.
  const moved = applySplices(xml, splices)
  return kind === 'oneCellAnchor' && anchor.explicitTo ? withEndMarker(moved, prefix, anchor) : moved
}

/** An object that keeps its size whatever the cells do, told by both its corners. */
function withEndMarker(xml: string, prefix: string, anchor: DrawingAnchor): string {
  // The extent gives way to the `to` marker in the same place, and start and end tags are renamed
  // together. An anchor without an extent comes back unchanged.
  const root = readRoot(xml)!
  const size = root.children.find(({ name }) => name === `${prefix}ext`)
  if (!size) return xml
  const tag = setAttrs(xml.slice(root.from, root.contentFrom), { editAs: 'oneCell' })
  return applySplices(xml, [
    { from: root.from, to: root.contentFrom, insert: tag.replace('oneCellAnchor', 'twoCellAnchor') },
    { from: size.from, to: size.to, insert: markerXml(prefix, 'to', anchor) },
    { from: root.contentTo, to: root.to, insert: `</${prefix}twoCellAnchor>` },
  ])
}

/** Objects of newer kinds stand beside a picture of themselves for older programs, which would show it from now on. */
function withAlternatives(elements: readonly ElementEntry[], anchor: ElementEntry): ElementEntry {
  // Widens the removal to the whole `mc:AlternateContent`, but only if the anchor is the sole
  // child of its `mc:Choice`. With a second object in there, that one would be lost as well.
  const choice = elements[anchor.parent]
  const alternatives = choice && elements[choice.parent]
  return choice?.name === 'mc:Choice' && choice.children.length === 1 && alternatives ? alternatives : anchor
}

/** The relationships that the removed objects name, by their ids. */
function referencesIn(xml: string, elements: readonly ElementEntry[], removed: readonly ElementEntry[]): Map<string, 'chart' | 'image'> {
  const references = new Map<string, 'chart' | 'image'>()
  const pending = [...removed]
  // Graphic frames minus charts found. Two frames of which one holds a diagram give 2 - 1 = 1, and
  // the removal is refused. The balance is judged after the whole walk, so the order of visits
  // does not matter.
  let frames = 0
  for (let entry = pending.pop(); entry; entry = pending.pop()) {
    const tag = xml.slice(entry.from, entry.contentFrom)
    const chart = localName(entry.name) === 'chart' ? relationshipIdOf(tag) : undefined
    if (chart !== undefined) references.set(chart, 'chart')
    // Takes in any element with such an attribute, not just `a:blip`, so the originals kept by
    // picture effects are found as well.
    for (const [name, id] of rawAttrs(tag)) if (/:(?:embed|link)$/.test(name) && id !== '') references.set(id, 'image')
    if (localName(entry.name) === 'graphicFrame') frames++
    if (chart !== undefined) frames--
    pending.push(...childEntries(elements, entry))
  }
  if (frames > 0) throw new DrawingError('This graphic frame is not a chart — deleting it is not supported.', { code: 'drawing-kept' })
  return references
}

async function removeOwnedParts(
  editor: PackageEditor,
  path: string,
  xml: string,
  references: ReadonlyMap<string, 'chart' | 'image'>,
): Promise<void> {
  // An id still quoted in the new text belongs to an object that stays. The quotes are part of the
  // search, so that `rId1` is not found in `"rId10"`.
  const unused = Array.from(references).filter(([id]) => !xml.includes(`"${id}"`) && !xml.includes(`'${id}'`))
  // Pictures that lead nowhere can be removed, too.
  if (unused.length === 0 || !editor.has(relsPathFor(path))) return
  const relationships = await editor.relationshipsOf(path)
  // Yields the parts to start from. Missing and external relationships yield none, and neither do
  // pictures whose part lies outside of `xl/media/`.
  const roots = unused.flatMap(([id, kind]) => {
    const relationship = relationships.find(one => one.id === id)
    if (!relationship || relationship.external) return []
    const { type, target } = relationship
    const part = resolveRelTarget(path, target)
    // Pictures with effects keep their originals, and films their sound, by relationships of other kinds.
    if (kind === 'image') return part.startsWith('xl/media/') ? [part] : []
    if (!TO_CHARTS.includes(relationshipKind(type))) {
      throw new DrawingError(`The deleted chart uses an unsupported drawing relationship (${type}).`)
    }
    if (!CHART_PART.test(part) || !editor.has(part)) {
      throw new DrawingError('The deleted chart relationship has an invalid package target.')
    }
    return [part]
  })
  // Goes by `unused`, not by `roots`, so external relationships disappear too. It comes before the
  // search for unused parts, so that the drawing itself no longer refers to them by then.
  await editor.removeRelationships(path, ({ id }) => unused.some(([gone]) => gone === id))
  await editor.removeParts(await findUnusedParts(editor, roots, followFromChart))
}

/**
 * Throws instead of answering false: a chart that leads to anything unexpected is kept whole
 * rather than removed in part. Kind and folder must both fit, as with a `chartStyle` in
 * `xl/charts/`.
 */
const followFromChart: Follow = ({ type }, path) => {
  if (CHART_RELATIONSHIPS.includes(relationshipKind(type)) && CHART_FOLDERS.test(path)) return true
  throw new DrawingError(`The chart carries an unsupported relationship (${type}) — deletion aborted.`, { code: 'drawing-kept' })
}
