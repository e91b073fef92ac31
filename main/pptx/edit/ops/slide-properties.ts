// What is said of a slide outside of its elements.

import { setSlideHidden, setSlideNotes } from '../../writer'
import type { Operation } from '../script/edit-op'
import { ensure, needs } from '../script/refusals'
import { resolveSlide } from '../script/targets'

export const setHidden: Operation = (op, ctx) => {
  const { slide } = resolveSlide(ctx, op)
  const isHidden = op.hidden === true
  return () => {
    setSlideHidden(slide, isHidden)
    return { after: isHidden }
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
