// What the properties of a text or a paragraph say beside its style. Some programs write everything that a style says once more, and others
// nothing of it: that is no change.

import { elementsOf, firstElement, rawAttr, rawAttrs, splitXmlChildren, startTagOf } from '../../office-graphics/markup'
import { isOnValue } from '../markup/on-off'
import { TOGGLES, UNSEEN, contentOf, meaningOf } from './properties'

/** By the names of elements: their attributes, and what else they hold. */
type Said = ReadonlyMap<string, { attributes: ReadonlyMap<string, string>; content: string }>
type Kind = 'w:pPr' | 'w:rPr'

const NOTHING: Said = new Map()
/** What holds where nobody says anything. */
const NEUTRAL = ['0', 'auto', 'none', 'left', 'start', 'clear', 'baseline']
/** A style may be based on itself. */
const MOST_LEVELS = 20

export class StyleLooks {
  readonly #styles: ReadonlyMap<string, string>
  readonly #standard: string | undefined
  /** The fonts of the theme, for headings ("major") and text ("minor"). */
  readonly #fonts: ReadonlyMap<string, string>
  readonly #defaults: Record<Kind, Said>
  readonly #inherited = new Map<string, Said>()
  readonly #own = new Map<string, string>()

  constructor(stored: string, themeXml: string) {
    this.#fonts = new Map(
      Array.from(themeXml.matchAll(/<a:(major|minor)Font>\s*<a:latin\s[^<>]*typeface="([^"]*)"/g), ([, kind, font]) => [kind!, font!]),
    )
    const stylesXml = this.#named(stored)
    const styles = elementsOf(stylesXml, 'w:style')
    this.#styles = new Map(styles.map(style => [rawAttr(startTagOf(style), 'w:styleId') ?? '', style]))
    const standard = styles.find(style => /\sw:type="paragraph"/.test(startTagOf(style)) && isOn(rawAttr(startTagOf(style), 'w:default')))
    this.#standard = standard && rawAttr(startTagOf(standard), 'w:styleId')
    const defaults = firstElement(stylesXml, 'w:docDefaults') ?? ''
    this.#defaults = { 'w:pPr': saidBy(firstElement(defaults, 'w:pPr')), 'w:rPr': saidBy(firstElement(defaults, 'w:rPr')) }
  }

  /** Equal for paragraphs that look alike, as far as their styles do. */
  ofLine(pPr: string): string {
    const style = styleIn(pPr, 'w:pStyle')
    return `${style === undefined || style === this.#standard ? '' : style} ${this.#beside(pPr, 'w:pPr', [style ?? this.#standard])}`
  }

  /** The same of a text; `pPr` is its paragraph's. */
  ofText(rPr: string, pPr: string): string {
    return this.#beside(rPr, 'w:rPr', [styleIn(pPr, 'w:pStyle') ?? this.#standard, styleIn(rPr, 'w:rStyle')])
  }

  #beside(properties: string, kind: Kind, styles: readonly (string | undefined)[]): string {
    const key = `${kind} ${styles.join(' ')} ${properties}`
    const known = this.#own.get(key)
    if (known !== undefined) return known
    const inherited = [this.#defaults[kind], ...styles.map(style => this.#inheritedFrom(style, kind))]
    const own = Array.from(saidBy(this.#named(properties)), ([name, said]) => besides(name, said, inherited)).join('')
    this.#own.set(key, own)
    return own
  }

  /** Some programs write the font that another takes from the theme. */
  #named(xml: string): string {
    return xml.replace(/(\sw:(?:ascii|hAnsi))Theme="(major|minor)\w*"/g, (theme, slot: string, kind: string) => {
      const font = this.#fonts.get(kind)
      return font === undefined ? theme : `${slot}="${font}"`
    })
  }

  #inheritedFrom(style: string | undefined, kind: Kind): Said {
    if (style === undefined) return NOTHING
    const known = this.#inherited.get(`${kind} ${style}`)
    if (known) return known
    const chain: string[] = []
    for (let id: string | undefined = style; id !== undefined && chain.length < MOST_LEVELS;) {
      const xml = this.#styles.get(id)
      if (xml === undefined) break
      chain.unshift(xml)
      id = styleIn(xml, 'w:basedOn')
    }
    const said = chain.reduce<Said>(
      (all, xml) => together(all, saidBy(splitXmlChildren(contentOf(xml)).find(({ name }) => name === kind)?.xml)),
      NOTHING,
    )
    this.#inherited.set(`${kind} ${style}`, said)
    return said
  }
}

/** What an element says that the last style to speak of it does not. */
function besides(
  name: string,
  { attributes, content }: { attributes: ReadonlyMap<string, string>; content: string },
  inherited: readonly Said[],
): string {
  if (UNSEEN.includes(name) || name === 'w:pStyle') return ''
  if (TOGGLES.test(name)) {
    const isOnBefore = inherited.findLast(said => said.has(name))?.get(name)
    const before = isOnBefore !== undefined && isOnValue(isOnBefore.attributes.get('w:val'))
    const now = isOnValue(attributes.get('w:val'))
    return now === before ? '' : `${name} ${now};`
  }
  const before = inherited.reduce(together, NOTHING).get(name)
  const own = Array.from(attributes).filter(([attribute, value]) => {
    const inheritedValue = before?.attributes.get(attribute)
    return inheritedValue === undefined ? !NEUTRAL.includes(value) : inheritedValue !== value
  })
  const isSameContent = (before?.content ?? '') === content
  if (own.length === 0 && isSameContent) return ''
  return `${name} ${own
    .map(([attribute, value]) => `${attribute}=${value}`)
    .toSorted()
    .join(' ')} {${isSameContent ? '' : content}};`
}

function saidBy(properties: string | undefined): Said {
  return new Map(
    splitXmlChildren(properties ? contentOf(properties) : '').map(({ name, xml }) => [
      name,
      { attributes: rawAttrs(startTagOf(xml)), content: meaningOf(xml) },
    ]),
  )
}

/** Attributes add up, such as those of fonts and indents. */
function together(one: Said, other: Said): Said {
  const all = new Map(one)
  for (const [name, said] of other) {
    all.set(name, { ...said, attributes: new Map([...(one.get(name)?.attributes ?? []), ...said.attributes]) })
  }
  return all
}

function styleIn(xml: string, name: string): string | undefined {
  return xml.includes(`<${name} `) ? rawAttr(new RegExp(`<${name}\\s[^<>]*>`).exec(xml)?.[0], 'w:val') : undefined
}

function isOn(value: string | undefined): boolean {
  return value !== undefined && isOnValue(value)
}
