// Where elements stand, and in what order.

import * as writer from '../../writer'
import type { Operation } from '../script/edit-op'
import { ensure } from '../script/refusals'
import { resolveElement } from '../script/targets'

export const deleteElement: Operation = (op, ctx) => {
  const { slide, el } = resolveElement(ctx, op, { allowPart: true })
  return () => {
    ensure(op, writer.deleteElement(ctx.opened, slide, el.id), `element "${el.id}" could not be removed.`)
    return { before: { type: el.type } }
  }
}
