// Letters that grow or shrink with their page, with what is measured by them: spacings, indents, tabs and the room around a text.

import { ElementFinder, intAttr, setAttrs } from '../../../office-graphics/markup'
import { applySplices, type Splice } from '../../../office-graphics/xml'
import { LEVELS } from './level-styles'

/** By the tags that tell them. */
const LENGTHS: readonly (readonly [tag: string, ...attributes: string[]])[] = [
  ...['a:rPr', 'a:endParaRPr', 'a:defRPr'].map(tag => [tag, 'sz'] as const),
  ...['a:pPr', ...LEVELS].map(tag => [tag, 'marL', 'indent'] as const),
  ['a:bodyPr', 'lIns', 'tIns', 'rIns', 'bIns'],
  ['a:spcPts', 'val'],
  ['a:buSzPts', 'val'],
  ['a:tab', 'pos'],
]
/** Hundredths of a point. */
const SIZE_STEP = 50
const SMALLEST_SIZE = 100

/** In the XML of a slide, layout or master. What states no size stays so. */
export function withScaledLetters(xml: string, factor: number): string {
  const finder = new ElementFinder(xml)
  const splices: Splice[] = []
  for (const [name, ...attributes] of LENGTHS) {
    for (const { from, contentFrom: to } of finder.startsOf(name)) {
      const tag = xml.slice(from, to)
      const lengths = attributes.flatMap(attribute => {
        const length = intAttr(tag, attribute)
        return length ? [[attribute, scaled(attribute, length * factor)]] : []
      })
      if (lengths.length > 0) splices.push({ from, to, insert: setAttrs(tag, Object.fromEntries(lengths)) })
    }
  }
  return applySplices(xml, splices)
}

function scaled(attribute: string, length: number): number {
  return attribute === 'sz' ? Math.max(SMALLEST_SIZE, Math.round(length / SIZE_STEP) * SIZE_STEP) : Math.round(length)
}
