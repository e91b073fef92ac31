// The text of a shape, or of anything else that has a text body.

import { addChildren, editChild, editFirst, element, readRoot } from '../../../office-graphics/markup'
import { applySplices } from '../../../office-graphics/xml'
import type { SlideElement, TextAnchor, TextBody, TextParagraph } from '../../model'
import { editShapePart } from '../shapes/shape-parts'
import { generateParagraphXml, patchParagraphXml } from './paragraphs'

export const BODY_ORDER = ['a:bodyPr', 'a:lstStyle', 'a:p']
const ANCHORS: Record<TextAnchor, string | undefined> = { top: undefined, middle: 'ctr', bottom: 'b' }

/** Brings the text in the XML of a shape up to date with its record. Connectors have none. */
export function patchTextElementXml(shape: SlideElement, xml: string): string {
  const text = 'text' in shape ? shape.text : undefined
  if (!text) return xml
  const isShape = /^<p:sp[\s>]/.test(xml)
  return editShapePart(xml, 'p:txBody', old => (old || isShape ? patchTextBody(old ?? emptyBody(text), text.paragraphs) : undefined))
}

/** Puts paragraphs into a text body, be it that of a shape or a table cell. Its other properties stay. */
export function patchTextBody(bodyXml: string, paragraphs: readonly TextParagraph[]): string {
  const wanted = paragraphs.length > 0 ? paragraphs : [{ runs: [] }]
  const xml = editChild(bodyXml, BODY_ORDER, 'a:bodyPr', old => old ?? '<a:bodyPr/>')
  const places = readRoot(xml)?.children.filter(({ name }) => name === 'a:p') ?? []
  const unclaimed = new Set(places)
  const written = wanted.map(paragraph => {
    // The first of those that were one goes on with what no record knows.
    const old = paragraph.source && places[paragraph.source.index]
    return old && unclaimed.delete(old) ? patchParagraphXml(xml.slice(old.from, old.to), paragraph) : generateParagraphXml(paragraph)
  })
  const splices = places.map(({ from, to }, index) => ({ from, to, insert: written[index] ?? '' }))
  return addChildren(applySplices(xml, splices), BODY_ORDER, 'a:p', written.slice(places.length).join(''))
}

/** How far text was shrunk to fit its shape, in fractions. A text that does not shrink stays. */
export function patchBodyPrAutofit(xml: string, fontScale: number, lnSpcReduction: number): string {
  return editFirst(xml, 'a:normAutofit', () =>
    element('a:normAutofit', {
      fontScale: fontScale < 0.999 ? Math.round(fontScale * 100_000) : undefined,
      lnSpcReduction: Math.round(lnSpcReduction * 100_000) || undefined,
    }),
  )
}

function emptyBody({ anchor = 'top' }: TextBody): string {
  return element('p:txBody', {}, `${element('a:bodyPr', { anchor: ANCHORS[anchor] })}<a:lstStyle/>`)
}
