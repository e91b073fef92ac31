// The workbook's defined names, written anew from the complete list of those that users see.

import {
  attributeText,
  element,
  findElements,
  flagAttr,
  indexAttr,
  openTag,
  readAttr,
  setAttrs,
  startTagOf,
} from '../../../office-graphics/markup'
import { escapeXmlText } from '../../../office-graphics/xml'
import type { WorkbookDefinedNamesState } from '../../contract'
import { DefinedNameError, editWorkbookChild, parseSheetElements, withFutureFunctionMarkers } from '../../package'

const NAME = /^[\p{L}_\\][\p{L}\p{N}_.\\]*$/u
/** Cells in both notations, of which a lone "R" or "C" is the row or column that one is in, and the truth values. */
const MEANS_MORE = /^(?:[a-z]{1,3}\d+|r\d*c\d*|[rc]|true|false)$/i
const BUILT_IN = '_xlnm'

/**
 * Built-in and hidden names stay, and those that the page cannot show. Names are told apart without case, as by all who read them: a
 * file with "Sales" and "sales" counts as damaged.
 */
export function applyDefinedNamesState(workbookXml: string, { names: shown, preserveNames }: WorkbookDefinedNamesState): string {
  // The page counts the sheets that it knows, the file also modules of old macros, which have no part.
  const positions = parseSheetElements(workbookXml).flatMap(({ relationshipId }, position) => (relationshipId ? [position] : []))
  const names = shown.map(({ sheetIndex, ...name }) => ({
    ...name,
    sheetIndex: sheetIndex === undefined ? undefined : positions[sheetIndex],
  }))
  const preserved = new Set(preserveNames.map(name => name.toLowerCase()))
  const taken = new Set<string>()
  for (const { name, sheetIndex } of names) {
    if (name.startsWith(BUILT_IN))
      throw new DefinedNameError('Names starting with "_xlnm" are reserved by Excel.', { code: 'name-invalid', about: name })
    if (preserved.has(name.toLowerCase())) refuseHidden(name)
    const key = keyOf(name, sheetIndex)
    if (taken.has(key)) throw new DefinedNameError(`The name "${name}" is defined twice.`, { code: 'name-taken', about: name })
    taken.add(key)
  }
  return editWorkbookChild(workbookXml, 'definedNames', (old = '') => {
    const kept: string[] = []
    const tags = new Map<string, string>()
    for (const { from, to } of findElements(old, 'definedName')) {
      const xml = old.slice(from, to)
      const tag = startTagOf(xml)
      const name = readAttr(tag, 'name') ?? ''
      const scope = indexAttr(tag, 'localSheetId')
      const key = keyOf(name, scope)
      const isOfModule = scope !== undefined && !positions.includes(scope)
      const isHidden = name.startsWith(BUILT_IN) || flagAttr(tag, 'hidden') || isOfModule
      if (isHidden && taken.has(key)) refuseHidden(name)
      if (isHidden || preserved.has(name.toLowerCase())) kept.push(xml)
      else tags.set(key, openTag(tag))
    }
    const written = names.map(({ name, formula, sheetIndex }) => {
      // The old element may hold a comment of the user's, and a name that only other programs take.
      const old = tags.get(keyOf(name, sheetIndex))
      if (!old && !isValidName(name))
        throw new DefinedNameError(`"${name}" is not a valid defined name.`, { code: 'name-invalid', about: name })
      const tag = old ?? `<definedName${attributeText('name', name)}>`
      const text = escapeXmlText(withFutureFunctionMarkers(formula.replace(/^=/, '')))
      return `${setAttrs(tag, { name, localSheetId: sheetIndex })}${text}</definedName>`
    })
    const all = [...kept, ...written]
    return all.length > 0 ? element('definedNames', {}, all.join('')) : undefined
  })
}

/** Tables follow the same rules. */
export function isValidName(name: string): boolean {
  return name.length <= 255 && NAME.test(name) && !MEANS_MORE.test(name)
}

function refuseHidden(name: string): never {
  throw new DefinedNameError(`The name "${name}" also exists in a form the editor cannot model — saving would duplicate it.`, {
    code: 'name-taken',
    about: name,
  })
}

/** A name belongs to one sheet or to the workbook. */
function keyOf(name: string, sheetIndex: number | undefined): string {
  return `${sheetIndex ?? ''}!${name.toLowerCase()}`
}
