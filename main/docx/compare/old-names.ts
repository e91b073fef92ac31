// Styles and lists. Each version has names of its own for them, and the result has those of the new one; what only the old version knows is
// added when its text still needs it.

import { addChildren, editFirst, elementsOf, rawAttr, readAttr, setAttrs, startTagOf, withoutElements } from '../../office-graphics/markup'
import type { PackageEditor } from '../../office-graphics/package'
import { BLANK_NUMBERING_XML, NUMBERING_ORDER, STYLES_ORDER } from '../write'
import { largestOf } from './own-numbers'
import { contentOf, meaningOf } from './properties'

const STYLES = 'word/styles.xml'
const NUMBERING = 'word/numbering.xml'
const NUMBERING_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml.numbering+xml'
/** What names a style, and what names a list. */
const NAMED = /<w:(pStyle|rStyle|tblStyle|basedOn|next|link|numStyleLink|styleLink|numId)(\s[^<>]*?)w:val="([^"]*)"/g
const STYLE_ID = /(<w:style\s[^<>]*?w:styleId=")([^"]*)/g
/** What nobody sees of a list's definition: how it is shown in menus, and numbers that its program gave it. */
const UNSEEN = ['w:nsid', 'w:tmpl', 'w:name', 'w:lvlPicBulletId']

interface List {
  abstract: string
  /** The `w:num`, which may let the count begin elsewhere. */
  num: string
  /** Equal for lists that count and look alike. */
  meaning: string
  /** The signs and numbers before its paragraphs, level by level. */
  signs: readonly string[]
}

export class OldNames {
  /** Old names to those of the result. */
  readonly #styles = new Map<string, string>()
  readonly #lists = new Map<string, string>()
  /** By their names in the result. */
  readonly #missingStyles = new Map<string, string>()
  readonly #missingLists = new Map<string, List>()
  readonly #now: PackageEditor

  static async read(old: PackageEditor, now: PackageEditor): Promise<OldNames> {
    const textOf = (editor: PackageEditor, path: string): Promise<string> | string => (editor.has(path) ? editor.readText(path) : '')
    const names = new OldNames(now)
    names.#readStyles(await textOf(old, STYLES), await textOf(now, STYLES))
    names.#readLists(await textOf(old, NUMBERING), await textOf(now, NUMBERING))
    return names
  }

  private constructor(now: PackageEditor) {
    this.#now = now
  }

