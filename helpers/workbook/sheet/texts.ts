// Texts of cells: shared by many, or standing in the cell itself; plain, or in runs with formats of their own.

import { decodeXmlEntities } from '../../../main/office-graphics/xml'
import type { RichRun } from '../../../main/xlsx/contract'
import { ElementFinder } from '../../../main/office-graphics/markup'
import { allText, child, children, damaged, isOn, numberOf, readElement, valueOf, type Element } from '../package'
import { colorOf, type Palette } from '../styles'

export interface CellText {
  text: string
  rich?: RichRun[]
}

/** No cell holds more; a damaged file may repeat a text of megabytes in every cell. */
const MAX_TEXT_LENGTH = 32_767

const PLAIN_ITEM = /^<(?:si|is)\s*><t(?:\s[^<>]*)?>([^<]*)<\/t><\/(?:si|is)>$/
const ESCAPED = /_x([0-9A-Fa-f]{4})_/g

/** The shared texts of a workbook. Each is read when it is first asked for. */
export class SharedTexts {
  readonly #xml: string
  readonly #places: number[] = []
  readonly #texts: (CellText | undefined)[] = []
  readonly #palette: Palette

  constructor(xml: string, palette: Palette) {
    this.#xml = xml
    this.#palette = palette
    for (const { from, to } of new ElementFinder(xml).all('si')) this.#places.push(from, to)
  }

  get(index: number): CellText {
    const from = this.#places[index * 2]
    if (from === undefined) return { text: '' }
    return (this.#texts[index] ??= readTextItem(this.#xml.slice(from, this.#places[index * 2 + 1]), this.#palette))
  }
}

/** An `si` or `is` element. Phonetic guides are no part of the text. */
export function readTextItem(xml: string, palette: Palette): CellText {
  const plain = PLAIN_ITEM.exec(xml)?.[1]
  if (plain !== undefined) return { text: cellText(decodeXmlEntities(plain)) }
  const item = readItem(xml)
  const runs = children(item, 'r')
  if (runs.length === 0) return { text: cellText(allText(child(item, 't'))) }
  const rich = runs.map(run => readRun(run, palette)).filter(({ text }) => text !== '')
  return { text: cellText(rich.map(({ text }) => text).join('')), ...(rich.length > 0 && { rich }) }
}

function readItem(xml: string): Element | undefined {
  try {
    return readElement(xml)
  } catch (cause) {
    throw damaged(cause)
  }
}

/** Characters that XML forbids stand in a form of their own. */
export function cellText(stored: string): string {
  const text = stored.includes('_x') ? stored.replace(ESCAPED, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16))) : stored
  return (text.includes('\r') ? text.replaceAll('\r\n', '\n') : text).slice(0, MAX_TEXT_LENGTH)
}

function readRun(run: Element, palette: Palette): RichRun {
  const look = child(run, 'rPr')
  const color = colorOf(child(look, 'color'), palette)
  const size = numberOf(valueOf(look, 'sz'))
  const family = valueOf(look, 'rFont')
  const place = valueOf(look, 'vertAlign')
  return {
    text: cellText(allText(child(run, 't'))),
    bold: isOn(look, 'b'),
    italic: isOn(look, 'i'),
    underline: child(look, 'u') !== undefined && valueOf(look, 'u') !== 'none',
    strikethrough: isOn(look, 'strike'),
    ...(color && { color }),
    ...(size !== undefined && size > 0 && { size }),
    ...(family && { family }),
    ...((place === 'subscript' || place === 'superscript') && { vertAlign: place }),
  }
}
