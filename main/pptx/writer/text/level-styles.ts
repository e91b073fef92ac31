// The text in a placeholder of a layout or master is only a prompt. What it says of its look has to stand in the styles of the levels too,
// from which everything that is written there takes its own.

import { childTexts, editChild, elementsOf, rawAttr, rawAttrs, readAttr, setAttrs, startTagOf } from '../../../office-graphics/markup'
import { editShapePart } from '../shapes/shape-parts'
import { PROPERTIES_ORDER, PROPERTY_KINDS } from './paragraphs'
import { RUN_KINDS, RUN_ORDER } from './runs'
import { BODY_ORDER } from './text-body'

export const LEVELS = Array.from({ length: 9 }, (_, level) => `a:lvl${level + 1}pPr`)
export const STYLE_ORDER = ['a:defPPr', ...LEVELS, 'a:extLst']
/** Languages, links and the like belong to the prompt alone. */
const OF_PROMPT = /^(?:lang|altLang|dirty|err|smt\w+|bmk|lvl|a:hlink\w+|a:extLst)$/

interface Look {
  paragraph: string
  run: string
}

/** `changed` is the shape after its prompt got another look. */
export function withLevelStyles(old: string, changed: string): string {
  const before = looksOf(old)
  return editShapePart(changed, 'p:txBody', body => {
    if (!body) return undefined
    return editChild(body, BODY_ORDER, 'a:lstStyle', (styles = '<a:lstStyle/>') =>
      [...looksOf(changed)].reduce((xml, [level, look]) => withStyle(xml, LEVELS[level], before.get(level), look), styles),
    )
  })
}

/** By level, that of its first paragraph. */
function looksOf(shape: string): Map<number, Look> {
  const looks = new Map<number, Look>()
  for (const paragraph of elementsOf(shape, 'a:p')) {
    const [properties = '<a:pPr/>'] = elementsOf(paragraph, 'a:pPr')
    const [run = elementsOf(paragraph, 'a:endParaRPr')[0] ?? '<a:rPr/>'] = elementsOf(paragraph, 'a:rPr')
    const level = Number(rawAttr(startTagOf(properties), 'lvl') ?? 0)
    if (!looks.has(level)) looks.set(level, { paragraph: properties, run })
  }
  return looks
}

function withStyle(styles: string, level: string | undefined, old: Look | undefined, look: Look): string {
  if (!level || !old || (old.paragraph === look.paragraph && old.run === look.run)) return styles
  return editChild(styles, STYLE_ORDER, level, (style = `<${level}/>`) =>
    editChild(
      withChanges(style, old.paragraph, look.paragraph, PROPERTIES_ORDER, PROPERTY_KINDS),
      PROPERTIES_ORDER,
      'a:defRPr',
      (run = '<a:defRPr/>') => withChanges(run, old.run, look.run, RUN_ORDER, RUN_KINDS),
    ),
  )
}

/** Gives an element what `now` says otherwise than `old`. Children of one kind stand for each other. */
function withChanges(xml: string, old: string, now: string, order: readonly string[], kinds: readonly (readonly string[])[]): string {
  const [oldTag, tag] = [startTagOf(old), startTagOf(now)]
  const names = [...rawAttrs(tag).keys()].filter(name => !OF_PROMPT.test(name) && rawAttr(oldTag, name) !== rawAttr(tag, name))
  const known = childTexts(old).map(child => child.text)
  return childTexts(now)
    .filter(({ name, text }) => !OF_PROMPT.test(name) && !known.includes(text))
    .reduce(
      (edited, { name, text }) => editChild(edited, order, kinds.find(kind => kind.includes(name)) ?? name, () => text),
      setAttrs(xml, Object.fromEntries(names.map(name => [name, readAttr(tag, name)]))),
    )
}
