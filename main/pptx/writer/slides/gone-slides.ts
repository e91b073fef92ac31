// Slides that were taken out of an open presentation. One that was only cut comes back with what belonged to it: its comments, its page of
// notes, and the links that led to it.

import { addChildren, editChild, findElements, firstTag, hasTag, rawAttr, setAttrs } from '../../../office-graphics/markup'
import { relationshipKind, resolveRelTarget, type Relationship } from '../../../office-graphics/package'
import { applySplices } from '../../../office-graphics/xml'
import type { PackageArchive } from '../../model'
import { collectPart, importClipboardParts, retargeted, type PartBundle } from '../bundles/part-bundles'
import { NON_VISUAL_ORDER } from '../links'
import { addRelationship } from '../parts'
import { RUN_ORDER } from '../text/runs'

interface GoneSlide extends PartBundle {
  /** With whole paths as targets. */
  belongings: Relationship[]
  links: LostLink[]
}

export interface LostLink {
  /** The part that it stands in. */
  owner: string
  /** The shape or the words that it is about. */
  holder: string
  xml: string
}

export const LINK_TAGS = ['a:hlinkClick', 'a:hlinkHover', 'a:hlinkMouseOver']
/** Comments name their authors by numbers that mean others elsewhere, and a page of notes belongs to its presentation. */
export const BELONGINGS = ['notesSlide', 'comments']

const gone = new WeakMap<PackageArchive, Map<string, GoneSlide>>()

/** By their paths, which no other slide gets. */
export function goneSlides(archive: PackageArchive): ReadonlyMap<string, GoneSlide> {
  return gone.get(archive) ?? new Map()
}

/** To be called while the slide is still there. */
export function rememberSlide(archive: PackageArchive, path: string): void {
  const slide: GoneSlide = { parts: {}, contentTypes: {}, belongings: [], links: [] }
  for (const relationship of archive.readRels(path).values()) {
    if (relationship.external || !BELONGINGS.includes(relationshipKind(relationship.type))) continue
    const target = resolveRelTarget(path, relationship.target)
    slide.belongings.push({ ...relationship, target })
    collectPart(archive, target, slide)
  }
  gone.set(archive, new Map([...goneSlides(archive), [path, slide]]))
}

/** `owner` loses its links with these ids, since the slide that they lead to is gone. */
export function rememberLinks(archive: PackageArchive, path: string, owner: string, xml: string, ids: ReadonlySet<string>): void {
  const links = holdersIn(xml).flatMap(({ name, from, to }) =>
    LINK_TAGS.flatMap(tag => findElements(xml.slice(from, to), tag).map(link => xml.slice(from + link.from, from + link.to)))
      .filter(link => ids.has(rawAttr(link, 'r:id') ?? ''))
      .map(link => ({ owner, holder: name, xml: link })),
  )
  goneSlides(archive)
    .get(path)
    ?.links.push(...links)
}

export function returnBelongings(archive: PackageArchive, path: string): void {
  const slide = goneSlides(archive).get(path)
  if (!slide) return
  const written = importClipboardParts(archive, slide)
  for (const relationship of slide.belongings) addRelationship(archive, path, retargeted(relationship, '', path, written))
}

/** Puts the links back where their holders still stand and lead nowhere else. `id` is that of the relationship. */
export function withLinks(xml: string, links: readonly LostLink[], id: string): string {
  const splices = holdersIn(xml).flatMap(({ name, from, to }) => {
    const old = xml.slice(from, to)
    const own = links.filter(({ holder }) => holder === name)
    const linked = own.reduce((holder, link) => withLink(holder, setAttrs(link.xml, { 'r:id': id })), old)
    return linked === old ? [] : [{ from, to, insert: linked }]
  })
  return applySplices(xml, splices)
}

function withLink(holder: string, link: string): string {
  const tag = LINK_TAGS.find(name => hasTag(link, name))!
  if (hasTag(holder, tag)) return holder
  if (hasTag(holder, 'p:cNvPr')) return addChildren(holder, NON_VISUAL_ORDER, tag, link)
  return editChild(holder, ['a:rPr', 'a:t'], 'a:rPr', (old = '<a:rPr/>') => addChildren(old, RUN_ORDER, tag, link))
}

/** Shapes go by their numbers; words by what they say, and by how many before them in their shape say the same. */
function holdersIn(xml: string): { name: string; from: number; to: number }[] {
  const found = ['p:cNvPr', 'a:r', 'a:fld'].flatMap(tag => findElements(xml, tag)).toSorted((one, other) => one.from - other.from)
  const counts = new Map<string, number>()
  let shape = ''
  return found.map(({ name: tag, from, to }) => {
    const text = xml.slice(from, to)
    if (tag === 'p:cNvPr') {
      shape = rawAttr(firstTag(text, tag), 'id') ?? ''
      return { name: shape, from, to }
    }
    const [words] = findElements(text, 'a:t')
    const name = `${shape} ${words ? text.slice(words.contentFrom, words.contentTo) : ''}`
    const count = counts.get(name) ?? 0
    counts.set(name, count + 1)
    return { name: `${name} ${count}`, from, to }
  })
}
