// The data that content controls are bound to, such as the client's name of a template. Other programs show it instead of the text in the
// control, so new text loses its binding (see control-words.ts). Where the data can take it over, the control stays bound.

import type { ZipArchive } from '../../../files/zip'
import { elementContents } from '../../read/text/element-text'
import {
  childEntries,
  findElements,
  firstElement,
  firstTag,
  firstTagAttr,
  listElements,
  readAttr,
  withoutElements,
} from '../../../office-graphics/markup'
import { applySplices, decodeXmlEntities, escapeXmlText } from '../../../office-graphics/xml'

interface BoundControl {
  /** Of its properties. */
  from: number
  to: number
  properties: string
  /** Nothing where it holds more than words, or changes that are still to be decided. */
  text: string | undefined
}

/** `oldXml` is the main part as it was opened. */
export async function keepBindings(zip: ZipArchive, mainPath: string, oldXml: string): Promise<void> {
  if (!oldXml.includes('<w:dataBinding')) return
  const old = new Map(controlsIn(oldXml).map(({ properties }) => [idOf(properties), properties]))
  const xml = (await zip.text(mainPath)) ?? ''
  const now = controlsIn(xml)
  const groups = new Map<string, BoundControl[]>()
  for (const control of now) {
    const id = idOf(control.properties)
    const before = (id && old.get(id)) ?? ''
    const binding = firstTag(before, 'w:dataBinding')
    if (!binding || /<w:(?:date|picture)[\s/>]|<w14:checkbox/.test(before)) continue
    const key = `${readAttr(binding, 'w:storeItemID')}\n${readAttr(binding, 'w:xpath')}`
    groups.set(key, [...(groups.get(key) ?? []), control])
  }
  const splices = []
  for (const [key, controls] of groups) {
    const lost = controls.filter(({ properties }) => firstTag(properties, 'w:dataBinding') === undefined)
    const [text] = controls.map(one => one.text)
    if (lost.length === 0 || text === undefined || controls.some(one => one.text !== text)) continue
    const [item = '', xpath = ''] = key.split('\n')
    const path = await partOfItem(zip, item)
    const changed = path && withValue((await zip.text(path)) ?? '', xpath, text)
    if (!path || changed === undefined) continue
    zip.set(path, changed)
    for (const { from, to, properties } of lost)
      splices.push({ from, to, insert: withoutElements(old.get(idOf(properties))!, 'w:showingPlcHdr') })
  }
  if (splices.length > 0) zip.set(mainPath, applySplices(xml, splices))
}

function idOf(properties: string): string | undefined {
  return firstTagAttr(properties, 'w:id', 'w:val')
}

function controlsIn(xml: string): BoundControl[] {
  return findElements(xml, 'w:sdtPr').map(({ from, to }) => {
    const content = firstElement(xml.slice(to), 'w:sdtContent') ?? ''
    return { from, to, properties: xml.slice(from, to), text: wordsOf(content) }
  })
}

function wordsOf(content: string): string | undefined {
  const plain = withoutElements(content, ['w:rPr', 'w:pPr'])
  if (/<(?!\/?w:(?:sdtContent|p|r|t)[\s/>])/.test(plain) || findElements(plain, 'w:p').length > 1) return undefined
  return decodeXmlEntities(elementContents(plain, 'w:t').join(''))
}

async function partOfItem(zip: ZipArchive, item: string): Promise<string | undefined> {
  for (const { path } of zip.entries()) {
    const [, name] = /^customXml\/itemProps(\d+)\.xml$/.exec(path) ?? []
    if (name && (await zip.text(path))?.toLowerCase().includes(`"${item.toLowerCase()}"`)) return `customXml/item${name}.xml`
  }
  return undefined
}

/** Nothing unless the path names one element that holds nothing but text. */
function withValue(xml: string, xpath: string, text: string): string | undefined {
  const entries = listElements(xml)
  let found = entries.filter(({ parent }) => parent < 0)
  for (const [depth, step] of xpath.split('/').slice(1).entries()) {
    const [, name, place = '1'] = /^(?:[\w.-]+:)?([\w.-]+)(?:\[(\d+)\])?$/.exec(step) ?? []
    const inner = depth === 0 ? found : childEntries(entries, found[0]!)
    found = inner.filter(one => one.name.replace(/^.*:/, '') === name).slice(Number(place) - 1, Number(place))
    if (found.length === 0) return undefined
  }
  const [{ from, contentFrom, contentTo, children, complete }] = found as [(typeof entries)[number]]
  const isEmptyTag = xml.slice(from, contentFrom).endsWith('/>')
  if (!complete || children.length > 0 || isEmptyTag) return undefined
  return xml.slice(0, contentFrom) + escapeXmlText(text) + xml.slice(contentTo)
}
