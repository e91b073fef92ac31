// The texts in a diagram. They stand in the drawing that all programs show, and in the data from which some draw the diagram anew.

import {
  attributeText,
  childTexts,
  editFirst,
  element,
  elementsOf,
  findElements,
  firstElement,
  firstTagAttr,
  intAttr,
  rawAttr,
  readRoot,
  setAttrs,
  startTagOf,
  startTags,
  withoutElements,
} from '../../../office-graphics/markup'
import { applySplices } from '../../../office-graphics/xml'
import type { OpenedDeck, PassthroughElement, ShapeElement, TextBody } from '../../model'
import { patchTextElementXml } from '../../writer'
import { ownParts } from './diagrams'
import { refreshElement, type ElementPlace } from './edit-element'

export interface DiagramPlace extends Omit<ElementPlace, 'group'> {
  diagram: PassthroughElement
}

/** Passes the shape that holds a text through `edit`, as if it stood on the slide. The data stay. */
export function editDiagramShape(opened: OpenedDeck, place: DiagramPlace, edit: (xml: string) => string | undefined): boolean {
  const isEdited = editDrawing(opened, place, edit) !== undefined
  if (isEdited) refreshElement(opened, place.slide, place.diagram.id)
  return isEdited
}

export function writeDiagramText(opened: OpenedDeck, place: DiagramPlace, shape: ShapeElement, text: TextBody): boolean {
  const { slide, diagram } = place
  const change = editDrawing(opened, place, xml => {
    const written = patchTextElementXml({ ...shape, text }, xml)
    // Links of the slide lead nowhere from here.
    return withoutElements(written, 'a:hlinkClick', link => !xml.includes(attributeText('r:id', rawAttr(link, 'r:id') ?? '')))
  })
  if (!change) return false
  const { archive } = opened
  const sources = text.paragraphs.map(({ source }) => source?.index)
  archive.writeText(change.data, withPointTexts(archive.readText(change.data)!, { ...change, sources }))
  refreshElement(opened, slide, diagram.id)
  return true
}

function editDrawing(opened: OpenedDeck, { slide, el, diagram }: DiagramPlace, edit: (xml: string) => string | undefined) {
  const { archive } = opened
  const { data = '', drawing = '' } = ownParts(opened, slide, diagram) ?? {}
  const xml = archive.readText(drawing) ?? ''
  const modelId = /-(.*)/.exec(el.nvId ?? '')?.[1]
  const place = findElements(xml, 'dsp:sp').find(({ from, contentFrom }) => rawAttr(xml.slice(from, contentFrom), 'modelId') === modelId)
  if (!place || modelId === undefined) return undefined
  const old = xml.slice(place.from, place.to).replaceAll(/(<\/?)dsp:/g, '$1p:')
  const changed = edit(old)
  if (changed === undefined) return undefined
  archive.writeText(drawing, applySplices(xml, [{ ...place, insert: changed.replaceAll(/(<\/?)p:/g, '$1dsp:') }]))
  return { data, modelId, old, changed }
}

interface ShapeChange {
  modelId: string
  old: string
  changed: string
  /** Which paragraph of the old text each one was. */
  sources: readonly (number | undefined)[]
}

/** A shape may show the texts of several points, one below the other. */
function withPointTexts(dataXml: string, { modelId, old, changed, sources }: ShapeChange): string {
  const points = findElements(dataXml, 'dgm:pt').map(({ from, to }) => ({ from, to, xml: dataXml.slice(from, to) }))
  const shown = shownPoints(dataXml, modelId).flatMap(id => points.find(({ xml }) => rawAttr(startTagOf(xml), 'modelId') === id) ?? [])
  // Which point each of the old paragraphs came from.
  const owners = shown.flatMap(({ xml }, index) => elementsOf(firstElement(xml, 'dgm:t') ?? '', 'a:p').map(() => index))
  const [before, after] = [old, changed].map(xml => elementsOf(xml, 'a:p')) as [string[], string[]]
  const texts = shown.map((): string[] => [])
  let owner = 0
  for (const [index, paragraph] of after.entries()) {
    owner = owners[sources[index] ?? -1] ?? owner
    texts[owner]?.push(paragraph)
  }
  const splices = shown.flatMap(({ from, to, xml }, index) => {
    const own = before.filter((_, paragraph) => owners[paragraph] === index)
    const isSame = own.join('') === texts[index]!.join('')
    return isSame ? [] : { from, to, insert: withPointText(xml, texts[index]!, old) }
  })
  return applySplices(
    dataXml,
    splices.toSorted((one, other) => one.from - other.from),
  )
}

/** In the order in which the shape shows them. */
function shownPoints(dataXml: string, modelId: string): string[] {
  const connections = startTags(dataXml, 'dgm:cxn').filter(tag => rawAttr(tag, 'type') === 'presOf' && rawAttr(tag, 'destId') === modelId)
  const order = (tag: string): number => intAttr(tag, 'destOrd') ?? 0
  return connections.toSorted((one, other) => order(one) - order(other)).flatMap(tag => rawAttr(tag, 'srcId') ?? [])
}

/** A second paragraph would be a point of its own, so lines follow each other in one. */
function withPointText(pointXml: string, paragraphs: readonly string[], oldShape: string): string {
  const isRun = ({ name }: { name: string }): boolean => ['a:r', 'a:br', 'a:fld'].includes(name)
  const lines = paragraphs.map(paragraph =>
    childTexts(paragraph)
      .filter(isRun)
      .map(({ text }) => editFirst(text, 'a:rPr', properties => ownProperties(properties, pointXml, oldShape)))
      .join(''),
  )
  const look = firstElement(firstElement(pointXml, 'a:p') ?? '', 'a:pPr') ?? ''
  const text = element(
    'a:p',
    {},
    look + lines.join('<a:br/>') || element('a:endParaRPr', { lang: firstTagAttr(pointXml, 'a:endParaRPr', 'lang') }),
  )
  const written = editFirst(pointXml, 'dgm:t', body => `${withoutElements(body, 'a:p').replace(/<\/dgm:t>$/, '')}${text}</dgm:t>`)
  // It no longer stands for a text to come.
  return editFirst(written, 'dgm:prSet', tag => setAttrs(tag, { phldr: null }))
}

/** The drawing tells everything of its letters. The point tells what differs from its diagram: what it told before, and what is new. */
function ownProperties(properties: string, pointXml: string, oldShape: string): string {
  const isOwn = (xml: string): boolean => pointXml.includes(xml) || !oldShape.includes(xml)
  const size = attributeText('sz', rawAttr(startTagOf(properties), 'sz') ?? '')
  const children = readRoot(properties)?.children ?? []
  const kept = applySplices(
    properties,
    children.filter(({ from, to }) => !isOwn(properties.slice(from, to))).map(({ from, to }) => ({ from, to, insert: '' })),
  )
  return setAttrs(kept, isOwn(size) ? { kern: null } : { kern: null, sz: null })
}
