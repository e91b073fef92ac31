// Text that is shown and not edited: in text boxes and beside them.

import { PAGE_MARK, fontStack, present } from '../../../common'
import type { DocRun, ListReference, ParagraphFormat } from '../../../main/docx'
import { CHARACTERS_ALONE, isPageNumber } from '../records/runs'
import type { Css } from './css'
import { drawnImage } from './drawn-picture'
import type { DocumentLook } from './document-look'

export interface DrawnParagraph extends ParagraphFormat {
  runs: readonly DocRun[]
  styleId?: string
  list?: ListReference
  /** The number or bullet of a list. */
  marker?: string
}

export function drawnParagraph({ runs, styleId, list, marker, ...format }: DrawnParagraph, look: DocumentLook): HTMLElement {
  const { css, before, after, lines } = look.paragraph({ styleId: styleId ?? null, list: list ?? null, format })
  const paragraph = document.createElement('p')
  // Some of the text may have none of the lines that its style has under all of it.
  const { underline, strike } = look.styleText(styleId ?? null)
  const isPartly = runs.some(run => run.underline === false || run.strike === false)
  const lined = isPartly ? runs.map(run => ({ ...present({ underline, strike }), ...run })) : runs
  paragraph.style.cssText = `${css}margin-top:${before / 20}pt;margin-bottom:${after / 20}pt;${isPartly ? 'text-decoration:none' : ''}`
  if (marker !== undefined) paragraph.dataset.marker = marker
  if (lines) paragraph.className = `${lines}-lines`
  paragraph.append(...lined.map(run => drawnRun(run, look)))
  if (runs.length === 0) paragraph.append(document.createElement('br'))
  return paragraph
}

export function drawnRun(run: DocRun, look: DocumentLook): HTMLElement {
  const span = document.createElement('span')
  const { text, image, noteRef, ...format } = run
  span.style.cssText = look.text(format)
  if (noteRef) span.className = 'note-mark'
  for (const part of text.split(CHARACTERS_ALONE)) {
    if (isPageNumber(part)) span.append(drawnPageNumber(part))
    else if (part === '\t') span.append(drawnTab())
    else if (/^[\n\f\v]$/.test(part)) span.append(document.createElement('br'))
    else if (part) span.append(part)
  }
  if (image) span.append(drawnImage(image))
  const change = run.del ? 'deleted' : run.ins ? 'inserted' : undefined
  return change ? changed(span, change) : span
}

/** Charts and diagrams name no font; theirs is that of the document's plain text. */
export function plainFont(look: DocumentLook): Css {
  const { fontAscii, font } = look.styleText(null)
  return { 'font-family': fontStack([fontAscii, font]) }
}

/** Ways of writing that a field may have of its own, whatever that of its section. The first letter tells which letters it wants. */
export const PAGE_FORMATS = {
  arabic: 'decimal',
  ARABIC: 'decimal',
  roman: 'lowerRoman',
  ROMAN: 'upperRoman',
  alphabetic: 'lowerLetter',
  ALPHABETIC: 'upperLetter',
}

/** The page that it stands on tells its number (see document.css). */
export function drawnPageNumber(mark: string, instruction = ''): HTMLElement {
  const span = document.createElement('span')
  span.className = 'piece'
  span.dataset.number = mark === PAGE_MARK ? 'page' : 'count'
  const [, format = ''] = /\\\*\s*((?!MERGEFORMAT)\w+)/.exec(instruction) ?? []
  const name = /^[A-Z]/.test(format) ? format.toUpperCase() : format
  if (mark === PAGE_MARK && Object.hasOwn(PAGE_FORMATS, name)) span.style.setProperty('--page-number', `var(--page-${name})`)
  return span
}

/** Around the text, whose own format may underline it instead. */
function changed(text: HTMLElement, change: 'deleted' | 'inserted'): HTMLElement {
  const span = document.createElement('span')
  span.className = change
  span.append(text)
  return span
}

function drawnTab(): HTMLElement {
  const tab = document.createElement('span')
  tab.className = 'tab'
  tab.textContent = '\t'
  return tab
}
