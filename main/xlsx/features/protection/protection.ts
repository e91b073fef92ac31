// Protection of sheets and of the workbook's structure, always without a password. What a password guards stays as it is.

import { element, flagAttr, rawAttr, rawAttrs, setAttrs, startTagOf } from '../../../office-graphics/markup'
import type { WorkbookProtectedRangeState } from '../../contract'
import { editWorkbookChild, editWorksheetChild, RefusedError } from '../../package'

class SheetProtectionError extends RefusedError {}

export function applySheetProtection(worksheetXml: string, isProtected: boolean): string {
  return editWorksheetChild(worksheetXml, 'sheetProtection', old => {
    if (isProtected) return old ? switchOn(old, 'sheet') : element('sheetProtection', { sheet: 1, objects: 1, scenarios: 1 })
    if (rawAttr(old, 'password') !== undefined || rawAttr(old, 'hashValue') !== undefined) {
      throw new SheetProtectionError('This sheet is protected with a password — removing its protection is not supported.', {
        code: 'password',
      })
    }
    return undefined
  })
}

export function applyWorkbookProtection(workbookXml: string, lockStructure: boolean): string {
  return editWorkbookChild(workbookXml, 'workbookProtection', old => {
    if (lockStructure) return old ? switchOn(old, 'lockStructure') : element('workbookProtection', { lockStructure: 1 })
    if (!old) return undefined
    if (rawAttr(old, 'workbookPassword') !== undefined || rawAttr(old, 'workbookHashValue') !== undefined) {
      throw new SheetProtectionError('The workbook structure is protected with a password — removing its protection is not supported.', {
        code: 'password',
      })
    }
    // Windows and the list of changes may be locked as well.
    const left = setAttrs(old, { lockStructure: null })
    return rawAttrs(startTagOf(left)).size > 0 ? left : undefined
  })
}

/** The ranges that stay open to edits while the sheet is protected. */
export function applyProtectedRanges(worksheetXml: string, ranges: WorkbookProtectedRangeState['ranges']): string {
  return editWorksheetChild(worksheetXml, 'protectedRanges', (old = '') => {
    if (/\s(?:password|hashValue)\s*=|securityDescriptor/.test(old)) {
      throw new SheetProtectionError('This sheet has password- or permission-protected edit ranges — editing them is not supported.', {
        code: 'password',
      })
    }
    const elements = ranges.map(({ name, sqref }) => element('protectedRange', { sqref, name }))
    return elements.length > 0 ? element('protectedRanges', {}, elements.join('')) : undefined
  })
}

function switchOn(xml: string, flag: string): string {
  return flagAttr(startTagOf(xml), flag) ? xml : setAttrs(xml, { [flag]: 1 })
}
