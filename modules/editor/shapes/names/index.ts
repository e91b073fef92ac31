// The names of preset shapes.

import { getUiLang } from '../../../../common'
import { stringTables } from '../../../../page/strings'
import type { ShapeNames } from './en'

export type ShapeType = keyof ShapeNames

export const SHAPE_NAMES = stringTables<ShapeType>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))

/** Files may hold others, which have no names of their own. */
export function isShapeType(type: string | undefined): type is ShapeType {
  return type !== undefined && Object.hasOwn(SHAPE_NAMES[getUiLang()], type)
}
