// What is on or off. The format has several words for both; what is neither counts as on.

import { rawAttr, startTags } from '../../office-graphics/markup'
import { valued } from './valued-elements'

const OFF_VALUES = ['0', 'false', 'none', 'off']

/** Without a value, toggles such as `w:b` are on. */
export function isOnValue(value: string | undefined): boolean {
  return value === undefined || !OFF_VALUES.includes(value.toLowerCase())
}

/** A toggle in XML text; absent is off. */
export function rawBool(element: string | undefined): boolean {
  return element !== undefined && isOnValue(rawAttr(element, 'w:val'))
}

/** Whether some element of that name in the text is on. */
export function xmlFlagOn(xml: string, name: string): boolean {
  return startTags(xml, name).some(rawBool)
}

/** An attribute in XML text; absent is off. */
export function isOnAttr(element: string | undefined, name: string): boolean {
  const value = rawAttr(element, name)
  return value !== undefined && isOnValue(value)
}

/** Off is said, where a style may say on. */
export function toggleXml(name: string, isOn: boolean): string {
  return isOn ? `<${name}/>` : valued(name, 0)
}
