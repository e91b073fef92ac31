// Elements that say all they say in one attribute, `w:val`.

import { element, rawAttr } from '../../office-graphics/markup'
import type { CharacterFormat } from '../model'

const OFF_VALUES = ['0', 'false', 'none', 'off']

export function valued(name: string, value: string | number): string {
  return element(name, { 'w:val': value })
}

/** Latin and complex-script text have sizes of their own. Nothing for no size, or 0. */
export function sizeXml(halfPoints: number | undefined): string {
  return halfPoints ? valued('w:sz', halfPoints) + valued('w:szCs', halfPoints) : ''
}

/** The formats that new notes and styles have, in the order of the schema. */
export function plainFormatXml({ bold, italic, strike, color, sizeHalfPoints, underline }: CharacterFormat): string {
  return [
    bold && '<w:b/>',
    italic && '<w:i/>',
    strike && '<w:strike/>',
    color && valued('w:color', color),
    sizeXml(sizeHalfPoints),
    underline && valued('w:u', 'single'),
  ]
    .filter(Boolean)
    .join('')
}

/** Off is said, where a style may say on. */
export function toggleXml(name: string, isOn: boolean): string {
  return isOn ? `<${name}/>` : valued(name, 0)
}

/** Of a toggle such as `w:b`, which is on without a value. */
export function isOnValue(value: string | undefined): boolean {
  return value === undefined || !OFF_VALUES.includes(value.toLowerCase())
}

/** A toggle kept as text; absent is off. */
export function rawBool(element: string | undefined): boolean {
  return element !== undefined && isOnValue(rawAttr(element, 'w:val'))
}
