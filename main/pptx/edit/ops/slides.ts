// Slides that come, go and move.

import { fromBase64 } from '../../../office-graphics/base64'
import { pictureSize } from '../../../office-graphics/pictures'
import type { Offset, SlideSize } from '../../model'
import { addPicture, continueHeaderFooter, moveSlide as move, promoteSlideBackground, slideDurableId } from '../../writer'
import { isSlideBundle } from '../script/bundles'
import type { EditOp, OpContext, OpResult, Operation } from '../script/edit-op'
import { isText } from '../script/fields'
import { rereadParts } from '../script/parts'
import { ensure, insist, needs } from '../script/refusals'
import { resolveSlide } from '../script/targets'
import { deleteSlide as remove } from '../slides/delete-slide'
import { isLayout, resetSlideLayout, setSlideLayout as setLayout } from '../slides/layouts'
import {
  appendSlide,
  duplicateSlide as duplicate,
  insertBlankSlide,
  insertSlideWithLayout,
  layoutAt,
  pasteSlide as paste,
} from '../slides/new-slides'
import { replaceSlide } from '../slides/replace-slide'
import { changeSlides } from '../slides/slide-order'

/**
 * The index is resolved while the op is being read, so a target that names no slide is refused
 * before the returned function exists. The removal itself waits until that function is called.
 */
export const deleteSlide: Operation = (op, ctx) => {
  const { index } = resolveSlide(ctx, op)
  return inOrder(ctx, () => {
    ensure(op, remove(ctx.opened, index), `slide ${index} could not be removed.`)
    // Runs only after a successful removal, so whatever it reads is the deck without the slide.
    rereadParts(ctx)
    return { before: { index } }
  })
}

/**
 * The copy lands directly behind its source, so duplicating slide 2 reports index 3. Texts are
 * cleared only when clearText is literally true; a truthy value such as 1 keeps them.
 */
export const duplicateSlide: Operation = (op, ctx) => {
  const { index } = resolveSlide(ctx, op)
  return inOrder(ctx, () => {
    const copy = duplicate(ctx.opened, index, { clearText: op.clearText === true })
    ensure(op, copy, `slide ${index} could not be duplicated.`)
    return { after: { index: index + 1 } }
  })
}

/**
 * On an empty deck neighbourIndex gives -1, so the new slide is reported at 0; behind slide 4 it
 * is reported at 5.
 */
export const addBlankSlide: Operation = (op, ctx) => {
  const index = neighbourIndex(ctx, op)
  return inOrder(ctx, () => {
    ensure(op, insertBlankSlide(ctx.opened, index), `a blank slide could not be inserted after ${index}.`)
    // Takes the place of the new slide, not of its neighbour, and therefore has to follow the
    // insertion.
    continueHeaderFooter(ctx.opened, index + 1)
    return { after: { index: index + 1 } }
  })
}

export const addSlideWithLayout: Operation = (op, ctx) => {
  const index = neighbourIndex(ctx, op)
  const { layoutPath } = op
  needs(op, isText(layoutPath), '"layoutPath" (a resolved layout part path).')
  const refusal = `layout "${layoutPath}" was not found.`
  // Looked up before anything changes, so an unknown layout fails while the op is read. The
  // insertion below can still come back empty, and then gives the same refusal.
  ensure(op, isLayout(ctx.opened.archive, layoutPath), refusal)
  return inOrder(ctx, () => {
    ensure(op, insertSlideWithLayout(ctx.opened, index, layoutPath), refusal)
    continueHeaderFooter(ctx.opened, index + 1)
    return { after: { index: index + 1 } }
  })
}

/**
 * afterIndex must be finite, which keeps out NaN and Infinity, but it may be fractional or lie
 * outside the deck. Pasting a picture truncates and clamps it; pasting a slide hands it on as
 * given.
 */
export const pasteSlide: Operation = (op, ctx) => {
  const { afterIndex, mode, png, bundle } = op
  needs(op, typeof afterIndex === 'number' && Number.isFinite(afterIndex), '"afterIndex": the slide index to paste after.')
  // This mode adds no slide. It puts a bitmap on an existing one, so the order of slides stays as
  // it is and inOrder is not used.
  if (mode === 'picture') {
    insist(op, isText(png), 'mode "picture" needs "png": base64 slide bitmap.')
    return () => pastePicture(op, ctx, afterIndex, fromBase64(png))
  }
  needs(op, isSlideBundle(bundle), '"bundle": a copied slide bundle.')
  return inOrder(ctx, () => {
    const slide = paste(ctx.opened, afterIndex, bundle, { keepSourceFormatting: mode === 'source' })
    ensure(op, slide, 'the copied slide could not be pasted.')
    // Found by looking for the slide itself, since afterIndex may not be a valid place and so
    // cannot tell where the slide landed.
    const index = ctx.opened.deck.slides.indexOf(slide)
    // Skipped when the slide keeps its source formatting, and also when the bundle was copied from
    // this same deck.
    if (mode !== 'source' && bundle.deckId !== ctx.opened.archive.id) continueHeaderFooter(ctx.opened, index)
    return { after: { index } }
  })
}

