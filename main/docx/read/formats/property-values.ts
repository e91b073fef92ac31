// How the values of property elements read. Switches have two readings: `boolProp` takes a missing one for off, this for unset.

import { attrsOf, boolProp, findChild, integerOf, type XNode } from '../../../office-graphics/xml'

export function onOffOf(properties: XNode, name: string): boolean | undefined {
  return findChild(properties, name) && boolProp(properties, name)
}

/** For flags of the styles part, where "off" counts as on. */
export function isSet(owner: XNode, name: string): true | undefined {
  const property = findChild(owner, name)
  const value = property && attrsOf(property)['w:val']
  return property && value !== '0' && value !== 'false' ? true : undefined
}

export function valOf(properties: XNode, name: string): string | undefined {
  const property = findChild(properties, name)
  return property && attrsOf(property)['w:val']
}

export function intValOf(properties: XNode, name: string): number | undefined {
  return integerOf(valOf(properties, name))
}

export function positive(value: number | undefined): number | undefined {
  return value !== undefined && value > 0 ? value : undefined
}

export function nonZero(value: number | undefined): number | undefined {
  return value === 0 ? undefined : value
}

/** For attributes whose empty text says as much as their absence. */
export function filled(text: string | undefined): string | undefined {
  return text || undefined
}
