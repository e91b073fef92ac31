// Content controls whose text has changed.

import { applySplices } from '../../office-graphics/xml'
import { findElements, firstTag, hasTag } from '../../office-graphics/markup'

/**
 * A control that goes with its text stands inside of the change: otherwise it would be left over, and some programs fill an empty one with
 * words of their own.
 */
export function withControlsIn(xml: string, kind: 'ins' | 'del'): string {
  if (!xml.includes('<w:sdt>')) return xml
  const record = new RegExp(`</?w:${kind}(?:\\s[^<>]*)?>`, 'g')
  const splices = findElements(xml, 'w:sdt').flatMap(({ from, to }) => {
    const control = xml.slice(from, to)
    const start = hasTag(control, 'w:p') ? undefined : firstTag(control, `w:${kind}`)
    return start === undefined ? [] : [{ from, to, insert: `${start}${control.replace(record, '')}</w:${kind}>` }]
  })
  return applySplices(xml, splices)
}

/** Other programs would show the data that a control is bound to instead of its changes. */
export function withoutBinding(control: string): string {
  return control.replace(/<w:dataBinding\s[^<>]*\/>/, '')
}
