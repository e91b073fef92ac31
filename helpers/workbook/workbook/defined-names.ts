// Defined names: the user's own, and those that hold print settings of a sheet.

import type { SidecarOpenResult, WorksheetMetadata } from '../../../main/xlsx/contract'
import { allText, indexOf, type Element } from '../package'

/** Hidden and built-in names are none of the user's, and nobody sees those of modules. `positions`: of the sheets that are shown. */
export function readDefinedName(name: Element, positions: readonly number[]): SidecarOpenResult['definedNames'][number] | undefined {
  const { name: text, localSheetId, hidden } = name.attributes
  const formula = allText(name)
  if (!text || !formula || text.toLowerCase().startsWith('_xlnm') || hidden === '1' || hidden === 'true') return undefined
  const scope = indexOf(localSheetId)
  if (scope === undefined) return { name: text, formula }
  const sheetIndex = positions.indexOf(scope)
  return sheetIndex < 0 ? undefined : { name: text, formula, sheetIndex }
}

/** What the built-in names of a sheet say about printing. */
export function readNamesOfSheet(
  names: readonly Element[],
  position: number,
): Pick<WorksheetMetadata, 'printArea' | 'printTitles' | 'hasScopedDefinedNames'> {
  const own = names.filter(({ attributes }) => indexOf(attributes['localSheetId']) === position)
  const formula = (name: string): string | undefined => {
    const text = allText(own.find(({ attributes }) => attributes['name']?.toLowerCase() === name))
    return text.length > 0 && text.length <= 2000 ? text : undefined
  }
  const [printArea, printTitles] = [formula('_xlnm.print_area'), formula('_xlnm.print_titles')]
  return {
    ...(printArea && { printArea }),
    ...(printTitles && { printTitles }),
    ...(own.length > 0 && { hasScopedDefinedNames: true }),
  }
}
