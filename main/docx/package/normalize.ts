// Parts in the Strict vocabulary, or with prefixes of their own, rewritten with the usual namespaces, prefixes and integers.
// One pass over the tags, without a tree; what cannot be read stays as it is.

import { A_NS, MC_NS, WPS_NS, W_NS, WP_NS } from '../../office-graphics/package'
import { TagCursor } from '../../office-graphics/markup'
import { convertMeasure, measureUnitOf } from './measures'
import { CANONICAL_PREFIX_BY_URI, STRICT, declaredNamespaces, mapUriValue } from './namespaces'

interface Attribute {
  name: string
  value: string
}

interface OpenElement {
  name: string
  opensScope: boolean
  /** Some writers put shapes into the namespace of their frame. */
  holdsShapes: boolean
}

const ATTRIBUTE = /([^\s=/"'<>]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g
const NAME = /^<\s*([^\s/>]+)/

/** Whether the XML has the other vocabulary that the standard knows. */
export function isStrict(xml: string): boolean {
  return xml.includes(STRICT)
}

export function needsOoxmlNormalization(xml: string): boolean {
  if (isStrict(xml)) return true
  return declaredNamespaces(xml).some(({ prefix, uri }) => (CANONICAL_PREFIX_BY_URI.get(uri) ?? prefix) !== prefix)
}

export function normalizeOoxmlXml(xml: string): string {
  const pieces: string[] = []
  const open: OpenElement[] = []
  const scope = new NamespaceScope()
  const tags = new TagCursor(xml)
  let copied = 0

  while (tags.next()) {
    const rewritten = tags.kind === 'close' ? closeElement(open, scope) : openElement(tags, open, scope)
    if (rewritten === undefined) continue
    pieces.push(xml.slice(copied, tags.from), rewritten)
    copied = tags.to
  }
  return pieces.join('') + xml.slice(copied)
}

function closeElement(open: OpenElement[], scope: NamespaceScope): string | undefined {
  const element = open.pop()
  if (!element) return undefined
  if (element.opensScope) scope.close()
  return `</${element.name}>`
}

function openElement(tags: TagCursor, open: OpenElement[], scope: NamespaceScope): string | undefined {
  const tag = tags.text
  const written = NAME.exec(tag)
  if (!written) return undefined
  const attributes = Array.from(tag.slice(written[0].length).matchAll(ATTRIBUTE), ([, name, double, single]) => ({
    name: name!,
    value: (double ?? single)!.replaceAll('"', '&quot;'),
  }))
  let opensScope = attributes.some(isDeclaration)
  if (opensScope) scope.open()
  const declarations = opensScope ? scope.declare(attributes.filter(isDeclaration)) : { kept: new Map<Attribute, string>(), added: [] }

  const { prefix, local } = splitName(written[1]!)
  const namespace = scope.input.get(prefix)
  let name = joinName(scope.renamed(prefix), local)
  const added = [...declarations.added]
  if (namespace === WP_NS && open.at(-1)?.holdsShapes) {
    name = `wps:${local}`
    if (scope.output.get('wps') !== WPS_NS) {
      if (!opensScope) scope.open()
      opensScope = true
      scope.output.set('wps', WPS_NS)
      added.push(`xmlns:wps="${WPS_NS}"`)
    }
  }

  const element = { namespace, local }
  const output = attributes.flatMap(attribute => {
    if (isDeclaration(attribute)) return declarations.kept.get(attribute) ?? []
    return attributeXml(attribute, element, scope)
  })
  const parts = [name, ...output, ...added].join(' ')
  if (tags.kind === 'empty') {
    if (opensScope) scope.close()
    return `<${parts}/>`
  }
  const isShapeHost =
    namespace === A_NS && local === 'graphicData' && attributes.some(({ name, value }) => name === 'uri' && value === WPS_NS)
  // A text box inside a shape holds ordinary text again, whose pictures have frames of their own.
  open.push({ name, opensScope, holdsShapes: isShapeHost || (namespace !== W_NS && open.at(-1)?.holdsShapes === true) })
  return `<${parts}>`
}

function attributeXml({ name, value }: Attribute, element: { namespace?: string; local: string }, scope: NamespaceScope): string[] {
  const { prefix, local } = splitName(name)
  const namespace = prefix ? scope.input.get(prefix) : undefined
  if (local === 'conformance' && element.local === 'document' && element.namespace === W_NS) return []
  const isPrefixList =
    (namespace === MC_NS && (local === 'Ignorable' || local === 'MustUnderstand')) || (name === 'Requires' && element.namespace === MC_NS)
  let output = isPrefixList
    ? value
        .split(/\s+/)
        .map(token => scope.renamed(token))
        .join(' ')
    : mapUriValue(value)
  if (element.namespace === W_NS && (!prefix || namespace === W_NS)) {
    const unit = measureUnitOf(element.local, local)
    if (unit) output = convertMeasure(output, unit)
  }
  return [`${prefix && prefix !== 'xml' ? joinName(scope.renamed(prefix), local) : name}="${output}"`]
}

/** What the prefixes mean at the current tag, in the text as read and as written. */
class NamespaceScope {
  readonly input = new ScopedMap()
  readonly output = new ScopedMap()
  readonly #renames = new ScopedMap()

  open(): void {
    for (const map of [this.input, this.output, this.#renames]) map.open()
  }

  close(): void {
    for (const map of [this.input, this.output, this.#renames]) map.close()
  }

  renamed(prefix: string): string {
    return this.#renames.get(prefix) ?? prefix
  }

  /** The tag's declarations as they are to be written: those that stay in their place, and those that come last. */
  declare(attributes: readonly Attribute[]): { kept: Map<Attribute, string>; added: string[] } {
    const kept = new Map<Attribute, string>()
    const added: string[] = []
    const declared = attributes.map(attribute => {
      const prefix = attribute.name.slice('xmlns:'.length)
      const uri = mapUriValue(attribute.value)
      this.input.set(prefix, uri)
      return { attribute, prefix, uri, canonical: CANONICAL_PREFIX_BY_URI.get(uri) ?? prefix }
    })
    const keep = ({ attribute, prefix, uri }: (typeof declared)[number]): void => {
      kept.set(attribute, `${attribute.name}="${uri}"`)
      this.#renames.set(prefix, prefix)
      this.output.set(prefix, uri)
    }

    for (const declaration of declared) if (declaration.prefix === declaration.canonical) keep(declaration)
    for (const declaration of declared) {
      const { attribute, prefix, uri, canonical } = declaration
      if (prefix === canonical) continue
      const holder = this.output.get(canonical)
      if (holder !== undefined && holder !== uri) {
        keep(declaration)
        continue
      }
      const canonicalXml = `xmlns:${canonical}="${uri}"`
      if (!prefix) {
        keep(declaration)
        if (holder === undefined) added.push(canonicalXml)
      } else if (holder === undefined) kept.set(attribute, canonicalXml)
      this.#renames.set(prefix, canonical)
      this.output.set(canonical, uri)
    }
    return { kept, added }
  }
}

/** A map whose changes since `open` are undone by `close`, so that a lookup costs the same at any depth. */
class ScopedMap {
  readonly #values = new Map<string, string | undefined>()
  readonly #changes: [key: string, before: string | undefined][][] = []

  open(): void {
    this.#changes.push([])
  }

  close(): void {
    for (const [key, before] of this.#changes.pop()!.toReversed()) this.#values.set(key, before)
  }

  get(key: string): string | undefined {
    return this.#values.get(key)
  }

  set(key: string, value: string): void {
    this.#changes.at(-1)!.push([key, this.#values.get(key)])
    this.#values.set(key, value)
  }
}

function isDeclaration({ name }: Attribute): boolean {
  return name === 'xmlns' || name.startsWith('xmlns:')
}

function splitName(name: string): { prefix: string; local: string } {
  const colon = name.indexOf(':')
  return colon < 0 ? { prefix: '', local: name } : { prefix: name.slice(0, colon), local: name.slice(colon + 1) }
}

function joinName(prefix: string, local: string): string {
  return prefix ? `${prefix}:${local}` : local
}
