// Texts of cells: shared by many, or standing in the cell itself; plain, or in runs with formats of their own.

import { decodeXmlEntities } from '../../../main/office-graphics/xml'
import type { StoredRun } from '../../../main/xlsx/contract'
import { SharedItems, decodeCellText } from '../../../main/xlsx/package'
import { allText, child, children, damaged, isOn, numberOf, readElement, valueOf, type Element } from '../package'
import { colorOf, type Palette } from '../styles'

export interface CellText {
  text: string
  rich?: StoredRun[]
}

const PLAIN_ITEM = /^<(?:si|is)\s*><t(?:\s[^<>]*)?>([^<]*)<\/t><\/(?:si|is)>$/

/** The number in a cell that shows a shared text, as nearly all programs write it. */
const REFERENCE = /\st="s"[^<>]*>(?:<f[^<>]*>[^<]*<\/f>)?<v>(\d+)/g

export type SharedTexts = SharedItems<CellText>

export function readSharedTexts(xml: string, palette: Palette): SharedTexts {
  return new SharedItems(xml, item => readTextItem(item, palette))
}

/** Whether cells of a worksheet show texts that a list of so many does not have. */
export function refersBeyond(xml: string, count: number): boolean {
  for (const [, text] of xml.matchAll(REFERENCE)) if (Number(text) >= count) return true
  return false
}

/** An `si` or `is` element. Phonetic guides are no part of the text. */
export function readTextItem(xml: string, palette: Palette): CellText {
  const plain = PLAIN_ITEM.exec(xml)?.[1]
  if (plain !== undefined) return { text: decodeCellText(decodeXmlEntities(plain)) }
  const item = readItem(xml)
  const runs = children(item, 'r')
  if (runs.length === 0) return { text: decodeCellText(allText(child(item, 't'))) }
  const rich = runs.map(run => readRun(run, palette)).filter(({ text }) => text !== '')
  return { text: decodeCellText(rich.map(({ text }) => text).join('')), ...(rich.length > 0 && { rich }) }
}

function readItem(xml: string): Element | undefined {
  try {
    return readElement(xml)
  } catch (cause) {
    throw damaged(cause)
  }
}

function readRun(run: Element, palette: Palette): StoredRun {
  const text = decodeCellText(allText(child(run, 't')))
  const look = child(run, 'rPr')
  if (!look) return { text }
  const color = colorOf(child(look, 'color'), palette)
  const size = numberOf(valueOf(look, 'sz'))
  const family = valueOf(look, 'rFont')
  const place = valueOf(look, 'vertAlign')
  return {
    text,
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
