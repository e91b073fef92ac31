// Layouts for presentations that have none worth choosing. Each becomes a part when it is first used.

import { appendChildren, editChild, element } from '../../../office-graphics/markup'
import { nextPartPath } from '../../../office-graphics/package'
import { LAYOUTS_FOLDER, MASTERS_FOLDER, type PackageArchive, type SlideSize } from '../../model'
import { listSlideLayouts, placeholderHint, type LayoutInfo, type LayoutPlaceholder } from '../../reader'
import { declareTypes, presentationType, relatePart } from '../parts'
import { freeMasterIds, masterIds } from '../presentation'
import { placeholderSpXml, slidePartXml, type PlaceholderLook } from '../slides/new-slides'

interface BuiltinLayoutDef {
  key: string
  name: string
  type: string
  /** EMU on a slide of `BASE`. */
  placeholders: readonly Omit<LayoutPlaceholder, 'hint'>[]
  /** By the placeholder's type, in place of those in `LOOKS`. */
  looks?: Readonly<Record<string, PlaceholderLook>>
}

export const BUILTIN_LAYOUT_PREFIX = 'builtin:'

const BASE: SlideSize = { cx: 12_192_000, cy: 6_858_000 }
export const TITLE_PLACE = { type: 'title', idx: '', x: 838_200, y: 365_125, cx: 10_515_600, cy: 1_325_563 }
export const BODY_PLACE = { type: 'body', idx: '1', x: 838_200, y: 1_825_625, cx: 10_515_600, cy: 4_351_338 }

const BUILTIN_LAYOUTS: readonly BuiltinLayoutDef[] = [
  {
    key: 'titleSlide',
    name: 'Title Slide',
    type: 'title',
    placeholders: [
      { type: 'ctrTitle', idx: '', x: 1_524_000, y: 1_122_363, cx: 9_144_000, cy: 2_387_600 },
      { type: 'subTitle', idx: '1', x: 1_524_000, y: 3_602_038, cx: 9_144_000, cy: 1_655_762 },
    ],
  },
  { key: 'titleContent', name: 'Title and Content', type: 'obj', placeholders: [TITLE_PLACE, BODY_PLACE] },
  {
    key: 'sectionHeader',
    name: 'Section Header',
    type: 'secHead',
    placeholders: [
      { type: 'title', idx: '', x: 831_850, y: 1_709_738, cx: 10_515_600, cy: 2_852_737 },
      { type: 'body', idx: '1', x: 831_850, y: 4_589_463, cx: 10_515_600, cy: 1_500_187 },
    ],
    looks: {
      title: { anchor: 'b', levels: '<a:lvl1pPr><a:defRPr sz="5400"/></a:lvl1pPr>' },
      body: { levels: '<a:lvl1pPr marL="0" indent="0"><a:buNone/><a:defRPr sz="2400"/></a:lvl1pPr>' },
    },
  },
  {
    key: 'twoContent',
    name: 'Two Content',
    type: 'twoObj',
    placeholders: [TITLE_PLACE, { ...BODY_PLACE, cx: 5_157_787 }, { ...BODY_PLACE, idx: '2', x: 6_172_200, cx: 5_181_600 }],
  },
  { key: 'titleOnly', name: 'Title Only', type: 'titleOnly', placeholders: [TITLE_PLACE] },
  { key: 'blank', name: 'Blank', type: 'blank', placeholders: [] },
]

/** By the placeholder's type. A subtitle would be a list otherwise, as the master's body is. */
const LOOKS: Readonly<Record<string, PlaceholderLook>> = {
  ctrTitle: { anchor: 'b', levels: '<a:lvl1pPr algn="ctr"><a:defRPr sz="5400"/></a:lvl1pPr>' },
  subTitle: { levels: '<a:lvl1pPr marL="0" indent="0" algn="ctr"><a:buNone/><a:defRPr sz="2400"/></a:lvl1pPr>' },
  title: { anchor: 'ctr' },
}

const MASTER_ORDER = ['p:cSld', 'p:clrMap', 'p:sldLayoutIdLst', 'p:transition', 'p:timing', 'p:hf', 'p:txStyles', 'p:extLst']

