// What is said of a slide outside of its elements.

import {
  ANIM_EFFECTS,
  ANIM_TRIGGERS,
  TRANSITION_KINDS,
  addSlideComment,
  deleteSlideComment,
  elementSpid,
  matchesElementRef,
  patchSlideBackgroundXml,
  patchSlideShowMasterSpXml,
  removeSlideBackgroundXml,
  setSlideAdvanceTime,
  setSlideAnimations,
  setSlideHidden,
  setSlideNotes,
  setSlideTransition,
  type AnimationItem,
  type FillPatch,
  type TransitionKind,
} from '../../writer'
import { landImage } from '../elements/images'
import type { EditOp, Operation } from '../script/edit-op'
import { isFields, isIndex, isText, requireFinite, requireHexColor } from '../script/fields'
import { inTurn, readImageSource } from '../script/paints'
import { ensure, needs } from '../script/refusals'
import { resolveSlide } from '../script/targets'
import { editBackdrop, repaintFullBleedBackdrops } from '../slides/backgrounds'

const BACKGROUND_KINDS = ['solid', 'gradient', 'image', 'reset', 'graphics'] as const
type BackgroundKind = (typeof BACKGROUND_KINDS)[number]

export const setBackground: Operation = (op, ctx) => {
  const { slide } = resolveSlide(ctx, op)
  const { opened } = ctx
  const { kind } = op
  needs(op, BACKGROUND_KINDS.includes(kind as BackgroundKind), `"kind": ${BACKGROUND_KINDS.join('/')}.`)
  const paint = (fill: FillPatch) => () => {
    editBackdrop(opened, slide, prefix => patchSlideBackgroundXml(prefix, fill))
    repaintFullBleedBackdrops(opened, slide, fill)
    return { after: { kind } }
  }
  switch (kind as BackgroundKind) {
    case 'solid':
      requireHexColor(op, op.color, 'color')
      return paint(op.color)
    case 'gradient':
      return paint(readGradient(op))
    case 'image': {
      const source = readImageSource(op, 'image needs "source": {bytes, ext} or {mediaPath}.', 'image needs "source.ext".')
      return () => {
        const image = landImage(opened, slide, source)
        ensure(op, image, 'the image could not be landed.')
        editBackdrop(opened, slide, prefix => patchSlideBackgroundXml(prefix, { imageRid: image.rid, tile: op.tile === true }))
        // So that the picture shows through them.
        repaintFullBleedBackdrops(opened, slide, 'none')
        return { after: { kind, mediaPath: image.mediaPath } }
      }
    }
    case 'reset':
      return () => {
        editBackdrop(opened, slide, removeSlideBackgroundXml)
        return { after: { kind } }
      }
    case 'graphics': {
      const hidden = op.hidden === true
      return () => {
        editBackdrop(opened, slide, prefix => patchSlideShowMasterSpXml(prefix, hidden))
        return { after: { kind, hidden } }
      }
    }
  }
}

export const setHidden: Operation = (op, ctx) => {
  const { slide } = resolveSlide(ctx, op)
  const isHidden = op.hidden === true
  return () => {
    setSlideHidden(slide, isHidden)
    return { after: isHidden }
  }
}

export const setTransition: Operation = (op, ctx) => {
  const { slide } = resolveSlide(ctx, op)
  const kind = op.kind as TransitionKind
  needs(op, TRANSITION_KINDS.includes(kind), `"kind": one of [${TRANSITION_KINDS.join(', ')}].`)
  return () => {
    setSlideTransition(slide, kind)
    return { after: kind }
  }
}

export const setAdvanceTime: Operation = (op, ctx) => {
  const { slide } = resolveSlide(ctx, op)
  const { ms } = op
  needs(op, ms === null || isDuration(ms), '"ms": non-negative milliseconds, or null to clear.')
  return () => {
    setSlideAdvanceTime(slide, ms)
    return { after: ms }
  }
}

