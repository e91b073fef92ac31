import { rawAttr, rawAttrs, setAttrs, startTagOf } from '../../../office-graphics/markup'

/** Every slide declares these. */
const USUAL = ['a', 'r', 'p']

/** An element that leaves what it stood in takes the namespaces along that `outerTag` declares for it. */
export function withNamespaces(xml: string, outerTag: string): string {
  const own = startTagOf(xml)
  const missing = Array.from(rawAttrs(outerTag)).filter(([name]) => {
    const prefix = /^xmlns:(.+)$/.exec(name)?.[1]
    return prefix !== undefined && !USUAL.includes(prefix) && rawAttr(own, name) === undefined && xml.includes(`${prefix}:`)
  })
  return missing.length > 0 ? setAttrs(xml, Object.fromEntries(missing)) : xml
}