  translated(xml: string): string {
    return xml.replace(NAMED, (tag, kind: string, between: string, name: string) => {
      const known = (kind === 'numId' ? this.#lists : this.#styles).get(name)
      return known === undefined || known === name ? tag : `<w:${kind}${between}w:val="${known}"`
    })
  }

  /** The same of the part with the styles themselves. */
  translatedStyles(xml: string): string {
    return this.translated(xml).replace(STYLE_ID, (_, start: string, name: string) => start + (this.#styles.get(name) ?? name))
  }

  /** Adds what these texts of the result need, and what that needs in turn. */
  async finish(texts: Iterable<string>, mainPath: string): Promise<void> {
    const styles = new Map<string, string>()
    const lists = new Map<string, List>()
    const waiting = [...texts]
    for (let text = waiting.pop(); text !== undefined; text = waiting.pop()) {
      for (const [, kind, , name] of text.matchAll(NAMED)) {
        const style = kind === 'numId' || styles.has(name!) ? undefined : this.#missingStyles.get(name!)
        const list = kind !== 'numId' || lists.has(name!) ? undefined : this.#missingLists.get(name!)
        if (style !== undefined) {
          styles.set(name!, style)
          waiting.push(style)
        }
        if (list) {
          lists.set(name!, list)
          waiting.push(list.abstract, list.num)
        }
      }
    }
    if (styles.size > 0 && this.#now.has(STYLES)) {
      await this.#now.change(STYLES, xml => addChildren(xml, STYLES_ORDER, 'w:style', [...styles.values()].join('')))
    }
    if (lists.size > 0) await this.#addLists(lists, mainPath)
  }

  #readStyles(oldXml: string, newXml: string): void {
    const known = new Map(elementsOf(newXml, 'w:style').map(style => [kindAndName(style), idOf(style)]))
    const taken = new Set(known.values())
    const old = elementsOf(oldXml, 'w:style')
    const missing: [string, string][] = []
    for (const style of old) {
      const id = idOf(style)
      const same = known.get(kindAndName(style))
      const name = same ?? freeName(id, taken)
      this.#styles.set(id, name)
      if (same !== undefined) continue
      taken.add(name)
      missing.push([name, style])
    }
    // No second style may be the standard one.
    for (const [name, style] of missing) {
      this.#missingStyles.set(name, setAttrs(this.translated(style), { 'w:styleId': name, 'w:default': null }))
    }
  }

  /** Lists with the same definition are the same: those with the same number first, all others in their order, and last those that count alike. */
  #readLists(oldXml: string, newXml: string): void {
    const [old, now] = [listsOf(this.translated(oldXml)), listsOf(newXml)]
    const left = new Map(now)
    const take = (id: string, name: string): void => {
      this.#lists.set(id, name)
      left.delete(name)
    }
    for (const [id, list] of old) if (list.meaning === left.get(id)?.meaning) take(id, id)
    let last = largestOf([...old.keys(), ...now.keys()])
    for (const [id, list] of old) {
      if (this.#lists.has(id)) continue
      const others = Array.from(left)
      const same = others.find(([, other]) => list.meaning === other.meaning) ?? others.find(([, other]) => countsAlike(list, other))
      const name = same?.[0] ?? String(++last)
      take(id, name)
      if (!same) this.#missingLists.set(name, list)
    }
  }

  async #addLists(lists: ReadonlyMap<string, List>, mainPath: string): Promise<void> {
    if (!this.#now.has(NUMBERING)) {
      this.#now.write(NUMBERING, BLANK_NUMBERING_XML)
      await this.#now.relate(mainPath, 'numbering', NUMBERING)
      await this.#now.addContentTypes({ [NUMBERING]: NUMBERING_TYPE })
    }
    await this.#now.change(NUMBERING, xml => {
      const definitions = new Map<string, number>()
      let next = largestOf(elementsOf(xml, 'w:abstractNum').map(one => rawAttr(startTagOf(one), 'w:abstractNumId'))) + 1
      const nums = Array.from(lists, ([name, { abstract, num }]) => {
        if (!definitions.has(abstract)) definitions.set(abstract, next++)
        const linked = editFirst(num, 'w:abstractNumId', tag => setAttrs(tag, { 'w:val': definitions.get(abstract)! }))
        return setAttrs(linked, { 'w:numId': name })
      })
      const added = Array.from(definitions, ([abstract, id]) => setAttrs(withoutElements(abstract, UNSEEN), { 'w:abstractNumId': id }))
      const defined = addChildren(xml, NUMBERING_ORDER, 'w:abstractNum', added.join(''))
      return addChildren(defined, NUMBERING_ORDER, 'w:num', nums.join(''))
    })
  }
}

function idOf(style: string): string {
  return rawAttr(startTagOf(style), 'w:styleId') ?? ''
}

/** Programs differ in the ids and in the letter case of names, but not in the names. */
function kindAndName(style: string): string {
  const name = readAttr(/<w:name\s[^<>]*>/.exec(style)?.[0], 'w:val') ?? ''
  return `${rawAttr(startTagOf(style), 'w:type')} ${name.toLowerCase()}`
}

function freeName(name: string, taken: ReadonlySet<string>): string {
  let free = name
  for (let number = 2; taken.has(free); number++) free = `${name}-${number}`
  return free
}

function listsOf(numberingXml: string): Map<string, List> {
  const definitions = new Map(elementsOf(numberingXml, 'w:abstractNum').map(one => [rawAttr(startTagOf(one), 'w:abstractNumId'), one]))
  return new Map(
    elementsOf(numberingXml, 'w:num').flatMap(num => {
      const abstract = definitions.get(rawAttr(/<w:abstractNumId\s[^<>]*>/.exec(num)?.[0], 'w:val'))
      return abstract === undefined ? [] : [[rawAttr(startTagOf(num), 'w:numId') ?? '', listOf(abstract, num)]]
    }),
  )
}

function listOf(abstract: string, num: string): List {
  const levels = withoutElements(contentOf(abstract), UNSEEN).replace(/<w:lvl\s[^<>]*>/g, tag =>
    setAttrs(tag, { 'w:tplc': null, 'w:tentative': null }),
  )
  const signOf = (level: string): string =>
    ['w:start', 'w:numFmt', 'w:lvlText'].map(name => rawAttr(new RegExp(`<${name}\\s[^<>]*>`).exec(level)?.[0], 'w:val') ?? '').join(' ')
  return {
    abstract,
    num,
    meaning: meaningOf(`<w:num>${levels}${withoutElements(contentOf(num), 'w:abstractNumId')}</w:num>`),
    signs: elementsOf(levels, 'w:lvl').map(signOf),
  }
}

/** Some programs write levels that a list has never had. */
function countsAlike({ signs }: List, { signs: others }: List): boolean {
  const common = Math.min(signs.length, others.length)
  return common > 0 && signs.slice(0, common).join('\n') === others.slice(0, common).join('\n')
}
