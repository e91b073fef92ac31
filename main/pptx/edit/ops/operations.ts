// The table of operations. Nothing else changes a presentation: the editor and the assistant send these.

import { OP_DOCS, isOpName, type OpName } from '../script/catalogue'
import type { Operation } from '../script/edit-op'
import { GuidedError } from '../script/refusals'
import { deleteElement } from './placement'
import { setHidden, setNotes } from './slide-properties'

const OPERATIONS: { readonly [Name in OpName]?: Operation } = {
  deleteElement,
  setHidden,
  setNotes,
}

export function lookup(name: string): Operation {
  const operation = isOpName(name) ? OPERATIONS[name] : undefined
  if (operation) return operation
  throw new GuidedError(`unknown op "${name}". Supported ops: [${Object.keys(OP_DOCS).join(', ')}].`)
}
