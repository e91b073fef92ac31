// The table of operations. Nothing else changes a presentation: the editor and the assistant send these.

import { OP_DOCS, isOpName, type OpName } from '../script/catalogue'
import type { Operation } from '../script/edit-op'
import { GuidedError } from '../script/refusals'
import * as appearance from './appearance'
import * as deck from './deck'
import * as inserts from './inserts'
import * as placement from './placement'
import * as slideProperties from './slide-properties'
import * as slides from './slides'
import * as tables from './tables'
import * as text from './text'

const OPERATIONS: Readonly<Record<OpName, Operation>> = {
  ...text,
  ...placement,
  ...appearance,
  ...inserts,
  ...tables,
  ...slides,
  ...slideProperties,
  ...deck,
}

export function lookup(name: string): Operation {
  if (isOpName(name)) return OPERATIONS[name]
  throw new GuidedError(`unknown op "${name}". Supported ops: [${Object.keys(OP_DOCS).join(', ')}].`)
}
