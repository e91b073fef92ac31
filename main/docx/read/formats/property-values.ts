// How the values of property elements read.

import { attrsOf, findChild, integerOf, type XNode } from '../../../office-graphics/xml'
import { isOnValue } from '../../markup/on-off'
import type { UnderlineStyle } from '../../model'

const UNDERLINE_STYLES: readonly (readonly [RegExp, UnderlineStyle])[] = [
  [/^double$|^wavyDouble$/, 'double'],
  [/^wav/, 'wavy'],
  [/^dotted/, 'dotted'],
  [/^(?:dash|dot)/, 'dashed'],
  [/^thick$/, 'thick'],
]

/** A toggle such as `w:b`, off when it is missing. */
export function boolProp(properties: XNode, name: string): boolean {
  return onOffOf(properties, name) === true
}

/** The same, unset when it is missing. */
export function onOffOf(properties: XNode, name: string): boolean | undefined {
  const property = findChild(properties, name)
  return property && isOnValue(attrsOf(property)['w:val'])
}

/** Unlike toggles, `w:u` without a value means no underline. */
export function underlineProp(properties: XNode): boolean {
  return (valOf(properties, 'w:u') ?? 'none') !== 'none'
}

/** Nothing for a plain line. */
export function underlineStyleOf(properties: XNode): UnderlineStyle | undefined {
  const value = valOf(properties, 'w:u') ?? ''
  return UNDERLINE_STYLES.find(([pattern]) => pattern.test(value))?.[1]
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
