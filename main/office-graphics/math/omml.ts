// Office math (OMML) as both converters read it.

import { attrsOf, childrenOf, findChild, nameOf, xmlParser, type XNode } from '../xml'

const START_TAG = /<m:oMath(?:\s(?:[^<>]*[^<>/])?)?>/g
const END_TAG = '</m:oMath>'

/** Every `m:oMath` element of a text. `m:oMathPara` is none, nor is an empty tag. */
export function ommlFragmentsOf(xml: string): string[] {
  const fragments: string[] = []
  START_TAG.lastIndex = 0
  for (let start = START_TAG.exec(xml); start; start = START_TAG.exec(xml)) {
    const end = xml.indexOf(END_TAG, START_TAG.lastIndex)
    if (end < 0) break
    START_TAG.lastIndex = end + END_TAG.length
    fragments.push(xml.slice(start.index, START_TAG.lastIndex))
  }
  return fragments
}

/** Nothing when the text does not parse or holds no equation. */
export function parseOmml(xml: string): XNode | undefined {
  try {
    return xmlParser.parse(xml).find(node => 'm:oMath' in node)
  } catch {
    return undefined
  }
}

/** The element children that are no properties. */
export function contentChildren(node: XNode): XNode[] {
  return childrenOf(node).filter(child => nameOf(child)?.endsWith('Pr') === false)
}

export function propVal(node: XNode, properties: string, name: string): string | undefined {
  return attrsOf(findChild(findChild(node, properties) ?? {}, name) ?? {})['m:val']
}

/** Unlike the toggles of text, a flag without a value counts as off. */
export function propOn(node: XNode, properties: string, name: string): boolean {
  const value = propVal(node, properties, name)
  return value !== undefined && !['0', 'false', 'off'].includes(value.toLowerCase())
}

/** A root without a degree shows none, whatever its properties say. */
export function hasDegree(radical: XNode): boolean {
  return findChild(radical, 'm:deg') !== undefined && !propOn(radical, 'm:radPr', 'm:degHide')
}

/** Plain runs hold words, not variables. */
export function isPlainRun(run: XNode): boolean {
  return propVal(run, 'm:rPr', 'm:sty') === 'p' || findChild(findChild(run, 'm:rPr') ?? {}, 'm:nor') !== undefined
}
