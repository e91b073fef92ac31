// Elements that say all they say in one attribute, `w:val`.

import { element, rawAttr } from '../../office-graphics/markup'

const OFF_VALUES = ['0', 'false', 'none', 'off']

export function valued(name: string, value: string | number): string {
  return element(name, { 'w:val': value })
}

/** Latin and complex-script text have sizes of their own. Nothing for no size, or 0. */
export function sizeXml(halfPoints: number | undefined): string {
  return halfPoints ? valued('w:sz', halfPoints) + valued('w:szCs', halfPoints) : ''
}

/** Off is said, where a style may say on. */
export function toggleXml(name: string, isOn: boolean): string {
  return isOn ? `<${name}/>` : valued(name, 0)
}

/** A toggle such as `w:b`, kept as text: absent is off, without a value it is on. */
export function rawBool(element: string | undefined): boolean {
  if (element === undefined) return false
  const value = rawAttr(element, 'w:val')
  return value === undefined || !OFF_VALUES.includes(value.toLowerCase())
}
