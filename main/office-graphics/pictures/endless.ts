// Pictures that are not shown. A browser would take gigabytes for them, however small their files are.

import { fromBase64 } from '../base64'
import { attrsOf, childrenOf, localName, nameOf, textOf, xmlParser, type XAttributes, type XNode } from '../xml'
import { pictureSize } from './picture-size'

const SVG = 'image/svg+xml'

/** Browsers take four bytes for each, of several pictures at a time. No camera makes so many. */
const MOST_PIXELS = 250_000_000

/** With copies. Browsers take a kilobyte for each. */
const MOST_ELEMENTS = 1_000_000
/** Steps through elements in each other, and through references. */
const MOST_STEPS = 2_000

const DRAWING_URL = /^\s*data:image\/svg([^,]*),(.*)$/is
const REFERENCE = /url\(\s*["']?#([^"')]+)/g
const MARK_AT_EACH_POINT = /\bmarker(?:-mid)?\s*:/
/** Letters may also be written by names or numbers. */
const MAY_REFER = /href|url\(|[&\\]/i
/** Some drawing programs give names to addresses and styles. */
const NAMED = /<!ENTITY\s+([\w.:-]+)\s+(?:"([^"<&%]*)"|'([^'<&%]*)')\s*>/g
const NAME = /&([\w.:-]+);/g
/** In letters, of all that stands for names. */
const MOST_NAMED = 10_000_000
const LAST_LETTER = 0x10_ffff

/** A text is a data URL, which names its type itself. */
export function isEndless(picture: Uint8Array | string, type = ''): boolean {
  const drawing = typeof picture === 'string' ? drawingIn(picture) : type === SVG ? textOfDrawing(picture) : undefined
  if (drawing !== undefined) return isEndlessDrawing(drawing)
  const size = pictureSize(picture)
  return size !== undefined && size.width * size.height > MOST_PIXELS
}

function drawingIn(url: string): string | undefined {
  const [, coding, content = ''] = DRAWING_URL.exec(url) ?? []
  if (coding === undefined) return undefined
  // Letters beyond ASCII come out wrong, which changes no element.
  const text = content.replace(/%([\da-f]{2})/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)))
  return /;\s*base64\s*$/i.test(coding) ? textOfDrawing(fromBase64(text)) : text
}

/** Elements of a drawing may show others, which show others in turn: ten times ten times ten. */
function isEndlessDrawing(text: string): boolean {
  if (!MAY_REFER.test(text)) return false
  try {
    const top = xmlParser.parse(withoutNames(text))
    const targets = new Map<string, XNode>()
    const styles = new Map<string, string[]>()
    collect(top, targets, styles)
    return new ShownElements(targets, styles).count(top, 0) > MOST_ELEMENTS
  } catch {
    // The drawing is damaged, too deep for anybody, or hides something.
    return true
  }
}

/** With what the names stand for. Fails where they could hide what is shown: elements, other names, or two things under one name. */
function withoutNames(text: string): string {
  const named = new Map<string, string>()
  const rest = text.replace(NAMED, (_, name: string, quoted?: string, other = '') => {
    if (named.has(name)) throw new Error(`"${name}" has two meanings`)
    named.set(name, quoted ?? other)
    return ''
  })
  if (rest.includes('<!ENTITY')) throw new Error('a name hides something')
  let length = 0
  return rest.replace(NAME, (whole, name: string) => {
    const meaning = named.get(name) ?? whole
    length += meaning.length
    if (length > MOST_NAMED) throw new Error('names stand for too much')
    return meaning
  })
}

function collect(nodes: readonly XNode[], targets: Map<string, XNode>, styles: Map<string, string[]>): void {
  for (const node of nodes) {
    const { id } = attrsOf(node)
    if (id !== undefined && !targets.has(id)) targets.set(id, node)
    if (localName(nameOf(node) ?? '') === 'style') collectStyles(textOf(node), styles)
    collect(childrenOf(node), targets, styles)
  }
}

/** What refers to elements, by the last name of its selector: ".line", "#line" or "path". */
function collectStyles(css: string, styles: Map<string, string[]>): void {
  for (const rule of plainCss(css).split('}')) {
    const start = rule.lastIndexOf('{')
    const style = rule.slice(start + 1)
    if (!style.includes('url(')) continue
    for (const selector of rule.slice(0, Math.max(start, 0)).split(',')) {
      const name = selector.match(/[.#]?[\w-]+|\*/g)?.at(-1)
      if (name === undefined) continue
      const known = styles.get(name)
      if (known) known.push(style)
      else styles.set(name, [style])
    }
  }
}

class ShownElements {
  readonly #known = new Map<XNode, number>()

  constructor(
    private readonly targets: ReadonlyMap<string, XNode>,
    private readonly styles: ReadonlyMap<string, readonly string[]>,
  ) {}

  count(nodes: readonly XNode[], step: number): number {
    if (step > MOST_STEPS) return Infinity
    let count = 0
    for (const node of nodes) {
      const name = nameOf(node)
      if (name === undefined) continue
      // Enough is known, and the rest could take long.
      if (count > MOST_ELEMENTS) return count
      count += 1 + this.count(childrenOf(node), step + 1)
      const attributes = attrsOf(node)
      const styles = this.#stylesOf(localName(name), attributes).map(style => ['style', style] as const)
      count += styles.length
      for (const [attribute, value] of [...Object.entries(attributes), ...styles]) {
        const times = MARK_AT_EACH_POINT.test(`${attribute}:${plainCss(value)}`) ? pointsOf(attributes) : 1
        count += times * this.#referred(value, step + 1)
      }
    }
    return count
  }

  #stylesOf(name: string, { id, class: classes = '' }: XAttributes): readonly string[] {
    if (this.styles.size === 0) return []
    const names = ['*', name, `#${id}`, ...classes.split(/\s+/).map(own => `.${own}`)]
    return names.flatMap(own => this.styles.get(own) ?? [])
  }

  #referred(value: string, step: number): number {
    let count = DRAWING_URL.test(value) && isEndless(value) ? Infinity : 0
    const whole = value.trim()
    const names = whole.startsWith('#') ? [whole.slice(1)] : Array.from(plainCss(value).matchAll(REFERENCE), ([, name]) => name!)
    for (const name of names) {
      const target = this.targets.get(name)
      if (target) count += this.#countOnce(target, step)
    }
    return count
  }

  #countOnce(target: XNode, step: number): number {
    const known = this.#known.get(target)
    if (known !== undefined) return known
    // What shows itself is not shown.
    this.#known.set(target, 0)
    const count = this.count([target], step)
    this.#known.set(target, count)
    return count
  }
}

/** "\75rl" is "url". Paths look like that, too, and "\20261231" is no letter. */
function plainCss(css: string): string {
  return css.replace(/\\(?:([\da-f]{1,6})\s?|(.))/gi, (_, code?: string, sign = '') => {
    if (code === undefined) return sign
    const letter = Number.parseInt(code, 16)
    return letter > LAST_LETTER ? '\ufffd' : String.fromCodePoint(letter)
  })
}

/** At least as many as the line has. */
function pointsOf({ d = '', points = d }: XAttributes): number {
  return points.match(/[\d.]+/g)?.length ?? 1
}

function textOfDrawing(bytes: Uint8Array): string {
  const [first, second] = bytes
  const coding = first === 0xff || second === 0 ? 'utf-16le' : first === 0xfe || first === 0 ? 'utf-16be' : 'utf-8'
  return new TextDecoder(coding).decode(bytes)
}
