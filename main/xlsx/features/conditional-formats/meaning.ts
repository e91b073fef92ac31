// Whether two rules say the same, however programs write them.

import { attrsOf, childrenOf, nameOf, xmlParser, type XNode } from '../../../office-graphics/xml'

/** Places among other things: the order of rules and the list of formats. */
const PLACES = ['priority', 'dxfId']
const DEFAULTS = ['showValue=1', 'gte=1', 'minLength=10', 'maxLength=90', 'iconSet=3TrafficLights1']

/** Equal for two `cfRule` elements that find the same cells and draw the same into them. Extensions do not count. */
export function meaningOf(rule: string): string {
  return meaningOfNode(xmlParser.parse(rule).at(-1)!)
}

function meaningOfNode(node: XNode): string {
  const name = nameOf(node)
  if (name === undefined) return (node['#text'] ?? '').trim()
  if (name === 'extLst') return ''
  const { type } = attrsOf(node)
  const isBound = name === 'cfvo' && (type === 'min' || type === 'max')
  const attributes = Object.entries(attrsOf(node))
    .filter(([key]) => !PLACES.includes(key) && !key.includes(':') && !(isBound && key === 'val'))
    .map(([key, value]) => `${key}=${value}`)
    .filter(attribute => !DEFAULTS.includes(attribute))
  return `<${[name, ...attributes.toSorted()].join('\t')}>${childrenOf(node).map(meaningOfNode).join('')}</>`
}
