// The lists of slides, masters and layouts, and what is free in them.

import {
  appendChildren,
  editChild,
  element,
  findElements,
  indexAttr,
  rawAttr,
  readRoot,
  startTags,
  withoutElements,
} from '../../office-graphics/markup'
import { nextPartPath, resolveRelTarget } from '../../office-graphics/package'
import { applySplices } from '../../office-graphics/xml'
import { MASTERS_FOLDER, PRESENTATION_PATH, type PackageArchive } from '../model'
import { declareTypes, dropRelationships, presentationType, relatePart } from './parts'
import { goneSlides } from './slides/gone-slides'

/** A slide as the presentation lists it. */
export interface SlideEntry {
  sldId: string
  rId: string
  /** The path of the slide's part, which need not exist. */
  path: string
}

export const PRESENTATION_ORDER = [
  'p:sldMasterIdLst',
  'p:notesMasterIdLst',
  'p:handoutMasterIdLst',
  'p:sldIdLst',
  'p:sldSz',
  'p:notesSz',
  'p:smartTags',
  'p:embeddedFontLst',
  'p:custShowLst',
  'p:photoAlbum',
  'p:custDataLst',
  'p:kinsoku',
  'p:defaultTextStyle',
  'p:modifyVerifier',
  'p:extLst',
]

const FIRST_SLIDE_ID = 256
const FIRST_MASTER_ID = 2_147_483_648

export function readSlideEntries(archive: PackageArchive): SlideEntry[] {
  const rels = archive.readRels(PRESENTATION_PATH)
  return startTags(archive.readText(PRESENTATION_PATH) ?? '', 'p:sldId').flatMap(tag => {
    const [sldId, rId] = [rawAttr(tag, 'id'), rawAttr(tag, 'r:id')]
    const target = rels.get(rId ?? '')?.target
    return sldId && rId && target !== undefined ? [{ sldId, rId, path: resolveRelTarget(PRESENTATION_PATH, target) }] : []
  })
}

/** A slide that was deleted may come back to its number. */
export function nextSlidePath(archive: PackageArchive): string {
  return nextPartPath([...archive.entries.keys(), ...goneSlides(archive).keys()], 'ppt/slides/slide', '.xml')
}

/** Makes a slide that is in the package one of the presentation, behind another one, or the last. */
export function registerSlide(archive: PackageArchive, path: string, afterPath?: string): void {
  const before = readSlideEntries(archive).find(entry => entry.path === afterPath)
  declareTypes(archive, { [path]: presentationType('slide') })
  const rId = relatePart(archive, PRESENTATION_PATH, 'slide', path)
  editPresentation(archive, xml => {
    // Sections may still name slides that are gone: a new one must not fall into theirs.
    const ids = [...startTags(xml, 'p:sldId'), ...startTags(xml, 'p14:sldId')].map(tag => indexAttr(tag, 'id') ?? 0)
    const id = ids.reduce((highest, one) => Math.max(highest, one), FIRST_SLIDE_ID - 1) + 1
    const entry = element('p:sldId', { id, 'r:id': rId })
    return editChild(xml, PRESENTATION_ORDER, 'p:sldIdLst', (list = '<p:sldIdLst/>') => {
      const place = findElements(list, 'p:sldId').find(({ from, to }) => rawAttr(list.slice(from, to), 'r:id') === before?.rId)
      return place ? applySplices(list, [{ from: place.to, to: place.to, insert: entry }]) : appendChildren(list, entry)
    })
  })
}

/** Also from the shows that the presentation defines. The slide's part stays. False when the presentation does not list it. */
export function unregisterSlide(archive: PackageArchive, path: string): boolean {
  const entry = readSlideEntries(archive).find(slide => slide.path === path)
  if (!entry) return false
  editPresentation(archive, xml => withoutSlideRefs(xml, new Set([entry.rId])))
  dropRelationships(archive, PRESENTATION_PATH, new Set([entry.rId]))
  return true
}

/** Slides that the file names but has lost would count wherever others are counted. Answers whether there were any. */
export function unregisterLostSlides(archive: PackageArchive): boolean {
  const lost = readSlideEntries(archive).filter(({ path }) => !archive.has(path))
  for (const { path } of lost) unregisterSlide(archive, path)
  const rels = archive.readRels(PRESENTATION_PATH)
  const named = startTags(archive.readText(PRESENTATION_PATH) ?? '', 'p:sldId').map(tag => rawAttr(tag, 'r:id') ?? '')
  const unknown = new Set(named.filter(id => !rels.has(id)))
  if (unknown.size > 0) editPresentation(archive, xml => withoutSlideRefs(xml, unknown))
  return lost.length + unknown.size > 0
}

/** Takes the entries of lists that name slides by these relationships. */
export function withoutSlideRefs(xml: string, ids: ReadonlySet<string>): string {
  return withoutElements(xml, ['p:sldId', 'p:sld'], entry => ids.has(rawAttr(entry, 'r:id') ?? ''))
}

/** Puts the slides into another order: `order` names each of them by its place now. Nothing changes unless it names them all. */
export function reorderSlides(archive: PackageArchive, order: readonly number[]): boolean {
  let isDone = false
  editPresentation(archive, xml =>
    editChild(xml, PRESENTATION_ORDER, 'p:sldIdLst', list => {
      const places = list === undefined ? [] : (readRoot(list)?.children.filter(({ name }) => name === 'p:sldId') ?? [])
      isDone = places.length === order.length && new Set(order).size === order.length && order.every(index => places[index])
      if (!isDone) return list
      const texts = places.map(({ from, to }) => list!.slice(from, to))
      return applySplices(
        list!,
        places.map(({ from, to }, index) => ({ from, to, insert: texts[order[index]!]! })),
      )
    }),
  )
  return isDone
}

/** Masters and layouts share their ids, each of which may occur once in a presentation. New ones are above those of their own list. */
export function freeMasterIds(archive: PackageArchive, own: readonly number[]): () => number {
  const masters = archive.partsIn(MASTERS_FOLDER)
  const taken = new Set([
    ...masterIds(archive.readText(PRESENTATION_PATH) ?? '', 'p:sldMasterId'),
    ...masters.flatMap(path => masterIds(archive.readText(path) ?? '', 'p:sldLayoutId')),
  ])
  let id = own.reduce((highest, one) => Math.max(highest, one), FIRST_MASTER_ID - 1)
  return () => {
    do id++
    while (taken.has(id))
    return id
  }
}

/** The ids in a list of masters or layouts. */
export function masterIds(xml: string, name: 'p:sldMasterId' | 'p:sldLayoutId'): number[] {
  return startTags(xml, name).flatMap(tag => indexAttr(tag, 'id') ?? [])
}

export function editPresentation(archive: PackageArchive, edit: (xml: string) => string): void {
  const old = archive.readText(PRESENTATION_PATH)
  const edited = old === null ? null : edit(old)
  if (edited !== null && edited !== old) archive.writeText(PRESENTATION_PATH, edited)
}
