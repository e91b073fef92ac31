// Texts that are no placeholders look as their presentation wants it. Where that has no say any more, they have to tell it themselves.

import {
  ElementFinder,
  childTexts,
  editChild,
  element,
  elementsOf,
  firstElement,
  firstTag,
  hasTag,
  intAttr,
  rawAttrs,
  readAttr,
  setAttrs,
  startTagOf,
  type MarkupElement,
} from '../../../office-graphics/markup'
import { applySplices, type Splice } from '../../../office-graphics/xml'
import { LEVELS, STYLE_ORDER } from './level-styles'
import { PROPERTIES_ORDER, PROPERTY_KINDS } from './paragraphs'
import { RUN_KINDS, RUN_ORDER } from './runs'
import { BODY_ORDER } from './text-body'

/** Hundredths of a point, where nobody states a size. */
const UNSTATED_SIZE = 1800

export function defaultTextStyle(presentationXml: string): string {
  return firstElement(presentationXml, 'p:defaultTextStyle') ?? ''
}

/** What texts have to tell of themselves: how large they are, on which side of their box they stand too, or all that the style says. */
export type Stated = 'sizes' | 'places' | 'look'

/** In the XML of a slide, layout or master. Styles of tables and shapes come before the look. */
export function withStatedStyle(xml: string, style: string, stated: Stated): string {
  const finder = new ElementFinder(xml)
  const besideStyle = stated === 'look' ? 'places' : stated
  const statedIn = ({ contentFrom, contentTo }: MarkupElement, name: string, what: Stated): Splice[] => {
    const body = finder.next(name, contentFrom, contentTo)
    return body ? [{ from: body.from, to: body.to, insert: withLevels(xml.slice(body.from, body.to), style, what) }] : []
  }
  const shapes = Array.from(finder.all('p:sp')).flatMap(shape => {
    const text = xml.slice(shape.from, shape.to)
    return hasTag(text, 'p:ph') ? [] : statedIn(shape, 'p:txBody', hasTag(text, 'p:style') ? besideStyle : stated)
  })
  const cells = Array.from(finder.all('a:tc')).flatMap(cell => statedIn(cell, 'a:txBody', besideStyle))
  return applySplices(xml, [...shapes, ...cells])
}

/** Those that the text uses. */
function withLevels(body: string, style: string, stated: Stated): string {
  const levels = new Set(elementsOf(body, 'a:p').map(paragraph => LEVELS[intAttr(firstTag(paragraph, 'a:pPr'), 'lvl') ?? 0] ?? LEVELS[0]!))
  return editChild(body, BODY_ORDER, 'a:lstStyle', (styles = '<a:lstStyle/>') =>
    [...levels].reduce(
      (edited, level) =>
        editChild(edited, STYLE_ORDER, level, (own = `<${level}/>`) => withLevel(own, statedLevel(levelOf(style, level), stated))),
      styles,
    ),
  )
}

function statedLevel(style: string, stated: Stated): string {
  const algn = stated === 'sizes' ? undefined : (readAttr(startTagOf(style), 'algn') ?? 'l')
  return stated === 'look' ? setAttrs(style, { algn }) : element('a:lvl1pPr', { algn }, element('a:defRPr', { sz: sizeOf(style) }))
}

function withLevel(own: string, style: string): string {
  const [ownRun, run] = [own, style].map(level => firstElement(level, 'a:defRPr') ?? '<a:defRPr/>')
  const look = filledUp(ownRun!, setAttrs(run!, { sz: sizeOf(style) }), RUN_ORDER, RUN_KINDS)
  return editChild(filledUp(own, style, PROPERTIES_ORDER, PROPERTY_KINDS), PROPERTIES_ORDER, 'a:defRPr', () => look)
}

/** With what only the weaker one states. */
function filledUp(own: string, weaker: string, order: readonly string[], kinds: readonly (readonly string[])[]): string {
  const stated = rawAttrs(startTagOf(own))
  const missing = [...rawAttrs(startTagOf(weaker))].filter(([name]) => !stated.has(name))
  return childTexts(weaker).reduce(
    (edited, { name, text }) => editChild(edited, order, kinds.find(kind => kind.includes(name)) ?? name, old => old ?? text),
    setAttrs(own, Object.fromEntries(missing)),
  )
}

/** One that the presentation does not know looks like the first. */
function levelOf(style: string, level: string): string {
  return firstElement(style, level) ?? firstElement(style, LEVELS[0]!) ?? `<${level}/>`
}

function sizeOf(level: string): number {
  return intAttr(firstTag(level, 'a:defRPr'), 'sz') ?? UNSTATED_SIZE
}
