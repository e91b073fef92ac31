// What a copied paragraph has of its own, for other documents of ours: its spacing, lines around it and where its page begins. Indents and
// tab stops stand in its look, which other programs read, too.

import type { ParagraphFormat } from '../../../../main/docx'

type Kept = Pick<
  ParagraphFormat,
  | 'spaceBefore'
  | 'spaceAfter'
  | 'lineSpacing'
  | 'lineRawTwips'
  | 'lineRule'
  | 'pageBreakBefore'
  | 'keepNext'
  | 'keepLines'
  | 'contextualSpacing'
  | 'widowControl'
  | 'shadingFill'
  | 'borders'
>

const LENGTH = /^\d{1,5}(?:\.\d{1,9})?$/
const FLAG = /^(?:true|false)$/
/** Anybody can write such HTML. */
const KEPT: Record<keyof Kept, RegExp> = {
  spaceBefore: LENGTH,
  spaceAfter: LENGTH,
  lineSpacing: LENGTH,
  lineRawTwips: LENGTH,
  lineRule: /^(?:auto|exact|atLeast)$/,
  pageBreakBefore: FLAG,
  keepNext: FLAG,
  keepLines: FLAG,
  contextualSpacing: FLAG,
  widowControl: FLAG,
  shadingFill: /^[\dA-F]{6}$/i,
  borders: /^[tblr]{1,4}$/,
}
const LINE = /(?<!\S)([tblr])=([a-z]*),([\da-f]{6}|auto|),([\d.]*),([\d.]*)(?!\S)/gi

export function ownFormatText(format: ParagraphFormat): string {
  const kept = Object.keys(KEPT).flatMap(key => {
    const value = format[key as keyof Kept]
    return value === undefined ? [] : `${key}:${value}`
  })
  const lines = Object.entries(format.borderLines ?? {}).map(
    ([side, { style = '', color = '', szPt = '', spacePt = '' }]) => `${side}=${style},${color},${szPt},${spacePt}`,
  )
  return [...kept, ...lines].join(' ')
}

export function ownFormatOf(text: string): ParagraphFormat {
  const kept = Array.from(text.matchAll(/(?<!\S)([a-z]+):(\S+)/gi), ([, key, value]): [string, unknown][] => {
    const form = Object.hasOwn(KEPT, key!) ? KEPT[key as keyof Kept] : undefined
    if (!form?.test(value!)) return []
    return [[key!, form === LENGTH ? Number(value) : form === FLAG ? value === 'true' : value]]
  })
  const lines = Array.from(text.matchAll(LINE), ([, side, style, color, szPt, spacePt]) => [
    side!,
    { ...(style && { style }), ...(color && { color }), ...(szPt && { szPt: Number(szPt) }), ...(spacePt && { spacePt: Number(spacePt) }) },
  ])
  return { ...Object.fromEntries(kept.flat()), ...(lines.length > 0 && { borderLines: Object.fromEntries(lines) }) }
}
