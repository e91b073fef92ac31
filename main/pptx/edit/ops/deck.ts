// What concerns the whole presentation. These take no target.

import type { ThemeColorSlot } from '../../../office-graphics/colors'
import { reparseDeck } from '../../reader'
import {
  addSection as add,
  applyHeaderFooter as putHeaderFooter,
  applyThemeToArchive,
  commitSaved,
  materializeSlide,
  moveSection as move,
  patchSlideBackgroundXml,
  remapDeckColors,
  removeSection as remove,
  renameSection as rename,
  setSections as set,
  slideDurableId,
  type SectionInfo,
  type ThemeSpec,
} from '../../writer'
import type { EditOp, OpContext, OpResult, Operation } from '../script/edit-op'
import { between, isFields, isIndex, isText, readFields, requireBoolean, requireIndex, requireText } from '../script/fields'
import { rereadParts } from '../script/parts'
import { ensure, needs } from '../script/refusals'
import { editBackdrop } from '../slides/backgrounds'
import { setSlideSize as resize } from '../slides/slide-size'
import { changeSlides } from '../slides/slide-order'
import { replaceAllInDeck, type ReplaceOptions } from '../text/find-replace'

/** What the format allows for a page, in EMU. */
const [MIN_SIDE, MAX_SIDE] = [914_400, 51_206_400]
const GUID = /^\{[0-9A-F]{8}(?:-[0-9A-F]{4}){3}-[0-9A-F]{12}\}$/i

export const setSlideSize: Operation = (op, ctx) => {
  const { cx, cy } = op
  needs(op, isPositive(cx) && isPositive(cy), '"cx"/"cy" (EMU).')
  between(MIN_SIDE, MAX_SIDE)(op, cx, 'cx')
  between(MIN_SIDE, MAX_SIDE)(op, cy, 'cy')
  return () => {
    const before = { ...ctx.opened.deck.size }
    ensure(op, resize(ctx.opened, cx, cy), 'the deck size could not be changed.')
    rereadParts(ctx)
    return { before, after: { cx, cy } }
  }
}

export const findReplace: Operation = (op, ctx) => {
  const { find, replace } = op
  needs(op, isText(find), '"find": a non-empty search string.')
  needs(op, typeof replace === 'string', '"replace".')
  const options = readFields<ReplaceOptions>(op, op, '', {
    matchCase: requireBoolean,
    firstOnly: requireBoolean,
    slideIndex: requireIndex,
    elementId: requireText,
  })
  return () => {
    const { count, slides } = replaceAllInDeck(ctx.opened, find, replace, options)
    ensure(op, count > 0, `"${find}" was not found anywhere in the deck.`)
    return { after: { count, slideIds: slides.map(slideDurableId) } }
  }
}

export const applyHeaderFooter: Operation = (op, ctx) => {
  const { settings } = op
  needs(op, isFields(settings), '"settings".')
  const { footer, date, slideNum, dateAuto } = settings
  const text = (value: unknown): string | null => (isText(value) ? value : null)
  const wanted = {
    ...(footer !== undefined && { footer: text(footer) }),
    ...(date !== undefined && { date: text(date), dateAuto: dateAuto === true }),
    ...(slideNum !== undefined && { slideNum: slideNum === true }),
  }
  return () => {
    ensure(op, putHeaderFooter(ctx.opened, wanted), 'nothing changed (same settings as before).')
    return { after: settings }
  }
}

export const setSections: Operation = (op, ctx) => {
  const { sections } = op
  needs(op, Array.isArray(sections), '"sections".')
  const read = sections.map(readSection)
  const slides = read.flatMap(section => section?.slideIndices ?? [])
  ensure(op, !read.includes(undefined) && new Set(slides).size === slides.length, 'the section change was rejected.')
  return () => {
    set(ctx.opened, read as SectionInfo[])
    return { after: true }
  }
}

export const addSection: Operation = (op, ctx) =>
  changeSections(op, ctx, ({ atSlideIndex, name }) => (isIndex(atSlideIndex) && isText(name) ? add(ctx.opened, atSlideIndex, name) : null))

export const renameSection: Operation = (op, ctx) =>
  changeSections(op, ctx, ({ id, name }) => (isText(id) && isText(name) ? rename(ctx.opened, id, name) : null))

export const removeSection: Operation = (op, ctx) => changeSections(op, ctx, ({ id }) => (isText(id) ? remove(ctx.opened, id) : null))

export const moveSection: Operation = (op, ctx) =>
  changeSections(op, ctx, ({ id, dir }) => (isText(id) ? move(ctx.opened, id, dir === 'up' ? 'up' : 'down') : null))

export const applyTheme: Operation = (op, ctx) => {
  const { name, colors, majorFont, minorFont } = op
  needs(op, isText(name), '"name": the theme name.')
  needs(op, isFields(colors), '"colors": a scheme-slot → "#RRGGBB" record (dk1/lt1/dk2/lt2/accent1..6/hlink/folHlink).')
  for (const [slot, color] of Object.entries(colors)) {
    ensure(op, typeof color === 'string' && /^#?[0-9a-f]{6}$/i.test(color), `colors.${slot} must be a "#RRGGBB" string.`)
  }
  const spec: ThemeSpec = {
    name,
    colors: colors as Partial<Record<ThemeColorSlot, string>>,
    ...(isText(majorFont) && { majorFont }),
    ...(isText(minorFont) && { minorFont }),
  }
  return () => {
    // The colours are changed in the package, which has to hold every edit before.
    commitSaved(ctx.opened)
    const patched = applyThemeToArchive(ctx.opened, spec)
    const remapped = remapDeckColors(ctx.opened, spec)
    if (patched + remapped === 0) return { after: { patched, remapped, backgrounds: 0 } }
    ctx.opened.deck.slides = reparseDeck(ctx.opened).deck.slides
    rereadParts(ctx)
    return { after: { patched, remapped, backgrounds: spec.colors.lt1 ? paintBare(ctx, spec.colors.lt1) : 0 } }
  }
}

/** Slides without any background would stay white. Answers how many there were. */
function paintBare({ opened }: OpContext, color: string): number {
  const bare = opened.deck.slides.filter(({ background }) => !background)
  for (const slide of bare) {
    editBackdrop(opened, slide, prefix => patchSlideBackgroundXml(prefix, color))
    materializeSlide(opened, opened.deck.slides.indexOf(slide))
  }
  return bare.length
}

function changeSections(op: EditOp, { opened }: OpContext, change: (op: EditOp) => SectionInfo[] | null): () => OpResult {
  return () => {
    const after = changeSlides(opened, () => change(op))
    ensure(op, after, 'the section change was rejected.')
    return { after }
  }
}

/** Ids of another form get new ones. */
function readSection(section: unknown): SectionInfo | undefined {
  const { id, name, slideIndices } = isFields(section) ? section : {}
  if (typeof name !== 'string' || !Array.isArray(slideIndices) || !slideIndices.every(isIndex)) return undefined
  return { id: isText(id) && GUID.test(id) ? id : '', name, slideIndices }
}

function isPositive(value: unknown): value is number {
  return Number.isFinite(value) && (value as number) > 0
}
