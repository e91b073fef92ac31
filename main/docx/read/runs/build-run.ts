// One `w:r` element as a run: its characters, its picture and its format.

import { decodeSymbolChar, decodeSymbolText } from '../../../office-graphics/symbols'
import { attrsOf, childrenOf, findChild, nameOf, textOf, type XAttributes, type XNode } from '../../../office-graphics/xml'
import { present, type DocRun, type RunContext, type RunLink } from '../../model'
import { characterFormatOf, type ParagraphDefaults } from '../formats/character-format'
import { runPictureOf } from '../pictures/run-picture'

const LINE_BREAK = '\n'
const PAGE_BREAK = '\f'
const COLUMN_BREAK = '\v'
const NO_BREAK_HYPHEN = '\u2011'
const SOFT_HYPHEN = '\u00ad'

const XML_SPACE = ' \t\r\n'

/** Where symbol fonts keep their glyphs. */
const SYMBOL_BASE = 0xf000

export interface RunScope {
  context: RunContext
  paragraph: ParagraphDefaults
  withPictures: boolean
}

/** Nothing for a run that has neither text nor a picture. */
export function buildRun(run: XNode, link: RunLink | undefined, { context, paragraph, withPictures }: RunScope): DocRun | undefined {
  const text = runTextOf(run, context.xmlSpacePreserve)
  const image = withPictures && context.mediaByRid ? runPictureOf(run, context.mediaByRid) : undefined
  if (!text && !image) return undefined
  const format = characterFormatOf(findChild(run, 'w:rPr'), context, paragraph)
  return withSymbolsDecoded({ text, ...(image && { image }), ...(link && { link }), ...format, ...symbolFontOf(run) })
}

export function breakCharacterOf(br: XNode): string {
  const type = attrsOf(br)['w:type']
  return type === 'page' ? PAGE_BREAK : type === 'column' ? COLUMN_BREAK : LINE_BREAK
}

function runTextOf(run: XNode, keepsSpace: boolean): string {
  let text = ''
  for (const child of childrenOf(run)) {
    switch (nameOf(child)) {
      case 'w:t':
      case 'w:delText':
        text += spacedText(child, keepsSpace)
        break
      case 'w:tab':
      case 'w:ptab':
        text += '\t'
        break
      case 'w:br':
        text += breakCharacterOf(child)
        break
      case 'w:cr':
        text += LINE_BREAK
        break
      case 'w:noBreakHyphen':
        text += NO_BREAK_HYPHEN
        break
      case 'w:softHyphen':
        text += SOFT_HYPHEN
        break
      case 'w:sym':
        text += symbolOf(attrsOf(child))
        break
      case 'mc:AlternateContent':
        // Emoji are written as symbols of a newer kind, with the character itself for other readers.
        text += runTextOf(findChild(child, 'mc:Fallback') ?? {}, keepsSpace)
        break
      default:
    }
  }
  return text
}

function spacedText(element: XNode, keepsSpace: boolean): string {
  const text = textOf(element)
  const space = attrsOf(element)['xml:space']
  return space === 'preserve' || (space === undefined && keepsSpace) ? text : trimSpaces(text)
}

/** Only what XML calls white space goes: a no-break space at an end is meant. */
function trimSpaces(text: string): string {
  let start = 0
  let end = text.length
  while (start < end && XML_SPACE.includes(text[start]!)) start++
  while (end > start && XML_SPACE.includes(text[end - 1]!)) end--
  return text.slice(start, end)
}

function symbolOf(symbol: XAttributes): string {
  const code = Number.parseInt(symbol['w:char'] ?? '', 16)
  if (Number.isNaN(code)) return ''
  const isPosition = code <= 255 || (code >= SYMBOL_BASE && code <= SYMBOL_BASE + 255)
  const shown = decodeSymbolChar(symbol['w:font'] ?? '', code)
  return shown ?? String.fromCharCode(isPosition ? SYMBOL_BASE + (code & 255) : code)
}

/** A symbol that has no character of its own shows nothing in the font of the text around it. */
function symbolFontOf(run: XNode): Pick<DocRun, 'font' | 'fontAscii'> | undefined {
  const symbol = findChild(run, 'w:sym')
  const font = symbol && attrsOf(symbol)['w:font']
  return font && /[\uF000-\uF0FF]/.test(symbolOf(attrsOf(symbol))) ? { font, fontAscii: font } : undefined
}

/** Letters of a symbol font become the characters that they show, if each of them has one. */
function withSymbolsDecoded(run: DocRun): DocRun {
  const text = run.font === undefined ? undefined : decodeSymbolText(run.font, run.text)
  if (text === undefined) return run
  const rawRPr = run.rawRPr?.replace(/<w:rFonts(?:\s[^<>]*)?\/>/, '')
  return present<DocRun>({ ...run, text, rawRPr, font: undefined, fontAscii: undefined, fontCs: undefined })
}