/** Not where the presentation has layouts of its own with places for text. */
export function shouldOfferBuiltinLayouts(layouts: readonly LayoutInfo[]): boolean {
  return !layouts.some(({ name, placeholders }) => placeholders.length > 0 && !BUILTIN_LAYOUTS.some(builtin => builtin.name === name))
}

export function builtinLayoutInfos(size: SlideSize, existingNames: readonly string[]): LayoutInfo[] {
  return BUILTIN_LAYOUTS.filter(({ name }) => !existingNames.includes(name)).map(layout => ({
    path: BUILTIN_LAYOUT_PREFIX + layout.key,
    name: layout.name,
    layoutType: layout.type,
    placeholders: scaledPlaceholders(layout, size),
  }))
}

/** In the language of the user. */
export interface LayoutPrompts {
  title: string
  text: string
}

/** For a slide that comes from a layout of that type, where one could be chosen, too. */
export function offerLayoutOfType(archive: PackageArchive, size: SlideSize, type: string | undefined, prompts: LayoutPrompts): void {
  const layouts = listSlideLayouts(archive)
  const builtin = BUILTIN_LAYOUTS.find(layout => layout.type === type)
  const isMissing = shouldOfferBuiltinLayouts(layouts) && !layouts.some(({ layoutType }) => layoutType === type)
  if (builtin && isMissing) ensureBuiltinLayout(archive, size, builtin.key, prompts)
}

/** The path of the layout, which is written if the presentation has none of its name. Nothing without a master. */
export function ensureBuiltinLayout(archive: PackageArchive, size: SlideSize, key: string, prompts?: LayoutPrompts): string | null {
  const layout = BUILTIN_LAYOUTS.find(candidate => candidate.key === key)
  if (!layout) return null
  const layouts = listSlideLayouts(archive)
  const existing = layouts.find(({ name }) => name === layout.name)
  if (existing) return existing.path
  const masterPath =
    layouts.flatMap(({ path }) => archive.resolveSlideChain(path).masterPath ?? [])[0] ?? archive.partsIn(MASTERS_FOLDER).toSorted()[0]
  const master = masterPath === undefined ? null : archive.readText(masterPath)
  if (masterPath === undefined || master === null) return null

  const path = nextPartPath(archive.entries.keys(), `${LAYOUTS_FOLDER}slideLayout`, '.xml')
  const shapes = scaledPlaceholders(layout, size)
    .map((placeholder, at) => {
      const prompt = prompts?.[/^(?:title|ctrTitle)$/.test(placeholder.type) ? 'title' : 'text']
      return placeholderSpXml(placeholder, at + 2, { ...(layout.looks ?? LOOKS)[placeholder.type], ...(prompt && { prompt }) })
    })
    .join('')
  archive.writeText(path, slidePartXml('p:sldLayout', { attributes: { type: layout.type }, name: layout.name, shapes }))
  declareTypes(archive, { [path]: presentationType('slideLayout') })
  relatePart(archive, path, 'slideMaster', masterPath)
  const id = freeMasterIds(archive, masterIds(master, 'p:sldLayoutId'))()
  const entry = element('p:sldLayoutId', { id, 'r:id': relatePart(archive, masterPath, 'slideLayout', path) })
  const edited = editChild(master, MASTER_ORDER, 'p:sldLayoutIdLst', (list = '<p:sldLayoutIdLst/>') => appendChildren(list, entry))
  archive.writeText(masterPath, edited)
  return path
}

function scaledPlaceholders({ placeholders }: BuiltinLayoutDef, { cx, cy }: SlideSize): LayoutPlaceholder[] {
  return placeholders.map(placeholder => ({
    ...placeholder,
    x: Math.round((placeholder.x * cx) / BASE.cx),
    y: Math.round((placeholder.y * cy) / BASE.cy),
    cx: Math.round((placeholder.cx * cx) / BASE.cx),
    cy: Math.round((placeholder.cy * cy) / BASE.cy),
    hint: placeholderHint(placeholder.type),
  }))
}