/**
 * The new page is appended, moved to its place, and only then is the old page removed. With five
 * slides, at 2 and replace, it starts at 5, moves to 2 and pushes the old page to 3, which is then
 * removed, leaving five.
 */
export const insertSlidePptx: Operation = (op, ctx) => {
  const { opened } = ctx
  const { source, at, replace } = op
  const count = opened.deck.slides.length
  needs(op, isSlideBundle(source), '"source": an extracted single-slide pptx (main-process payload).')
  // A place equal to the number of slides is allowed and means the end, as does a missing "at".
  // Replacing is stricter, because nothing stands at the end to be replaced.
  const isPlace = Number.isInteger(at) && (at as number) >= 0 && (at as number) <= count
  ensure(op, at == null || isPlace, `"at" is out of range (0-${count}).`)
  ensure(op, !replace || (isPlace && at !== count), '"replace" needs "at" pointing at an existing slide.')
  const index = isPlace ? (at as number) : count
  return inOrder(ctx, () => {
    // Must be fetched before the move, after which the same index holds the new page. The new page
    // takes over the layout of the one it replaces.
    const replaced = replace ? opened.deck.slides[index] : undefined
    const layoutPath = replaced ? opened.archive.resolveSlideChain(replaced.path).layoutPath : layoutAt(opened, index)
    const slide = appendSlide(opened, source, layoutPath)
    ensure(op, slide, 'the source page could not be merged.')
    promoteSlideBackground(slide, opened.deck.size)
    // The appended slide sits at count, the length before it came, so a page meant for the end
    // needs no move.
    ensure(op, index === count || move(opened, count, index), 'positioning the new page failed.')
    ensure(op, !replace || replaceSlide(opened, index + 1, slide), 'removing the replaced page failed.')
    return { created: [slideDurableId(slide)], after: { index } }
  })
}

/**
 * A fractional target is cut before the move, so 2.7 moves the slide to 2. Whether the place
 * exists is left to the move, whose failure becomes the refusal.
 */
export const moveSlide: Operation = (op, ctx) => {
  const { index } = resolveSlide(ctx, op)
  const { to } = op
  needs(op, typeof to === 'number', '"to": a slide index.')
  return inOrder(ctx, () => {
    ensure(op, move(ctx.opened, index, Math.trunc(to)), `cannot move slide ${index} to ${to}.`)
    return { before: { index }, after: { index: to } }
  })
}

/**
 * Without a usable layoutPath the slide's present layout is reset. A given path is checked up
 * front and then applied.
 */
export const setSlideLayout: Operation = (op, ctx) => {
  const { index } = resolveSlide(ctx, op)
  const { layoutPath } = op
  const path = isText(layoutPath) ? layoutPath : undefined
  ensure(op, path === undefined || isLayout(ctx.opened.archive, path), `layout "${path}" could not be applied to slide ${index}.`)
  return () => {
    if (path === undefined) resetSlideLayout(ctx.opened, index)
    else setLayout(ctx.opened, index, path)
    return { after: layoutPath }
  }
}

/** The place of the slide that a new one follows. The first slide of a deck follows none (-1), whatever the op names. */
function neighbourIndex(ctx: OpContext, op: EditOp): number {
  return ctx.opened.deck.slides.length === 0 ? -1 : resolveSlide(ctx, op).index
}

/** The other slides hear of it. */
function inOrder({ opened }: OpContext, change: () => OpResult): () => OpResult {
  return () => changeSlides(opened, change)
}

/** Over the slide that is there, as large as the page allows. */
function pastePicture(op: EditOp, { opened }: OpContext, afterIndex: number, bytes: Uint8Array): OpResult {
  const { slides, size } = opened.deck
  // With three slides, -1 becomes 0, 1.8 becomes 1 and 9 becomes 2. An empty deck yields -1, which
  // finds no slide and is refused next.
  const index = Math.min(slides.length - 1, Math.max(0, Math.trunc(afterIndex)))
  const slide = slides[index]
  ensure(op, slide, 'no anchor slide for the bitmap.')
  // Empty bytes stop here, before they are measured or added, and end in the refusal below.
  const picture = bytes.length > 0 && addPicture(opened, slide, { bytes, ext: 'png', offset: fitted(bytes, size) })
  ensure(op, picture, 'the slide bitmap could not be placed.')
  return { created: [picture.id], after: { index } }
}

/** In its own proportions, in the middle. */
function fitted(picture: Uint8Array, { cx, cy }: SlideSize): Offset {
  // A picture whose size cannot be read is treated as being as large as the slide, so it covers it
  // exactly.
  const { width, height } = pictureSize(picture) ?? { width: cx, height: cy }
  // The smaller ratio keeps both sides within the slide. A 1000 by 500 picture on 12192000 by
  // 6858000 has ratios 12192 and 13716, so it becomes 12192000 by 6096000, at x 0 and y 381000.
  const scale = Math.min(cx / width, cy / height)
  const size = { cx: Math.round(width * scale), cy: Math.round(height * scale) }
  return { x: Math.round((cx - size.cx) / 2), y: Math.round((cy - size.cy) / 2), ...size }
}