export const setAnimations: Operation = (op, ctx) => {
  const { slide } = resolveSlide(ctx, op)
  const { items } = op
  needs(op, Array.isArray(items), '"items".')
  const animations = items.map((item: unknown, index) => readAnimation(op, item, index))
  const spids = new Map(
    animations.map(({ sourceId }) => {
      const el = slide.elements.find(element => matchesElementRef(element, sourceId))
      return [sourceId, el && elementSpid(el)]
    }),
  )
  const missing = animations.flatMap(({ sourceId }) => (spids.get(sourceId) == null ? `"${sourceId}"` : []))
  const available = slide.elements.map(({ id }) => id).join(', ')
  ensure(op, missing.length === 0, `no element ${missing.join(', ')} on the slide. Available: [${available}].`)
  return () => {
    setSlideAnimations(
      slide,
      animations.map(({ sourceId, ...animation }) => ({ ...animation, spid: spids.get(sourceId)! })),
    )
    return { after: { count: animations.length } }
  }
}

export const setNotes: Operation = (op, ctx) => {
  const { index } = resolveSlide(ctx, op)
  const { text } = op
  needs(op, typeof text === 'string', '"text".')
  return () => {
    ensure(op, setSlideNotes(ctx.opened, index, text), `notes for slide ${index} could not be written.`)
    return { after: text }
  }
}

export const addComment: Operation = (op, ctx) => {
  const { index } = resolveSlide(ctx, op)
  const { text, author } = op
  needs(op, isText(text), '"text".')
  needs(op, isText(author), '"author".')
  return () => {
    const comment = addSlideComment(ctx.opened, index, { text, author, at: ctx.now })
    ensure(op, comment, `the comment could not be added to slide ${index}.`)
    return { after: comment }
  }
}

export const deleteComment: Operation = (op, ctx) => {
  const { index } = resolveSlide(ctx, op)
  const { authorId, idx } = op
  needs(op, typeof authorId === 'number' && typeof idx === 'number', '"authorId" and "idx".')
  return () => {
    ensure(op, deleteSlideComment(ctx.opened, index, { authorId, idx }), `no comment (author ${authorId}, #${idx}) on slide ${index}.`)
    return {}
  }
}

function readGradient(op: EditOp): FillPatch {
  const { from, to, angleDeg = 0, radial } = op
  requireHexColor(op, from, 'from')
  requireHexColor(op, to, 'to')
  requireFinite(op, angleDeg, 'angleDeg')
  const stops = [from, to].map((color, pos) => ({ pos, color }))
  return radial ? { stops, radial: true } : { stops, angle: inTurn(angleDeg * 60_000) }
}

function readAnimation(op: EditOp, item: unknown, index: number): Omit<AnimationItem, 'spid'> & { sourceId: string } {
  const { sourceId, effect, trigger, durationMs, delayMs, motionPath, paragraph } = isFields(item) ? item : {}
  const path = `items[${index}]`
  ensure(op, isText(sourceId), `${path} needs "sourceId": an element id.`)
  ensure(op, ANIM_EFFECTS.includes(effect as never), `${path}.effect must be one of [${ANIM_EFFECTS.join(', ')}].`)
  ensure(op, ANIM_TRIGGERS.includes(trigger as never), `${path}.trigger must be one of [${ANIM_TRIGGERS.join(', ')}].`)
  ensure(op, isDuration(durationMs), `${path}.durationMs must be >= 0 milliseconds.`)
  ensure(op, isDuration(delayMs), `${path}.delayMs must be >= 0 milliseconds.`)
  return {
    sourceId,
    ...({ effect, trigger } as Pick<AnimationItem, 'effect' | 'trigger'>),
    durationMs,
    delayMs,
    ...(isText(motionPath) && { motionPath }),
    ...(isIndex(paragraph) && { paragraph }),
  }
}

/** Milliseconds that a file can hold. */
function isDuration(value: unknown): value is number {
  return typeof value === 'number' && value >= 0 && value < 2 ** 31
}
