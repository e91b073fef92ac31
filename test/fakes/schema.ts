// What the schemas of office files allow inside an element, for tests: strict readers refuse a part that breaks it.

import { childrenOf, nameOf, xmlParser, type XNode } from '../../main/office-graphics/xml'

/**
 * By element, or by "parent/element": its children in order, without prefixes, with "?", "*" or "+" behind those that may be missing
 * or come again, and "|" between those that exclude each other.
 */
export type ContentModels = Readonly<Record<string, string>>

/** Elements without a model may hold anything. */
export function schemaProblems(xml: string, models: ContentModels): string[] {
  const problems: string[] = []
  const check = (node: XNode, parent: string): void => {
    const name = localName(node)
    const model = models[`${parent}/${name}`] ?? models[name]
    const children = childrenOf(node).filter(child => nameOf(child) !== undefined)
    const found = children.map(child => `${localName(child)} `).join('')
    if (model !== undefined && !patternOf(model).test(found)) problems.push(`${parent}/${name} holds ${found.trim() || 'nothing'}`)
    for (const child of children) check(child, name)
  }
  for (const node of xmlParser.parse(xml)) if (nameOf(node) !== undefined) check(node, '')
  return problems
}

function localName(node: XNode): string {
  return nameOf(node)!.replace(/^.*:/, '')
}

function patternOf(model: string): RegExp {
  return new RegExp(`^${model.replaceAll(/\w+/g, '(?:$& )').replaceAll(/(?<!\w)\s+/g, '')}$`)
}
